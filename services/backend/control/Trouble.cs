using Kovra.Services;

namespace Kovra.Backend;

/// <summary>
/// Something that shall go wrong on purpose, for the next so many requests to a path. After the delay the connection is
/// dropped, or the given answer is sent, or with neither the request goes its usual way.
/// </summary>
public sealed record Trouble(string path, double delay = 0, int status = 0, string? body = null, bool drop = false, int times = 1);

public sealed class Troubles
{
    private readonly TroubleQueue<Trouble> _waiting = new();

    public void Add(Trouble trouble) => _waiting.Add(trouble, trouble.path, trouble.times);
    public void Clear() => _waiting.Clear();

    public async Task Cause(HttpContext context, RequestDelegate next)
    {
        if (_waiting.TakeFor(context.Request.Path) is not { } trouble)
        {
            await next(context);
            return;
        }
        await Task.Delay(TimeSpan.FromSeconds(trouble.delay), context.RequestAborted);
        if (trouble.drop) context.Abort();
        else if (trouble.body != null) await Say(trouble, trouble.body).ExecuteAsync(context);
        else if (trouble.status != 0) await Answer.Refusal(trouble.status, "This went wrong on purpose.").ExecuteAsync(context);
        else await next(context);
    }

    private static IResult Say(Trouble trouble, string body) =>
        Results.Text(body, body.StartsWith('<') ? "text/html" : "application/json",
            statusCode: trouble.status == 0 ? StatusCodes.Status200OK : trouble.status);
}
