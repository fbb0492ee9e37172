/*
 * Shows one space as a row and takes the user into it. OnRoomSelected stores the space's server,
 * has the loader initialized, then Download fetches and loads the scene; success, failure and a
 * bad server all end in EndJoin, which unlocks the row. While a join runs, _isProcessing blocks
 * the other rows as well, since they all write to the same session address. Progress and results
 * go out through events shared by all rows of a world.
 */
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>A space in a <see cref="GetRoomList"/>. Its button enters the space at once.</summary>
public sealed class SelectRoomButton : Behaviour
{
    public Label? roomNameText;
    public Label? roomCapacityText;
    public Button? selectButton;
    public Button? deleteButton;
    public SceneObject? loadingIndicator;
    public TextureImage? roomIcon;

    private UserSpace? _spaceData;
    private Action<int>? _onDeleted;
    private bool _canDelete;
    private bool _isDeleting;
    /// <summary>
    /// True from the click until EndJoin. IsAnyProcessing reads it on every row, so a path that
    /// skipped EndJoin would block them all.
    /// </summary>
    private bool _isProcessing;

    /// <summary>A row begins to enter its space.</summary>
    public static SceneEvent<UserSpace> OnRoomSelectedEvent => World.Current.Service<Events>().OnRoomSelectedEvent;

    /// <summary>0 to 1 for the download, then again for the load; 0 at the beginning and at any end.</summary>
    public static SceneEvent<float> OnDownloadProgress => World.Current.Service<Events>().OnDownloadProgress;

    /// <summary>The room stands. The row is usually gone by then, with the lobby.</summary>
    public static SceneEvent<UserSpace> OnSceneLoaded => World.Current.Service<Events>().OnSceneLoaded;

    [NotInScenes] public TextureImage? RoomIcon => roomIcon;

    /// <summary>
    /// A space whose template has no loadable scene is addressed by its own number: space 42 gives
    /// "42".
    /// </summary>
    public static string GetAddressableSceneAddress(UserSpace space) =>
        Meeting.HasLoadableScene(space.assetBundleRoomId) ? space.assetBundleRoomId!.path! : $"{space.id}";

    /// <summary>The picture of its template, else its own.</summary>
    public static string? ResolveSpaceImageUrl(UserSpace space) =>
        Array.Find([space.assetBundleRoomId?.img, space.data?.img], url => !string.IsNullOrWhiteSpace(url));

    public static string ResolveSpaceImageCacheKey(UserSpace space) => ThumbnailKeys.Of(space);

    /// <param name="onDeleted">Told the number of the space when it is gone.</param>
    public void Setup(UserSpace space, bool canDelete = false, Action<int>? onDeleted = null)
    {
        (_spaceData, _canDelete, _onDeleted, _isDeleting) = (space, canDelete, onDeleted, false);
        roomNameText?.Text = space.name ?? "";
        roomCapacityText?.Text = Texts.Of("Capacity: {0}", space.capacity);
        // Setup does not reset _isProcessing, so a row that is set up again during a join stays
        // locked.
        RefreshButtons();
        LoadRoomIcon(space);
    }

    public void OnRoomSelected()
    {
        if (_spaceData is not { } space || IsAnyProcessing()) return;
        _isProcessing = true;
        RefreshButtons();
        OnDownloadProgress.Invoke(0);
        // Raised before the server is checked, so listeners also hear of attempts that then fail.
        OnRoomSelectedEvent.Invoke(space);

        // Needs no message of its own: SetServerConnectionInfo has already logged the reason.
        if (!SetServerConnectionInfo(space)) EndJoin();
        else if (AddressableSceneLoader.Instance is not { } loader) FailJoin("Initialize error", "There is no room loader.");
        else loader.Initialize(() => Download(loader, space), message => FailJoin("Initialize error", message));
    }

    public async void OnDeleteClicked()
    {
        if (_spaceData is not { } space || _isDeleting || !_canDelete) return;
        _isDeleting = true;
        RefreshButtons();
        var trouble = await SpaceDeletion.DeleteAsync(space);
        // Cleared before the callback, which may rebuild the list that holds this row. If the
        // deletion failed, this lets the user try again.
        _isDeleting = false;
        RefreshButtons();
        if (trouble == null) _onDeleted?.Invoke(space.id);
        else Log.Error($"[SelectRoomButton] Delete space failed (ID: {space.id}): {trouble}");
    }

    protected override void OnCreated()
    {
        selectButton?.Clicked.AddListener(OnRoomSelected);
        AsksFirst.ConfirmedBy(deleteButton)?.AddListener(OnDeleteClicked);
        RefreshButtons();
    }

    protected override void OnEnabled()
    {
        // Every enabled row listens to the one loader; ForwardProgress lets only the joining row
        // pass the value on, or listeners would get it once per row.
        AddressableSceneLoader.Instance?.OnDownloadProgress.AddListener(ForwardProgress);
        AddressableSceneLoader.Instance?.OnSceneLoadProgress.AddListener(ForwardProgress);
    }

    protected override void OnDisabled()
    {
        AddressableSceneLoader.Instance?.OnDownloadProgress.RemoveListener(ForwardProgress);
        AddressableSceneLoader.Instance?.OnSceneLoadProgress.RemoveListener(ForwardProgress);
    }

    protected override void OnDestroyed()
    {
        selectButton?.Clicked.RemoveListener(OnRoomSelected);
        AsksFirst.ConfirmedBy(deleteButton)?.RemoveListener(OnDeleteClicked);
    }

    /// <summary>One room at a time: a second row would store its own server, and the room of the first would connect to that.</summary>
    private static bool IsAnyProcessing() => Search.All<SelectRoomButton>(alsoInactive: true).Exists(row => row._isProcessing);

    private static bool SetServerConnectionInfo(UserSpace space)
    {
        if (space.server != null) return RoomServerAddress.TryStore(space.server, space.port, nameof(SelectRoomButton));
        Log.Error("serverip is null");
        return false;
    }

    /// <summary>
    /// Called once the loader is ready. The scene replaces all others, so Arrive may run after this
    /// row is destroyed.
    /// </summary>
    private void Download(AddressableSceneLoader loader, UserSpace space)
    {
        // Another row may have stored its server while the loader got ready.
        SetServerConnectionInfo(space);
        var address = GetAddressableSceneAddress(space);
        Log.Info($"start download: {address}");
        loader.DownloadAndLoadScene(address, SceneLoadMode.ReplaceAll, true, Arrive, message => FailJoin("Scene load error", message));

        void Arrive()
        {
            // Unlocks and sends progress 0 first, so that OnSceneLoaded is the last thing
            // listeners hear of a join.
            EndJoin();
            OnSceneLoaded.Invoke(space);
        }
    }

    private void ForwardProgress(float progress)
    {
        if (_isProcessing) OnDownloadProgress.Invoke(progress);
    }

    private void FailJoin(string what, string message)
    {
        Log.Error($"[SelectRoomButton] {what}: {message}");
        EndJoin();
    }

    /// <summary>
    /// The flag must fall before the refresh, which reads it to enable the buttons again.
    /// </summary>
    private void EndJoin()
    {
        _isProcessing = false;
        RefreshButtons();
        OnDownloadProgress.Invoke(0);
    }

    private void RefreshButtons()
    {
        // Joins and deletions can finish after the lobby is gone; the buttons must not be touched
        // then.
        if (IsDestroyed) return;
        var isBusy = _isProcessing || _isDeleting;
        loadingIndicator?.ActiveSelf = isBusy;
        // Only a space marked as not active disables the button. A row without a space keeps it
        // enabled, but OnRoomSelected then returns at once.
        selectButton?.Interactable = !isBusy && _spaceData is not { IsUiActive: false };
        deleteButton?.SceneObject.ActiveSelf = _canDelete;
        deleteButton?.Interactable = _canDelete && !isBusy;
    }

    private async void LoadRoomIcon(UserSpace space)
    {
        // The old picture is cleared before the wait, so a reused row does not show that of its
        // former space.
        if (roomIcon == null) return;
        (roomIcon.Enabled, roomIcon.Texture) = (true, null);
        if (ResolveSpaceImageUrl(space) is not { } url)
        {
            Log.Warning($"[SelectRoomButton] No image URL found for {space.name}");
            return;
        }
        Log.Info($"[SelectRoomButton] Loading cached image for {space.name} from {url}");
        var sprite = await SpriteCache.Instance.GetOrDownloadSprite(url, ResolveSpaceImageCacheKey(space));
        // During the download the row may have been destroyed or given another space. Comparing
        // the numbers drops a late picture: one for space 7 is not put on a row that now shows 9.
        if (IsDestroyed || _spaceData?.id != space.id) return;
        roomIcon.Texture = sprite;
        if (sprite != null) Log.Info($"[SelectRoomButton] Assigned cached sprite texture for {space.name}");
        else Log.Warning($"[SelectRoomButton] SpriteCache returned NULL sprite for {space.name}");
    }

    /// <summary>
    /// The static events look this up in World.Current at each use, so a listener is registered
    /// with the world that is current at that moment.
    /// </summary>
    private sealed class Events
    {
        public readonly SceneEvent<UserSpace> OnRoomSelectedEvent = new();
        public readonly SceneEvent<float> OnDownloadProgress = new();
        public readonly SceneEvent<UserSpace> OnSceneLoaded = new();
    }
}
