using Kovra.Engine;

/// <summary>
/// Takes the user from the lobby into a room and back: catalog, download, scene, connection. There is one, and it survives
/// scene changes. Nothing throws to the caller; every operation answers through its callbacks, on the main loop.
/// </summary>
public sealed partial class AddressableSceneLoader : Behaviour
{
    /// <summary>Stands in catalog addresses for every kind of device: all get the same bundles.</summary>
    public const string CurrentPlatform = "Android";

    private const string Prefix = "[Addressables] ";

    /// <summary>A room that is on this device already should not wait long for a service that is silent.</summary>
    private static readonly TimeSpan LongestRenewal = TimeSpan.FromSeconds(5);

    /// <summary>
    /// Where the catalog is, with "{0}" for the platform. One that begins with "/" lies on the content service of the launch
    /// settings. Empty: no catalog is fetched, unless a caller names one.
    /// </summary>
    public string remoteCatalogUrlPattern = "";
    public bool verboseLogging = true;

    /// <summary>The folder within the data folder that keeps the bundles.</summary>
    public string cacheFolderName = UsualCacheFolderName;
    public bool downloadBundlesOneAtATime = true;
    public bool fixXRTeleportAfterSceneLoad = true;

    /// <summary>The rows that began the current join. They go out with the started events, for their pictures.</summary>
    [NotInScenes] public RoomListItem? currentRoomItem;
    [NotInScenes] public AssetBundleListItem? currentAssetBundleItem;

    private readonly List<Action> _pendingInitComplete = [];
    private readonly List<Action<string>> _pendingInitError = [];
    private bool isInitializing;
    private LoadingPhase _loadingPhase;

    /// <summary>Which of the two progress events is live.</summary>
    private enum LoadingPhase { None, Download, Load }

    /// <summary>None before the lobby has made it.</summary>
    public static AddressableSceneLoader? Instance => SceneSingleton.Get<AddressableSceneLoader>();

    // In the order of a join. Texts are the room's address; progress goes from 0 to 1 and never falls within one attempt.
    public SceneEvent<string, RoomListItem?> OnDownloadStarted { get; } = new();
    public SceneEvent<string, AssetBundleListItem?> OnAssetBundleDownloadStarted { get; } = new();
    public SceneEvent<float> OnDownloadProgress { get; } = new();
    public SceneEvent<string> OnDownloadCompleted { get; } = new();

    /// <summary>In place of the two started events, when all of the room is on this device already.</summary>
    public SceneEvent<string> OnDownloadSkippedCached { get; } = new();
    public SceneEvent<string, RoomListItem?> OnSceneLoadStarted { get; } = new();
    public SceneEvent<string, AssetBundleListItem?> OnAssetBundleSceneLoadStarted { get; } = new();
    public SceneEvent<float> OnSceneLoadProgress { get; } = new();

    /// <summary>The room stands; it is connected a frame later.</summary>
    public SceneEvent<string> OnSceneLoadCompleted { get; } = new();

    /// <summary>Address and message of a download or load that failed. A catalog that fails is told to the callers alone.</summary>
    public SceneEvent<string, string> OnError { get; } = new();

    [NotInScenes] public bool IsCatalogLoaded { get; private set; }

    private static RemoteContent Content => RemoteContent.Current;

    /// <summary>Gets the catalog ready, once for all who ask meanwhile. After a failure the next call tries again.</summary>
    public void EnsureInitialized(Action? onComplete = null, Action<string>? onError = null, string? catalogUrl = null)
    {
        if (IsCatalogLoaded)
        {
            Tell(onComplete);
            return;
        }
        if (onComplete != null) _pendingInitComplete.Add(onComplete);
        if (onError != null) _pendingInitError.Add(onError);
        if (isInitializing) return;
        isInitializing = true;
        Initialize(catalogUrl: catalogUrl);
    }

    /// <summary>Gets the catalog ready, also when somebody else is at it. The address counts only without a pattern.</summary>
    public void Initialize(Action? onComplete = null, Action<string>? onError = null, string? catalogUrl = null)
    {
        if (IsCatalogLoaded)
        {
            Tell(onComplete);
            return;
        }
        LogVerbose($"Initializing Addressables for platform: {CurrentPlatform}");
        AddressablesSslBypass.EnsureInstalled();
        if (!EnsureAddressablesCache())
        {
            LogError(CacheSetupFailed);
            CompleteInitialize(CacheSetupFailed, onComplete, onError);
            return;
        }
        var start = Content.Initialize();
        start.WhenDone(() =>
        {
            if (start.Failure is { } failure)
            {
                var message = $"Addressables init failed: {failure.Message}";
                LogError(message);
                CompleteInitialize(message, onComplete, onError);
                return;
            }
            LogVerbose("Addressables initialized successfully.");
            var url = string.IsNullOrEmpty(remoteCatalogUrlPattern) ? catalogUrl : GetPlatformCatalogUrl();
            if (string.IsNullOrEmpty(url))
            {
                LogVerbose("No remote catalog URL. Using the catalog built into the application.");
                CompleteInitialize(null, onComplete, onError);
            }
            else LoadRemoteCatalog(url, onComplete, onError);
        });
    }

    public string GetPlatformCatalogUrl()
    {
        var url = remoteCatalogUrlPattern.Replace("{0}", CurrentPlatform);
        if (url.StartsWith('/')) url = SceneObject.World.Settings.Content.TrimEnd('/') + url;
        LogVerbose($"Platform catalog URL: {url}");
        return url;
    }

    protected override void OnCreated()
    {
        // Every lobby brings a loader. The first one stays, with its state and its listeners.
        if (Instance != null)
        {
            Destroy();
            return;
        }
        SceneSingleton.Replace(this);
        SceneObject.KeepAcrossScenes();
        EnsureAddressablesCache();
    }

    protected override void OnStarted()
    {
        if (!verboseLogging || Instance != this) return;
        Log.Info($"[AddressableSceneLoader] Platform: {CurrentPlatform}");
        Log.Info($"[AddressableSceneLoader] Runtime Path: {Content.RuntimePath}");
    }

    private void LoadRemoteCatalog(string catalogUrl, Action? onComplete, Action<string>? onError)
    {
        LogVerbose($"Loading remote catalog: {catalogUrl}");
        var load = Content.LoadCatalog(catalogUrl);
        load.WhenDone(() =>
        {
            if (load.Failure is not { } failure)
            {
                LogVerbose("Remote catalog loaded successfully.");
                CompleteInitialize(null, onComplete, onError);
                return;
            }
            var message = $"Failed to load remote catalog from {catalogUrl}: {failure.Message}";
            LogError(message);
            LogError($"""
                Troubleshooting:
                  1. Verify the URL exists: {catalogUrl}
                  2. Make sure the content was built for '{CurrentPlatform}'
                  3. Check the server's CORS headers when running in a browser
                  4. Verify the catalog file name matches the build
                """);
            CompleteInitialize(message, onComplete, onError);
        });
    }

    /// <summary>
    /// The program may run for days, and rooms are built anew meanwhile: the service then lacks the old bundles, and the room's
    /// server has the new ones. Without an answer, the catalogs that are known have to do.
    /// </summary>
    private static IEnumerator<Wait> RenewCatalogs()
    {
        foreach (var catalog in Content.Catalogs.ToArray())
        {
            var load = Content.LoadCatalog(catalog.Id, LongestRenewal);
            while (!load.IsDone) yield return Wait.Frame;
        }
    }

    /// <summary>Whichever initialisation ends first answers the queue, and each answers its own caller.</summary>
    private void CompleteInitialize(string? error, Action? onComplete, Action<string>? onError)
    {
        if (error == null)
        {
            IsCatalogLoaded = true;
            FlushInitSuccess();
            Tell(onComplete);
        }
        else
        {
            FlushInitError(error);
            Tell(onError, error);
        }
    }

    private void FlushInitSuccess()
    {
        foreach (var waiting in TakeQueue(_pendingInitComplete)) Tell(waiting);
    }

    private void FlushInitError(string error)
    {
        foreach (var waiting in TakeQueue(_pendingInitError)) Tell(waiting, error);
    }

    /// <summary>The queue is empty before anybody is called, so that a caller can line up again.</summary>
    private T[] TakeQueue<T>(List<T> callbacks)
    {
        var waiting = callbacks.ToArray();
        isInitializing = false;
        _pendingInitComplete.Clear();
        _pendingInitError.Clear();
        return waiting;
    }

    private void ReportError(string sceneAddress, string message, Action<string>? onError)
    {
        OnError.Invoke(sceneAddress, message);
        Tell(onError, message);
    }

    /// <summary>A caller that fails over its answer must not keep the next one waiting.</summary>
    private static void Tell(Action? callback)
    {
        try { callback?.Invoke(); }
        catch (Exception failure) { LogError($"A callback failed. {failure}"); }
    }

    private static void Tell<T>(Action<T>? callback, T answer) => Tell(() => callback?.Invoke(answer));

    private void LogVerbose(string message)
    {
        if (verboseLogging) Log.Info(Prefix + message);
    }

    private static void LogWarning(string message) => Log.Warning(Prefix + message);

    private static void LogError(string message) => Log.Error(Prefix + message);
}
