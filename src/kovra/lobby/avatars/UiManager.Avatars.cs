/*
 * Fills the avatar panel from the server's catalogue, tracks the chosen row and saves the choice.
 * Opening navigates to the panel and then runs FillAvatarPanelAsync, which resets the selection,
 * loads the entries, puts them into spawned or fixed rows and preselects the session's avatar. Row
 * clicks arrive in OnAvatarSelected, and confirming goes through SaveAvatarAsync to
 * LeaveAvatarPanel. Two flags keep a second fill or a second save from starting while one runs.
 * Since the object may be destroyed during an await, its existence is checked before the panel is
 * touched again.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

// Choosing an avatar: from the dashboard, or as the last step of signing up.
public sealed partial class UiManager
{
    public string avatarPanelName = "AvatartSelection_Panel";

    /// <summary>Carries an <see cref="AvatarListItem"/>.</summary>
    public Template? avatarButtonTemplate;
    public Transform? avatarButtonContainer;

    /// <summary>Rows that stand in the scene, for panels without a template and a container.</summary>
    public AvatarListItem[] avatarButtons = [];
    public Button? selectAvatarButton;

    /// <summary>Shown while the catalogue is on its way, and when it did not come.</summary>
    public SceneObject? avatarLoadingIndicator;
    public SceneObject? noAvatarsHint;
    public Label? avatarStatusText;

    private readonly List<AvatarListItem> _spawnedAvatarItems = [];
    /// <summary>
    /// -1 stands for no choice. Confirming refuses anything up to 0, since rows without an entry
    /// have id 0.
    /// </summary>
    private int _selectedAvatarId = -1;
    private AvatarListItem? _selectedAvatarItem;
    private bool _returnToPreviousPanelAfterAvatarSelect = true;
    private bool _isOpeningAvatarPanel;
    private bool _isSavingAvatar;

    public async void OpenAvatarPanel() => await OpenAvatarPanelAsync(returnToPreviousPanelOnConfirm: true);

    /// <summary>The first choice, from which there is no way back. Ends when the panel is filled.</summary>
    public Task OpenAvatarPanelForOnboardingAsync() => OpenAvatarPanelAsync(returnToPreviousPanelOnConfirm: false);

    public async Task OpenAvatarPanelAsync(bool returnToPreviousPanelOnConfirm)
    {
        // Whoever has left the panel meanwhile may open it again. The rows that were asked for appear there.
        if (_isOpeningAvatarPanel && NavigationManager.Instance?.CurrentPanel == avatarPanelName) return;
        // Kept for LeaveAvatarPanel, which runs only after the choice is saved. The same value
        // decides below whether the panel being left goes on the stack.
        _returnToPreviousPanelAfterAvatarSelect = returnToPreviousPanelOnConfirm;
        if (!returnToPreviousPanelOnConfirm) NavigationManager.Instance?.ClearStack();
        NavigationManager.Instance?.NavigateTo(avatarPanelName, returnToPreviousPanelOnConfirm);
        await FillAvatarPanelAsync();
    }

    /// <summary>A newcomer has no back button, and would be stuck on an empty panel.</summary>
    public async void OnRetryAvatarsClicked() => await FillAvatarPanelAsync();

    public void OnAvatarSelected(int avatarId, AvatarListItem? item)
    {
        // The item is null when the preselection finds no row for the session's avatar, and then
        // nothing is selected. Clicks during a save are refused, so the highlight stays on the
        // avatar being saved.
        if (item == null || _isSavingAvatar) return;
        _selectedAvatarItem.OrNone()?.SetSelected(false);
        (_selectedAvatarId, _selectedAvatarItem) = (item.AvatarId > 0 ? item.AvatarId : avatarId, item);
        Log.Info($"[UiManager] Avatar selected: server id={_selectedAvatarId}");
        item.SetSelected(true);
        selectAvatarButton?.Interactable = true;
    }

    public async void OnSelectAvatarButtonClicked()
    {
        if (_isSavingAvatar) return;
        if (_selectedAvatarId <= 0)
        {
            Log.Warning("No avatar selected (missing server id on button).");
            return;
        }
        // Busy until the model is there too: a second click meanwhile would go back twice.
        ShowSavingAvatar(true);
        var isSaved = await SaveAvatarAsync(_selectedAvatarId, _selectedAvatarItem?.Entry);
        if (!this.Exists()) return;
        ShowSavingAvatar(false);
        if (isSaved) LeaveAvatarPanel();
    }

    private async Task FillAvatarPanelAsync()
    {
        if (_isOpeningAvatarPanel) return;
        _isOpeningAvatarPanel = true;
        // The flag is lowered in the finally block even if loading throws. Otherwise every later
        // fill, a retry included, would return at once.
        try
        {
            await LoadAvatarButtonsFromServerAsync();
            // Comes after loading because it searches the rows that loading has just filled.
            if (this.Exists()) PreselectCurrentAvatar();
        }
        finally { _isOpeningAvatarPanel = false; }
    }

    private async Task LoadAvatarButtonsFromServerAsync()
    {
        (_selectedAvatarId, _selectedAvatarItem) = (-1, null);
        selectAvatarButton?.Interactable = false;
        // The selection is dropped before this, as the selected row may be among those that go.
        ClearSpawnedAvatarButtons();
        noAvatarsHint?.ActiveSelf = false;
        avatarLoadingIndicator?.ActiveSelf = true;

        var entries = await KovraApiManager.Instance.LoadAvatarUrlsAsync();
        if (!this.Exists()) return;
        avatarLoadingIndicator?.ActiveSelf = false;
        noAvatarsHint?.ActiveSelf = entries.Count == 0;
        if (entries.Count == 0)
        {
            Log.Error("[UiManager] No playable avatars (GLB) returned from server.");
            return;
        }
        Log.Info($"[UiManager] Loaded {entries.Count} avatar(s) from server.");
        // Spawning needs both the template and the container. When both are set, the fixed rows
        // are not filled, even if there are some.
        if (avatarButtonTemplate != null && avatarButtonContainer != null)
            SpawnAvatarButtons(entries, avatarButtonTemplate, avatarButtonContainer);
        else if (avatarButtons.Length > 0) FillFixedAvatarButtons(entries);
        else Log.Error("[UiManager] Assign avatarButtonTemplate with avatarButtonContainer, or avatarButtons.");
    }

    private void ClearSpawnedAvatarButtons()
    {
        Rows.Clear(_spawnedAvatarItems);
        Rows.Clear(avatarButtonContainer);
    }

    private void SpawnAvatarButtons(List<AvatarUrlEntry> entries, Template template, Transform container)
    {
        foreach (var entry in entries)
        {
            // An entry whose row could not be made is passed over, and the rest still get theirs.
            if (Rows.Add<AvatarListItem>(template, container, $"Avatar_{entry.id}", nameof(UiManager)) is not { } row) continue;
            _spawnedAvatarItems.Add(row);
            ShowAvatar(entry, row);
        }
    }

    private void FillFixedAvatarButtons(List<AvatarUrlEntry> entries)
    {
        foreach (var (index, row) in avatarButtons.Index())
        {
            // With 3 entries and 5 rows, rows 0 to 2 are filled and 3 and 4 hidden. With 7
            // entries, the last two are not shown.
            row.SceneObject.ActiveSelf = index < entries.Count;
            if (index < entries.Count) ShowAvatar(entries[index], row);
        }
    }

    private async void ShowAvatar(AvatarUrlEntry entry, AvatarListItem row)
    {
        // Must precede the thumbnail, which reads the entry that Setup stores in the row. Callers
        // do not wait for this method, so the pictures arrive one by one while the panel can
        // already be used.
        row.Setup(entry, OnAvatarSelected);
        await row.LoadThumbnailAsync(url => SpriteCache.Instance.GetOrDownloadSprite(url, ThumbnailKeys.Of(entry), preserveAlpha: true));
    }

    private void PreselectCurrentAvatar()
    {
        var id = ClientSessionManager.SelectedAvatarId;
        if (id <= 0) return;
        // A fixed row that was switched off may still carry the id of an earlier fill, so only
        // active ones are searched.
        var shown = _spawnedAvatarItems.Concat(avatarButtons.Where(row => row.SceneObject.Active));
        OnAvatarSelected(id, shown.FirstOrDefault(row => row.AvatarId == id));
    }

    private void ShowSavingAvatar(bool isSaving)
    {
        _isSavingAvatar = isSaving;
        // Enabled again after a failure too, so that the user can try once more.
        selectAvatarButton?.Interactable = !isSaving;
        avatarStatusText?.ShowStatus(isSaving ? Texts.Of("Getting your avatar ready...") : "");
    }

    private static async Task<bool> SaveAvatarAsync(int id, AvatarUrlEntry? entry)
    {
        var user = ClientSessionManager.GetUserToken();
        // Read before the request, because a successful one already changes the session's choice.
        // These values restore it if no model turns up.
        var (formerId, formerUrl) = (ClientSessionManager.SelectedAvatarId, ClientSessionManager.SelectedAvatarGlbUrl);
        var (success, message) = await KovraApiManager.Instance.SetSelectedAvatarAsync(id);
        if (!success)
        {
            Log.Warning($"[UiManager] Set avatar failed: {message}");
            Notice.Show(message);
            return false;
        }
        // The address in the catalogue entry serves only when the lookup by id gives none.
        var url = await KovraApiManager.Instance.ResolveModelUrlAsync(id) ?? entry?.GlbUrl;
        if (ClientSessionManager.GetUserToken() != user) return false; // Signed out meanwhile.
        if (url == null)
        {
            // The device took the choice when the backend did, with or without a model.
            if (formerId > 0) ClientSessionManager.SetSelectedAvatar(formerId, formerUrl);
            else ClientSessionManager.ClearSelectedAvatar();
            Log.Warning($"[UiManager] Avatar {id} has no .glb/.fbx URL in catalog.");
            Notice.Show("This avatar has no 3D model file.");
            return false;
        }
        // Stored before the download, so a failed download leaves the choice in place and still
        // counts as saved.
        ClientSessionManager.SetSelectedAvatar(id, url);
        // The room fetches the model again when it is missing.
        try { await ServerAvatarLoader.PrepareCachedGlbAsync(id, url); }
        catch (Exception failure) { Log.Warning($"[UiManager] Avatar GLB pre-cache failed: {failure.Message}"); }
        Log.Info($"[UiManager] Avatar {id} saved on server.");
        return true;
    }

    private void LeaveAvatarPanel()
    {
        // Whoever went elsewhere during the download stays there.
        if (NavigationManager.Instance is not { } navigation || navigation.CurrentPanel != avatarPanelName) return;
        // After onboarding, or with an empty stack, there is nothing to return to, so the
        // dashboard opens with a fresh history.
        if (_returnToPreviousPanelAfterAvatarSelect && navigation.CanGoBack()) navigation.GoBack();
        else
        {
            navigation.ClearStack();
            navigation.NavigateTo("Dashboard_Panel", false);
        }
    }
}
