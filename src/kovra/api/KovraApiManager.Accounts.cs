using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

// Signing in and up, and who is signed in.
public sealed partial class KovraApiManager
{
    private const string NoTokenProvided = "NoTokenProvided";

    /// <summary>A copy of what the device remembers: what is changed on it counts when it is written back.</summary>
    [NotInScenes, Secret]
    public User? CurrentUser
    {
        get => ClientSessionManager.CurrentUser;
        set
        {
            ClientSessionManager.CurrentUser = value;
            OnUserChanged.Invoke(value);
        }
    }

    [NotInScenes] public bool IsAuthenticated => ClientSessionManager.UserExist();

    /// <summary>Asks whether the stored token is still good. One that is not is forgotten.</summary>
    public async Task<ApiResponse<ValidateTokenResponse>> ValidateTokenAsync(CancellationToken ct = default)
    {
        if (!ClientSessionManager.UserExist())
            return ApiResponse<ValidateTokenResponse>.Error(ApiClient.NoToken, ApiErrorType.Authentication, 0);
        var token = ClientSessionManager.GetUserToken();
        var response = await Api.ValidateTokenAsync(token, ct);
        if (response.Data is not { } answer) return response;
        if (answer.valid) Log.Info("[KovraApiManager] Token validated successfully");
        else if (IsStillSignedIn(token))
        {
            Log.Warning("[KovraApiManager] Token is invalid, clearing session");
            ClientSessionManager.RemoveCurrentUser();
        }
        return response;
    }

    /// <summary>With a phone number or an e-mail address.</summary>
    public async Task<ApiResponse<LoginResponse>> LoginAsync(string identifier, string password, CancellationToken ct = default)
    {
        var response = AuthValidator.IsPhoneIdentifier(identifier)
            ? await Api.LoginAsync(identifier, password, ct)
            : await Api.EmailLoginAsync(identifier, password, ct);
        if (!response.IsSuccess) return response;
        if (response.Data is not { token.Length: > 0 } login)
            return ApiResponse<LoginResponse>.Error(ApiClient.UnreadableAnswer, ApiErrorType.Unknown, response.StatusCode);

        var user = CreateSessionUser(login.token, login.user, login.customer);
        CurrentUser = user;
        Log.Info($"User: {user}");
        return response;
    }

    /// <summary>Ends signed in, also when the backend only says that the account was made.</summary>
    public async Task<ApiResponse<RegisterResponse>> RegisterAsync(
        string firstName, string lastName, string mobileNumber, string password, string semat, CancellationToken ct = default)
    {
        var response = await Api.RegisterAsync(mobileNumber, password, firstName, lastName, semat, null, ct);
        if (!response.IsSuccess)
        {
            LogMessage(false, $"Registration failed: {response.Message}");
            return response;
        }
        if (response.Data is { token.Length: > 0 }) ApplyRegisterSession(response.Data, mobileNumber);
        else if (await LoginAsync(mobileNumber, password, ct) is { IsSuccess: false } login)
        {
            LogMessage(false, $"Registration succeeded but login failed: {login.Message}");
            return ApiResponse<RegisterResponse>.Error(login.Message, login.ErrorType, login.StatusCode);
        }
        LogMessage(true, response.Message);
        return response;
    }

    /// <summary>The message is a sentence of the backend or a key of the interface texts.</summary>
    public async Task<(bool Success, string Message)> SendSmsVerificationAsync(CancellationToken ct = default)
    {
        if (ClientSessionManager.GetUserToken() == "") return (false, NoTokenProvided);
        var response = await Api.SendSmsVerificationAsync(ct);
        return (response.IsSuccess, response.Message);
    }

    public async Task<(bool Success, string Message)> SubmitSmsVerificationAsync(string code, CancellationToken ct = default)
    {
        if (ClientSessionManager.GetUserToken() == "") return (false, NoTokenProvided);
        var response = await Api.SubmitSmsVerificationAsync(code, ct);
        if (response.IsSuccess) await LoadUserInfoAsync(ct);
        return (response.IsSuccess, response.Message);
    }

    /// <summary>Brings names, roles, profile and avatar of the signed-in user up to date.</summary>
    public async Task<GetInfoResponse?> LoadUserInfoAsync(CancellationToken ct = default)
    {
        var token = ClientSessionManager.GetUserToken();
        var response = await Api.GetUserInfoAsync(ct);
        if (response.Data is not { } info)
        {
            LogFailure("Failed to load user info", response.Message);
            return null;
        }
        if (!IsStillSignedIn(token) || ClientSessionManager.CurrentUser is not { } user) return null;

        if (info.user is { } data)
        {
            (user.first_name, user.last_name, user.roles) = (data.first_name, data.last_name, data.roles);
            Log.Info($"UserInfo synced - Name: {user.FullName}");
            Log.Info($"UserInfo synced - Roles: {string.Join(", ", user.roles ?? [])}");
        }
        user.customer = info.customer ?? user.customer;
        CurrentUser = user;

        await LoadAvatarUrlsAsync(null, ct);
        if (!IsStillSignedIn(token)) return null;
        await SyncSessionAvatarFromCustomerAsync(user.customer, ct);
        return info;
    }

    /// <summary>Settings and the chosen avatar stay on the device.</summary>
    public void Logout()
    {
        ClientSessionManager.RemoveCurrentUser();
        OnUserChanged.Invoke(null);
    }

    public void Register(
        string firstName, string lastName, string mobileNumber, string password, string semat, Action<bool, string>? callback) =>
        CallBack(RegisterAsync(firstName, lastName, mobileNumber, password, semat),
            response => callback?.Invoke(response.IsSuccess, response.Message));

    public void SendSmsVerification(Action<bool, string>? callback) => CallBack(SendSmsVerificationAsync(), callback);
    public void SubmitSmsVerification(string code, Action<bool, string>? callback) => CallBack(SubmitSmsVerificationAsync(code), callback);

    /// <summary>Calls back whatever happens, also when the answer cannot be stored.</summary>
    public async void LoadUserInfo(Action<GetInfoResponse?>? callback)
    {
        GetInfoResponse? info = null;
        try { info = await LoadUserInfoAsync(); }
        catch (Exception failure) { Log.Error($"LoadUserInfo failed: {failure}"); }
        callback?.Invoke(info);
    }

    /// <summary>To be asked after each wait: somebody who signed out meanwhile stays out, and the next user inherits nothing.</summary>
    private static bool IsStillSignedIn(string token) => token == ClientSessionManager.GetUserToken();

    /// <summary>Nobody is told yet: the number is still to be verified and an avatar to be chosen.</summary>
    private static void ApplyRegisterSession(RegisterResponse account, string identifier)
    {
        var user = CreateSessionUser(account.token!, account.user, account.customer);
        if (account.user != null) user.email ??= identifier;
        ClientSessionManager.CurrentUser = user;
    }

    /// <summary>A new user each time, so that nothing of the one before is left. What is not known yet comes with the user info.</summary>
    private static User CreateSessionUser(string token, UserData? data, Customer? customer) => new()
    {
        id = data?.id ?? 0,
        token = token,
        first_name = data?.first_name,
        last_name = data?.last_name,
        email = data?.email,
        roles = data?.roles,
        customer = customer,
    };
}
