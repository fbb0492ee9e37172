using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.StandIns;

/// <summary>Ends a request with this status and an error object.</summary>
public sealed class Refusal(int status, string message) : Exception(message)
{
    public int Status { get; } = status;
}

/// <summary>Keys and JSON, as all the stand-ins read and write them.</summary>
public static class Wire
{
    private static readonly JsonSerializerOptions Unescaped = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    public static string KeyOf(HttpContext context) =>
        context.Request.Headers.Authorization.ToString().Split(' ', 2) is ["Bearer", var key] ? key.Trim() : "";

    /// <summary>Any key will do.</summary>
    public static void RequireKey(HttpContext context)
    {
        if (KeyOf(context) == "") throw new Refusal(401, "A bearer key is required.");
    }

    /// <summary>Reads the JSON object of a request and keeps it for <see cref="Body"/>. Of a form, tells the fields.</summary>
    public static async Task<JsonObject?> ReadBody(HttpContext context)
    {
        var request = context.Request;
        if (request.HasFormContentType)
            return new((await request.ReadFormAsync()).Select(field => KeyValuePair.Create(field.Key, (JsonNode?)$"{field.Value}")));
        if (request.HasJsonContentType()) context.Features.Set(await JsonNode.ParseAsync(request.Body) as JsonObject);
        return context.Features.Get<JsonObject>();
    }

    public static JsonObject Body(HttpContext context) =>
        context.Features.Get<JsonObject>() ?? throw new Refusal(400, "The body has to be a JSON object.");

    public static JsonNode? At(this JsonNode? node, params string[] path) =>
        path.Aggregate(node, (parent, name) => (parent as JsonObject)?[name]);

    /// <summary>Empty for what is missing or no text.</summary>
    public static string Text(this JsonNode? node, params string[] path) =>
        node.At(path) is JsonValue value && value.TryGetValue(out string? text) ? text : "";

    public static string Required(this JsonNode node, string name) =>
        node.Text(name) is { Length: > 0 } text ? text : throw new Refusal(400, $"\"{name}\" is required.");

    /// <summary>That of a message is a text, or a list of parts with texts.</summary>
    public static string Content(this JsonNode? message) =>
        message.At("content") is JsonArray parts ? string.Concat(parts.Select(part => part.Text("text"))) : message.Text("content");

    public static string Json(object value) => JsonSerializer.Serialize(value, Unescaped);
}
