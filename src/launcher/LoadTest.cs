namespace Kovra.Launcher;

/// <summary>A room server that can be filled with bots, and a client that measures how it feels.</summary>
internal static class LoadTest
{
    /// <summary>Five, ten and twenty people.</summary>
    private const int FullPlan = 0;

    /// <summary>Where the local results service shows the reports.</summary>
    public const string ResultsPath = "/api/v1/benchmark/results/";

    /// <param name="code">Runs this test without a window, and ends. Without it, a person at the panel chooses.</param>
    /// <param name="room">As "./run try" takes it.</param>
    public static int Open(int? code = null, string room = "Meadow")
    {
        if (code == null && VirtualScreen.IsNeeded)
        {
            Console.Error.WriteLine("This machine has no display, so the tests with 5, 10 and 20 people run without a window.");
            code = FullPlan;
        }
        // One for each time, so that no report is lost.
        var folder = Path.Combine(Programs.BuildFolder, "load-test", $"{DateTime.Now:yyyy-MM-dd-HHmmss}");
        using var servers = new Servers(folder, throwaway: true, roomOnTrial: room);
        servers.Addresses["KOVRA_LOAD_TEST"] = "1";
        using var tester = new Visitor(DemoPerson.Mina, folder, SettingsFor(servers, folder, code));
        Desk.EnterRoomOnTrial(servers, tester);
        if (code == null)
        {
            Console.Error.WriteLine($"Reports go to {ReportFolder(folder)}, and to {servers.Addresses["KOVRA_STAND_INS"]}{ResultsPath}");
            return tester.Process.WaitForEnd();
        }
        var exitCode = tester.Process.WaitForEnd();
        foreach (var page in Directory.CreateDirectory(ReportFolder(folder)).GetFiles("*.html")) Console.WriteLine(page.FullName);
        return exitCode == 0 ? 0 : throw tester.Process.Failure("has not finished the test");
    }

    private static Dictionary<string, string> SettingsFor(Servers servers, string folder, int? code)
    {
        var settings = new Dictionary<string, string>(servers.Addresses) { ["KOVRA_DATA_FOLDER"] = DataFolder(folder) };
        if (code == null) return settings;
        settings["KOVRA_LOAD_TEST_RUN"] = $"{code}";
        settings["KOVRA_DISPLAY"] = "Offscreen";
        settings["KOVRA_SOUND"] = "none";
        settings["KOVRA_MICROPHONES"] = "Quiet microphone=0";
        return settings;
    }

    private static string DataFolder(string folder) => Path.Combine(folder, "client");
    private static string ReportFolder(string folder) => Path.Combine(DataFolder(folder), "NetworkBenchmark");
}
