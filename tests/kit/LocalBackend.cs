using System.Diagnostics;
using System.Net.Http.Json;
using System.Text;
using System.Text.Json.Nodes;

namespace Kovra.Tests;

/// <summary>
/// The account backend with its demo people, in a process of its own: <c>new LocalBackend().Address</c> is all that a
/// program needs. Its data goes with it, unless a folder is given.
/// </summary>
public sealed class LocalBackend : IDisposable
{
    private static readonly TimeSpan Patience = TimeSpan.FromSeconds(60);

    private readonly Process _process;
    private readonly string? _ownFolder;
    private readonly StringBuilder _log = new();
    private readonly HttpClient _control = new();

    /// <summary>Arguments such as "--content", "http://127.0.0.1:8100"; docs/services.md lists them.</summary>
    public LocalBackend(string? dataFolder = null, params string[] arguments)
    {
        _ownFolder = dataFolder == null ? Path.Combine(Path.GetTempPath(), $"kovra-backend-{Guid.NewGuid():N}") : null;
        _process = Process.Start(new ProcessStartInfo(
            Repository.Program("Kovra.Backend"), ["--port", "0", "--end-with-input", "--data", dataFolder ?? _ownFolder!, .. arguments])
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
            StandardErrorEncoding = Encoding.UTF8,
        })!;
        _process.ErrorDataReceived += (_, line) =>
        {
            lock (_log) _log.AppendLine(line.Data);
        };
        _process.BeginErrorReadLine();

        var ready = _process.StandardOutput.ReadLineAsync();
        if (!ready.Wait(Patience) || ready.Result?.StartsWith("ready ", StringComparison.Ordinal) != true)
        {
            Dispose();
            throw new InvalidOperationException($"The backend does not start.\n{LogText}");
        }
        Address = ready.Result["ready ".Length..];
        _control.BaseAddress = new Uri($"{Address}/control/");
    }

    public string Address { get; }

    public string LogText
    {
        get { lock (_log) return _log.ToString(); }
    }

    /// <summary>Lets the next request to a path go wrong, as in <c>new { path = "/api/v1/login", status = 502 }</c>.</summary>
    public void Trouble(object trouble) => _control.PostAsJsonAsync("trouble", trouble).Result.EnsureSuccessStatusCode();

    /// <summary>Takes back all trouble, also that which was to last.</summary>
    public void EndTrouble() => _control.DeleteAsync("trouble").Result.EnsureSuccessStatusCode();

    /// <summary>What was asked so far, below a path: method, path, headers, names of form fields, status and so on.</summary>
    public JsonNode[] Requests(string path = "") =>
        [.. JsonNode.Parse(_control.GetStringAsync("requests").Result)!.AsArray()
            .Where(request => ((string)request!["path"]!).StartsWith(path, StringComparison.Ordinal))!];

    public void Dispose()
    {
        _process.StandardInput.Close();
        if (!_process.WaitForExit(Patience)) _process.Kill();
        _process.WaitForExit();
        _process.Dispose();
        _control.Dispose();
        if (_ownFolder != null && Directory.Exists(_ownFolder)) Directory.Delete(_ownFolder, recursive: true);
    }
}
