using System.Diagnostics;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.Tests;

/// <summary>
/// A real program in its own process, used as a person would: <c>client.Do("click", new { @object = "Login" })</c>.
/// It keeps its data in a folder that goes with it.
/// </summary>
public sealed class PilotedProgram : IDisposable
{
    private readonly Process _process;
    private readonly string _dataFolder = Path.Combine(Path.GetTempPath(), $"kovra-program-{Guid.NewGuid():N}");
    private readonly List<string> _log = [];

    /// <summary>
    /// Starts "client" or "roomserver", built like these tests, or the program at a full path, with settings such as
    /// ("KOVRA_NET_LOSS", "5").
    /// </summary>
    public PilotedProgram(string program, string[]? arguments = null, params (string Name, string Value)[] settings)
    {
        var name = program switch { "client" => "Kovra.Client", "roomserver" => "Kovra.RoomServer", _ => program };
        var start = new ProcessStartInfo(Path.IsPathRooted(name) ? name : Repository.Program(name), arguments ?? [])
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
            StandardOutputEncoding = Encoding.UTF8,
            StandardErrorEncoding = Encoding.UTF8,
        };
        start.Environment["KOVRA_PILOT"] = "1";
        start.Environment["KOVRA_DISPLAY"] = "Offscreen";
        start.Environment["KOVRA_SOUND"] = "none";
        start.Environment["KOVRA_DATA_FOLDER"] = _dataFolder;
        foreach (var (setting, value) in settings) start.Environment[setting] = value;

        _process = Process.Start(start)!;
        _process.ErrorDataReceived += (_, line) =>
        {
            lock (_log)
                if (line.Data != null) _log.Add(line.Data);
        };
        _process.BeginErrorReadLine();
    }

    /// <summary>Everything the program has logged so far.</summary>
    public string LogText
    {
        get { lock (_log) return string.Join('\n', _log); }
    }

    /// <summary>The file names of the native libraries that it has loaded so far.</summary>
    public string[] Libraries
    {
        get
        {
            _process.Refresh();
            return [.. _process.Modules.Cast<ProcessModule>().Select(module => module.ModuleName)];
        }
    }

    /// <summary>Does one command and gives back its value. What the program refuses, fails the test with its words.</summary>
    public JsonNode? Do(string command, object? arguments = null)
    {
        var answer = Ask(command, arguments);
        if ((bool)answer["ok"]!) return answer["value"];
        throw new InvalidOperationException($"{command}: {answer["error"]}\n{LogText}");
    }

    /// <summary>The whole answer, also when it is a refusal.</summary>
    public JsonNode Ask(string command, object? arguments = null)
    {
        var words = JsonSerializer.SerializeToNode(arguments ?? new { })!.AsObject();
        words["do"] = command;
        _process.StandardInput.WriteLine(words.ToJsonString());
        _process.StandardInput.Flush();
        var line = _process.StandardOutput.ReadLineAsync();
        if (line.Wait(Patience.Limit) && line.Result != null) return JsonNode.Parse(line.Result)!;
        throw new InvalidOperationException($"{command}: {(line.IsCompleted ? "the program has ended" : "no answer")}.\n{LogText}");
    }

    /// <summary>Ends the program in good order and gives back its exit code.</summary>
    public int Quit()
    {
        Ask("quit");
        return WaitForEnd();
    }

    /// <summary>Ends it as the system does when it shuts down; not on Windows. Gives back its exit code.</summary>
    public int Terminate()
    {
        using var kill = Process.Start("sh", ["-c", $"kill -TERM {_process.Id}"]);
        return WaitForEnd();
    }

    public int WaitForEnd()
    {
        if (!_process.WaitForExit(Patience.Limit)) throw new InvalidOperationException($"The program does not end.\n{LogText}");
        _process.WaitForExit(); // Until the last log line is here, too.
        return _process.ExitCode;
    }

    public void Dispose()
    {
        if (!_process.HasExited) _process.Kill(entireProcessTree: true);
        _process.WaitForExit();
        _process.Dispose();
        if (Directory.Exists(_dataFolder)) Directory.Delete(_dataFolder, recursive: true);
    }
}
