using System.Collections.Concurrent;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>
/// A backend that says what a test has told it to, also what the local one never would, and keeps every byte that it was
/// sent. Endpoints are named without "/api/v1/", other paths as they are.
/// </summary>
public sealed class ScriptedBackend : IDisposable
{
    private readonly ConcurrentDictionary<string, Func<LocalServer.Reply, Task>> _answers = [];
    private readonly ConcurrentDictionary<string, TaskCompletionSource> _held = [];
    private readonly LocalServer _server;

    public ScriptedBackend() => _server = new LocalServer(Answer);

    public string Address => _server.Address;
    public IReadOnlyList<LocalServer.Request> Requests => _server.Requests;

    /// <summary>In the order in which they were asked.</summary>
    public string[] Endpoints => [.. Requests.Select(EndpointOf)];

    public ScriptedBackend Say(string endpoint, string body, int status = 200) => On(endpoint, reply => reply.Send(status, body));

    public ScriptedBackend On(string endpoint, Func<LocalServer.Reply, Task> answer)
    {
        _answers[endpoint] = answer;
        return this;
    }

    /// <summary>Its answers wait until <see cref="Release"/>.</summary>
    public void Hold(string endpoint) => _held[endpoint] = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);

    public void Release(string endpoint) => _held[endpoint].TrySetResult();

    public void Dispose()
    {
        foreach (var endpoint in _held.Keys) Release(endpoint);
        _server.Dispose();
    }

    private static string EndpointOf(LocalServer.Request request) => request.Path.Split('?')[0].Replace("/api/v1/", "");

    private async Task Answer(LocalServer.Request request, LocalServer.Reply reply)
    {
        var endpoint = EndpointOf(request);
        if (_held.TryGetValue(endpoint, out var gate)) await gate.Task;
        await (_answers.TryGetValue(endpoint, out var answer) ? answer(reply) : reply.Send(404, """{"detail":"Not in the script."}"""));
    }
}

/// <summary>Every line that is logged while it exists.</summary>
public sealed class HeardLog : IDisposable
{
    private readonly ConcurrentQueue<string> _lines = [];

    public HeardLog() => Log.Written += Note;

    public string Text => string.Join('\n', _lines);

    public void Dispose() => Log.Written -= Note;

    private void Note(LogLevel level, string text) => _lines.Enqueue(text);
}

/// <summary>For tests of a client without a scene, in which Mina is signed in at a scripted backend.</summary>
public abstract class SignedInClient : IDisposable
{
    protected const string Token = "0f9e8d7c6b5a";

    protected SignedInClient()
    {
        World = new TestWorld(usual => usual with { Backend = Backend.Address, RoomLookup = $"{Backend.Address}/rooms/" });
        ClientSessionManager.CurrentUser = new User { id = 1, first_name = "Mina", token = Token, customer = new Customer() };
    }

    protected ScriptedBackend Backend { get; } = new();
    protected HeardLog Heard { get; } = new();
    protected TestWorld World { get; }

    public void Dispose()
    {
        Backend.Dispose();
        Heard.Dispose();
        World.Dispose();
        GC.SuppressFinalize(this);
    }

    /// <summary>Steps the world until the work is done.</summary>
    protected T Await<T>(Task<T> work)
    {
        World.Until(() => work.IsCompleted);
        return work.Result;
    }
}
