using Kovra.Engine;
using Kovra.Netcode;
using static System.FormattableString;

// The test client's side: step by step through a plan, and the report at its end.
public sealed partial class NetworkRoomLoadTestRunner
{
    private const int Crowd = 50, LargeCrowd = 500;
    private const float CrowdSettleSeconds = 5, LargeCrowdSettleSeconds = 15;

    private bool _running;
    private Routine? _measuring;
    private BenchmarkReport? _clientReport;
    private string? _lastReportPath;
    private string? _lastError;
    private string _clientStatus = "";
    private bool _hasStartedByItself;
    private bool _hasMeasuredAll;

    // The newest sample, for the panel.
    private float _liveFps;
    private float _livePingMs;
    private int _liveBuffer;
    private float _soakElapsedSeconds;
    private float _soakTotalSeconds;
    private bool _showRunProgress;

    [NotInScenes] public bool IsRunning => _running;

    /// <summary>The page of the last report that was written.</summary>
    [NotInScenes] public string? LastReportPath => _lastReportPath;

    /// <summary>Why nothing was started, or why there is no report.</summary>
    [NotInScenes] public string? LastError => _lastError;
    [NotInScenes] public string Status => _clientStatus;

    private static bool IsHost => NetworkServer.Active;

    private void StartClientBenchmark(LoadTestPlan plan)
    {
        if (_running) return;
        if (!NetworkClient.Connected)
        {
            _lastError = "Connect to the server as a client first.";
            Log.Warning(LogPrefix + _lastError);
            return;
        }
        _lastError = null;
        _running = true;
        StartRoutine(RunClientBenchmarkRoutine(plan));
    }

    private IEnumerator<Wait> RunClientBenchmarkRoutine(LoadTestPlan plan)
    {
        try
        {
            _showRunProgress = plan.ShowsProgress;
            _clientReport = new BenchmarkReport
            {
                scene = SceneObject.World.Scenes.Active.Name,
                platform = $"{DevicePlatform.Running} (client)",
                transport = NetworkClient.TransportName is { Length: > 0 } name ? name : "unknown",
                capturedAtUtc = Invariant($"{DateTime.UtcNow:o}"),
            };
            _measuring = StartRoutine(MeasureTiers(plan, _clientReport));
            yield return Wait.For(_measuring);
            yield return Wait.For(FinishReport(_clientReport, plan.ReportName));
            _hasMeasuredAll = _lastReportPath != null && _clientReport.trouble == null;
        }
        finally
        {
            (_running, _clientReport) = (false, null);
            (_soakElapsedSeconds, _soakTotalSeconds, _showRunProgress) = (0, 0, false);
            NetworkVoiceChat.SetLocalLoadTestSyntheticTransmit(false);
        }
    }

    private IEnumerator<Wait> MeasureTiers(LoadTestPlan plan, BenchmarkReport report)
    {
        foreach (var players in plan.PlayerCounts) yield return Wait.For(MeasureTier(plan, players, report));
    }

    /// <summary>What was measured until then becomes the report.</summary>
    private void BreakOff(string reason)
    {
        if (_measuring is not { HasEnded: false }) return;
        Log.Warning($"{LogPrefix}The test has ended early. {reason}");
        _clientReport!.trouble = reason;
        _clientReport.tiers.RemoveAll(static tier => tier.samples.Count == 0);
        _measuring.Stop();
    }

    private void WatchRun()
    {
        // Its samples would go on, of an empty room.
        if (!NetworkClient.Connected) BreakOff("The connection to the server was lost.");
        if (SceneObject.World.Settings.LoadTestRun is not { } mode) return;
        var isIn = NetworkClient.Ready && (NetworkClient.LocalPlayer != null || Find<NetworkManager>() is { AutoCreatePlayer: false });
        if (!_hasStartedByItself && isIn)
        {
            _hasStartedByItself = true;
            StartClientBenchmarkFromMode(mode);
        }
        else if (_hasStartedByItself && !_running) EndProgram();
    }

    private void EndProgram()
    {
        if (!_hasMeasuredAll) Log.Error($"{LogPrefix}The test was not finished. {_lastError ?? _clientStatus}");
        SceneObject.World.MainLoop.Quit(_hasMeasuredAll ? 0 : 1);
    }

    private void OnBenchmarkStatus(BenchmarkStatusMessage answer)
    {
        _clientStatus = answer.message ?? "";
        if (answer.message == Refusal) BreakOff(Refusal);
        else if (answer.message is MissingTemplate or FailedSpawn) _clientReport?.trouble = answer.message;
    }

    // ---- one step ----

    private IEnumerator<Wait> MeasureTier(LoadTestPlan plan, int players, BenchmarkReport report)
    {
        var hasVoice = HasVoice(plan);
        Log.Info(LogPrefix + Invariant($"Client tier {players} players") + Describe(plan, hasVoice));
        _clientStatus = SpawningStatus(plan, players);
        yield return Wait.For(RequestSpawn(players, plan.Hard));
        if (plan.Kind == LoadKind.Meeting) yield return Wait.For(RequestMeeting(true, plan.Meeting));
        if (plan.Kind == LoadKind.Hard) yield return Wait.For(RequestHardStress(plan.Hard));
        yield return Wait.RealSeconds(GetSpawnSettleSeconds(players));
        var speaksToo = hasVoice && plan.Kind != LoadKind.Meeting;
        if (plan.Kind == LoadKind.Hard) NetworkVoiceChat.SetLocalLoadTestSyntheticTransmit(speaksToo);
        yield return Wait.RealSeconds(plan.WarmupSeconds);

        var tier = new BenchmarkTierResult { playerCount = players, voiceLoadTest = hasVoice };
        yield return Wait.For(CaptureTierScreenshotRoutine(tier));

        (_soakElapsedSeconds, _soakTotalSeconds) = (0, plan.SampleSeconds);
        _clientStatus = SamplingStatus(plan, players);
        if (speaksToo && plan.Kind != LoadKind.Hard)
        {
            yield return Wait.For(RequestVoice(true));
            NetworkVoiceChat.SetLocalLoadTestSyntheticTransmit(true);
        }
        report.tiers.Add(tier);
        yield return Wait.For(SampleTierRoutine(tier, plan.SampleSeconds));
        if (speaksToo) NetworkVoiceChat.SetLocalLoadTestSyntheticTransmit(false);
        if (plan.Kind == LoadKind.Meeting) yield return Wait.For(RequestMeeting(false, plan.Meeting));
        else if (plan.Kind == LoadKind.Hard) yield return Wait.For(RequestHardStress(AtRest(plan.Hard)));
        else if (hasVoice) yield return Wait.For(RequestVoice(false));

        Log.Info(LogPrefix + Invariant($"Client {players}p → FPS {tier.fpsAvg:F1} | ping {tier.pingMsAvg:F1}ms | ")
            + Invariant($"buffer {tier.snapshotBufferAvg:F1} | in {tier.clientRecvKiBAvg:F1} KiB/s") + VoiceRemark(plan, hasVoice));
        yield return Wait.For(RequestClear());
        yield return Wait.RealSeconds(cooldownSeconds);
    }

    private static BenchmarkHardStressMessage AtRest(BenchmarkHardStressMessage hard) =>
        hard with { enabled = false, enableVoice = false, enableMovement = false, enableBoneStress = false };

    private bool HasVoice(LoadTestPlan plan) => plan.Kind switch
    {
        LoadKind.Meeting => plan.Meeting.ActiveSpeakerRatio > 0,
        LoadKind.Hard => plan.Hard.enableVoice,
        _ => plan.Voice ?? includeVoiceLoadTest,
    };

    private float GetSpawnSettleSeconds(int players) => players switch
    {
        >= LargeCrowd => Math.Max(spawnSettleSeconds, LargeCrowdSettleSeconds),
        >= Crowd => Math.Max(spawnSettleSeconds, CrowdSettleSeconds),
        _ => spawnSettleSeconds,
    };

    private IEnumerator<Wait> CaptureTierScreenshotRoutine(BenchmarkTierResult tier)
    {
        if (!captureTierScreenshots || SceneObject.World.Settings.Display == DisplayKind.None) yield break;
        var showedGui = showGui;
        showGui = false;
        try
        {
            yield return Wait.EndOfFrame;
            tier.screenshotPng = TryCapture();
        }
        finally { showGui = showedGui; }
    }

    private static byte[]? TryCapture()
    {
        try { return Screen.Current.Capture() is { } picture ? PictureFile.ToPng(picture) : null; }
        catch (Exception failure)
        {
            Log.Warning($"{LogPrefix}Screenshot failed: {failure.Message}");
            return null;
        }
    }

    private IEnumerator<Wait> SampleTierRoutine(BenchmarkTierResult tier, float duration)
    {
        var (begun, heard) = (Time.UnscaledNow, NetworkLoadTestBot.VoicePacketsHeard);
        var bots = Math.Max(1, Search.All<NetworkLoadTestBot>().Count);
        var bandwidth = new BandwidthTracker();
        while (Time.UnscaledNow < begun + duration)
        {
            yield return Wait.RealSeconds(1);
            var sample = new BenchmarkSample
            {
                t = tier.samples.Count,
                fps = 1 / Math.Max(Time.UnscaledDelta, 0.0001f),
                pingMs = NetworkClock.RoundTrip * 1000,
                jitterMs = NetworkClock.RoundTripVariance * 1000,
                snapshotBuffer = NetworkClient.BufferedSnapshots,
                serverSentKiB = bandwidth.ConsumeServerBytes() / 1024f,
                clientRecvKiB = bandwidth.ConsumeClientBytes() / 1024f,
                connections = IsHost ? NetworkServer.Connections.Count : tier.playerCount,
            };
            tier.Add(sample);
            tier.voicePacketsPerSecond = (float)((NetworkLoadTestBot.VoicePacketsHeard - heard) / (Time.UnscaledNow - begun) / bots);
            (_liveFps, _livePingMs, _liveBuffer) = (sample.fps, sample.pingMs, sample.snapshotBuffer);
            _soakElapsedSeconds = tier.samples.Count;
        }
    }

    // ---- what the server is asked for ----

    private IEnumerator<Wait> RequestSpawn(int players, BenchmarkHardStressMessage hard)
    {
        var boneSyncInterval = hard.boneSyncInterval > 0 ? hard.boneSyncInterval : hardStressSyncInterval;
        if (!IsHost)
        {
            NetworkClient.Send(new BenchmarkSpawnMessage
            {
                playerCount = players,
                boneNetworkTransformCount = hard.boneNetworkTransformCount,
                boneSyncInterval = boneSyncInterval,
            });
            yield return Wait.RealSeconds(0.25f);
            yield break;
        }
        if (!EnsureBotTemplateRegistered()) _lastError = "The bot template is missing on the host.";
        else if (SpawnBotsFor(players, hard.boneNetworkTransformCount, boneSyncInterval, out _) == null) _lastError = FailedSpawn;
        yield return Wait.Frame;
    }

    private IEnumerator<Wait> RequestClear()
    {
        if (IsHost) ClearBots();
        else NetworkClient.Send(default(BenchmarkClearBotsMessage));
        yield return IsHost ? Wait.Frame : Wait.RealSeconds(0.1f);
    }

    private IEnumerator<Wait> RequestVoice(bool isOn)
    {
        if (IsHost) ApplyVoiceLoadOnBots(isOn, voicePacketsPerSecond);
        else NetworkClient.Send(new BenchmarkVoiceLoadMessage { enabled = isOn, packetsPerSecond = voicePacketsPerSecond });
        yield return IsHost ? Wait.Frame : Wait.RealSeconds(0.15f);
    }

    private IEnumerator<Wait> RequestMeeting(bool isOn, MeetingSimulationSettings settings)
    {
        if (IsHost) ApplyMeetingSimulationOnBots(isOn, settings);
        else NetworkClient.Send(MeetingSettingsToMessage(isOn, settings));
        yield return IsHost ? Wait.Frame : Wait.RealSeconds(0.15f);
    }

    private IEnumerator<Wait> RequestHardStress(BenchmarkHardStressMessage request)
    {
        if (IsHost) ApplyHardStressOnBots(request);
        else NetworkClient.Send(request);
        yield return IsHost ? Wait.Frame : Wait.RealSeconds(0.2f);
    }

    // ---- words for the panel and the log ----

    private static string Describe(LoadTestPlan plan, bool hasVoice) => plan.Kind switch
    {
        LoadKind.Hard => Invariant($" (HARD {plan.SampleSeconds:F0}s — move={OnOrOff(plan.Hard.enableMovement)} ")
            + Invariant($"voice={OnOrOff(hasVoice)}@{plan.Hard.voicePacketsPerSecond:F0}pps bones={plan.Hard.boneNetworkTransformCount})"),
        LoadKind.Meeting when plan.ShowsProgress => Invariant($" (meeting soak {plan.SampleSeconds:F0}s — seated + VAD voice)"),
        LoadKind.Meeting => " (realistic meeting — seated + VAD voice)",
        LoadKind.Soak => Invariant($" (stress soak {plan.SampleSeconds:F0}s — movement + voice + network)"),
        _ => hasVoice ? " (movement + voice)" : "",
    };

    private static string SpawningStatus(LoadTestPlan plan, int players) => plan.Kind switch
    {
        LoadKind.Hard => Invariant($"HARD {players}p — spawn (v={OnOrOff(plan.Hard.enableVoice)}@{plan.Hard.voicePacketsPerSecond:F0} ")
            + Invariant($"m={OnOrOff(plan.Hard.enableMovement)} bones={plan.Hard.boneNetworkTransformCount})..."),
        LoadKind.Meeting => Invariant($"Meeting sim {players}p — spawning bots (seated + room walks)..."),
        LoadKind.Soak => Invariant($"Stress soak {players}p — spawning bots (movement + voice)..."),
        _ => Invariant($"Loading {players} players on server..."),
    };

    private static string SamplingStatus(LoadTestPlan plan, int players) => plan.Kind switch
    {
        LoadKind.Hard => Invariant($"HARD {players}p — sampling ({plan.SampleSeconds:F0}s)..."),
        LoadKind.Meeting when plan.ShowsProgress => Invariant($"Meeting soak {players}p — sampling ({plan.SampleSeconds:F0}s)..."),
        LoadKind.Meeting => Invariant($"Meeting sim {players}p — sampling..."),
        LoadKind.Soak => Invariant($"Stress soak {players}p — sampling network metrics..."),
        _ => Invariant($"Sampling {players} players on this client..."),
    };

    private static string VoiceRemark(LoadTestPlan plan, bool hasVoice) => (plan.Kind, hasVoice) switch
    {
        (LoadKind.Hard, _) => $" | HARD voice {OnOrOff(hasVoice)}",
        (LoadKind.Meeting, true) => " | meeting voice",
        (_, true) => " | voice load ON",
        _ => "",
    };

    /// <summary>What the transport has carried since the last question.</summary>
    private sealed class BandwidthTracker
    {
        private long _serverSentBytes = NetworkServer.BytesSent;
        private long _clientRecvBytes = NetworkClient.BytesReceived;

        public long ConsumeServerBytes() => Consume(ref _serverSentBytes, NetworkServer.BytesSent);
        public long ConsumeClientBytes() => Consume(ref _clientRecvBytes, NetworkClient.BytesReceived);

        private static long Consume(ref long before, long now)
        {
            var difference = now - before;
            before = now;
            return difference;
        }
    }
}
