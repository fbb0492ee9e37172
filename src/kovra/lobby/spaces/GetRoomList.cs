/*
 * Loads the user's own and team spaces each time it is enabled, and makes one SelectRoomButton row
 * for each. FetchRooms starts the load and OnAllSpacesLoaded turns the catalog into rows, either
 * in two sections or in one shared container. Deleting a space through its row leads back to
 * FetchRooms, so the list is always rebuilt from the API's answer.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>A list of spaces that needs no lobby around it: each row enters its space by itself.</summary>
public sealed class GetRoomList : LoadedList<SelectRoomButton>
{
    public SceneObject? mySpacesSection;
    public Transform? mySpacesContentParent;
    public Label? mySpacesHeader;
    public string mySpacesHeaderText = "My Spaces";

    public SceneObject? teamSpacesSection;
    public Transform? teamSpacesContentParent;
    public Label? teamSpacesHeader;
    public string teamSpacesHeaderText = "Team Spaces";

    public Button? addSpaceButton;

    /// <summary>The form for a new space, in scenes without navigation.</summary>
    public SceneObject? addSpacePanel;
    public string createSpacePanelName = "AddRoomSpace_Panel";

    public void FetchRooms() => Reload<UserSpacesCatalog>(KovraApiManager.Instance.LoadAllSpaces, OnAllSpacesLoaded);

    public void OpenAddSpacePanel()
    {
        // The first one present wins: the lobby's screens, then navigation, then the panel set in
        // the scene.
        if (UiManager.Instance is { } screens) screens.OpenCreateSpacePanel();
        else if (NavigationManager.Instance is { } navigation) navigation.NavigateTo(createSpacePanelName, true);
        else if (addSpacePanel != null) addSpacePanel.ActiveSelf = true;
        else Log.Warning("[GetRoomList] addSpacePanel is not assigned and NavigationManager is unavailable.");
    }

    protected override void OnEnabled()
    {
        FetchRooms();
        addSpaceButton?.Clicked.AddListener(OpenAddSpacePanel);
    }

    /// <summary>
    /// Pairs with OnEnabled; without it, each return to the list would add the listener once more.
    /// </summary>
    protected override void OnDisabled() => addSpaceButton?.Clicked.RemoveListener(OpenAddSpacePanel);

    private void OnAllSpacesLoaded(UserSpacesCatalog catalog)
    {
        // Completeness is tested first, so that a partly loaded catalog without spaces does not
        // claim that there are none.
        SetStatus(!catalog.isComplete ? Notice.NotAllLoaded : catalog.HasAny ? "" : "No rooms found.");
        if (!catalog.HasAny)
        {
            ShowSections(mine: false, team: false);
            Log.Warning("[GetRoomList] No spaces returned from API.");
            return;
        }
        var (mine, team) = (catalog.mySpaces, catalog.teamMemberSpaces);
        Log.Info($"[GetRoomList] My spaces: {mine.Count}, Team spaces: {team.Count}");
        // Two sections need both containers. If either is missing, all rows share contentParent.
        if (mySpacesContentParent != null && teamSpacesContentParent != null)
        {
            // A section without rows hides: 2 own spaces and 0 team spaces leave just the first.
            ShowSections(mine.Count > 0, team.Count > 0);
            mySpacesHeader?.Text = Texts.Of(mySpacesHeaderText);
            teamSpacesHeader?.Text = Texts.Of(teamSpacesHeaderText);
            CreateRoomButtons(mine, mySpacesContentParent, canDelete: true);
            CreateRoomButtons(team, teamSpacesContentParent, canDelete: false);
        }
        else if (contentParent != null)
        {
            // Own spaces come first here, and canDelete is then what still tells the two kinds
            // apart.
            ShowSections(mine: true, team: true);
            CreateRoomButtons(mine, contentParent, canDelete: true);
            CreateRoomButtons(team, contentParent, canDelete: false);
        }
        else Log.Error("[GetRoomList] contentParent is not assigned!");
    }

    private void ShowSections(bool mine, bool team)
    {
        mySpacesSection?.ActiveSelf = mine;
        teamSpacesSection?.ActiveSelf = team;
    }

    private void CreateRoomButtons(List<UserSpace> spaces, Transform container, bool canDelete)
    {
        // Where AddRow gives no row, that space is skipped and the rest go on.
        foreach (var space in spaces) AddRow(container, $"Space_{space.id}")?.Setup(space, canDelete, HandleSpaceDeleted);
    }

    private void HandleSpaceDeleted(int spaceId)
    {
        Log.Info($"[GetRoomList] Space deleted successfully (ID: {spaceId}). Refreshing rooms.");
        // The deletion is awaited by the row, so the list itself may have been destroyed before
        // the answer arrives.
        if (!IsDestroyed) FetchRooms();
    }
}
