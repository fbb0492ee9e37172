using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>The PDF side of a TV. The server keeps the address and the page; each client fetches and draws the document itself.</summary>
[OpenToScripts, OpenToPacks]
public sealed partial class NetworkPdfController() : TvController(SecondsPerDocument)
{
    /// <summary>Seconds for which the former page stays up while the next is drawn.</summary>
    private const float PatienceForPage = 0.7f;

    /// <summary>Seconds between two pages, so that a guest who leafs without end keeps nobody's processor busy.</summary>
    private const float RestAfterPage = 0.1f;

    [ClosedToScripts] public TextureImage? tvScreen, secondScreen;
    [ClosedToScripts] public Renderer? tvRenderer;

    /// <summary>Pixels. A page is drawn as large as fits.</summary>
    [ClosedToScripts] public int maxWidth = 1920, maxHeight = 1080;

    /// <summary>Gets each page, too, stretched to its size: for any other surface of the room that shows this texture.</summary>
    [ClosedToScripts] public RenderTexture? renderTexture;

    private PdfDownload? _download;

    [ClosedToScripts, Synced(Hook = nameof(OnPdfUrlChanged))] public partial string? pdfUrl { get; private set; }

    /// <summary>From 0.</summary>
    [Synced] public partial int currentPage { get; private set; }

    /// <summary>By the caster's word.</summary>
    [Synced] public partial int serverPageCount { get; private set; }

    public static NetworkPdfController? Instance => Search.First<NetworkPdfController>(alsoInactive: true);
    public static IReadOnlyList<NetworkPdfController> AllControllers => Search.All<NetworkPdfController>(alsoInactive: true);

    /// <summary>The picture of the page on this client's screen, and which page that is; null and -1 while there is none.</summary>
    [NotInScenes, ClosedToScripts] public Picture? SharedTexture { get; private set; }
    [NotInScenes] public int ShownPage { get; private set; } = -1;

    internal override string? Address => pdfUrl;

    protected override (TextureImage?, TextureImage?, Renderer?) Displays => (tvScreen, secondScreen, tvRenderer);

    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdSetPdf(string? url, int pageCount);
    [Command(FromAnyone = true)] public partial void CmdNextPage();
    [Command(FromAnyone = true)] public partial void CmdPreviousPage();
    [Command(FromAnyone = true)] public partial void CmdSetPage(int pageIndex);
    [Command(FromAnyone = true)] public partial void CmdStop();

    public int GetPageCount() => !IsServer && _download?.Value is { } document ? document.PageCount : serverPageCount;

    public override void ServerReset()
    {
        if (IsServer) InternalStop();
    }

    protected override void ShowWhatIsCast()
    {
        var url = CanApplyLocalPlayback ? pdfUrl : null;
        if (_download is { Error: null } && _download.Address == url) return;
        ClearLocalDisplay();
        if (!string.IsNullOrEmpty(url)) StartRoutine(DownloadAndOpenPdf(url));
    }

    // ---- on the server ----

    private void RunCmdSetPdf(string? url, int pageCount)
    {
        if (SharedAddress.ForOthers(url) is not { } address || !SenderCanControl || !Admits(Sender, Casts)) return;
        pdfUrl = address;
        serverPageCount = pageCount;
        currentPage = 0;
        StopOthersOnThisTv();
    }

    private void RunCmdNextPage() => RunCmdSetPage(currentPage + 1);

    private void RunCmdPreviousPage() => RunCmdSetPage(currentPage - 1);

    private void RunCmdSetPage(int pageIndex)
    {
        if (SenderCanControl && serverPageCount > 0) currentPage = Math.Clamp(pageIndex, 0, serverPageCount - 1);
    }

    private void RunCmdStop()
    {
        if (SenderCanControl) InternalStop();
    }

    private void InternalStop()
    {
        pdfUrl = "";
        serverPageCount = 0;
        currentPage = 0;
    }

    // ---- on a client ----

    private void OnPdfUrlChanged(string? before, string? now) => OnAddressChanged();

    protected override void ClearLocalDisplay()
    {
        StopAllRoutines();
        _download?.Dispose();
        _download = null;
        ClearDisplays();
        ReplacePage(null, -1);
    }

    private IEnumerator<Wait> DownloadAndOpenPdf(string url)
    {
        Log.Info($"[NetworkPdfController] Downloading PDF from: {url}");
        var download = _download = new PdfDownload(url);
        while (!download.IsDone)
        {
            status?.ShowBusy(this, "Opening the document…", download.Progress);
            yield return Wait.Frame;
        }
        if (download.Value is { } document)
        {
            Log.Info($"[NetworkPdfController] PDF initialized — showing synced page {currentPage}.");
            yield return Wait.For(FollowPage(document));
            yield break;
        }
        Log.Error(download.WasFetched
            ? $"[NetworkPdfController] The document is not valid. {download.Detail}"
            : $"[NetworkPdfController] Failed to download PDF: {download.Detail}");
        ShowTrouble(download.Error ?? MediaErrors.NoDocument);
    }

    /// <summary>One page at a time, and then whichever is wanted by now. The one after it is drawn ahead.</summary>
    private IEnumerator<Wait> FollowPage(PdfDocument document)
    {
        Task<(Picture? Page, string Error)>? next = null;
        for (var tried = -1; ;)
        {
            // The server knows only the count that the caster has claimed.
            var wanted = Math.Clamp(currentPage, 0, document.PageCount - 1);
            if (wanted == tried)
            {
                yield return Wait.Frame;
                continue;
            }
            yield return Wait.For(ShowPage(next != null && wanted == tried + 1 ? next : Draw(document, wanted), wanted));
            tried = wanted;
            next = wanted + 1 < document.PageCount ? Draw(document, wanted + 1) : null;
            yield return Wait.RealSeconds(RestAfterPage);
        }
    }

    private async Task<(Picture? Page, string Error)> Draw(PdfDocument document, int pageIndex)
    {
        var drawn = await document.Render(pageIndex, new PixelSize(maxWidth, maxHeight)).ConfigureAwait(false);
        if (drawn.Value?.Picture is not { } still) return (null, drawn.Error);
        // As a live picture it keeps its own sharpness, and does not make the screen's canvas draw it.
        var page = new Picture(still.Width, still.Height, still.Pixels) { Name = "NetworkPdf_Shared", IsLive = true, Wrap = still.Wrap };
        await Task.Run(page.MakeMipmapsAhead).ConfigureAwait(false);
        return (page, "");
    }

    private IEnumerator<Wait> ShowPage(Task<(Picture? Page, string Error)> drawing, int pageIndex)
    {
        for (var begun = Time.UnscaledNow; !drawing.IsCompleted;)
        {
            if (Time.UnscaledNow - begun > PatienceForPage) status?.ShowBusy(this, "Opening the document…");
            yield return Wait.Frame;
        }
        if (drawing.Result.Page is not { } page)
        {
            Log.Warning($"[NetworkPdfController] Page {pageIndex + 1} cannot be shown. {drawing.Result.Error}");
            ShowTrouble(MediaErrors.BadPage);
            ReplacePage(null, -1);
            yield break;
        }
        ShowOnDisplays(page);
        ReplacePage(page, pageIndex);
    }

    private void ReplacePage(Picture? page, int pageIndex)
    {
        SharedTexture?.Destroy();
        SharedTexture = page;
        ShownPage = pageIndex;
        if (page != null) renderTexture.OrNone()?.CopyFrom(page);
        else renderTexture.OrNone()?.Fill(Color.Black);
    }
}
