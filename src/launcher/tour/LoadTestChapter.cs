/*
 * Runs the load test and checks the report it leaves, either in a program that ends by itself or
 * by a click on the panel in Mina's window. Both ways put KOVRA_LOAD_TEST among the servers'
 * addresses before they ask for a visitor, and both go to the garden. They meet in CheckReport,
 * which needs a finished run, because it reads the run's files from Mina's folder.
 */
using System.Text.Json.Nodes;

namespace Kovra.Launcher;

/// <summary>A load test by itself, without a window; and the whole plan from the panel, which takes two minutes.</summary>
internal static class LoadTestChapter
{
    private const int FivePeople = 5;

    public static void Play(Tour tour)
    {
        tour.Stage.Servers.Addresses["KOVRA_LOAD_TEST"] = "1";
        var tester = tour.Stage.Open(DemoPerson.Mina, ("KOVRA_DISPLAY", "Offscreen"), ("KOVRA_LOAD_TEST_RUN", $"{FivePeople}"));
        tester.GoTo(DemoSpace.Garden);
        // The report is read only after the program has ended, and any exit code but zero fails
        // the chapter.
        if (tester.Process.WaitForEnd() != 0) throw tester.Process.Failure("has not finished the test");
        CheckReport(tour, [FivePeople]);
    }

    public static void PlayPanel(Tour tour)
    {
        tour.Stage.Servers.Addresses["KOVRA_LOAD_TEST"] = "1";
        var mina = tour.Mina;
        mina.GoTo(DemoSpace.Garden);
        tour.Show(mina, "panel", "The panel for load tests");
        mina.Do("click", new { x = 1152, y = 354 }); // Run 5 / 10 / 20
        // The wait for the start comes first: a wait for false straight after the click could be
        // met before the run begins.
        WaitUntilRunning(true);
        mina.Wait(55);
        tour.Show(mina, "running", "Twenty people have come");
        WaitUntilRunning(false);
        tour.Show(mina, "report", "The report is written");
        CheckReport(tour, [5, 10, 20]);

        void WaitUntilRunning(bool running) => mina.Do("wait", new
        {
            @object = "RoomSession",
            component = "NetworkRoomLoadTestRunner",
            member = "IsRunning",
            @is = running,
            atMost = 300,
        });
    }

    /// <summary>On the disk, and at the results service.</summary>
    private static void CheckReport(Tour tour, int[] people)
    {
        var folder = Path.Combine(tour.Stage.Folder, "mina", "NetworkBenchmark");
        var report = JsonNode.Parse(File.ReadAllText(Path.Combine(folder, "network-room-benchmark.json")))!;
        // Order and number of the tiers both count: 5, 20, 10 fails against 5, 10, 20, and so does
        // 5, 10.
        var measured = report["tiers"]!.AsArray().Select(tier => (int)tier!["playerCount"]!);
        if (!measured.SequenceEqual(people)) throw new LaunchException($"The load test has measured {string.Join(", ", measured)} people.");
        using var browser = new HttpClient();
        var page = browser.GetStringAsync($"{tour.Stage.Servers.Addresses["KOVRA_STAND_INS"]}{LoadTest.ResultsPath}1").Result;
        var path = Path.Combine(folder, "network-room-benchmark.html");
        if (page != File.ReadAllText(path)) throw new LaunchException("The results service has another report.");
        Console.WriteLine($"{"The report of the load test:",-34} {path}");
    }
}
