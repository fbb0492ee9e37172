using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>What the forms for a new space and a new meeting share: a name, a server, and a row for each room template.</summary>
public abstract class TemplatePickerForm : Behaviour
{
    public TextField? nameInputField;
    public TextField? descriptionInputField;
    public Dropdown? serverDropdown;

    /// <summary>With that dropdown, for scenes that show it only where there is something to choose.</summary>
    public SceneObject? serverSection;
    public Button? createButton;
    public Button? backButton;
    public Label? statusText;
    public SceneObject? loadingIndicator;

    public Transform? templateContentParent;

    /// <summary>Carries an <see cref="AssetBundleListItem"/>.</summary>
    public Template? assetBundleListItemTemplate;

    /// <summary>Carries a <see cref="SelectSpaceButton"/>; taken when there is no other.</summary>
    public Template? selectSpaceButtonTemplate;

    private readonly List<Component> _spawnedButtons = [];
    private readonly Listening _typing = new();
    private Routine? _populateRoutine;
    private List<AssetBundleRoom>? _pendingPopulateRooms;
    private string _displayedRoomSignature = "";

    /// <summary>Goes up when the form is shown or cleared: answers to what was asked before may be about somebody else's spaces.</summary>
    private int _visit;

    /// <summary>The chosen template; never a locked one.</summary>
    protected AssetBundleRoom? SelectedRoom { get; private set; }

    public abstract void OnCreateClicked();

    public virtual void ClearForm()
    {
        _visit++;
        nameInputField?.Text = "";
        descriptionInputField?.Text = "";
        Select(null);
    }

    public void OnTemplateRoomSelected(AssetBundleRoom? room)
    {
        if (room is not { IsUiActive: true }) return;
        Select(room);
        AnnounceSelection(room);
    }

    protected abstract void OnBackClicked();
    protected abstract void OnTemplateRoomsLoaded(List<AssetBundleRoom>? rooms);
    protected abstract void OnServersLoaded(List<Server>? servers);
    protected abstract void AnnounceSelection(AssetBundleRoom room);

    protected virtual bool ShouldShowTemplateRooms() => true;

    protected override void OnEnabled()
    {
        SelectSpaceButton.OnTemplateRoomSelected.AddListener(OnTemplateRoomSelected);
        createButton?.Clicked.AddListener(OnCreateClicked);
        backButton?.Clicked.AddListener(OnBackClicked);
        foreach (var field in SceneObject.FindAllInChildren<TextField>(alsoInactive: true))
            _typing.To(field.ValueChanged, _ => statusText?.ClearTrouble());
        if (ShouldShowTemplateRooms()) TryPopulateFromPendingOrCache();
        _visit++;
        FetchData();
    }

    protected override void OnDisabled()
    {
        SelectSpaceButton.OnTemplateRoomSelected.RemoveListener(OnTemplateRoomSelected);
        createButton?.Clicked.RemoveListener(OnCreateClicked);
        backButton?.Clicked.RemoveListener(OnBackClicked);
        _typing.End();
        StopRoutine(_populateRoutine);
    }

    protected virtual void FetchData()
    {
        Select(null);
        templateContentParent?.SceneObject.FindInParents<ScrollView>()?.Position = default;
        statusText?.ShowStatus("");
        if (!AssetBundleThumbnailLoader.IsRoomsCacheFresh())
            Ask(() => KovraApiManager.Instance.LoadAssetBundleRoomsAsync(), OnTemplateRoomsLoaded);
        Ask(() => KovraApiManager.Instance.LoadServersAsync(), OnServersLoaded);
    }

    /// <summary>An answer may come when the user has entered a room, and the form is gone, or when another user has the form.</summary>
    protected async void Ask<T>(Func<Task<List<T>?>> ask, Action<List<T>?> take)
    {
        var visit = _visit;
        var answer = await ask();
        if (IsDestroyed || visit != _visit) return;
        if (answer == null && IsActive) Notice.Show(Notice.NotAllLoaded);
        take(answer);
    }

    protected static string TextOf(TextField? field) => field?.Text.Trim() ?? "";

    protected virtual void Select(AssetBundleRoom? room)
    {
        SelectedRoom = room;
        foreach (var row in _spawnedButtons) MarkIfSelected(row);
    }

    protected void TryPopulateFromPendingOrCache()
    {
        if (_pendingPopulateRooms != null) TryStartPopulateRoutine(_pendingPopulateRooms);
        else if (_displayedRoomSignature == "") TryStartPopulateRoutine(AssetBundleThumbnailLoader.CachedRooms);
    }

    /// <summary>A list that is shown already is left alone; one for a hidden form waits until that is shown.</summary>
    protected void TryStartPopulateRoutine(IReadOnlyList<AssetBundleRoom> rooms)
    {
        if (rooms.Count == 0) return;
        _pendingPopulateRooms = IsActive ? null : [.. rooms];
        var signature = AssetBundleThumbnailLoader.GetRoomListSignature(rooms);
        if (!IsActive || signature == _displayedRoomSignature) return;
        if (templateContentParent == null) Log.Error($"[{GetType().Name}] templateContentParent is not assigned!");
        else
        {
            StopRoutine(_populateRoutine);
            _displayedRoomSignature = signature;
            _populateRoutine = StartRoutine(Populate([.. rooms], templateContentParent));
        }
    }

    /// <summary>All at once when the pictures are at hand; else row by row, and then picture by picture.</summary>
    private IEnumerator<Wait> Populate(List<AssetBundleRoom> rooms, Transform container)
    {
        var isComplete = false;
        try
        {
            _spawnedButtons.Clear();
            Rows.Clear(container);
            var arePicturesReady = AssetBundleThumbnailLoader.AreAllThumbnailsReady();
            var pendingThumbnails = new List<(AssetBundleRoom?, AssetBundleListItem?)>();
            foreach (var room in rooms)
            {
                var row = CreateTemplateButton(room, container);
                if (row is AssetBundleListItem item && !AssetBundleThumbnailLoader.TryApplyCachedThumbnail(room, item))
                    pendingThumbnails.Add((room, item));
                if (!arePicturesReady) yield return Wait.RealSeconds(AssetBundleThumbnailLoader.ItemRevealIntervalSeconds);
            }
            yield return Wait.For(AssetBundleThumbnailLoader.LoadThumbnailsSequentially(pendingThumbnails));
            isComplete = true;
        }
        finally
        {
            // Hidden halfway, the form has to begin anew, or the other templates would never be shown.
            if (!isComplete) _displayedRoomSignature = "";
        }
    }

    private Component? CreateTemplateButton(AssetBundleRoom room, Transform container)
    {
        var (name, form) = ($"Template_{room.id}", GetType().Name);
        Component? row = null;
        if (assetBundleListItemTemplate != null)
        {
            var item = Rows.Add<AssetBundleListItem>(assetBundleListItemTemplate, container, name, form);
            var shownName = Texts.Of(room.name ?? "");
            item?.Setup(shownName, CategoryOf(room), () => OnTemplateRoomSelected(room), room.id, room.IsUiActive, room.is_locked);
            row = item;
        }
        else if (selectSpaceButtonTemplate != null)
        {
            var button = Rows.Add<SelectSpaceButton>(selectSpaceButtonTemplate, container, name, form);
            button?.Setup(room);
            row = button;
        }
        else Log.Error($"[{form}] Assign assetBundleListItemTemplate or selectSpaceButtonTemplate.");

        if (row == null) return null;
        _spawnedButtons.Add(row);
        MarkIfSelected(row);
        return row;
    }

    private static string CategoryOf(AssetBundleRoom room) => string.IsNullOrWhiteSpace(room.category) && room.maxPerson > 0
        ? Texts.Of("Max {0} players", room.maxPerson)
        : Texts.Of(room.GetDisplayCategory());

    private void MarkIfSelected(Component row)
    {
        if (row is AssetBundleListItem item) item.SetSelected(item.RoomId == SelectedRoom?.id);
        else if (row is SelectSpaceButton button) button.SetSelected(button.GetRoomData()!.id == SelectedRoom?.id);
    }
}
