// The way to the forms for a new space and a new meeting.
public sealed partial class UiManager
{
    public string createSpacePanelName = "AddRoomSpace_Panel";
    public string createMeetingPanelName = "AddMetting_Panel";

    private bool _isPreloadingCreatePanel;

    public async void OpenCreateSpacePanel() => await OpenCreatePanelWithPreloadAsync(createSpacePanelName);

    public async void OpenCreateMeetingPanel() => await OpenCreatePanelWithPreloadAsync(createMeetingPanelName);

    /// <summary>Gets the room templates and their pictures first, so that the form opens complete.</summary>
    public async Task OpenCreatePanelWithPreloadAsync(string panelName)
    {
        if (_isPreloadingCreatePanel || NavigationManager.Instance == null) return;
        _isPreloadingCreatePanel = true;
        try
        {
            await AssetBundleThumbnailLoader.PreloadForCreatePanelAsync();
            if (!IsDestroyed) NavigationManager.Instance?.NavigateTo(panelName, true);
        }
        finally { _isPreloadingCreatePanel = false; }
    }
}
