using System.Diagnostics;
using System.Text.Json;
using System.Text.Json.Nodes;
using Kovra.Services;

namespace Kovra.StandIns;

/// <summary>How tests and developers make the stand-ins misbehave, and see what was asked of them.</summary>
public sealed class Control
{
    private const int MostRecords = 2000;

    private readonly TroubleQueue<Trouble> _troubles = new();
    private readonly Queue<Entry> _records = [];
    private readonly Stopwatch _running = Stopwatch.StartNew();

    public void Map(WebApplication web)
    {
        web.MapPost("/control/trouble", (Trouble trouble) =>
        {
            if (trouble.Path is not ("" or ['/', ..])) return Results.BadRequest("A path is empty or begins with \"/\".");
            _troubles.Add(trouble, trouble.Path, trouble.Times);
            return Results.Ok();
        });
        web.MapDelete("/control/trouble", () => _troubles.Clear());
        web.MapGet("/control/requests", () =>
        {
            lock (_records) return _records.ToArray();
        });
        web.MapDelete("/control/requests", () =>
        {
            lock (_records) _records.Clear();
        });
        web.UseWhen(context => !context.Request.Path.StartsWithSegments("/control"), asked => asked.Use(Watch));
    }

    public Trouble TakeTrouble(string path) => _troubles.TakeFor(path) ?? Trouble.None;

    /// <summary>A request by its path, or an event by its type. Keys travel in headers, and so are never in it.</summary>
    public void Record(string what, JsonNode? body = null)
    {
        lock (_records)
        {
            _records.Enqueue(new Entry(_running.Elapsed.TotalSeconds, what, body?.DeepClone()));
            if (_records.Count > MostRecords) _records.Dequeue();
        }
    }

    private async Task Watch(HttpContext context, RequestDelegate next)
    {
        try
        {
            Record(context.Request.Path, await Wire.ReadBody(context));
            var trouble = TakeTrouble(context.Request.Path);
            context.Features.Set(trouble);
            await Task.Delay(TimeSpan.FromSeconds(trouble.Delay), context.RequestAborted);
            if (trouble.Body != null)
            {
                context.Response.StatusCode = trouble.Status == 0 ? 200 : trouble.Status;
                await context.Response.WriteAsync(trouble.Body);
            }
            // As careless as real services are with a key that they refuse.
            else if (trouble.Status == 401) throw new Refusal(401, $"This key is not known: {Wire.KeyOf(context)}");
            else if (trouble.Status != 0) throw new Refusal(trouble.Status, "This went wrong on purpose.");
            else await next(context);
        }
        catch (Exception failure) when (failure is Refusal or JsonException or InvalidDataException)
        {
            context.Response.StatusCode = (failure as Refusal)?.Status ?? 400;
            await context.Response.WriteAsJsonAsync(new { error = new { message = failure.Message } });
        }
        catch (OperationCanceledException)
        {
            // The caller has gone, or was cut off on purpose.
        }
    }

    private sealed record Entry(double Seconds, string What, JsonNode? Body);
}
