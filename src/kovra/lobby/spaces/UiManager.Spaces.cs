using Kovra.API.Models;
using Kovra.Engine;

// The list of spaces, and the ways into a space or a meeting.
public sealed partial class UiManager
{
    public string meetingCodePanelName = "JoinMeeting_Panel";
    public string createMeetingPanelName = "AddMetting_Panel";

    /// <summary>The spaces to choose from.</summary>
    [NotInScenes] public UserSpacesCatalog? Spaces { get; private set; }

    public void LoadRoomButtons(UserSpacesCatalog catalog) => Spaces = catalog;

    public void OpenMeetingCodePanel() => NavigationManager.Instance?.NavigateTo(meetingCodePanelName, true);

    public void OpenCreateMeetingPanel() => NavigationManager.Instance?.NavigateTo(createMeetingPanelName, true);
}
