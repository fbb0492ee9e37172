/*
 * Runs whole load tests from a client in a test room and checks how they end: with a report, with
 * a write error, after a lost connection or with an exit code. Most tests take the runner of a
 * guest, shorten its steps with Hurry, start it on the guest's side and then let the room's time
 * pass until IsRunning falls back to false. The results are then read from LastError, Status and
 * the files at LastReportPath. The last two tests cover the panel, which leads to the same runner.
 */
using System.Reflection;
using System.Text.Json.Nodes;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.LoadTest;

/// <summary>Whole tests, from the button to the files, and the ways in which they end early.</summary>
public sealed class LoadTestRunTest
{
    /// <summary>
    /// Stands in the status, the HTML page, the JSON member "trouble" and the log, and must match
    /// the runner's own words.
    /// </summary>
    private const string LostServer = "The connection to the server was lost.";

    [Fact]
    public void A_test_goes_through_its_steps_and_writes_what_it_has_measured()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        var runner = mina.Runner().Hurry();
        // A step counts the guest as a player too: 3 players are Mina and 2 bots, 6 players are
        // Mina and 5 bots.
        runner.playerCounts = [3, 6];
        Assert.True(runner.Find<LatencyReadout>()!.Enabled);
        mina.Do(runner.RunFullBenchmark);
        room.Until(() => mina.Bots().Count == 2);
        // A second start changes nothing.
        mina.Do(() => runner.RunSingleBenchmark(100));
        // Five bots can only come if the request for 100 players was ignored and the second step
        // of the first test followed.
        room.Until(() => mina.Bots().Count == 5);
        room.Until(() => !runner.IsRunning);
        Assert.Null(runner.LastError);
        Assert.Empty(mina.Bots());

        // The JSON file lies beside the page under the same name, with only the ending changed.
        var report = JsonNode.Parse(File.ReadAllText(Path.ChangeExtension(runner.LastReportPath!, ".json")))!;
        var system = OperatingSystem.IsWindows() ? "Windows" : "Linux";
        Assert.Equal($"Floor {system}Player (client)", $"{report["scene"]} {report["platform"]}");
        Assert.Equal([3, 6], report["tiers"]!.AsArray().Select(tier => (int)tier!["playerCount"]!));
        foreach (var tier in report["tiers"]!.AsArray())
        {
            // One sample is taken per second, and Hurry sets sampleSeconds to 3.
            Assert.Equal(3, tier!["samples"]!.AsArray().Count);
            Assert.InRange((float)tier["fpsAvg"]!, 59, 61);
            Assert.InRange((float)tier["voicePacketsPerSecond"]!, 45, 51);
            Assert.True((float)tier["clientRecvKiBAvg"]! > 5);
            // A client can measure what it receives but not what the server sends, so this value
            // stays 0 in its report.
            Assert.Equal(0, (float)tier["serverSentKiBAvg"]!);
        }
        Assert.Contains("<h2>6 Players</h2>", File.ReadAllText(runner.LastReportPath!));
    }

    [Fact]
    public void A_folder_that_cannot_be_written_ends_the_test_with_its_reason_and_the_next_one_starts()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        var runner = mina.Runner().Hurry();
        var folder = Path.Combine(mina.World.Data.Path, "NetworkBenchmark");
        // A plain file with the folder's name makes the folder impossible to create, on Windows as
        // on Linux, without any change of permissions.
        File.WriteAllText(folder, "in the way");
        room.ExpectError("The report could not be written.");
        mina.Do(() => runner.RunSingleBenchmark(2));
        room.Until(() => !runner.IsRunning);
        Assert.StartsWith("The report could not be written.", runner.LastError);

        // With the way free again, the same runner must start once more and drop its old error.
        File.Delete(folder);
        mina.Do(() => runner.RunSingleBenchmark(2));
        room.Until(() => !runner.IsRunning);
        Assert.Null(runner.LastError);
        Assert.True(File.Exists(runner.LastReportPath));
    }

    [Fact]
    public void A_soak_that_loses_the_connection_writes_what_it_has_measured_and_the_reason()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        var runner = mina.Runner().Hurry();
        // An empty report name makes the runner build one from the player count and the duration:
        // 5 players and 3600 seconds give "soak-5p-1hr".
        mina.Do(() => runner.RunSoakBenchmark(5, duration: 3600, warmup: 0, reportName: ""));
        room.Seconds(5);
        // The soak has run for about 5 of its 3600 seconds here, so the report can only hold the
        // first few samples.
        mina.Do(() => NetworkManager.singleton!.StopClient());
        room.Seconds(0.1f);
        Assert.False(runner.IsRunning);
        Assert.Equal($"Client report saved:\n{runner.LastReportPath}\n{LostServer}", runner.Status);
        Assert.Equal("network-room-stress-soak-5p-1hr.html", Path.GetFileName(runner.LastReportPath));
        Assert.Contains($"<p>{LostServer}</p>", File.ReadAllText(runner.LastReportPath!));
        var report = JsonNode.Parse(File.ReadAllText(Path.ChangeExtension(runner.LastReportPath!, ".json")))!;
        Assert.Equal(LostServer, (string?)report["trouble"]);
        var tier = report["tiers"]!.AsArray().Single()!;
        // The range leaves room for the time that passes before sampling starts and for the second
        // that is cut short.
        Assert.InRange(tier["samples"]!.AsArray().Count, 3, 5);
        Assert.InRange((float)tier["fpsAvg"]!, 59, 61);
    }

    [Fact]
    public void A_client_that_tests_by_itself_ends_with_an_error_when_its_server_dies()
    {
        using var room = LoadTestKit.NewRoom();
        room.ExpectError(LostServer);
        // The setting alone starts the test with 5 players; nothing below calls the runner to
        // begin.
        var mina = room.Enter(settings: usual => usual with { LoadTestRun = 5 });
        mina.Runner().uploadToDocsApi = false;
        room.Seconds(10);
        mina.Do(() => NetworkManager.singleton!.StopClient());
        room.Seconds(0.1f);
        Assert.True(File.Exists(mina.Runner().LastReportPath));
        // The report is written all the same, but the exit code tells whoever started the process
        // that the test did not run to its end.
        Assert.Equal(1, mina.World.MainLoop.ExitCode);
    }

    [Fact]
    public void The_panel_starts_a_test_and_is_locked_while_it_runs()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        mina.World.On(FrameStep.Draw, () => Canvas.DrawAll(mina.World, []));
        room.Frames(2);
        mina.Click(Button("Test 5 players"));
        Assert.True(mina.Runner().IsRunning);
        room.Until(() => mina.Bots().Count == 4);
        Assert.False(Button("Run 5 / 10 / 20").Interactable);

        // Searches anew at each call by the text on the button. An unknown text gives null, and
        // the next use of it fails the test.
        Button Button(string text) => mina.Do(() => Search.All<Button>()).Find(button => button.Text == text)!;
    }

    /// <summary>
    /// Each row spoils one field and leaves the others at their defaults, so the error names just
    /// that field. "NaN" is worth its row because float parsing accepts it and every ordering
    /// comparison with it is false.
    /// </summary>
    [Theory]
    [InlineData("_customPlayerCountText", "0", "Enter a valid player count (1 or more).")]
    [InlineData("_customPlayerCountText", "2.5", "Enter a valid player count (1 or more).")]
    [InlineData("_dynamicHardPlayerCountText", "", "Enter a valid hard-test player count (1 or more).")]
    [InlineData("_dynamicHardVoicePpsText", "0.5", "Enter voice packets/sec (e.g. 50).")]
    [InlineData("_dynamicHardBoneCountText", "-1", "Enter a bone transform count (0 to 64).")]
    [InlineData("_dynamicHardBoneHzText", "NaN", "Enter bone sync Hz (e.g. 30).")]
    public void Wrong_numbers_in_the_panel_start_nothing(string field, string text, string error)
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        var runner = mina.Runner();
        // The panel's texts are private, so they are set by name. If a field is renamed in the
        // runner, GetField gives null and the row fails with an exception.
        typeof(NetworkRoomLoadTestRunner).GetField(field, BindingFlags.Instance | BindingFlags.NonPublic)!.SetValue(runner, text);
        // The start of the field's name decides which of the two forms is sent off, since each one
        // checks only its own fields.
        Action<bool> start = field.StartsWith("_custom") ? runner.TryRunCustomBenchmark : runner.TryRunDynamicHardBenchmark;
        mina.Do(() => start(false));
        Assert.Equal((false, error), (runner.IsRunning, runner.LastError));
    }
}
