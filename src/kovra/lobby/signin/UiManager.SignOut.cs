using Kovra.Engine;

// Several people may share one device.
public sealed partial class UiManager
{
    /// <summary>Whoever signs in next finds nothing that the one before has typed, chosen or been told.</summary>
    public void ForgetUser()
    {
        ResetAuthInputFields();
        ClearSmsVerificationInput();
        meetingCodeInput?.Clear();
        ClearRoomList();
        foreach (var form in Search.All<TemplatePickerForm>(alsoInactive: true)) form.ClearForm();
        ClientSessionManager.ClearSelectedAvatar();
        NotificationManager.Instance?.HideNotification();
    }
}
