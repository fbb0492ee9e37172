using System.Diagnostics;
using System.Net.Http.Json;
using System.Text;

namespace Kovra.Tests;

/// <summary>One of the local services in a process of its own, on a free port. It answers when it is made.</summary>
public abstract class LocalService : IDisposable
{
    private readonly Process _process;
    private readonly StringBuilder _log = new();

    protected LocalService(string program, string[] arguments)
    {
        _process = Process.Start(new ProcessStartInfo(Repository.Program(program), ["--port", "0", "--end-with-input", .. arguments])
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
        if (!ready.Wait(Patience.Limit) || ready.Result?.StartsWith("ready ", StringComparison.Ordinal) != true)
        {
            Dispose();
            throw new InvalidOperationException($"{program} does not start.\n{LogText}");
        }
        Address = ready.Result["ready ".Length..];
        Control.BaseAddress = new Uri($"{Address}/control/");
    }

    public string Address { get; }

    public string LogText
    {
        get { lock (_log) return _log.ToString(); }
    }

    protected HttpClient Control { get; } = new();

    /// <summary>Lets the next request to a path go wrong, as in <c>new { path = "/api/v1/login", status = 502 }</c>.</summary>
    public void Trouble(object trouble) => Control.PostAsJsonAsync("trouble", trouble).Result.EnsureSuccessStatusCode();

    public virtual void Dispose()
    {
        _process.StandardInput.Close();
        if (!_process.WaitForExit(Patience.Limit)) _process.Kill();
        _process.WaitForExit();
        _process.Dispose();
        Control.Dispose();
    }
}
