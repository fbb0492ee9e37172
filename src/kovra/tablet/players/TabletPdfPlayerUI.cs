/*
 * Downloads a document, draws its pages on the tablet and passes page turns on to the TVs of a
 * cast. A routine waits for the download and hands it to InitPdf, so the previous document stays
 * open until the new one is valid. Turning a page only changes currentPage; Tick compares it with
 * _askedPage and has the page drawn. Tick also checks in every frame whether the cast has ended
 * from outside.
 */
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>Shows a document on the own tablet, and casts it to the TVs of the user's realm. Nothing of it is written to disk.</summary>
public sealed class TabletPdfPlayerUI : Behaviour
{
    private static readonly PixelSize LargestPage = new(1280, 720);

    public TextureImage? tabletScreen;
    public Label? titleText, pageText;
    public SceneObject? emptyPanel, loadingPanel, documentControls;
    public Image? progressFill;
    public Button? nextPageButton, previousPageButton, castButton;
    public Color castingColor = new(0.6784314f, 0.8470589f, 0.9019608f);
    public Color normalColor = Color.White;

    private readonly TabletCast<NetworkPdfController> _castingControllers = new();
    /// <summary>
    /// The first set lasts until destruction, so TVs still hear what they missed while the panel is
    /// hidden. The second only keeps the button up to date and ends when the panel is disabled.
    /// </summary>
    private readonly Listening _listening = new(), _whileEnabled = new();
    /// <summary>
    /// Both are owned here and have to be disposed. A valid download moves from _coming to _open.
    /// </summary>
    private PdfDownload? _open, _coming;
    private Routine? _load;
    private Task<ReadResult<PdfPage>>? _drawing;
    private Picture? currentPageTex;
    /// <summary>
    /// The page last given to the renderer. -1 equals no page, so Tick then asks for the current
    /// one.
    /// </summary>
    private int _askedPage = -1;

    /// <summary>From 0. Its picture follows a moment later.</summary>
    [NotInScenes] public int currentPage { get; private set; }

    /// <summary>Of the document that is shown, not of one that is on its way or has failed.</summary>
    [NotInScenes] public string? currentUrl => _open?.Address;
    [NotInScenes] public bool isLoading => _coming != null;
    [NotInScenes] public bool isCasting => _castingControllers.IsOn;

    private PdfDocument? pdfDocument => _open?.Value;

    public void OpenPdf(string? url, string? name)
    {
        if (string.IsNullOrEmpty(url)) return;
        Log.Info($"[TabletPdfPlayerUI] Downloading PDF from: {url}");
        Open(url, name, "Failed to download PDF");
    }

    /// <summary>One of those that come with the program.</summary>
    public void OpenLocalPdf(string? fileName, string? name)
    {
        if (!string.IsNullOrEmpty(fileName)) Open(VideoPathUtility.ResolvePlaybackUrl(fileName), name, "Failed to load bundled PDF");
    }

    /// <summary>
    /// May point past the last page, as ShowPage limits the index.
    /// </summary>
    public void NextPage() => TurnTo(currentPage + 1);

    public void PreviousPage() => TurnTo(currentPage - 1);

    public void CastToTv()
    {
        if (pdfDocument is not { } document) return;
        if (isCasting)
        {
            // Comes before End, which empties the list of TVs that Tell goes through.
            _castingControllers.Tell(tv => tv.CmdStop());
            _castingControllers.End();
        }
        else if (RoomTvCastHelper.LocalUserCanCastPdf())
        {
            var tvs = RoomTvCastHelper.GetPdfControllersForLocalPlayer();
            if (!_castingControllers.TryBegin(currentUrl!, tvs)) return;
            foreach (var video in _castingControllers.OnOtherTvs(RoomTvCastHelper.GetVideoControllersForLocalPlayer())) video.CmdStop();
            foreach (var tv in tvs) tv.CmdSetPdf(currentUrl, document.PageCount);
            // The page stays the same on the tablet, but the TVs are told it. A TV that does not
            // show the document yet hears of it once it does.
            TurnTo(currentPage);
        }
        else Log.Warning("[TabletPdfPlayerUI] Cast unavailable (admin only, or no PDF TV for this realm/open room).");
        RefreshCastButton();
    }

    public void RefreshCastButton() =>
        TabletCastButton.Show(castButton, forVideo: false, isCasting, isCasting ? castingColor : normalColor);

    protected override void OnCreated()
    {
        if (TabletOwnership.IsOnForeignTablet(this))
        {
            Log.Info("📄 [TabletPdfPlayerUI] This tablet belongs to another player - PDF controls disabled");
            Enabled = false;
            return;
        }
        Log.Info("📄 [TabletPdfPlayerUI] Initializing for owner");
        _listening.To(nextPageButton?.Clicked, NextPage);
        _listening.To(previousPageButton?.Clicked, PreviousPage);
        _listening.To(castButton?.Clicked, CastToTv);
        _listening.To(RoomTvCastHelper.CastAvailabilityChanged, _castingControllers.TellMissed);
    }

    protected override void OnEnabled()
    {
        _whileEnabled.To(RoomTvCastHelper.CastAvailabilityChanged, RefreshCastButton);
        RefreshCastButton();
        ShowState();
    }

    protected override void Tick()
    {
        if (_castingControllers.EndIfTaken()) RefreshCastButton();
        // Taken first, so that the next page can be requested in the same frame. If the user goes
        // from page 1 to 4 while page 1 is being drawn, pages 2 and 3 are skipped.
        if (_drawing is { IsCompleted: true }) TakeDrawnPage(_drawing.Result);
        // One page at a time, and then whichever is wanted by now.
        if (_drawing != null || _askedPage == currentPage || pdfDocument is not { } document) return;
        // Stays set when drawing fails, so a bad page is not requested again in every frame.
        _askedPage = currentPage;
        _drawing = document.Render(currentPage, LargestPage);
    }

    /// <summary>
    /// Only a download on its way is given up. The open document and the cast stay.
    /// </summary>
    protected override void OnDisabled()
    {
        _whileEnabled.End();
        CancelLoad();
    }

    protected override void OnDestroyed()
    {
        _listening.End();
        _castingControllers.End();
        _open?.Dispose();
        currentPageTex?.Destroy();
    }

    // ---- opening ----

    private void Open(string url, string? name, string failure)
    {
        // Ends the cast only on the tablet's side. The TVs get no stop command and keep what they
        // show.
        _castingControllers.End();
        RefreshCastButton();
        CancelLoad();
        // While the panel is inactive nothing is loaded, so callers have to activate it first.
        if (IsActive) _load = StartRoutine(DownloadAndOpenPdf(url, name, failure));
    }

    private void CancelLoad()
    {
        // The routine is stopped before its download is disposed, because it reads the download in
        // every frame.
        StopRoutine(_load);
        _coming?.Dispose();
        _coming = null;
    }

    private IEnumerator<Wait> DownloadAndOpenPdf(string url, string? name, string failure)
    {
        var download = _coming = new PdfDownload(url);
        ShowState();
        while (!download.IsDone)
        {
            progressFill?.FillAmount = download.Progress;
            yield return Wait.Frame;
        }
        // Cleared before the outcome is handled: isLoading depends on it, and from here the
        // download either becomes _open or is disposed below.
        _coming = null;
        if (download.Value != null) InitPdf(download, name);
        else
        {
            Log.Error($"[TabletPdfPlayerUI] {(download.WasFetched ? "The document is not valid" : failure)}: {download.Detail}");
            TabletNotice.ShowTrouble(download.Error ?? MediaErrors.NoDocument);
            download.Dispose();
        }
        ShowState();
    }

    private void InitPdf(PdfDownload download, string? name)
    {
        _open?.Dispose();
        _open = download;
        // A drawing of the previous document may still be running. Dropping the task keeps Tick
        // from showing its page in the new one.
        _drawing = null;
        // Without this, page 0 of the new document would not be drawn if page 0 was the last one
        // asked for.
        _askedPage = -1;
        ReplacePicture(null);
        titleText?.Text = name ?? "";
        Log.Info("[TabletPdfPlayerUI] PDF initialized for tablet.");
        ShowPage(0);
    }

    /// <summary>
    /// Shows just one of the three: loading while a download runs, else the controls if a document
    /// is open, else the empty panel.
    /// </summary>
    private void ShowState()
    {
        loadingPanel?.ActiveSelf = isLoading;
        emptyPanel?.ActiveSelf = !isLoading && _open == null;
        documentControls?.ActiveSelf = !isLoading && _open != null;
    }

    // ---- pages ----

    private void TurnTo(int pageIndex)
    {
        ShowPage(pageIndex);
        // Tell may keep the command for a TV that is not ready, and by the time it runs
        // currentPage may belong to another document. The copy holds the page that was meant.
        var page = currentPage;
        _castingControllers.Tell(tv => tv.CmdSetPage(page));
    }

    private void ShowPage(int pageIndex)
    {
        if (pdfDocument is not { PageCount: > 0 and var count }) return;
        // With 10 pages, index 10 becomes 9 and reads "10 / 10", and -1 becomes 0 and reads "1 /
        // 10". Without a document or pages nothing changes.
        currentPage = Math.Clamp(pageIndex, 0, count - 1);
        pageText?.Text = Texts.Of("{0} / {1}", currentPage + 1, count);
    }

    private void TakeDrawnPage(ReadResult<PdfPage> page)
    {
        // Frees the way for the next request, whether or not this page succeeded.
        _drawing = null;
        // A failed page has no picture, so the screen is switched off instead of keeping the page
        // before under a new number.
        ReplacePicture(page.Value?.Picture);
        if (page.Succeeded) return;
        Log.Warning($"[TabletPdfPlayerUI] Page {_askedPage + 1} cannot be shown. {page.Error}");
        TabletNotice.ShowTrouble(MediaErrors.BadPage);
    }

    private void ReplacePicture(Picture? picture)
    {
        // The player owns the picture it shows, so the old one is destroyed whenever another, or
        // none, takes its place.
        currentPageTex?.Destroy();
        currentPageTex = picture;
        tabletScreen?.Texture = picture;
        tabletScreen?.Enabled = picture != null;
    }
}
