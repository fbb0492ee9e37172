/*
 * Maps the routes under one prefix that add or clear troubles and show or clear the request log.
 * The handlers keep nothing themselves: all state lives in the two objects passed in.
 */
namespace Kovra.Backend;

/// <summary>How tests and developers make this service misbehave, and see what was asked of it.</summary>
public static class ControlEndpoints
{
    public static void Map(IEndpointRouteBuilder root, Troubles troubles, RequestLog log)
    {
        var control = root.MapGroup(Prefix);
        control.MapPost("trouble", (Trouble trouble) =>
        {
            // Checked before anything is added: "rooms" is refused with 400, while "/rooms" and ""
            // go through.
            if (trouble.path != "" && !trouble.path.StartsWith('/'))
                return Answer.Refusal(StatusCodes.Status400BadRequest, "A path begins with \"/\"; an empty one means all.");
            troubles.Add(trouble);
            return Results.NoContent();
        });
        control.MapDelete("trouble", () =>
        {
            troubles.Clear();
            return Results.NoContent();
        });
        control.MapGet("requests", () => log.All);
        control.MapDelete("requests", () =>
        {
            log.Clear();
            return Results.NoContent();
        });
    }

    public const string Prefix = "/control";
}
