using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static System.FormattableString;

// The server's side: the bots, and the requests of test clients. A host's own client calls the same operations directly.
public sealed partial class NetworkRoomLoadTestRunner
{
    public const string Refusal = "Server: this room allows no load tests.";
    public const string MissingTemplate = "Server: the bot template is missing on the server.";
    public const string FailedSpawn = "Server: failed to spawn bots.";

    private const int MostPlayers = 2000;

    /// <summary>A bot speaks once in a frame at most, and rooms may run at 30 frames a second.</summary>
    private const int LeastFramesPerSecond = 50;

    /// <summary>Without it, the shipped one.</summary>
    public Template? botTemplate;

    /// <summary>Metres around this object.</summary>
    public float botSpawnRadius = 20;

    private readonly List<SceneObject> _spawnedBots = [];
    private int _pendingSpawnBoneCount;
    private float _pendingSpawnBoneSyncInterval;

    /// <summary>That of the room without bots.</summary>
    private int? _usualTickRate;

    /// <summary>Whoever asked for the bots. They leave with that client.</summary>
    private NetworkConnection? _askedBy;

    public static int CountHumanPlayers() => NetworkServer.Connections.Count(static connection => connection.Player != null);

    /// <summary>Lets server and clients make bots. False without a template that can be spawned.</summary>
    public bool EnsureBotTemplateRegistered()
    {
        if (botTemplate is not { } template || Find<NetworkManager>() is not { } manager) return false;
        if (!template.Has<NetworkObject>())
        {
            Log.Error($"{LogPrefix}The bot template {template.Name} needs a network identity. Add a NetworkObject to it.");
            return false;
        }
        if (!manager.SpawnableTemplates.Contains(template))
        {
            manager.SpawnableTemplates.Add(template);
            Log.Info($"{LogPrefix}The bot template was added to the templates that the server may spawn.");
        }
        if (NetworkClient.Active) NetworkClient.RegisterTemplate(template);
        return true;
    }

    public void RegisterSpawnTemplates()
    {
        foreach (var template in Find<NetworkManager>()!.SpawnableTemplates) NetworkClient.RegisterTemplate(template);
    }

    /// <summary>All of them, or none.</summary>
    public bool TrySpawnBots(int count)
    {
        if (count > 0)
        {
            _usualTickRate ??= NetworkServer.TickRate;
            NetworkServer.TickRate = Math.Max(NetworkServer.TickRate, LeastFramesPerSecond);
        }
        for (var i = 0; i < count; i++)
        {
            try
            {
                var bot = CreateBotInstance(i);
                _spawnedBots.Add(bot);
                NetworkServer.Spawn(bot);
            }
            catch (Exception failure)
            {
                Log.Error($"{LogPrefix}Spawn failed at bot {i}: {failure.Message}");
                ClearBots();
                return false;
            }
        }
        return true;
    }

    public void ClearBots()
    {
        for (var i = _spawnedBots.Count - 1; i >= 0; i--)
        {
            if (!_spawnedBots[i].Exists()) continue;
            if (NetworkServer.Active && _spawnedBots[i].Find<NetworkObject>() is { } networked) NetworkServer.Destroy(networked);
            else _spawnedBots[i].Destroy();
        }
        _spawnedBots.Clear();
        _askedBy = null;
        NetworkServer.TickRate = _usualTickRate ?? NetworkServer.TickRate;
        _usualTickRate = null;
    }

    public void ApplyVoiceLoadOnBots(bool enabled, float packetsPerSecond)
    {
        foreach (var bot in Bots) bot.SetVoiceLoadTestActive(enabled, packetsPerSecond > 0 ? packetsPerSecond : voicePacketsPerSecond);
    }

    public void ApplyMeetingSimulationOnBots(bool enabled, MeetingSimulationSettings settings)
    {
        foreach (var bot in Bots) bot.SetMeetingSimulation(enabled, settings);
    }

    public void ApplyHardStressOnBots(BenchmarkHardStressMessage message)
    {
        foreach (var bot in Bots)
        {
            bot.ApplyHardStressProfile(message.moveSpeed, message.boundsRadius, message.syncInterval,
                message.directionChangeMinSeconds, message.directionChangeMaxSeconds, message.enabled && message.enableMovement,
                message.enabled && message.enableVoice, message.voicePacketsPerSecond, message.enabled && message.enableBoneStress);
        }
    }

    private IEnumerable<NetworkLoadTestBot> Bots =>
        _spawnedBots.Where(static bot => bot.Exists()).Select(static bot => bot.Find<NetworkLoadTestBot>()).OfType<NetworkLoadTestBot>();

    private void OnBenchmarkSpawn(NetworkConnection asker, BenchmarkSpawnMessage message)
    {
        if (!Allows(asker)) return;
        var players = Math.Clamp(message.playerCount, 1, MostPlayers);
        if (!EnsureBotTemplateRegistered())
        {
            Answer(asker, MissingTemplate);
            return;
        }
        var count = SpawnBotsFor(players, message.boneNetworkTransformCount, message.boneSyncInterval, out var bones);
        _askedBy = asker;
        var perBot = bones > 0 ? Invariant($" + {bones} bone NTs/bot") : "";
        Answer(asker, count is { } spawned ? Invariant($"Server: spawned {spawned} bots for {players}p{perBot}.") : FailedSpawn);
    }

    /// <summary>In place of those who are there. Null when it failed.</summary>
    private int? SpawnBotsFor(int players, int boneCount, float boneSyncInterval, out int bones)
    {
        ClearBots();
        bones = _pendingSpawnBoneCount = Math.Clamp(boneCount, 0, NetworkLoadTestBot.MaxBoneNetworkTransforms);
        _pendingSpawnBoneSyncInterval = boneSyncInterval > 0 ? boneSyncInterval : hardStressSyncInterval;
        var count = Math.Max(0, players - CountHumanPlayers());
        var succeeded = TrySpawnBots(count);
        _pendingSpawnBoneCount = 0;
        return succeeded ? count : null;
    }

    private void OnBenchmarkClearBots(NetworkConnection asker, BenchmarkClearBotsMessage message)
    {
        if (!Allows(asker)) return;
        ClearBots();
        Answer(asker, "Server: bots cleared.");
    }

    private void OnBenchmarkVoiceLoad(NetworkConnection asker, BenchmarkVoiceLoadMessage message)
    {
        if (!Allows(asker)) return;
        ApplyVoiceLoadOnBots(message.enabled, message.packetsPerSecond);
        Answer(asker, message.enabled ? Invariant($"Server: stress voice ON ({message.packetsPerSecond:F0} pkt/s per bot).")
            : "Server: stress voice OFF.");
    }

    private void OnBenchmarkMeetingSim(NetworkConnection asker, BenchmarkMeetingSimMessage message)
    {
        if (!Allows(asker)) return;
        ApplyMeetingSimulationOnBots(message.enabled, MessageToMeetingSettings(message));
        var (speakers, walkers) = (message.activeSpeakerRatio * 100, message.moveActiveRatio * 100);
        var rate = 1 / Math.Max(message.syncInterval, 0.001f);
        Answer(asker, message.enabled
            ? Invariant($"Server: meeting sim ON (~{speakers:F0}% speakers, ~{walkers:F0}% walkers, {rate:F0} Hz).")
            : "Server: meeting sim OFF.");
    }

    private void OnBenchmarkHardStress(NetworkConnection asker, BenchmarkHardStressMessage message)
    {
        if (!Allows(asker)) return;
        ApplyHardStressOnBots(message);
        var bones = message.enableBoneStress ? message.boneNetworkTransformCount : 0;
        Answer(asker, message.enabled
            ? Invariant($"Server: HARD stress ON (move={OnOrOff(message.enableMovement)}, voice={OnOrOff(message.enableVoice)} ")
                + Invariant($"@{message.voicePacketsPerSecond:F0}pps, bones={bones}, {message.moveSpeed:F1}m/s).")
            : "Server: HARD stress OFF.");
    }

    /// <summary>Anybody could otherwise fill a meeting with bots by one message.</summary>
    private bool Allows(NetworkConnection asker)
    {
        var allows = SceneObject.World.Settings.LoadTest;
        if (!allows) Answer(asker, Refusal);
        return allows;
    }

    private static void Answer(NetworkConnection asker, string status) => asker.Send(new BenchmarkStatusMessage { message = status });

    private void ClearBotsOfLostClient()
    {
        if (_askedBy is { IsOpen: false }) ClearBots();
    }

    private SceneObject CreateBotInstance(int number)
    {
        // Each stands nearer to the first one, however many there will be.
        var (sin, cos) = MathF.SinCos(MathF.Tau * number / (number + 1));
        var place = Transform.Position + botSpawnRadius * new Vector3(cos, 0, sin);
        var bot = botTemplate!.Instantiate(place, Quaternion.Identity);
        bot.Name = $"LoadTestBot_{number}";
        if (bot.Find<NetworkTransform>()?.Target is { } target && target != bot.Transform)
        {
            target.Position = place;
            bot.Transform.Position = place;
        }
        if (_pendingSpawnBoneCount > 0)
            bot.Find<NetworkLoadTestBot>()?.PrepareBoneNetworkTransforms(_pendingSpawnBoneCount, _pendingSpawnBoneSyncInterval);
        return bot;
    }

    private static string OnOrOff(bool isOn) => isOn ? "ON" : "OFF";
}
