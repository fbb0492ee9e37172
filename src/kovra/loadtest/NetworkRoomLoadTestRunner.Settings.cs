// What a scene can set. Times are seconds, lengths metres.
public sealed partial class NetworkRoomLoadTestRunner
{
    /// <summary>People in the room, step by step.</summary>
    public int[] playerCounts = [5, 10, 20];
    public float warmupSeconds = 5;
    public float sampleSeconds = 15;
    public float cooldownSeconds = 2;

    /// <summary>Between the arrival of the bots and the warm-up; a crowd gets longer.</summary>
    public float spawnSettleSeconds = 1;

    public bool includeVoiceLoadTest = true;
    public float voicePacketsPerSecond = 50;

    // An hour of walking and talking
    public float stressSoakDurationSeconds = 3600;
    public float stressSoakWarmupSeconds = 60;
    public float stressSoakVoicePacketsPerSecond = 50;

    // The hardest: a hundred who run, talk and swing their limbs
    public float hardStressVoicePacketsPerSecond = 50;
    public float hardStressMoveSpeed = 4.5f;
    public float hardStressBoundsRadius = 30;
    public float hardStressSyncInterval = 0.033f;
    public float hardStressDirectionChangeMinSeconds = 0.4f;
    public float hardStressDirectionChangeMaxSeconds = 1.2f;
    public float hardStressDurationSeconds = 3600;
    public float hardStressWarmupSeconds = 60;
    public string hardStressReportFileName = "network-room-full-hard-stress-100p-1hr";

    // The same with numbers from the panel
    public int dynamicHardDefaultPlayerCount = 100;
    public bool dynamicHardDefaultVoice = true;
    public bool dynamicHardDefaultMovement = true;
    public float dynamicHardDefaultVoicePacketsPerSecond = 50;

    /// <summary>Further moving parts of each bot; 0 for none.</summary>
    public int dynamicHardDefaultBoneNetworkTransforms = 16;
    public float dynamicHardDefaultBoneSyncHz = 30;
    public float dynamicHardSoakDurationSeconds = 3600;
    public float dynamicHardWarmupSeconds = 60;
    public string dynamicHardReportPrefix = "network-room-dynamic-hard";

    // Twenty who walk and talk
    public int movementVoiceTestPlayerCount = 20;

    /// <summary>0 takes <see cref="sampleSeconds"/>.</summary>
    public float movementVoiceTestSampleSeconds;

    /// <summary>Below 0 it is <see cref="warmupSeconds"/>.</summary>
    public float movementVoiceTestWarmupSeconds = -1;
    public float movementVoiceTestVoicePacketsPerSecond = 50;
    public string movementVoiceReportFileName = "network-room-20p-move-voice-benchmark";

    // A meeting; see MeetingSimulationSettings
    public float meetingSyncInterval = 0.05f;
    public float meetingVoicePacketsPerSecond = 50;
    public float meetingActiveSpeakerRatio = 0.3f;
    public float meetingTalkMinSeconds = 3;
    public float meetingTalkMaxSeconds = 12;
    public float meetingSilentMinSeconds = 8;
    public float meetingSilentMaxSeconds = 25;
    public float meetingLookJitterDegrees = 8;
    public float meetingLookJitterInterval = 0.33f;
    public float meetingMoveRadius = 5;
    public float meetingMoveSpeed = 2.2f;
    public float meetingMoveActiveRatio = 0.35f;
    public float meetingWalkMinSeconds = 5;
    public float meetingWalkMaxSeconds = 18;
    public float meetingSeatedBetweenWalksMin = 8;
    public float meetingSeatedBetweenWalksMax = 28;

    /// <summary>0 takes <see cref="sampleSeconds"/>.</summary>
    public float meetingSampleSeconds;

    /// <summary>Below 0 it is <see cref="warmupSeconds"/>.</summary>
    public float meetingWarmupSeconds = -1;
    public string meetingReportPrefix = "network-room-meeting";
    public float meetingSoakDurationSeconds = 3600;
    public float meetingSoakWarmupSeconds = 60;

    // A meeting with numbers from the panel
    public int customDefaultPlayerCount = 20;
    public bool customDefaultVoice = true;
    public bool customDefaultMovement = true;
    public float customSoakDurationSeconds = 3600;
    public float customSoakWarmupSeconds = 60;
    public string customReportPrefix = "network-room-custom";

    /// <summary>Whether clients see the panel, if they were started for load tests.</summary>
    public bool showGui = true;
    public bool captureTierScreenshots = true;
    public bool exportOnComplete = true;
    public string reportFileName = "network-room-benchmark";

    // What the manager of a benchmark scene sets.

    public void ConfigureStressSoakTest(float duration, float warmup, float packetsPerSecond)
    {
        (stressSoakDurationSeconds, stressSoakWarmupSeconds) = (duration, warmup);
        if (packetsPerSecond > 0) stressSoakVoicePacketsPerSecond = packetsPerSecond;
    }

    /// <param name="playerCount">The run itself is told.</param>
    public void ConfigureSoakTest(int playerCount, float duration, float warmup, float packetsPerSecond) =>
        ConfigureStressSoakTest(duration, warmup, packetsPerSecond);

    /// <summary>Numbers that are not above 0 change nothing, except a warm-up of 0.</summary>
    public void ConfigureHardStressSoak100(float duration, float warmup, float packetsPerSecond, float moveSpeed, float boundsRadius,
        float syncInterval, float directionChangeMin, float directionChangeMax)
    {
        if (duration > 0) hardStressDurationSeconds = duration;
        if (warmup >= 0) hardStressWarmupSeconds = warmup;
        if (packetsPerSecond > 0) hardStressVoicePacketsPerSecond = packetsPerSecond;
        if (moveSpeed > 0) hardStressMoveSpeed = moveSpeed;
        if (boundsRadius > 0) hardStressBoundsRadius = boundsRadius;
        if (syncInterval > 0) hardStressSyncInterval = syncInterval;
        if (directionChangeMin > 0) hardStressDirectionChangeMinSeconds = directionChangeMin;
        if (directionChangeMax > 0) hardStressDirectionChangeMaxSeconds = directionChangeMax;
    }

    public void ConfigureMovementVoiceTest(int playerCount, float sample, float warmup, float packetsPerSecond)
    {
        movementVoiceTestPlayerCount = playerCount;
        (movementVoiceTestSampleSeconds, movementVoiceTestWarmupSeconds) = (sample, warmup);
        if (packetsPerSecond > 0) movementVoiceTestVoicePacketsPerSecond = packetsPerSecond;
    }

    public void ConfigureMeetingBenchmark(float syncInterval, float packetsPerSecond, float speakerRatio, float sample, float warmup)
    {
        meetingSyncInterval = syncInterval;
        meetingVoicePacketsPerSecond = packetsPerSecond;
        meetingActiveSpeakerRatio = speakerRatio;
        if (sample > 0) meetingSampleSeconds = sample;
        if (warmup >= 0) meetingWarmupSeconds = warmup;
    }

    public void ConfigureMeetingSoak(float duration, float warmup) =>
        (meetingSoakDurationSeconds, meetingSoakWarmupSeconds) = (duration, warmup);
}
