using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>The panels of the lobby and their fields. What happens when a button is pressed is up to others.</summary>
public sealed class UiManager : Behaviour
{
    private static UiManager? _instance;

    public List<SceneObject> panels = [];

    /// <summary>Over all that signs in, up or verifies; locked while a request is under way.</summary>
    public OpacityGroup? authCanvasGroup;

    public TextField? inputLoginIdentifier;
    public TextField? inputLoginPassword;
    public TextField? inputRegisterIdentifier;
    public TextField? inputRegisterFirstName;
    public TextField? inputRegisterLastName;
    public TextField? inputRegisterPassword;
    public TextField? inputRegisterConfirmPassword;
    public TextField? inputSmsVerificationCode;

    public string smsVerificationPanelName = "Verification_Panel";
    public string avatarPanelName = "AvatartSelection_Panel";
    public string meetingCodePanelName = "JoinMeeting_Panel";

    /// <summary>None outside the lobby.</summary>
    public static UiManager? Instance => _instance.OrNone();

    /// <summary>The spaces to choose from.</summary>
    [NotInScenes] public UserSpacesCatalog? Spaces { get; private set; }

    public void ShowPanel(string panelName)
    {
        foreach (var panel in panels) panel.ActiveSelf = panel.Name == panelName;
    }

    public void ResetLoginInputFields() => Empty(inputLoginIdentifier, inputLoginPassword);

    public void ResetRegisterInputFields() =>
        Empty(inputRegisterIdentifier, inputRegisterFirstName, inputRegisterLastName, inputRegisterPassword, inputRegisterConfirmPassword);

    /// <summary>The code, or the key of a text that says what is wrong with it.</summary>
    public bool TryGetCompleteSmsCode(out string? code, out string? errorKey)
    {
        code = inputSmsVerificationCode?.Text.Trim();
        errorKey = AuthValidator.ValidateSmsCode(code);
        return errorKey == null;
    }

    public void ClearSmsVerificationInput() => Empty(inputSmsVerificationCode);

    /// <summary>Shows where to enter the code, and has one sent.</summary>
    public async Task OpenSmsVerificationPanelAsync(CancellationToken ct = default)
    {
        ClearSmsVerificationInput();
        NavigationManager.Instance?.ClearStack();
        NavigationManager.Instance?.NavigateTo(smsVerificationPanelName, false);
        var (success, message) = await KovraApiManager.Instance.SendSmsVerificationAsync(ct);
        if (ct.IsCancellationRequested) return;
        if (!success) Log.Warning($"[UiManager] sendSmsVerification failed: {message}");
        NotificationManager.Instance?.ShowNotification(LocalizationManager.Get(success ? "SmsVerificationSent" : message));
    }

    /// <summary>The first choice of an avatar, from which there is no way back.</summary>
    public Task OpenAvatarPanelForOnboardingAsync()
    {
        NavigationManager.Instance?.NavigateTo(avatarPanelName, false);
        return Task.CompletedTask;
    }

    public void OpenMeetingCodePanel() => NavigationManager.Instance?.NavigateTo(meetingCodePanelName, true);

    public void LoadRoomButtons(UserSpacesCatalog catalog) => Spaces = catalog;

    protected override void OnCreated() => SceneSingleton.Register(ref _instance, this);

    private static void Empty(params ReadOnlySpan<TextField?> fields)
    {
        foreach (var field in fields) field?.Text = "";
    }
}
