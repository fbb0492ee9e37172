using System.Text.Json;
using System.Text.Json.Serialization;

namespace Kovra.Backend;

/// <summary>
/// The forms that every answer of this service has. Keys are written in the code exactly as they travel. A value that
/// is not there is left out: its readers take no null for a number.
/// </summary>
public static class Answer
{
    public static void Configure(JsonSerializerOptions options)
    {
        options.PropertyNamingPolicy = null;
        options.DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull;
        // Strict about what comes in, so that a mistake of the other side shows.
        options.PropertyNameCaseInsensitive = false;
        options.UnmappedMemberHandling = JsonUnmappedMemberHandling.Disallow;
        options.NumberHandling = JsonNumberHandling.Strict;
        options.RespectNullableAnnotations = true;
        options.RespectRequiredConstructorParameters = true;
    }

    public static IResult Data(object data) => Results.Json(new { data });

    public static IResult Refusal(int status, string message) => Results.Json(new { status, message }, statusCode: status);

    /// <summary>For whatever no endpoint came to see.</summary>
    public static IResult TurnedAway(int status, string detail) => Results.Json(new { detail }, statusCode: status);

    public static IResult NotFound(string what) => Refusal(StatusCodes.Status404NotFound, $"{what} does not exist.");
}
