using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Measures what a room holds. On a test client it goes through growing numbers of people and writes a report; on the room
/// server it fills the room with bots, if the server's own launch settings allow that.
/// </summary>
[OnlyOne, Requires(typeof(NetworkManager))]
public sealed partial class NetworkRoomLoadTestRunner : Behaviour, IDebugPanel
{
    private const string LogPrefix = "[NetworkRoomLoadTest] ";

    private bool _serverHandlersRegistered;
    private bool _clientHandlersRegistered;

    protected override void OnCreated()
    {
        // Every room has a runner, and its guests shall not see a panel for that.
        var settings = SceneObject.World.Settings;
        showGui = showGui && settings.LoadTest;
        if (settings.LoadTest) BotTone.WarmUp();
        if (showGui) (Find<LatencyReadout>() ?? SceneObject.Add<LatencyReadout>()).Enabled = true;
        InitializePanel();
        LoadBenchmarkApiSettings();
    }

    protected override void OnEnabled() => NetworkClient.OnConnected.AddListener(RegisterTemplates);

    protected override void OnDisabled() => NetworkClient.OnConnected.RemoveListener(RegisterTemplates);

    protected override void OnStarted()
    {
        botTemplate ??= Resources.Shipped.Load<Template>("NetworkLoadTestBot");
        RegisterTemplates();
    }

    protected override void Tick()
    {
        RegisterHandlers();
        ClearBotsOfLostClient();
        WatchRun();
    }

    protected override void OnDestroyed()
    {
        if (NetworkServer.Active) ClearBots();
        if (_serverHandlersRegistered)
        {
            NetworkServer.UnregisterHandler<BenchmarkSpawnMessage>();
            NetworkServer.UnregisterHandler<BenchmarkClearBotsMessage>();
            NetworkServer.UnregisterHandler<BenchmarkVoiceLoadMessage>();
            NetworkServer.UnregisterHandler<BenchmarkMeetingSimMessage>();
            NetworkServer.UnregisterHandler<BenchmarkHardStressMessage>();
        }
        if (_clientHandlersRegistered) NetworkClient.UnregisterHandler<BenchmarkStatusMessage>();
    }

    private void RegisterHandlers()
    {
        if (NetworkServer.Active && !_serverHandlersRegistered)
        {
            NetworkServer.RegisterHandler<BenchmarkSpawnMessage>(OnBenchmarkSpawn);
            NetworkServer.RegisterHandler<BenchmarkClearBotsMessage>(OnBenchmarkClearBots);
            NetworkServer.RegisterHandler<BenchmarkVoiceLoadMessage>(OnBenchmarkVoiceLoad);
            NetworkServer.RegisterHandler<BenchmarkMeetingSimMessage>(OnBenchmarkMeetingSim);
            NetworkServer.RegisterHandler<BenchmarkHardStressMessage>(OnBenchmarkHardStress);
            _serverHandlersRegistered = true;
        }
        if (NetworkClient.Active && !_clientHandlersRegistered)
        {
            NetworkClient.RegisterHandler<BenchmarkStatusMessage>(OnBenchmarkStatus);
            _clientHandlersRegistered = true;
        }
    }

    private void RegisterTemplates()
    {
        EnsureBotTemplateRegistered();
        if (NetworkClient.Active) RegisterSpawnTemplates();
    }
}
