namespace Kovra.Backend;

/// <summary>What an endpoint could not read or did not foresee still ends as an answer of the usual form.</summary>
public sealed class Failures(ILogger log)
{
    public async Task Answer(HttpContext context, RequestDelegate next)
    {
        try { await next(context); }
        catch (BadHttpRequestException failure)
        {
            await Kovra.Backend.Answer.Refusal(failure.StatusCode,
                $"This request does not fit its endpoint. {(failure.InnerException ?? failure).Message}").ExecuteAsync(context);
        }
        catch (Exception failure) when (!context.RequestAborted.IsCancellationRequested)
        {
            log.LogError(failure, "{Method} {Path} failed", context.Request.Method, context.Request.Path);
            await Kovra.Backend.Answer.Refusal(StatusCodes.Status500InternalServerError,
                "The service made a mistake; its log says more.").ExecuteAsync(context);
        }
    }
}
