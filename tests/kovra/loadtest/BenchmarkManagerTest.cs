/*
 * Runs a BenchmarkNetworkManager in a single TestWorld and checks the grid that it spawns as a
 * server, and what it passes on to a NetworkRoomLoadTestRunner on the same scene object.
 * NewManager builds the manager with or without that runner. The tests set the manager's fields
 * first, because StartServer and the Run methods read them when called.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.LoadTest;

/// <summary>The manager of a benchmark scene, with and without a runner beside it.</summary>
public sealed class BenchmarkManagerTest
{
    /// <summary>
    /// Only the last case spawns nothing: a manager told to defer still makes its grid if there is
    /// no runner to leave it to.
    /// </summary>
    [Theory]
    [InlineData(false, false, 50)]
    [InlineData(true, false, 50)]
    [InlineData(false, true, 50)]
    [InlineData(true, true, 0)]
    public void A_server_starts_with_a_grid_unless_that_is_left_to_a_runner(bool defers, bool hasRunner, int count)
    {
        using var test = new TestWorld();
        var manager = NewManager(hasRunner);
        manager.deferSpawnToLoadTestRunner = defers;
        (manager.spawnAmount, manager.interleave) = (50, 2);
        manager.Port = 0;
        manager.StartServer();
        Assert.Equal(count, NetworkServer.Spawned.Count);
        if (count == 0) return;
        // Eight in a row, and the last row is not full.
        var places = NetworkServer.Spawned.Values.Select(thing => thing.Transform.Position).ToList();
        // Things 0 to 47 fill six rows of eight, so only 48 and 49 lie beyond number 47 in X, and
        // 48 starts its row at the Z of number 0. This counts on Spawned giving them in the order
        // of spawning.
        Assert.Equal(2, places.Count(place => place.X > places[47].X));
        Assert.Equal(places[0].Z, places[48].Z);
    }

    [Fact]
    public void It_hands_its_own_numbers_to_the_runner()
    {
        using var test = new TestWorld();
        var manager = NewManager(hasRunner: true);
        var runner = manager.Find<NetworkRoomLoadTestRunner>()!;
        (manager.meetingSampleSeconds, manager.meetingSyncInterval, manager.hardStressMoveSpeed) = (7, 0.1f, 9);
        // Nobody is connected, so the run is refused, yet the numbers have been handed over by
        // then. A soak passes 0 sample seconds in place of the manager's 7, which the benchmark
        // below does pass.
        manager.RunMeetingSoak20();
        Assert.Equal((0, 0.1f), (runner.meetingSampleSeconds, runner.meetingSyncInterval));
        Assert.Equal("Connect to the server as a client first.", runner.LastError);
        manager.RunMeetingBenchmark10();
        Assert.Equal(7, runner.meetingSampleSeconds);
        manager.RunStressSoakTest(150);
        Assert.Equal(9, runner.hardStressMoveSpeed);
        manager.RunStressSoak20();
        manager.RunTwentyPlayerMovementVoiceTest();
        manager.RunDynamicHardTest(10, true, true, false, 50, 4, 0);
    }

    [Fact]
    public void A_host_that_has_no_bots_says_so_and_measures_all_the_same()
    {
        using var test = new TestWorld();
        var manager = NewManager(hasRunner: true);
        var runner = manager.Find<NetworkRoomLoadTestRunner>()!.Hurry();
        (manager.Port, manager.AutoCreatePlayer, runner.exportOnComplete) = (0, false, false);
        manager.StartHost();
        // Gives the host's own client time to connect; otherwise the run would be refused as in
        // the test above.
        test.Seconds(0.5f);
        // Taken away only now, so that the bots fail while the run still goes on to its report.
        runner.botTemplate = null;
        manager.RunMeetingBenchmark10();
        test.Until(() => !runner.IsRunning);
        Assert.Equal(("Client report saved:\n", "The bot template is missing on the host."), (runner.Status, runner.LastError));
    }

    [Fact]
    public void Without_a_runner_it_says_what_is_missing()
    {
        using var test = new TestWorld();
        var manager = NewManager(hasRunner: false);
        // A missing runner throws nothing and shows only as an error in the log, which has to be
        // announced.
        test.ExpectError("[BenchmarkNetworkManager] Add NetworkRoomLoadTestRunner to this NetworkManager for meeting tests.");
        manager.RunMeetingBenchmark10();
    }

    private static BenchmarkNetworkManager NewManager(bool hasRunner)
    {
        var manager = new SceneObject("Manager").Add<BenchmarkNetworkManager>();
        if (hasRunner) manager.SceneObject.Add<NetworkRoomLoadTestRunner>();
        manager.spawnTemplate = new Template(Thing());
        return manager;
    }

    private static ObjectPlan Thing()
    {
        var plan = new ObjectPlan("Thing");
        plan.Add<NetworkObject>();
        return plan;
    }
}
