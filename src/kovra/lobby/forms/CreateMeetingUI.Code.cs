using Kovra.Engine;

// The screen that shows the code of the new meeting, and the way back from both.
public sealed partial class CreateMeetingUI
{
    public string returnPanelName = "Dashboard_Panel";
    public string meetingCodePanelName = "MeetingCode_Panel";

    /// <summary>Found by its name when it is not set, and the others inside it.</summary>
    public SceneObject? meetingCodePanel;
    public MeetingCodeInput? meetingCodeInput;
    public Button? acknowledgeButton;

    /// <summary>The host typed a time of another zone or calendar, and wants to know what became of it.</summary>
    public Label? meetingStartText;

    public void OnAcknowledgeClicked()
    {
        meetingCodeInput?.ClearDisplay();
        GoBackToDashboard();
    }

    public void GoBackToDashboard()
    {
        if (NavigationManager.Instance is { } navigation) navigation.NavigateTo(returnPanelName, true);
        else
        {
            meetingCodePanel?.ActiveSelf = false;
            SceneObject.ActiveSelf = false;
        }
    }

    private void ShowMeetingCodePanel(string meetingCode, DateTimeOffset? start)
    {
        ResolveMeetingCodePanelReferences();
        WireAcknowledgeButton();
        if (meetingCodeInput != null) meetingCodeInput.SetDisplayCode(meetingCode);
        else Log.Warning("[CreateMeetingUI] meetingCodeInput is not assigned.");
        meetingStartText?.Text = StartInWords(start);
        statusText?.ShowStatus("");

        if (NavigationManager.Instance is { } navigation) navigation.NavigateTo(meetingCodePanelName, true);
        else if (UiManager.Instance is { } screens) screens.ShowPanel(meetingCodePanelName);
        else if (meetingCodePanel != null) SceneObject.ActiveSelf = false;
        else Log.Warning($"[CreateMeetingUI] Could not show panel '{meetingCodePanelName}'.");
        meetingCodePanel?.ActiveSelf = true;
    }

    private void WireAcknowledgeButton()
    {
        acknowledgeButton?.Clicked.RemoveListener(OnAcknowledgeClicked);
        acknowledgeButton?.Clicked.AddListener(OnAcknowledgeClicked);
    }

    private void ResolveMeetingCodePanelReferences()
    {
        meetingCodePanel ??= UiManager.FindLobbyUiObject(meetingCodePanelName);
        meetingCodeInput ??= meetingCodePanel?.FindInChildren<MeetingCodeInput>(alsoInactive: true);
        acknowledgeButton ??= meetingCodePanel?.Transform.FindChild("Button_Acknowledge")?.Find<Button>();
        meetingStartText ??= meetingCodePanel?.Transform.FindChild("Start")?.Find<Label>();
    }
}
