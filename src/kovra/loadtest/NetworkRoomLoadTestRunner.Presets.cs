using static System.FormattableString;

// The tests that a panel, a launch setting or a benchmark scene can start.
public sealed partial class NetworkRoomLoadTestRunner
{
    public const int BenchmarkModeFull = 0;
    public const int BenchmarkMode5 = 5;
    public const int BenchmarkMode10 = 10;
    public const int BenchmarkMode20 = 20;
    public const int BenchmarkMode100 = 100;
    public const int BenchmarkMode1000 = 1000;
    public const int BenchmarkModeMeeting10 = 10010;
    public const int BenchmarkModeMeeting20 = 10020;
    public const int BenchmarkMode20MoveVoice = 20020;
    public const int BenchmarkModeSoak20_1h = 203600;
    public const int BenchmarkModeSoak40_1h = 403600;
    public const int BenchmarkModeSoak50_1h = 503600;
    public const int BenchmarkModeSoak100_1h = 1003600;
    public const int BenchmarkModeMeeting10_1h = 10103600;
    public const int BenchmarkModeMeeting20_1h = 10203600;
    public const int BenchmarkModeMeeting40_1h = 10403600;
    public const int BenchmarkModeMeeting50_1h = 10503600;

    /// <summary>A code that is none of the above starts the full plan.</summary>
    public void StartClientBenchmarkFromMode(int mode)
    {
        switch (mode)
        {
            case BenchmarkMode5 or BenchmarkMode10 or BenchmarkMode20 or BenchmarkMode100 or BenchmarkMode1000:
                RunSingleBenchmark(mode);
                break;
            case BenchmarkModeMeeting10: RunMeetingBenchmark(10); break;
            case BenchmarkModeMeeting20: RunMeetingBenchmark(20); break;
            case BenchmarkMode20MoveVoice: RunMovementVoiceBenchmark(); break;
            case BenchmarkModeSoak20_1h: RunStressSoakBenchmark(20); break;
            case BenchmarkModeSoak40_1h: RunStressSoakBenchmark(40); break;
            case BenchmarkModeSoak50_1h: RunStressSoakBenchmark(50); break;
            case BenchmarkModeSoak100_1h: RunFullHardStressSoak100(); break;
            case BenchmarkModeMeeting10_1h: RunMeetingSoakBenchmark(10); break;
            case BenchmarkModeMeeting20_1h: RunMeetingSoakBenchmark(20); break;
            case BenchmarkModeMeeting40_1h: RunMeetingSoakBenchmark(40); break;
            case BenchmarkModeMeeting50_1h: RunMeetingSoakBenchmark(50); break;
            default: RunFullBenchmark(); break;
        }
    }

    public void RunFullBenchmark() => RunSteadyBenchmark(playerCounts);
    public void RunSingleBenchmark(int players) => RunSteadyBenchmark([players]);

    private void RunSteadyBenchmark(int[] players) => StartClientBenchmark(new LoadTestPlan(LoadKind.Steady, players)
    {
        SampleSeconds = sampleSeconds,
        WarmupSeconds = warmupSeconds,
    });

    public void RunMeetingBenchmark(int players) => StartClientBenchmark(new LoadTestPlan(LoadKind.Meeting, [players])
    {
        SampleSeconds = meetingSampleSeconds > 0 ? meetingSampleSeconds : sampleSeconds,
        WarmupSeconds = meetingWarmupSeconds >= 0 ? meetingWarmupSeconds : warmupSeconds,
        ReportName = Invariant($"{meetingReportPrefix}-{players}p"),
        Meeting = BuildMeetingSettings(),
    });

    public void RunMeetingSoakBenchmark(int players) => StartClientBenchmark(new LoadTestPlan(LoadKind.Meeting, [players])
    {
        SampleSeconds = meetingSoakDurationSeconds,
        WarmupSeconds = meetingSoakWarmupSeconds,
        ShowsProgress = true,
        ReportName = Invariant($"{meetingReportPrefix}-{players}p-1hr"),
        Meeting = BuildMeetingSettings(),
    });

    public void RunMovementVoiceBenchmark() =>
        RunMovementVoiceBenchmark(movementVoiceTestPlayerCount, movementVoiceTestSampleSeconds, movementVoiceTestWarmupSeconds);

    public void RunMovementVoiceBenchmark(int players, float sample, float warmup)
    {
        if (_running) return;
        voicePacketsPerSecond = movementVoiceTestVoicePacketsPerSecond;
        StartClientBenchmark(new LoadTestPlan(LoadKind.Steady, [players])
        {
            SampleSeconds = sample > 0 ? sample : sampleSeconds,
            WarmupSeconds = warmup >= 0 ? warmup : warmupSeconds,
            Voice = true,
            ReportName = movementVoiceReportFileName,
        });
    }

    public void RunSoakBenchmark() => RunFullHardStressSoak100();

    public void RunSoakBenchmark(int players, float duration, float warmup, string reportName) =>
        StartClientBenchmark(new LoadTestPlan(LoadKind.Soak, [players])
        {
            SampleSeconds = duration,
            WarmupSeconds = warmup,
            Voice = true,
            ReportName = reportName,
        });

    public void RunStressSoakBenchmark(int players)
    {
        if (_running) return;
        if (players >= 100)
        {
            RunFullHardStressSoak100();
            return;
        }
        if (stressSoakVoicePacketsPerSecond > 0) voicePacketsPerSecond = stressSoakVoicePacketsPerSecond;
        RunSoakBenchmark(players, stressSoakDurationSeconds, stressSoakWarmupSeconds, reportName: "");
    }

    public void RunFullHardStressSoak100() => StartClientBenchmark(new LoadTestPlan(LoadKind.Hard, [100])
    {
        SampleSeconds = hardStressDurationSeconds,
        WarmupSeconds = hardStressWarmupSeconds,
        ReportName = hardStressReportFileName,
        Hard = BuildHardStress(withVoice: true, withMovement: true, hardStressVoicePacketsPerSecond,
            Math.Max(0, dynamicHardDefaultBoneNetworkTransforms), boneSyncInterval: 0),
    });

    /// <param name="boneSyncInterval">Seconds; 0 for the usual one.</param>
    /// <param name="reportName">Without it, one that tells the numbers.</param>
    public void RunDynamicHardBenchmark(int players, bool withVoice, bool withMovement, bool oneHour, float voicePacketsPerSecond,
        int boneCount, float boneSyncInterval, string? reportName)
    {
        players = Math.Clamp(players, 1, MostPlayers);
        boneCount = Math.Clamp(boneCount, 0, NetworkLoadTestBot.MaxBoneNetworkTransforms);
        var rate = Math.Max(voicePacketsPerSecond, 1);
        StartClientBenchmark(new LoadTestPlan(LoadKind.Hard, [players])
        {
            SampleSeconds = oneHour ? dynamicHardSoakDurationSeconds : sampleSeconds,
            WarmupSeconds = oneHour ? dynamicHardWarmupSeconds : warmupSeconds,
            ReportName = !string.IsNullOrEmpty(reportName) ? reportName
                : Invariant($"{dynamicHardReportPrefix}-{players}p-v{Digit(withVoice)}-m{Digit(withMovement)}")
                    + Invariant($"-pps{(int)rate}-bones{boneCount}-{LengthName(oneHour)}"),
            Hard = BuildHardStress(withVoice, withMovement, rate, boneCount, boneSyncInterval),
        });
    }

    /// <summary>A meeting in which people may be kept from speaking, or on their seats.</summary>
    public void RunCustomBenchmark(int players, bool withVoice, bool withMovement, bool oneHour)
    {
        players = Math.Clamp(players, 1, MostPlayers);
        var meeting = BuildMeetingSettings();
        if (!withVoice) meeting.ActiveSpeakerRatio = 0;
        if (!withMovement) meeting.MoveRadius = meeting.MoveActiveRatio = 0;
        StartClientBenchmark(new LoadTestPlan(LoadKind.Meeting, [players])
        {
            SampleSeconds = oneHour ? customSoakDurationSeconds : sampleSeconds,
            WarmupSeconds = oneHour ? customSoakWarmupSeconds : warmupSeconds,
            ShowsProgress = oneHour,
            ReportName = Invariant($"{customReportPrefix}-{players}p-v{Digit(withVoice)}-m{Digit(withMovement)}-{LengthName(oneHour)}"),
            Meeting = meeting,
        });
    }

    public MeetingSimulationSettings BuildMeetingSettings() => new()
    {
        SyncInterval = meetingSyncInterval,
        VoicePacketsPerSecond = meetingVoicePacketsPerSecond,
        ActiveSpeakerRatio = meetingActiveSpeakerRatio,
        TalkMinSeconds = meetingTalkMinSeconds,
        TalkMaxSeconds = meetingTalkMaxSeconds,
        SilentMinSeconds = meetingSilentMinSeconds,
        SilentMaxSeconds = meetingSilentMaxSeconds,
        LookJitterDegrees = meetingLookJitterDegrees,
        LookJitterInterval = meetingLookJitterInterval,
        MoveRadius = meetingMoveRadius,
        MoveSpeed = meetingMoveSpeed,
        MoveActiveRatio = meetingMoveActiveRatio,
        WalkMinSeconds = meetingWalkMinSeconds,
        WalkMaxSeconds = meetingWalkMaxSeconds,
        SeatedBetweenWalksMin = meetingSeatedBetweenWalksMin,
        SeatedBetweenWalksMax = meetingSeatedBetweenWalksMax,
    };

    private BenchmarkHardStressMessage BuildHardStress(
        bool withVoice, bool withMovement, float packetsPerSecond, int boneCount, float boneSyncInterval)
    {
        return new BenchmarkHardStressMessage
        {
            enabled = true,
            enableVoice = withVoice,
            enableMovement = withMovement,
            enableBoneStress = boneCount > 0,
            moveSpeed = hardStressMoveSpeed,
            boundsRadius = hardStressBoundsRadius,
            syncInterval = hardStressSyncInterval,
            directionChangeMinSeconds = hardStressDirectionChangeMinSeconds,
            directionChangeMaxSeconds = hardStressDirectionChangeMaxSeconds,
            voicePacketsPerSecond = packetsPerSecond,
            boneNetworkTransformCount = boneCount,
            boneSyncInterval = boneSyncInterval > 0 ? boneSyncInterval : 1 / Math.Max(dynamicHardDefaultBoneSyncHz, 1),
        };
    }

    private static int Digit(bool isOn) => isOn ? 1 : 0;
    private static string LengthName(bool oneHour) => oneHour ? "1hr" : "fast";
}
