using System.Diagnostics;
using System.Net.Http.Json;

namespace Kovra.Tests;

/// <summary>
/// The content service in a process of its own, with the rooms, people and media that "./run content" made, or with
/// another folder: <c>new LocalContent().Catalog</c> is all that a program needs.
/// </summary>
public sealed class LocalContent : IDisposable
{
    private static readonly TimeSpan Patience = TimeSpan.FromSeconds(60);

    private readonly Process _process;
    private readonly HttpClient _control = new();

    /// <summary>Arguments such as "--certificate", "file.pfx"; docs/services.md lists them.</summary>
    public LocalContent(params string[] arguments)
    {
        _process = Process.Start(
            new ProcessStartInfo(Repository.Program("Kovra.ContentService"), ["--port", "0", "--end-with-input", .. arguments])
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
        })!;
        var ready = _process.StandardOutput.ReadLineAsync();
        if (!ready.Wait(Patience) || ready.Result?.StartsWith("ready ", StringComparison.Ordinal) != true)
        {
            Dispose();
            throw new InvalidOperationException("The content service does not start. Its own words are in the output of the tests.");
        }
        Address = ready.Result["ready ".Length..];
        _control.BaseAddress = new Uri($"{Address}/control/");
    }

    public string Address { get; }

    public string Catalog => $"{Address}/Android/catalog.json";

    /// <summary>Lets the next request to a path go wrong, as in <c>new { path = "/Android", damage = true }</c>.</summary>
    public void Trouble(object trouble) => _control.PostAsJsonAsync("trouble", trouble).Result.EnsureSuccessStatusCode();

    public void Dispose()
    {
        _process.StandardInput.Close();
        if (!_process.WaitForExit(Patience)) _process.Kill();
        _process.WaitForExit();
        _process.Dispose();
        _control.Dispose();
    }
}
