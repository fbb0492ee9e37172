using System.Globalization;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>
/// On phones and headsets: looks for a newer version at each start of the lobby, downloads it and hands it to the system's
/// installer. An old version cannot go on: its panel stays, and game time stands still.
/// </summary>
public sealed class AppUpdateManager : Behaviour
{
    private const long PackageSizeLimit = 4L << 30;
    private const float SecondsBetweenSpeeds = 0.25f;

    public bool autoStartDownload = true;
    public bool blockAppWhileOutdated = true;

    public SceneObject? outOfDatePanel;
    public Label? txtTitle;
    public Label? txtMessage;
    public Label? txtStatus;

    /// <summary>Both show how the download goes.</summary>
    public Label? txtSpeed;
    public Label? txtSpeedAlt;
    public Image? fillBar;
    public Button? downloadButton;
    public Button? installButton;
    public Button? retryButton;

    private readonly CancellationTokenSource _gone = new();
    private LatestDownloadEntry? _entry;
    private HttpTransfer? _download;
    private string? _downloadedPath;
    private (double Time, long Bytes, double BytesPerSecond) _speed;

    /// <summary>The lobby's own one; a bare one, which works without showing anything, where a scene has none.</summary>
    public static AppUpdateManager Instance =>
        SceneSingleton.Get<AppUpdateManager>()
        ?? Search.First<AppUpdateManager>(alsoInactive: true)
        ?? new SceneObject(nameof(AppUpdateManager)).Add<AppUpdateManager>();

    [NotInScenes] public bool IsOutOfDate { get; private set; }
    [NotInScenes] public bool IsChecking { get; private set; }
    [NotInScenes] public bool IsDownloading => _download != null;
    [NotInScenes] public bool IsDownloadComplete => _downloadedPath != null;

    private static IAndroidPlatform Android => World.Current.Service<IAndroidPlatform>(_ => new SimulatedAndroid());

    public static bool ShouldRunOnThisPlatform() =>
        Config.currentRuntimePlatform is CustomRuntimePlatform.Android or CustomRuntimePlatform.Headset
        || DevicePlatform.Reported == CustomRuntimePlatform.Android;

    [AfterFirstScene]
    public static void EnsureInstance()
    {
        if (ShouldRunOnThisPlatform()) _ = Instance;
    }

    public async void CheckForUpdate()
    {
        if (IsChecking || !ShouldRunOnThisPlatform()) return;
        IsChecking = true;
        SetStatus("Checking for updates...");
        var response = await KovraApi.Instance.GetLatestDownloadsAsync(_gone.Token);
        IsChecking = false;
        if (_gone.IsCancellationRequested) return;

        if (response.Data is not { } answer)
            Log.Warning($"[AppUpdateManager] Update check failed: {response.Message}");
        else if (ResolveDownloadForCurrentApp(answer.downloads) is not { } entry)
            Log.Info("[AppUpdateManager] No matching download entry for this app.");
        else if (string.IsNullOrWhiteSpace(entry.version))
            Log.Warning("[AppUpdateManager] Matching download entry is missing file or version.");
        else if (!AppVersionComparer.IsRemoteNewer(Android.VersionName, entry.version))
            Log.Info($"[AppUpdateManager] App is up to date ({Android.VersionName}).");
        else
        {
            _entry = entry;
            IsOutOfDate = true;
            ShowOutOfDatePanel(AppVersionComparer.Normalize(Android.VersionName), AppVersionComparer.Normalize(entry.version));
            if (autoStartDownload) StartDownload();
        }
    }

    /// <summary>The entry made for this program; where the backend does not say what entries are for, the one that looks like it.</summary>
    public static LatestDownloadEntry? ResolveDownloadForCurrentApp(IEnumerable<LatestDownloadEntry?>? downloads)
    {
        var usable = (downloads ?? []).OfType<LatestDownloadEntry>().Where(entry => !string.IsNullOrWhiteSpace(entry.file)).ToArray();
        var unnamed = usable.Where(entry => string.IsNullOrWhiteSpace(entry.packageName)).ToArray();
        return Array.Find(usable, entry => Android.Self.Id.Equals(entry.packageName, StringComparison.OrdinalIgnoreCase))
            ?? Array.Find(unnamed, entry => entry.name?.Contains("kovra", StringComparison.OrdinalIgnoreCase) == true)
            ?? Array.Find(unnamed, entry => entry.file!.EndsWith(".apk", StringComparison.OrdinalIgnoreCase));
    }

    public void StartDownload()
    {
        if (MediaUrlUtility.NormalizeMediaUrl(_entry?.file) is not { } file) SetStatus("No update file is available.");
        else if (!IsDownloading) StartRoutine(DownloadApkRoutine(file));
    }

    /// <summary>Only a package of this program, signed by the same hand, gets to the installer.</summary>
    public void InstallDownloadedApk()
    {
        if (_downloadedPath == null) SetStatus("Download is not complete yet.");
        else if (Android.ReadPackage(_downloadedPath) != Android.Self)
            SetStatus("This package was not made by the makers of this app. It is not installed.");
        else SetStatus(AndroidApkInstaller.TryInstall(Android, _downloadedPath, out var error) ? "Opening installer..." : error);
    }

    public void Retry()
    {
        if (IsDownloadComplete) InstallDownloadedApk();
        else if (_entry != null) StartDownload();
        else CheckForUpdate();
    }

    /// <summary>Without anything that a file name cannot hold, and ending in ".apk".</summary>
    public static string GetSafeApkFileName(string fileUrl)
    {
        var path = Uri.TryCreate(fileUrl, UriKind.Absolute, out var address) ? Uri.UnescapeDataString(address.AbsolutePath) : "";
        var name = path[(path.LastIndexOf('/') + 1)..];
        if (string.IsNullOrWhiteSpace(name)) return "Kovra_Update.apk";
        name = string.Join('_', name.Split(Path.GetInvalidFileNameChars()));
        return name.EndsWith(".apk", StringComparison.OrdinalIgnoreCase) ? name : $"{name}.apk";
    }

    public static string FormatBytes(long bytes) => bytes switch
    {
        < 1 << 10 => $"{bytes} B",
        < 1 << 20 => Format(bytes / (double)(1 << 10), "KB"),
        < 1 << 30 => Format(bytes / (double)(1 << 20), "MB"),
        _ => Format(bytes / (double)(1 << 30), "GB"),
    };

    protected override void OnCreated()
    {
        if (!SceneSingleton.Register(this)) return;
        outOfDatePanel?.ActiveSelf = false;
        downloadButton?.Clicked.AddListener(StartDownload);
        installButton?.Clicked.AddListener(InstallDownloadedApk);
        retryButton?.Clicked.AddListener(Retry);
        if (txtStatus == null || txtStatus != txtSpeed) return;
        Log.Warning("[AppUpdateManager] txtStatus and txtSpeed reference the same text field. "
            + "Assign separate UI texts for status and download details.");
        txtSpeed = null;
    }

    /// <summary>The panel stops pointers by lying on top. Keys would still reach the lobby behind it.</summary>
    protected override void LateTick()
    {
        if (!blockAppWhileOutdated || outOfDatePanel is not { Active: true } panel) return;
        if (EventSystem.Current is { Selected: { } selected } events && !selected.Transform.IsBelow(panel.Transform))
            events.Selected = panel.FindInChildren<Button>()?.SceneObject;
    }

    protected override void OnDestroyed()
    {
        _gone.Cancel();
        _download?.Cancel();
        // Who was on the way into a room when the news came is there now, and the panel is not.
        if (IsOutOfDate && blockAppWhileOutdated) SceneObject.World.Clock.Scale = 1;
    }

    private void ShowOutOfDatePanel(string current, string latest)
    {
        txtTitle?.Text = Texts.Of("Update Required");
        txtMessage?.Text = Texts.Of(
            "A newer version of the app is available.\nCurrent: v{0}\nLatest: v{1}\n\n"
            + "Please download and install the latest version to continue.",
            current, latest);
        SetStatus("Your app version is out of date.");
        ShowProgress(0, 0, 0);
        ShowButtons(download: !autoStartDownload);
        outOfDatePanel?.ActiveSelf = true;
        if (blockAppWhileOutdated) Time.Scale = 0;
    }

    /// <summary>Goes on while game time stands still: it waits for frames, not for seconds.</summary>
    private IEnumerator<Wait> DownloadApkRoutine(string fileUrl)
    {
        _downloadedPath = null;
        _speed = (Time.UnscaledNow, 0, 0);
        SetStatus("Preparing download...");
        ShowProgress(0, 0, 0);
        ShowButtons();
        var path = Path.Combine(World.Current.Data.Path, "app_updates", GetSafeApkFileName(fileUrl));
        if (!TryMakePlace(path)) yield break;

        _download = Http.Send(new HttpRequest("GET", fileUrl) { SaveTo = path, TimeLimit = null, SizeLimit = PackageSizeLimit });
        SetStatus("Downloading update...");
        while (!_download.IsDone)
        {
            UpdateDownloadSpeed(_download.BytesReceived);
            ShowProgress(_download.Progress, _download.BytesReceived, _download.BytesExpected);
            yield return Wait.Frame;
        }
        var answer = _download.Answer.Result;
        _download = null;
        if (!answer.Succeeded)
        {
            ShowFailure(answer.Error);
            yield break;
        }
        _downloadedPath = path;
        var size = new FileInfo(path).Length;
        ShowProgress(1, size, size);
        SetStatus(Texts.Of("Download complete ({0})", Texts.OfSize(FormatBytes(size))));
        ShowButtons(install: true, retry: true);
        InstallDownloadedApk();
    }

    private bool TryMakePlace(string path)
    {
        try
        {
            var folder = Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            // Also those of former updates: each version may have a name of its own, and they would pile up.
            foreach (var package in folder.GetFiles()) package.Delete();
            return true;
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            ShowFailure(failure.Message);
            return false;
        }
    }

    private void ShowFailure(string reason)
    {
        SetStatus(Texts.Of("Download failed: {0}", reason));
        ShowButtons(download: true, retry: true);
    }

    private void UpdateDownloadSpeed(long bytes)
    {
        var seconds = Time.UnscaledNow - _speed.Time;
        if (seconds >= SecondsBetweenSpeeds) _speed = (Time.UnscaledNow, bytes, (bytes - _speed.Bytes) / seconds);
    }

    private void SetStatus(string text) => txtStatus?.Text = Texts.Of(text);

    private void ShowProgress(float progress, long downloaded, long total)
    {
        fillBar?.FillAmount = progress;
        SetDownloadDetails(downloaded, total);
    }

    private void SetDownloadDetails(long downloaded, long total)
    {
        var details = FormatBytes(downloaded);
        if (total > 0) details += $" / {FormatBytes(total)}";
        if (_speed.BytesPerSecond >= 1) details += $"  •  {FormatBytes((long)_speed.BytesPerSecond)}/s";
        details = Texts.OfSize(details);
        txtSpeed?.Text = details;
        txtSpeedAlt?.Text = details;
    }

    private void ShowButtons(bool download = false, bool install = false, bool retry = false)
    {
        downloadButton?.SceneObject.ActiveSelf = download;
        installButton?.SceneObject.ActiveSelf = install;
        retryButton?.SceneObject.ActiveSelf = retry;
    }

    private static string Format(double amount, string unit) => string.Create(CultureInfo.InvariantCulture, $"{amount:0.##} {unit}");
}
