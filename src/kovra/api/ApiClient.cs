using System.Text.Json;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

/// <summary>
/// Sends requests to the account backend, and makes an <see cref="ApiResponse{T}"/> of whatever comes back. It asks for
/// the signed-in user, or for the holder of another token: a room server asks about its guests.
/// </summary>
/// <param name="logQuota">For requests that strangers can cause. The caller's own quota has ended when the answer is logged.</param>
public sealed class ApiClient(string? token = null, LogQuota? logQuota = null)
{
    /// <summary>The message of a request that got no answer. The interface has a text for it.</summary>
    public const string NoInternetKey = "NoInternet";

    public const string UnreadableAnswer = "Failed to parse response";
    public const string NoToken = "No authentication token found. Please login first.";

    /// <summary>Acts for whoever is signed in at the moment of each request.</summary>
    public static ApiClient Instance { get; } = new();

    public static string? GetSessionToken() => ClientSessionManager.UserExist() ? ClientSessionManager.GetUserToken() : null;

    /// <summary>Gives the signed-in user another token, or signs in somebody of whom nothing else is known yet.</summary>
    public static void SetAuthToken(string? newToken)
    {
        if (string.IsNullOrEmpty(newToken)) return;
        if (ClientSessionManager.UserExist()) ClientSessionManager.UpdateUserToken(newToken);
        else ClientSessionManager.CurrentUser = new User { token = newToken };
    }

    public static void ClearAuthToken()
    {
        ClientSessionManager.RemoveCurrentUser();
        Log.Info("[ApiClient] Auth token cleared.");
    }

    public Task<ApiResponse<T>> GetAsync<T>(string endpoint, bool requiresAuth, CancellationToken cancellation) =>
        SendAsync<T>(endpoint, "Get", null, "", requiresAuth, cancellation);

    /// <summary>Sends fields as a web form does. They may hold passwords and are never logged.</summary>
    public Task<ApiResponse<T>> PostAsync<T>(
        string endpoint, IEnumerable<KeyValuePair<string, string>> formData, bool requiresAuth, CancellationToken cancellation) =>
        SendAsync<T>(endpoint, "Post", HttpBody.Form(formData), "", requiresAuth, cancellation);

    public Task<ApiResponse<T>> PostJsonAsync<T>(string endpoint, object body, bool requiresAuth, CancellationToken cancellation)
    {
        var json = JsonSerializer.Serialize(body, ApiJsonSettings.Serialize);
        return SendAsync<T>(endpoint, "Post", HttpBody.Json(json), json, requiresAuth, cancellation);
    }

    public Task<ApiResponse<T>> DeleteAsync<T>(string endpoint, bool requiresAuth, CancellationToken cancellation) =>
        SendAsync<T>(endpoint, "Delete", null, "", requiresAuth, cancellation);

    private async Task<ApiResponse<T>> SendAsync<T>(
        string endpoint, string verb, HttpBody? body, string bodyToLog, bool requiresAuth, CancellationToken cancellation)
    {
        var sentToken = token ?? GetSessionToken();
        if (requiresAuth && string.IsNullOrEmpty(sentToken)) return ApiResponse<T>.Error(NoToken, ApiErrorType.Authentication, 0);

        var request = new HttpRequest(verb.ToUpperInvariant(), ApiConfig.BASE_URL + endpoint)
        {
            Headers = { ["Accept"] = "application/json" },
            Body = body,
            TimeLimit = ApiConfig.REQUEST_TIMEOUT,
        };
        // Also where none is needed: the backend may want to know who asks.
        if (!string.IsNullOrEmpty(sentToken)) request.Headers["Authorization"] = $"Token {sentToken}";

        using (ApplyLogQuota())
        {
            Log.Info($"[API {verb}] {request.Address}");
            if (bodyToLog != "") Log.Info($"[API {verb}] Body: {bodyToLog}");
        }
        var answer = await Http.Send(request, cancellation);
        using var quota = ApplyLogQuota();
        if (!answer.Succeeded) return ApiErrors.HandleError<T>(answer, sentToken);
        // What the backend knows about a guest does not belong into the log of a room server.
        Log.Info($"[API Success] {(HoldsNewToken(endpoint) || token != null ? "" : WithoutToken(answer.Text, sentToken))}");
        return ProcessResponse<T>(answer);
    }

    private LogQuota.Scope? ApplyLogQuota() => logQuota?.Apply(Time.UnscaledNow);

    /// <summary>A backend may repeat the token that it was shown, and what it says is logged.</summary>
    internal static string WithoutToken(string text, string? sentToken) =>
        string.IsNullOrEmpty(sentToken) ? text : text.Replace(sentToken, "(token)", StringComparison.Ordinal);

    private static ApiResponse<T> ProcessResponse<T>(HttpAnswer answer)
    {
        if (answer.Text == "") return ApiResponse<T>.Success(default, "Empty response", answer.Status);
        try
        {
            return ApiResponse<T>.Success(ApiEnvelope.DeserializeData<T>(answer.Text), "Request successful", answer.Status, answer.Text);
        }
        catch (JsonException failure)
        {
            Log.Error($"[API Parse Error] {failure.Message}");
            return ApiResponse<T>.Error(UnreadableAnswer, ApiErrorType.Unknown, answer.Status);
        }
    }

    private static bool HoldsNewToken(string endpoint) =>
        endpoint is ApiConfig.V1 + "/login" or ApiConfig.V1 + "/emailLogin" or ApiConfig.V1 + "/signup" or ApiConfig.V1 + "/emailSignup";
}
