using System.Diagnostics;

namespace Kovra.Launcher;

/// <summary>Something did not start or did not answer. The message is for the person at the terminal.</summary>
public sealed class LaunchException(string message) : Exception(message);

/// <summary>Kovra's programs, as they were built beside this one.</summary>
public static class Programs
{
    public const string Client = "Kovra.Client";
    public const string RoomServer = "Kovra.RoomServer";
    public const string Backend = "Kovra.Backend";
    public const string ContentService = "Kovra.ContentService";
    public const string StandIns = "Kovra.StandIns";
    public const string ContentTool = "Kovra.ContentTool";
    public const string Bench = "Kovra.Bench";

    private static readonly DirectoryInfo Own = new(AppContext.BaseDirectory);

    /// <summary>Where all that is built lies, and what a run leaves behind.</summary>
    public static string BuildFolder { get; } = Own.Parent!.Parent!.Parent!.FullName;

    public static ProcessStartInfo Command(
        string program, IEnumerable<string> arguments, IReadOnlyDictionary<string, string>? settings = null)
    {
        var file = Path.Combine(BuildFolder, "bin", program, Own.Name, OperatingSystem.IsWindows() ? $"{program}.exe" : program);
        var command = new ProcessStartInfo(file, arguments);
        foreach (var (name, value) in settings ?? new Dictionary<string, string>()) command.Environment[name] = value;
        return command;
    }

    public static int RunToEnd(string program, IEnumerable<string> arguments)
    {
        using var process = Process.Start(Command(program, arguments))!;
        process.WaitForExit();
        return process.ExitCode;
    }

    /// <summary>Whatever it has to say goes to standard error, because standard output may belong to a pilot.</summary>
    public static int BuildContent(IEnumerable<string> arguments)
    {
        var command = Command(ContentTool, arguments);
        command.RedirectStandardOutput = true;
        using var tool = Process.Start(command)!;
        while (tool.StandardOutput.ReadLine() is { } line) Console.Error.WriteLine(line);
        tool.WaitForExit();
        return tool.ExitCode;
    }

    public static int WithContent(Func<int> run) => BuildContent([]) is not 0 and var failed ? failed : run();
}
