/*
 * Rebuilds the list of spaces from a catalog and tracks which row the user has chosen.
 * RefreshRoomListFromApiAsync fetches the catalog and hands it to LoadRoomButtons, which fills two
 * sections if both containers are assigned and one list otherwise. BeginRoomList runs before the
 * rows are made and drops the choice, so a rebuilt list starts with nothing selected. Rows call
 * back into OnRoomSelected and OnDeleteRoomClicked, and a successful deletion leads to another
 * refresh. Rows can be destroyed during a wait, so code after an await checks that they still
 * exist.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

// The list of spaces: its rows, the choice among them, and deleting one.
public sealed partial class UiManager
{
    /// <summary>Carries a <see cref="RoomListItem"/>.</summary>
    public Template? roomButtonTemplate;

    /// <summary>For all spaces, unless both sections are there.</summary>
    public Transform? roomButtonContainer;
    public Transform? myRoomButtonContainer;
    public Transform? teamRoomButtonContainer;
    public Template? roomSectionHeaderTemplate;
    public string mySpacesHeaderText = "My Spaces";
    public string teamSpacesHeaderText = "Team Spaces";

    /// <summary>Enters the chosen space.</summary>
    public Button? selectButton;

    /// <summary>Shown in place of an empty list.</summary>
    public SceneObject? noRoomsHint;
    public Label? roomListStatusText;

    private UserSpace? _selectedRoom;
    private RoomListItem? _selectedRoomItem;
    /// <summary>
    /// Goes up with each refresh and each ClearRoomList, so that an answer can tell whether it is
    /// still wanted.
    /// </summary>
    private int _newestRoomListLoad;

    /// <summary>Shows the list as it was last built.</summary>
    public void OnDashboardToRoomListClicked() => NavigationManager.Instance?.NavigateTo("RoomList_Panel", true);

    /// <summary>
    /// One section container alone is not enough: then all spaces go to roomButtonContainer.
    /// </summary>
    public bool UsesSeparateRoomSections() => myRoomButtonContainer != null && teamRoomButtonContainer != null;

    public void LoadRoomButtons(UserSpacesCatalog? catalog)
    {
        if (catalog == null) Log.Error("LoadRoomButtons: catalog is null");
        else if (!UsesSeparateRoomSections()) LoadRoomButtons([.. catalog.mySpaces, .. catalog.teamMemberSpaces], catalog.mySpaces);
        else if (CanMakeRoomRows())
        {
            BeginRoomList(isEmpty: catalog.mySpaces.Count + catalog.teamMemberSpaces.Count == 0);
            PopulateRoomSection(catalog.mySpaces, myRoomButtonContainer!, mySpacesHeaderText, canDelete: true);
            PopulateRoomSection(catalog.teamMemberSpaces, teamRoomButtonContainer!, teamSpacesHeaderText, canDelete: false);
        }
        // Has to follow the building of the list, because BeginRoomList sets the same hint and
        // text. An incomplete catalog without spaces does not prove that there are none, so the
        // hint is hidden.
        if (catalog?.isComplete == false)
        {
            noRoomsHint?.ActiveSelf = false;
            roomListStatusText?.ShowTrouble(Texts.Of(Notice.NotAllLoaded));
        }
    }

    /// <summary>One list for all, in which the user's own can be deleted.</summary>
    public void LoadRoomButtons(List<UserSpace>? rooms, List<UserSpace>? mySpaces = null)
    {
        if (rooms == null) Log.Error("LoadRoomButtons: rooms list is null");
        else if (roomButtonContainer == null) Log.Error("LoadRoomButtons: roomButtonContainer is not assigned");
        else if (CanMakeRoomRows())
        {
            BeginRoomList(isEmpty: rooms.Count == 0);
            Rows.Clear(roomButtonContainer);
            // Without mySpaces the set is empty and no row can be deleted. With rooms 1, 2, 3 and
            // own spaces 1, 2, only row 3 lacks deletion.
            var myIds = (mySpaces ?? []).Select(space => space.id).ToHashSet();
            foreach (var room in rooms) CreateRoomButtonForList(room, roomButtonContainer, canDelete: myIds.Contains(room.id));
        }
    }

    public async void RefreshRoomListFromApi() => await RefreshRoomListFromApiAsync();

    public async Task RefreshRoomListFromApiAsync()
    {
        // If load 2 starts while load 1 is waiting, 1 no longer equals _newestRoomListLoad and its
        // catalog is dropped, whichever answers first.
        var load = ++_newestRoomListLoad;
        var catalog = await KovraApiManager.Instance.LoadAllSpacesAsync();
        if (this.Exists() && load == _newestRoomListLoad) LoadRoomButtons(catalog);
    }

    public void OnRoomSelected(UserSpace room, RoomListItem roomItem)
    {
        Log.Info($"Room selected: {room.name} (ID: {room.id})");
        // The old row is switched off first, so that a second click on the same row leaves it
        // selected.
        _selectedRoomItem.OrNone()?.SetSelected(false);
        (_selectedRoom, _selectedRoomItem) = (room, roomItem);
        roomItem.SetSelected(true);
        // With its name, which may be too long for a card.
        roomListStatusText?.ShowStatus(string.IsNullOrWhiteSpace(room.description) ? room.name ?? "" : $"{room.name}: {room.description}");
        RefreshSelectButton();
    }

    public async void OnDeleteRoomClicked(UserSpace room, RoomListItem roomItem)
    {
        roomItem.SetDeleteBusy(true);
        var trouble = await SpaceDeletion.DeleteAsync(room);
        // The list may have been rebuilt during the request and this row destroyed with it. After
        // trouble the list stays as it is.
        roomItem.OrNone()?.SetDeleteBusy(false);
        if (trouble == null && this.Exists()) await RefreshRoomListFromApiAsync();
    }

    /// <summary>
    /// Asked before anything is cleared, so that a missing template leaves the old rows standing.
    /// CreateRoomButtonForList relies on this check.
    /// </summary>
    private bool CanMakeRoomRows()
    {
        if (roomButtonTemplate == null) Log.Error("LoadRoomButtons: roomButtonTemplate is not assigned");
        return roomButtonTemplate != null;
    }

    /// <summary>A list that is still on its way is dropped, too.</summary>
    private void ClearRoomList()
    {
        _newestRoomListLoad++;
        foreach (var container in (Transform?[])[roomButtonContainer, myRoomButtonContainer, teamRoomButtonContainer])
            Rows.Clear(container);
        BeginRoomList(isEmpty: true);
    }

    private void BeginRoomList(bool isEmpty)
    {
        noRoomsHint?.ActiveSelf = isEmpty;
        roomListStatusText?.ShowStatus(isEmpty ? "" : Texts.Of("Choose a space to enter."));
        ResetRoomSelection();
    }

    private void ResetRoomSelection()
    {
        (_selectedRoom, _selectedRoomItem) = (null, null);
        RefreshSelectButton();
    }

    /// <summary>
    /// Depends on two fields, so it has to run again after either _selectedRoom or _isJoiningSpace
    /// changes.
    /// </summary>
    private void RefreshSelectButton() => selectButton?.Interactable = _selectedRoom != null && !_isJoiningSpace;

    private void PopulateRoomSection(List<UserSpace> rooms, Transform container, string headerText, bool canDelete)
    {
        Rows.Clear(container);
        // An empty section is hidden and gets no header; it is shown again once it has rows.
        container.SceneObject.ActiveSelf = rooms.Count > 0;
        if (rooms.Count == 0) return;
        roomSectionHeaderTemplate?.Instantiate(container).FindInChildren<Label>(alsoInactive: true)?.Text = Texts.Of(headerText);
        foreach (var room in rooms) CreateRoomButtonForList(room, container, canDelete);
    }

    private void CreateRoomButtonForList(UserSpace room, Transform container, bool canDelete)
    {
        if (Rows.Add<RoomListItem>(roomButtonTemplate!, container, $"Space_{room.id}", nameof(UiManager)) is not { } row) return;
        row.Setup(room.name, () => OnRoomSelected(room, row), room.IsUiActive, canDelete, () => OnDeleteRoomClicked(room, row));
        row.detailText?.Text = Texts.Of("Capacity: {0}", room.capacity);
        LoadSpriteForRoom(room, row);
    }

    /// <summary>
    /// Nobody waits for it, so the list stands before its pictures arrive. A space without a
    /// picture address gets a null sprite.
    /// </summary>
    private static async void LoadSpriteForRoom(UserSpace room, RoomListItem row)
    {
        var url = AssetBundleThumbnailLoader.GetImageUrl(room.assetBundleRoomId);
        var sprite = url == null ? null : await SpriteCache.Instance.GetOrDownloadSprite(url, ThumbnailKeys.Of(room));
        row.OrNone()?.SetSprite(sprite);
    }
}
