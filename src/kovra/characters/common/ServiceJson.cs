using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.Npc;

/// <summary>JSON to and from the characters' services. A member of an unexpected kind counts as absent.</summary>
internal static class ServiceJson
{
    // Escaped, Persian would take three times the bytes.
    private static readonly JsonSerializerOptions Compact = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    // Else a name that stands twice would fail later, when its object is first looked into.
    private static readonly JsonDocumentOptions Strict = new() { AllowDuplicateProperties = false };

    public static string Write(object value) => JsonSerializer.Serialize(value, Compact);

    public static JsonObject ParseObject(string text) =>
        JsonNode.Parse(text, documentOptions: Strict) as JsonObject ?? throw new JsonException("The answer is no JSON object.");

    /// <summary>Null for what is no JSON.</summary>
    public static JsonNode? TryParse(string text)
    {
        try { return JsonNode.Parse(text, documentOptions: Strict); }
        // The second is for a name that holds half a character.
        catch (Exception failure) when (failure is JsonException or InvalidOperationException) { return null; }
    }

    public static JsonNode? At(this JsonNode? node, string name) => (node as JsonObject)?[name];

    public static string? AsString(this JsonNode? node)
    {
        try { return node is JsonValue value && value.TryGetValue(out string? text) ? text : null; }
        // Streams sometimes cut a text within a character, such as an emoji, and neither half can be read.
        catch (InvalidOperationException) { return "\uFFFD"; }
    }

    /// <summary>A string as it is, any other value as its JSON.</summary>
    public static string? AsText(this JsonNode? node) => node == null ? null : node.AsString() ?? Write(node);
}
