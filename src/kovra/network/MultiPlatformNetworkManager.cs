using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The one network manager of a room. It keeps the scene's objects for this kind of device, starts the server or connects
/// the client, gives each client the player of its kind, and passes on all that happens as events.
/// </summary>
public partial class MultiPlatformNetworkManager : NetworkManager
{
    /// <summary>What one kind of device gets in a room.</summary>
    public sealed class PlatformPlayerTemplate
    {
        public CustomRuntimePlatform runtimePlatform;
        public Template? playerTemplate;

        /// <summary>Exist on this kind of device alone.</summary>
        public SceneObject? platformObjects;
    }

    /// <summary>Without it, a client is the host of its own room instead of connecting to the one that the lobby chose.</summary>
    public bool useSessionConnection = true;

    /// <summary>In a scene, the kind that an editor plays; once the manager is created, the kind of this process.</summary>
    public CustomRuntimePlatform runtimePlatform = CustomRuntimePlatform.WindowsPlayer;

    /// <summary>The first row of a kind says which player it gets.</summary>
    public List<PlatformPlayerTemplate> runtimePlatforms = [];

    public static new MultiPlatformNetworkManager? singleton => NetworkManager.singleton as MultiPlatformNetworkManager;

    public event Action? OnStartAction;
    public event Action? OnDestroyAction;
    public event Action? OnApplicationQuitAction;
    public event Action? OnStartHostAction;
    public event Action? OnStopHostAction;

    private static bool IsHeadless => World.Current.Settings.Device == DeviceKind.Server;

    public static bool ShouldAutoStartLocalHost() => singleton is { useSessionConnection: false } && !IsHeadless;

    public void StartLocalHost()
    {
        if (NetworkServer.Active && NetworkClient.Active)
        {
            Log.Info("[MultiPlatformNetworkManager] Local host already running (server + client).");
            return;
        }
        StopClient();
        StopServer();
        NetworkAddress = "localhost";
        Log.Info("[MultiPlatformNetworkManager] useSessionConnection=false → StartHost() (start server + join as client)");
        StartHost();
    }

    /// <summary>Stops whatever runs. The manager stays and can start again.</summary>
    public void Disconnect()
    {
        Log.Info("[MultiPlatformNetworkManager] Disconnect requested");
        if (NetworkServer.Active && NetworkClient.Started)
        {
            StopHost();
            Log.Info("Stopped Host");
        }
        else if (NetworkClient.Started)
        {
            StopClient();
            Log.Info("Stopped Client");
        }
        else if (NetworkServer.Active)
        {
            StopServer();
            Log.Info("Stopped Server");
        }
    }

    public override void OnStartHost() => OnStartHostAction?.Invoke();
    public override void OnStopHost() => OnStopHostAction?.Invoke();

    protected override void OnCreated()
    {
        base.OnCreated();
        Log.Info($"Platform: {DevicePlatform.Reported}");
        Config.currentRuntimePlatform = runtimePlatform = DevicePlatform.Detect(runtimePlatform);
        KeepOwnPlatformObjects();
        SpawnableTemplates.AddRange(runtimePlatforms.Select(row => row.playerTemplate).OfType<Template>().Distinct());
        OnStartAction += OnStartedActionHandler;
        Log.Info($"NetworkManager created in scene: {SceneObject.World.Scenes.Active.Name}");
        Log.Info($"NetworkManager object: {Name}, persistent: {SceneObject.Scene == SceneObject.World.Scenes.Persistent}");
        DisableNetworkDebugUi();
    }

    /// <summary>The next scene says which players there are in it; one that says nothing keeps those of the former.</summary>
    protected override void OnHandOver(NetworkManager running)
    {
        if (running is not MultiPlatformNetworkManager live || runtimePlatforms.Count == 0) return;
        live.runtimePlatforms = runtimePlatforms;
        var templates = SpawnableTemplates.Concat(runtimePlatforms.Select(row => row.playerTemplate).OfType<Template>());
        live.SpawnableTemplates = [.. live.SpawnableTemplates.Union(templates)];
    }

    protected override void OnStarted()
    {
        OnStartAction?.Invoke();
        if (NetworkServer.Active) ListenForPlatforms();
        if (IsHeadless) StartHeadlessServer();
        if (ShouldAutoStartLocalHost()) StartRoutine(StartLocalHostAfterSceneReady());
    }

    protected override void OnApplicationQuit()
    {
        OnApplicationQuitAction?.Invoke();
        base.OnApplicationQuit();
    }

    protected override void OnDestroyed()
    {
        OnDestroyAction?.Invoke();
        // Stopping the server takes its handler away. A second manager, which never ran, leaves that of the first alone.
        base.OnDestroyed();
        if (!SceneObject.World.IsQuitting) LogDestruction();
    }

    /// <summary>Several kinds may share their objects: those stay when any of their rows is ours.</summary>
    private void KeepOwnPlatformObjects()
    {
        foreach (var rows in runtimePlatforms.Where(row => row.platformObjects.Exists()).GroupBy(row => row.platformObjects!))
        {
            if (rows.Any(row => row.runtimePlatform == runtimePlatform)) rows.Key.ActiveSelf = true;
            else rows.Key.Destroy();
        }
    }

    private void DisableNetworkDebugUi()
    {
        foreach (var readout in SceneObject.FindAllInChildren<LatencyReadout>(alsoInactive: true)) readout.Enabled = false;
    }

    private IEnumerator<Wait> StartLocalHostAfterSceneReady()
    {
        yield return Wait.Frame;
        if (!useSessionConnection) StartLocalHost();
    }

    private static void OnStartedActionHandler() => Log.Info("NewNetworkManagerWithActions.OnStartAction invoked");

    /// <summary>A session ends with its manager, so the log tells who destroyed it and what was going on.</summary>
    private void LogDestruction()
    {
        var world = SceneObject.World;
        Log.Error(string.Join("; ",
        [
            "NetworkManager destroyed!",
            $"Scene being loaded: {world.Scenes.Active.Name}",
            $"Frame count: {world.Clock.Frame}",
            .. world.Scenes.Loaded.Select((scene, i) => $"Loaded scene {i}: {scene.Name} (isLoaded: {scene.IsLoaded})"),
            $"NetworkManager destroyed! Stack trace:\n{Environment.StackTrace}",
        ]));
    }
}
