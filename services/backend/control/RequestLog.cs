/*
 * Keeps a bounded record in memory of the requests that passed through Keep, which works as
 * middleware. The rest of the pipeline runs first, so each entry can hold the outcome and the time
 * taken beside what was asked. Requests run at once and share one queue, so each access to it
 * takes the lock.
 */
using System.Diagnostics;
using Microsoft.AspNetCore.Http.Features;

namespace Kovra.Backend;

/// <summary>
/// What was asked of this service, for tests. Names of fields and headers are kept; passwords, codes and tokens are not.
/// </summary>
public sealed class RequestLog
{
    private const int Longest = 1000;

    private readonly Queue<object> _requests = new();

    public object[] All
    {
        get { lock (_requests) return [.. _requests]; }
    }

    public void Clear()
    {
        lock (_requests) _requests.Clear();
    }

    public async Task Keep(HttpContext context, RequestDelegate next)
    {
        var began = Stopwatch.GetTimestamp();
        // An entry is made even when a later step throws; the exception then travels on.
        try { await next(context); }
        finally
        {
            var request = context.Request;
            // The form feature gives only what has already been parsed, so logging reads no body.
            var entry = new
            {
                method = request.Method,
                path = request.Path.Value,
                query = request.QueryString.Value,
                headers = request.Headers.ToDictionary(header => header.Key,
                    header => header.Key == "Authorization" ? "(secret)" : header.Value.ToString()),
                person = context.Features.Get<Person>()?.Username,
                fields = context.Features.Get<IFormFeature>()?.Form?.Keys,
                status = context.RequestAborted.IsCancellationRequested ? 0 : context.Response.StatusCode,
                seconds = Stopwatch.GetElapsedTime(began).TotalSeconds,
            };
            lock (_requests)
            {
                // At 1000 entries the oldest leaves before the new one enters.
                if (_requests.Count == Longest) _requests.Dequeue();
                _requests.Enqueue(entry);
            }
        }
    }
}
