using Kovra.API;
using Kovra.Engine;

// The forms for signing in and up, and the code that comes by SMS. What their buttons do is up to ApplicationManager.
public sealed partial class UiManager
{
    /// <summary>Over all that signs in, up or verifies; locked while a request is under way.</summary>
    public OpacityGroup? authCanvasGroup;

    public TextField? inputLoginIdentifier, inputLoginPassword;
    public PasswordToggle? passwordToggleLoginPassword;

    public TextField? inputRegisterIdentifier, inputRegisterFirstName, inputRegisterLastName;
    public TextField? inputRegisterPassword, inputRegisterConfirmPassword;
    public PasswordToggle? passwordToggleRegisterPassword, passwordToggleRegisterConfirmPassword;

    /// <summary>The code is entered in a row of digits or, where there is none, in a plain field.</summary>
    public MeetingCodeInput? smsVerificationInput;
    public TextField? inputSmsVerificationCode;
    public string smsVerificationPanelName = "Verification_Panel";

    public void ResetAuthInputFields()
    {
        ResetLoginInputFields();
        ResetRegisterInputFields();
    }

    public void ResetLoginInputFields()
    {
        Empty(inputLoginPassword, inputLoginIdentifier);
        passwordToggleLoginPassword?.SetState(false);
    }

    public void ResetRegisterInputFields()
    {
        Empty(inputRegisterConfirmPassword, inputRegisterPassword, inputRegisterIdentifier, inputRegisterFirstName, inputRegisterLastName);
        passwordToggleRegisterPassword?.SetState(false);
        passwordToggleRegisterConfirmPassword?.SetState(false);
    }

    /// <summary>The fields that Tab goes round, in the order in which one sees them, as far as they can be used now.</summary>
    public TextField[] GetActiveAuthFields() =>
        [.. authCanvasGroup?.SceneObject.FindAllInChildren<TextField>().Where(field => field.IsInteractable) ?? []];

    public string GetSmsVerificationCode() => smsVerificationInput?.BuildCode() ?? inputSmsVerificationCode?.Text.Trim() ?? "";

    /// <summary>The code, or the key of a text that says what is wrong with it.</summary>
    public bool TryGetCompleteSmsCode(out string? code, out string? errorKey)
    {
        code = smsVerificationInput is { IsComplete: false } ? null : GetSmsVerificationCode();
        errorKey = AuthValidator.ValidateSmsCode(code);
        return errorKey == null;
    }

    public void ClearSmsVerificationInput()
    {
        smsVerificationInput?.Clear();
        Empty(inputSmsVerificationCode);
    }

    /// <summary>Shows where to enter the code, and has one sent.</summary>
    public async Task OpenSmsVerificationPanelAsync(CancellationToken ct = default)
    {
        ResolveSmsVerificationInput();
        ClearSmsVerificationInput();
        if (NavigationManager.Instance is { } navigation)
        {
            navigation.ClearStack();
            navigation.NavigateTo(smsVerificationPanelName, false);
        }
        else ShowPanel(smsVerificationPanelName);

        var (success, message) = await KovraApiManager.Instance.SendSmsVerificationAsync(ct);
        if (ct.IsCancellationRequested) return;
        if (success)
        {
            Notice.ShowSuccess("SmsVerificationSent");
            return;
        }
        Log.Warning($"[UiManager] sendSmsVerification failed: {message}");
        NotificationManager.Instance?.ShowNotification(LocalizationManager.Get(message));
    }

    private void HandleAuthTabNavigation()
    {
        var input = SceneObject.World.Input;
        if (!input.WentDown(Key.Tab) || EventSystem.Current is not { } events) return;
        var fields = GetActiveAuthFields();
        if (fields.Length == 0) return;

        var backwards = input.IsHeld(Key.LeftShift) || input.IsHeld(Key.RightShift);
        var place = Array.IndexOf(fields, events.Selected?.Find<TextField>());
        var next = backwards ? fields[(Math.Max(place, 0) + fields.Length - 1) % fields.Length] : fields[(place + 1) % fields.Length];
        next.Activate();
    }

    private void ResolveSmsVerificationInput()
    {
        if (smsVerificationInput != null && inputSmsVerificationCode != null) return;
        if ((FindPanel(smsVerificationPanelName) ?? FindLobbyUiObject(smsVerificationPanelName)) is not { } panel) return;
        smsVerificationInput ??= panel.FindInChildren<MeetingCodeInput>(alsoInactive: true);
        if (inputSmsVerificationCode != null) return;

        TextField?[] others = [inputLoginIdentifier, inputRegisterIdentifier, inputRegisterPassword, inputRegisterConfirmPassword];
        inputSmsVerificationCode = panel.FindAllInChildren<TextField>(alsoInactive: true).Find(field => !others.Contains(field));
        inputSmsVerificationCode?.Limit = AuthValidator.SmsCodeLength;
        inputSmsVerificationCode?.Content = TextContent.Integer;
    }

    private void WireSmsVerificationButtons()
    {
        if (Search.First<ApplicationManager>() is not { } application) return;
        WirePanelButton(smsVerificationPanelName, "Button_Submit", application.OnSubmitSmsVerificationClicked);
        WirePanelButton(smsVerificationPanelName, "BtnResendCode", application.OnResendSmsVerificationClicked);
    }

    private static void Empty(params ReadOnlySpan<TextField?> fields)
    {
        foreach (var field in fields) field?.Text = "";
    }
}
