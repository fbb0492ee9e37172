using System.Threading.RateLimiting;

namespace Kovra.Backend;

/// <summary>
/// Serves a few requests at once, and fewer of each asker, so that a crowd keeps only itself waiting. Whoever hangs up meanwhile is not
/// served any more.
/// </summary>
/// <param name="asker">Whom a request is from: an address or an account.</param>
/// <param name="mostWaiting">Of each asker. Further ones are refused, since each holds a piece of its request in memory.</param>
public sealed class Turns(Func<HttpContext, string> asker, int ofEach, int together = int.MaxValue, int mostWaiting = int.MaxValue)
{
    private readonly PartitionedRateLimiter<HttpContext> _turns = PartitionedRateLimiter.CreateChained(
        AtOnce(ofEach, asker, mostWaiting), AtOnce(together, static _ => "", int.MaxValue));

    /// <summary>A filter for endpoints.</summary>
    public async ValueTask<object?> Wait(EndpointFilterInvocationContext asked, EndpointFilterDelegate next)
    {
        using var turn = await _turns.AcquireAsync(asked.HttpContext, cancellationToken: asked.HttpContext.RequestAborted);
        return turn.IsAcquired
            ? await next(asked)
            : Answer.Refusal(StatusCodes.Status429TooManyRequests, "This is too much at once. Wait a minute, and try again.");
    }

    private static PartitionedRateLimiter<HttpContext> AtOnce(int most, Func<HttpContext, string> whose, int mostWaiting) =>
        PartitionedRateLimiter.Create<HttpContext, string>(asked => RateLimitPartition.GetConcurrencyLimiter(
            whose(asked), _ => new() { PermitLimit = most, QueueLimit = mostWaiting }));
}
