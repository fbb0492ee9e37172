using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>
/// Leads the user from the start to the dashboard: a sign-in from last time, else login or registration, then the phone
/// number and the avatar. The panels and fields belong to <see cref="UiManager"/>.
/// </summary>
public sealed class ApplicationManager : Behaviour
{
    /// <summary>So long the backend may take, until the user is told that it does not answer and it is asked again.</summary>
    private const float SecondsOfPatience = 4;

    /// <summary>Shown while the backend is being asked.</summary>
    public List<SceneObject> busyMarks = [];

    /// <summary>Says so while the backend cannot be reached, and offers to sign out.</summary>
    public AuthForms? authForms;

    private readonly CancellationTokenSource _gone = new();

    /// <summary>Asks whether the user still waits for the spaces. Who went elsewhere may ask for them again.</summary>
    private Func<bool>? _isLoadingSpaces;
    private int _stepsUnderWay;

    private static KovraApiManager Api => KovraApiManager.Instance;
    private static UiManager Screens => UiManager.Instance ?? throw new InvalidOperationException("The lobby scene has no UiManager.");
    private static NavigationManager Navigation =>
        NavigationManager.Instance ?? throw new InvalidOperationException("The lobby scene has no NavigationManager.");

    // ---- buttons of the lobby ----

    public void OnLoginClicked() => Run(OnLoginClickedAsync);
    public void OnRegisterClicked() => Run(OnRegisterClickedAsync);
    public void OnSubmitSmsVerificationClicked() => Run(OnSubmitSmsVerificationClickedAsync);
    public void OnResendSmsVerificationClicked() => Run(OnResendSmsVerificationClickedAsync);
    public void OnRoomListClicked() => Run(OpenRoomList);

    public void OnMeetingListClicked()
    {
        Log.Info("[ApplicationManager] Opening private meeting code panel.");
        Screens.OpenMeetingCodePanel();
    }

    protected override void OnStarted()
    {
        LocalizationManager.Load(ClientSessionManager.LanguageCode);
        if (AddressableSceneLoader.Instance is { } loader)
        {
            loader.Initialize();
            Log.Info("[ApplicationManager] The room content system is initialising.");
        }
        Run(ValidateToken);
    }

    protected override void OnDestroyed() => _gone.Cancel();

    // ---- from the start to the dashboard ----

    /// <summary>A sign-in from last time that the backend refuses is forgotten.</summary>
    private async Task ValidateToken()
    {
        if (!ClientSessionManager.UserExist()) return;
        using var locked = LockSignIn();
        if (await AskAboutToken() is not { } response) return;
        if (response is { IsSuccess: true, Data: null or { valid: true } })
        {
            Screens.ResetLoginInputFields();
            await NavigateAfterAuthAsync();
            Log.Info("[ApplicationManager] ✅ Token validated successfully.");
            return;
        }
        // The request itself succeeds when the backend says "no", and its message would say that all is well.
        var reason = !response.IsSuccess ? response.Message : response.Data?.message is { Length: > 0 } said ? said : "NoTokenProvided";
        Log.Warning($"[ApplicationManager] ❌ Token validation failed. {reason}");
        ClientSessionManager.RemoveCurrentUser();
        Notify(Localize(reason));
    }

    /// <summary>
    /// Asks until there is an answer: a backend that is out of reach says nothing about the sign-in. Null when the user has signed out
    /// meanwhile.
    /// </summary>
    private async Task<ApiResponse<ValidateTokenResponse>?> AskAboutToken()
    {
        var token = ClientSessionManager.GetUserToken();
        var (answer, patience) = Ask();
        try
        {
            while (answer is not { IsCompleted: true, Result.ErrorType: not ApiErrorType.Network })
            {
                if (ClientSessionManager.GetUserToken() != token) return null;
                var isLate = Time.UnscaledNow >= patience;
                if (answer.IsCompleted || isLate) authForms?.IsOutOfReach = true;
                if (answer.IsCompleted && isLate) (answer, patience) = Ask();
                await Task.Yield();
                _gone.Token.ThrowIfCancellationRequested();
            }
            return await answer;
        }
        finally { authForms?.IsOutOfReach = false; }

        (Task<ApiResponse<ValidateTokenResponse>>, double) Ask() =>
            (Api.ValidateTokenAsync(_gone.Token), Time.UnscaledNow + SecondsOfPatience);
    }

    private async Task OnLoginClickedAsync()
    {
        var (identifier, password) = (AuthValidator.Tidy(TextOf(Screens.inputLoginIdentifier)), TextOf(Screens.inputLoginPassword));
        if (IsRefused(Screens.inputLoginIdentifier, AuthValidator.ValidateIdentifier(identifier))
            || IsRefused(Screens.inputLoginPassword, AuthValidator.ValidatePassword(password))) return;

        using var locked = BeginAttempt();
        var response = await Here(Api.LoginAsync(identifier, password, _gone.Token));
        if (response.IsSuccess)
        {
            Screens.ResetLoginInputFields();
            await NavigateAfterAuthAsync();
            return;
        }
        Log.Warning($"[ApplicationManager] ❌ Login failed: {response.Message}");
        Notify(GetApiErrorMessage(response));
    }

    private async Task OnRegisterClickedAsync()
    {
        var phoneNumber = AuthValidator.Tidy(TextOf(Screens.inputRegisterIdentifier));
        var (firstName, lastName) = (TextOf(Screens.inputRegisterFirstName).Trim(), TextOf(Screens.inputRegisterLastName).Trim());
        var (password, confirmation) = (TextOf(Screens.inputRegisterPassword), TextOf(Screens.inputRegisterConfirmPassword));
        if (IsRefused(Screens.inputRegisterIdentifier, AuthValidator.ValidatePhoneNumber(phoneNumber))) return;
        // A form that does not ask for names still makes people that can be told apart.
        if (Screens.inputRegisterFirstName == null && Screens.inputRegisterLastName == null)
            (firstName, lastName) = ("User", phoneNumber[^4..]);
        if (IsRefused(Screens.inputRegisterFirstName, AuthValidator.ValidateRequiredName(firstName, "RequireFirstName"))
            || IsRefused(Screens.inputRegisterLastName, AuthValidator.ValidateRequiredName(lastName, "RequireLastName"))
            || IsRefused(Screens.inputRegisterPassword, AuthValidator.ValidatePassword(password))
            || IsRefused(Screens.inputRegisterConfirmPassword, AuthValidator.ValidateConfirmPassword(password, confirmation))) return;

        using var locked = BeginAttempt();
        var response = await Here(Api.RegisterAsync(firstName, lastName, phoneNumber, password, "", _gone.Token));
        if (response.IsSuccess)
        {
            Screens.ResetRegisterInputFields();
            Log.Info("[ApplicationManager] ✅ Registration successful.");
            Notice.ShowSuccess("RegisterSuccess");
            await Here(Screens.OpenSmsVerificationPanelAsync(_gone.Token));
            return;
        }
        Log.Warning($"[ApplicationManager] ❌ Register failed: {response.Message}");
        Notify(GetApiErrorMessage(response));
    }

    private async Task OnSubmitSmsVerificationClickedAsync()
    {
        if (!Screens.TryGetCompleteSmsCode(out var code, out var errorKey))
        {
            Notify(LocalizationManager.Get(errorKey!));
            return;
        }
        using var locked = BeginAttempt();
        var (accepted, message) = await Here(Api.SubmitSmsVerificationAsync(code!, _gone.Token));
        if (accepted)
        {
            Screens.ClearSmsVerificationInput();
            Log.Info("[ApplicationManager] ✅ SMS verified.");
            Notice.ShowSuccess("SmsVerificationSuccess");
            await Here(Screens.OpenAvatarPanelForOnboardingAsync());
            return;
        }
        // Without an answer it may well be right.
        if (message != ApiClient.NoInternetKey) Screens.ClearSmsVerificationInput();
        Log.Warning($"[ApplicationManager] ❌ SMS verification failed: {message}");
        Notify(LocalizeApiMessage(message));
    }

    private async Task OnResendSmsVerificationClickedAsync()
    {
        using var locked = BeginAttempt();
        var (sent, message) = await Here(Api.SendSmsVerificationAsync(_gone.Token));
        if (sent)
        {
            Screens.ClearSmsVerificationInput();
            Notice.ShowSuccess("SmsVerificationSent");
            return;
        }
        Log.Warning($"[ApplicationManager] ❌ Resend SMS failed: {message}");
        Notify(LocalizeApiMessage(message));
    }

    private async Task NavigateAfterAuthAsync()
    {
        var info = await Here(Api.LoadUserInfoAsync(_gone.Token));
        if (!ClientSessionManager.UserExist()) return;
        var customer = info?.customer ?? ClientSessionManager.CurrentUser?.customer;
        if (customer is { is_sms_verified: false })
        {
            Log.Info("[ApplicationManager] SMS not verified — opening verification panel.");
            await Here(Screens.OpenSmsVerificationPanelAsync(_gone.Token));
        }
        else if (KovraApiManager.RequiresAvatarSelection(customer))
        {
            Log.Info("[ApplicationManager] No server avatar selected — opening avatar panel.");
            await Here(Screens.OpenAvatarPanelForOnboardingAsync());
        }
        else
        {
            await PrepareSelectedAvatarForSessionAsync(customer!);
            Log.Info($"[ApplicationManager] Avatar ready (id: {ClientSessionManager.SelectedAvatarId})");
            Navigation.ClearStack();
            Navigation.NavigateTo("Dashboard_Panel", false);
            if (!SceneObject.World.Data.Saves.HasRoom)
                Notice.Show("The storage of this device is full. Your sign-in and your settings last until you close Kovra.");
            Notice.ShowAfterReturn();
        }
    }

    /// <summary>Has the model on this device before the first room needs it.</summary>
    private async Task PrepareSelectedAvatarForSessionAsync(Customer customer)
    {
        var avatarId = customer.selected_avatar;
        await Here(Api.LoadAvatarUrlsAsync(null, _gone.Token));
        var url = await Here(Api.ResolveModelUrlAsync(avatarId, _gone.Token));
        ClientSessionManager.SetSelectedAvatar(avatarId, url);
        // A download that has begun goes on, also when the lobby closes.
        if (url != null) await Here(ServerAvatarLoader.PrepareCachedGlbAsync(avatarId, url, CancellationToken.None));
        else Log.Warning($"[ApplicationManager] No model URL for avatar id {avatarId} (check get_avatar_urls).");
    }

    // ---- the dashboard ----

    private async Task OpenRoomList()
    {
        // A second click would lay the panel on top of itself.
        if (_isLoadingSpaces?.Invoke() == true) return;
        var isStillHere = NavigationManager.WatchPanel();
        _isLoadingSpaces = isStillHere;
        try
        {
            Log.Info("[ApplicationManager] Loading spaces...");
            // Asked at the same time, or nobody would hear for a minute that the backend is silent.
            var signIn = IsSignInOver();
            var catalog = await Here(Api.LoadAllSpacesAsync(_gone.Token));
            Log.Info("[ApplicationManager] Spaces loaded.");
            var isOver = await Here(signIn);
            if (!isStillHere()) return;
            if (isOver)
            {
                Navigation.Logout();
                Notify(Localize("Invalid token."));
                return;
            }
            Screens.LoadRoomButtons(catalog);
            Navigation.NavigateTo("RoomList_Panel", true);
        }
        finally
        {
            if (_isLoadingSpaces == isStillHere) _isLoadingSpaces = null;
        }
    }

    /// <summary>A phone keeps the lobby open for weeks. This forgets nobody, as the manager would: the user is to be told first.</summary>
    private async Task<bool> IsSignInOver() => await KovraApi.Instance.ValidateTokenAsync(ClientSessionManager.GetUserToken(), _gone.Token)
        is { IsSuccess: true, Data.valid: false } or { ErrorType: ApiErrorType.Authentication };

    // ---- for all of them ----

    /// <summary>What to tell the user about a request that failed.</summary>
    public static string GetApiErrorMessage<T>(ApiResponse<T> response) => Localize(response.Message);

    /// <summary>The same for a code by SMS, where the backend may refuse without a word.</summary>
    public static string LocalizeApiMessage(string? message) => Localize(string.IsNullOrEmpty(message) ? "SmsVerificationFailed" : message);

    /// <summary>What the backend says may be the key of a text, and is shown as it is otherwise.</summary>
    private static string Localize(string message) => Texts.WithFieldNames(
        LocalizationManager.Get(message.Contains("Not verified", StringComparison.OrdinalIgnoreCase) ? "SmsVerificationFailed" : message));

    private static void Notify(string text) => NotificationManager.Instance?.ShowNotification(text);

    /// <summary>The notice stands far from the form, so the cursor shows which field is meant.</summary>
    private static bool IsRefused(TextField? field, string? errorKey)
    {
        if (errorKey == null) return false;
        Notify(LocalizationManager.Get(errorKey));
        field?.Activate();
        return true;
    }

    private static string TextOf(TextField? field) => field?.Text ?? "";

    /// <summary>Comes back only while the lobby is there; what would follow is abandoned with it.</summary>
    private async Task<T> Here<T>(Task<T> work)
    {
        var result = await work;
        _gone.Token.ThrowIfCancellationRequested();
        return result;
    }

    private async Task Here(Task work)
    {
        await work;
        _gone.Token.ThrowIfCancellationRequested();
    }

    /// <summary>Buttons do not wait for what they began.</summary>
    private async void Run(Func<Task> step)
    {
        CountSteps(1);
        try { await step(); }
        catch (OperationCanceledException) when (_gone.IsCancellationRequested) { } // The lobby is gone, and nobody waits any more.
        catch (Exception failure)
        {
            Log.Error($"[ApplicationManager] {step.Method.Name} failed: {failure.GetBaseException().Message} {failure}");
            Notify(LocalizationManager.Get("Unknown error"));
        }
        CountSteps(-1);
    }

    private void CountSteps(int change)
    {
        _stepsUnderWay += change;
        foreach (var mark in busyMarks) mark.ActiveSelf = _stepsUnderWay > 0;
    }

    /// <summary>What was said about the attempt before would otherwise follow the user to the next panel.</summary>
    private static SignInLock BeginAttempt()
    {
        NotificationManager.Instance?.HideNotification();
        return LockSignIn();
    }

    /// <summary>One request at a time: the sign-in panels take no clicks until this is disposed.</summary>
    private static SignInLock LockSignIn() => new(Screens.authCanvasGroup);

    private sealed class SignInLock : IDisposable
    {
        private readonly OpacityGroup? _panels;

        public SignInLock(OpacityGroup? panels)
        {
            _panels = panels;
            panels?.Interactable = false;
        }

        public void Dispose() => _panels?.Interactable = true;
    }
}
