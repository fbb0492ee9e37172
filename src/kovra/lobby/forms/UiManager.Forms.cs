using Kovra.Engine;

// The way to the forms for a new space and a new meeting.
public sealed partial class UiManager
{
    public string createSpacePanelName = "AddRoomSpace_Panel";
    public string createMeetingPanelName = "AddMetting_Panel";

    /// <summary>Asks whether the user still waits for a form. Who went elsewhere may ask for one again.</summary>
    private Func<bool>? _isPreloadingCreatePanel;

    public async void OpenCreateSpacePanel() => await OpenCreatePanelWithPreloadAsync(createSpacePanelName, roomListStatusText);

    public async void OpenCreateMeetingPanel() => await OpenCreatePanelWithPreloadAsync(createMeetingPanelName, joinMeetingStatusText);

    /// <summary>Gets the room templates and their pictures first, so that the form opens complete.</summary>
    public async Task OpenCreatePanelWithPreloadAsync(string panelName, Label? statusText = null)
    {
        if (_isPreloadingCreatePanel?.Invoke() == true) return;
        if (NavigationManager.Instance is not { } navigation || navigation.CurrentPanel == panelName) return;
        var isStillHere = NavigationManager.WatchPanel();
        _isPreloadingCreatePanel = isStillHere;
        statusText?.ShowStatus(Texts.Of("Loading the rooms..."));
        try
        {
            await AssetBundleThumbnailLoader.PreloadForCreatePanelAsync();
            if (isStillHere()) navigation.NavigateTo(panelName, true);
        }
        finally
        {
            if (_isPreloadingCreatePanel == isStillHere) _isPreloadingCreatePanel = null;
            statusText.OrNone()?.ShowStatus("");
        }
    }
}
