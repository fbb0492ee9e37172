using System.Runtime.ExceptionServices;
using Kovra.Engine;

namespace Kovra.Npc.GapGpt;

/// <summary>Posts to one service with its key, over connections of its own. Whatever goes wrong is thrown.</summary>
internal sealed class ServiceClient(string? key, string accept) : IDisposable
{
    private readonly HttpConnectionPool _pool = new();

    /// <param name="operation">Names a refusal, as in "Chat failed (500): …".</param>
    /// <param name="onLine">Gets the answer line by line, on the thread that reads it.</param>
    public async Task<HttpAnswer> Post(
        string operation, string url, HttpBody body, TimeSpan timeLimit, CancellationToken ct, Action<string>? onLine = null)
    {
        var request = new HttpRequest("POST", url) { Body = body, Pool = _pool, TimeLimit = timeLimit, OnLine = onLine };
        request.Headers["Accept"] = accept;
        if (key != null) request.Headers["Authorization"] = $"Bearer {key}";
        // Begun on the main loop, a transfer would hand each line to it.
        var answer = await Task.Run(() => Http.Send(request, ct).Answer, ct).ConfigureAwait(false);
        if (answer.Succeeded) return answer;
        ct.ThrowIfCancellationRequested();
        if (answer.Failure != null) ExceptionDispatchInfo.Throw(answer.Failure);
        throw new InvalidOperationException($"{operation} failed ({answer.Status}): {ServiceAccess.Quote(answer.Text, key)}");
    }

    public void Dispose() => _pool.Dispose();
}
