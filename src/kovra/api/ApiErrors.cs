using System.Text.Json;
using Kovra.Engine;

namespace Kovra.API;

/// <summary>Makes one sentence and one kind of error of a request that failed.</summary>
internal static class ApiErrors
{
    private const string UnknownError = "Unknown error";

    public static ApiResponse<T> HandleError<T>(HttpAnswer answer, string? sentToken)
    {
        var said = ApiClient.WithoutToken(ExtractErrorMessage(answer.Text), sentToken);
        var message = said != "" ? said : answer.State != HttpState.Completed ? answer.Error : UnknownError;
        var type = answer.Status switch
        {
            >= 500 => ApiErrorType.Server,
            401 or 403 => ApiErrorType.Authentication,
            >= 400 => ApiErrorType.Validation,
            _ => answer.State == HttpState.Completed ? ApiErrorType.Unknown : ApiErrorType.Network,
        };
        // The log keeps the cause; the user is told what to do about it.
        var (told, cause) = type == ApiErrorType.Network ? (ApiClient.NoInternetKey, $" ({message})") : (message, "");
        Log.Error($"[API Error] Type: {type}, Status: {answer.Status}, Message: {told}{cause}");
        return ApiResponse<T>.Error(told, type, answer.Status);
    }

    /// <summary>What a refusal says: its message, then what is wrong field by field. Empty when it holds no words for people.</summary>
    private static string ExtractErrorMessage(string body)
    {
        body = body.Trim();
        if (body == "") return "";
        try
        {
            using var document = JsonDocument.Parse(body);
            var root = document.RootElement;
            if (root.ValueKind == JsonValueKind.String) return root.GetString()!.Trim();
            if (root.ValueKind != JsonValueKind.Object) return body;
            string[] parts = [MemberText(root, "message") ?? MemberText(root, "detail") ?? "", ExtractFieldErrors(root)];
            return string.Join(": ", parts.Where(part => part != ""));
        }
        catch (JsonException)
        {
            // A page of some server on the way says nothing to a user; plain words do.
            var isPage = body.StartsWith("<!DOCTYPE", StringComparison.OrdinalIgnoreCase)
                || body.StartsWith("<html", StringComparison.OrdinalIgnoreCase);
            return isPage ? "" : body.Trim('"').Trim();
        }
        catch (InvalidOperationException) { return ""; } // A text with half a letter in it.
    }

    /// <summary>"email: taken; bad | name: required".</summary>
    private static string ExtractFieldErrors(JsonElement root)
    {
        var errors = Member(Member(root, "data"), "errors") is { ValueKind: JsonValueKind.Object } inData ? inData : Member(root, "errors");
        if (errors is not { ValueKind: JsonValueKind.Object } fields) return "";
        var parts = new List<string>();
        foreach (var field in fields.EnumerateObject())
        {
            var text = field.Value.ValueKind == JsonValueKind.Array
                ? string.Join("; ", field.Value.EnumerateArray().Select(TextOf).Where(part => !string.IsNullOrWhiteSpace(part)))
                : TextOf(field.Value);
            if (!string.IsNullOrWhiteSpace(text)) parts.Add($"{field.Name}: {text}");
        }
        return string.Join(" | ", parts);
    }

    private static JsonElement? Member(JsonElement? parent, string name) =>
        parent is { ValueKind: JsonValueKind.Object } owner && owner.TryGetProperty(name, out var member)
        && member.ValueKind != JsonValueKind.Null ? member : null;

    private static string? MemberText(JsonElement parent, string name) => Member(parent, name) is { } member ? TextOf(member).Trim() : null;

    private static string TextOf(JsonElement value) => value.ValueKind switch
    {
        JsonValueKind.String => value.GetString()!,
        JsonValueKind.Null => "",
        _ => value.GetRawText(),
    };
}
