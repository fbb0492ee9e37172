using System.Text.Json;

namespace Kovra.API;

public enum ApiErrorType { None, Authentication, Network, Server, Validation, Unknown }

/// <summary>How a request to the backend ended. Nothing that goes wrong on the way is thrown.</summary>
public sealed class ApiResponse<T>
{
    private ApiResponse() { }

    public bool IsSuccess { get; private init; }

    /// <summary>None after a failure, and when the answer was empty.</summary>
    public T? Data { get; private init; }

    /// <summary>After a failure a sentence of the backend, or a key of the interface texts such as "NoInternet".</summary>
    public string Message { get; private init; } = "";

    /// <summary>The HTTP status; 0 when no answer came or nothing was sent.</summary>
    public int StatusCode { get; private init; }

    public ApiErrorType ErrorType { get; private init; }

    /// <summary>The whole body of a successful answer.</summary>
    public string? RawContent { get; private init; }

    /// <summary>A member of an answer that is read as any JSON.</summary>
    public JsonElement? this[string key]
    {
        get
        {
            if (Data is not JsonElement { ValueKind: JsonValueKind.Object } document)
                throw new InvalidOperationException(
                    $"This answer is a {typeof(T).Name}. Only one that holds a JSON object can be asked by key.");
            return document.TryGetProperty(key, out var member) ? member : null;
        }
    }

    public static ApiResponse<T> Success(T? data, string message, int statusCode, string? rawContent = null) =>
        new() { IsSuccess = true, Data = data, Message = message, StatusCode = statusCode, RawContent = rawContent };

    public static ApiResponse<T> Error(string message, ApiErrorType errorType, int statusCode) =>
        new() { Message = message, ErrorType = errorType, StatusCode = statusCode };
}
