/*
 * Spawns a grid of objects when the server starts, and starts one of the runner's tests on
 * request. A test method looks for the runner, stops with an error in the log when there is none,
 * then hands over the fields of its test in a Configure call and only afterwards makes the Run
 * call. Both go through InvokeLoadTestRunner, so the names, the number of arguments and their
 * types must match the runner's public methods.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The network manager of a scene for benchmarks. It fills its server with a grid of objects, and starts the tests of the load-test
/// runner beside it with numbers of its own. The runner is found by its name and called by names, so a scene can do without it.
/// </summary>
public sealed class BenchmarkNetworkManager : NetworkManager
{
    /// <summary>
    /// Compared as plain text, so the compiler will not notice when the runner's class is renamed.
    /// </summary>
    private const string LoadTestRunnerTypeName = "NetworkRoomLoadTestRunner", LogPrefix = "[BenchmarkNetworkManager] ";

    // The objects that are there from the start
    public Template? spawnTemplate;
    /// <summary>
    /// 0 or less spawns nothing, and the number need not be a square.
    /// </summary>
    public int spawnAmount = 5000;

    /// <summary>Metres between two of them.</summary>
    public float interleave = 1;

    /// <summary>Where there is a runner, its bots are measured on an empty server.</summary>
    public bool deferSpawnToLoadTestRunner;

    // A meeting; times in seconds
    public float meetingSyncInterval = 0.05f;
    public float meetingVoicePacketsPerSecond = 50;
    public float meetingActiveSpeakerRatio = 0.3f;

    /// <summary>0 leaves it to the runner, and so does a warm-up below 0.</summary>
    public float meetingSampleSeconds;
    public float meetingWarmupSeconds = -1;
    public float meetingSoakDurationSeconds = 3600;
    public float meetingSoakWarmupSeconds = 60;

    // Twenty who walk and talk
    public int movementVoiceTestPlayerCount = 20;
    public float movementVoiceTestSampleSeconds;
    public float movementVoiceTestWarmupSeconds = -1;
    public float movementVoiceTestVoicePacketsPerSecond = 50;

    // An hour of that
    public float stressSoakDurationSeconds = 3600;
    public float stressSoakWarmupSeconds = 60;
    public float stressSoakVoicePacketsPerSecond = 50;

    // A hundred who run and talk; metres and seconds
    public float hardStressDurationSeconds = 3600;
    public float hardStressWarmupSeconds = 60;
    public float hardStressVoicePacketsPerSecond = 50;
    public float hardStressMoveSpeed = 4.5f;
    public float hardStressBoundsRadius = 30;
    public float hardStressSyncInterval = 0.033f;
    public float hardStressDirectionChangeMinSeconds = 0.4f;
    public float hardStressDirectionChangeMaxSeconds = 1.2f;

    public void RunMeetingBenchmark10() => RunMeetingBenchmark(10);
    public void RunMeetingBenchmark20() => RunMeetingBenchmark(20);

    public void RunMeetingBenchmark(int players)
    {
        if (FindRunner("Add NetworkRoomLoadTestRunner to this NetworkManager for meeting tests.") is not { } runner) return;
        InvokeLoadTestRunner(runner, "ConfigureMeetingBenchmark",
            meetingSyncInterval, meetingVoicePacketsPerSecond, meetingActiveSpeakerRatio, meetingSampleSeconds, meetingWarmupSeconds);
        InvokeLoadTestRunner(runner, "RunMeetingBenchmark", players);
    }

    public void RunMeetingSoak10() => RunMeetingSoakBenchmark(10);
    public void RunMeetingSoak20() => RunMeetingSoakBenchmark(20);
    public void RunMeetingSoak40() => RunMeetingSoakBenchmark(40);
    public void RunMeetingSoak50() => RunMeetingSoakBenchmark(50);

    public void RunMeetingSoakBenchmark(int players)
    {
        if (FindRunner("Add NetworkRoomLoadTestRunner to this NetworkManager for meeting soak tests.") is not { } runner) return;
        // The soak has a length of its own.
        InvokeLoadTestRunner(runner, "ConfigureMeetingBenchmark",
            meetingSyncInterval, meetingVoicePacketsPerSecond, meetingActiveSpeakerRatio, 0f, meetingWarmupSeconds);
        InvokeLoadTestRunner(runner, "ConfigureMeetingSoak", meetingSoakDurationSeconds, meetingSoakWarmupSeconds);
        InvokeLoadTestRunner(runner, "RunMeetingSoakBenchmark", players);
    }

    public void RunTwentyPlayerMovementVoiceTest()
    {
        if (FindRunner("Add NetworkRoomLoadTestRunner to this NetworkManager for load tests.") is not { } runner) return;
        InvokeLoadTestRunner(runner, "ConfigureMovementVoiceTest", movementVoiceTestPlayerCount, movementVoiceTestSampleSeconds,
            movementVoiceTestWarmupSeconds, movementVoiceTestVoicePacketsPerSecond);
        InvokeLoadTestRunner(runner, "RunMovementVoiceBenchmark");
    }

    public void RunStressSoak20() => RunStressSoakTest(20);
    public void RunStressSoak40() => RunStressSoakTest(40);
    public void RunStressSoak50() => RunStressSoakTest(50);
    public void RunStressSoak100() => RunFullHardStressSoak100();

    /// <summary>
    /// Below 100 the count is passed on. From 100 up the full hard test runs instead, with the
    /// hardStress numbers, and the count is dropped: 250 starts the same test as 100.
    /// </summary>
    public void RunStressSoakTest(int players)
    {
        if (players >= 100)
        {
            RunFullHardStressSoak100();
            return;
        }
        if (FindRunner("Add NetworkRoomLoadTestRunner to this NetworkManager for stress soak tests.") is not { } runner) return;
        InvokeLoadTestRunner(runner, "ConfigureStressSoakTest",
            stressSoakDurationSeconds, stressSoakWarmupSeconds, stressSoakVoicePacketsPerSecond);
        InvokeLoadTestRunner(runner, "RunStressSoakBenchmark", players);
    }

    public void RunFullHardStressSoak100()
    {
        if (FindRunner("Add NetworkRoomLoadTestRunner to this NetworkManager for full hard stress tests.") is not { } runner) return;
        ConfigureHardStress(runner);
        InvokeLoadTestRunner(runner, "RunFullHardStressSoak100");
    }

    /// <summary>
    /// The runner takes seconds between bone updates, not a rate: 30 Hz becomes about 0.033. A rate
    /// below 1 counts as 1, so 0 gives one second and no division by zero. The null at the end
    /// takes the place of the report's name and cannot be left out, because the method is matched
    /// by its number of parameters.
    /// </summary>
    public void RunDynamicHardTest(int players, bool withVoice, bool withMovement, bool oneHour, float voicePacketsPerSecond,
        int boneCount, float boneSyncHz)
    {
        if (FindRunner("Add NetworkRoomLoadTestRunner for dynamic hard tests.") is not { } runner) return;
        ConfigureHardStress(runner);
        InvokeLoadTestRunner(runner, "RunDynamicHardBenchmark", players, withVoice, withMovement, oneHour, voicePacketsPerSecond, boneCount,
            1 / Math.Max(boneSyncHz, 1), null);
    }

    public override void OnStartServer()
    {
        base.OnStartServer();
        // The flag alone does not suppress the grid: without a runner beside it the objects are
        // spawned all the same.
        if (deferSpawnToLoadTestRunner && HasLoadTestRunner())
            Log.Info($"{LogPrefix}Load test runner present — skipping bulk SpawnAll().");
        else SpawnAll();
    }

    private void SpawnAll()
    {
        if (spawnAmount <= 0 || spawnTemplate == null) return;
        // The root keeps its fraction and the loops run while x and z are below it, so each side
        // is rounded up. For 5000 it is 70.7: 70 full columns of 71 make 4970, and the last one
        // takes the remaining 30.
        var side = MathF.Sqrt(spawnAmount);
        // Half a side back from the origin, so that the grid lies around it: with 100 objects a
        // metre apart, x runs from -5 to 4.
        var corner = -side / 2 * interleave;
        var spawned = 0;
        for (var x = 0; x < side; x++)
        {
            for (var z = 0; z < side && spawned < spawnAmount; z++, spawned++)
                NetworkServer.Spawn(spawnTemplate.Instantiate(
                    new(corner + x * interleave, 0, corner + z * interleave), System.Numerics.Quaternion.Identity));
        }
    }

    /// <summary>
    /// Looks at this object's own components and compares the class name without its namespace, so
    /// a subclass with another name is not found.
    /// </summary>
    private Component? GetLoadTestRunner() =>
        SceneObject.Components.FirstOrDefault(static part => part.GetType().Name == LoadTestRunnerTypeName);

    private bool HasLoadTestRunner() => GetLoadTestRunner() != null;

    private Component? FindRunner(string adviceWithoutIt)
    {
        var runner = GetLoadTestRunner();
        if (runner == null) Log.Error(LogPrefix + adviceWithoutIt);
        return runner;
    }

    /// <summary>
    /// Eight floats, matched by position. The lookup checks only their types, so two that change
    /// places would still be accepted and would set the wrong values.
    /// </summary>
    private void ConfigureHardStress(Component runner) => InvokeLoadTestRunner(runner, "ConfigureHardStressSoak100",
        hardStressDurationSeconds, hardStressWarmupSeconds, hardStressVoicePacketsPerSecond, hardStressMoveSpeed, hardStressBoundsRadius,
        hardStressSyncInterval, hardStressDirectionChangeMinSeconds, hardStressDirectionChangeMaxSeconds);

    /// <summary>
    /// Takes the first public method whose name, number of parameters and types fit. Types are
    /// compared strictly: a boxed int does not fit a float parameter, so a zero for one must be
    /// written 0f. A null fits anything. When nothing fits, the error is logged and the caller goes
    /// on with its next call.
    /// </summary>
    private static void InvokeLoadTestRunner(Component runner, string methodName, params object?[] arguments)
    {
        var operation = runner.GetType().GetMethods().FirstOrDefault(method => method.Name == methodName
            && method.GetParameters() is var parameters && parameters.Length == arguments.Length
            && parameters.Zip(arguments).All(static pair => pair.Second == null || pair.First.ParameterType.IsInstanceOfType(pair.Second)));
        if (operation == null) Log.Error($"{LogPrefix}NetworkRoomLoadTestRunner.{methodName} not found.");
        else operation.Invoke(runner, arguments);
    }
}
