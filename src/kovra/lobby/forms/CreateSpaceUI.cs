/*
 * Makes a new space from a template, a name, a capacity and a server. The base class fetches
 * templates and servers when the form is shown and hands them to the two Loaded methods.
 * OnCreateClicked checks the input and sends the request, and OnSpaceCreated takes the answer. A
 * failure keeps what was typed; a success clears the form, reloads the lists and goes back. The
 * loading indicator stays on from the request until a failure is reported or the reload has ended.
 */
using System.Globalization;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>The form for a new space. When the backend has made it, the lists are loaded anew and shown.</summary>
public sealed class CreateSpaceUI : TemplatePickerForm
{
    /// <summary>
    /// The server's id, not an index, for scenes where the user cannot choose.
    /// </summary>
    private const int ServerWithoutDropdown = 1;
    /// <summary>
    /// Shared by the check and by AnnounceSelection, which recognises the message by its translated
    /// text.
    /// </summary>
    private const string NoTemplateSelected = "Please select a template room.";

    public TextField? capacityInputField;
    public string roomListPanelName = "RoomList_Panel";

    /// <summary>For scenes without navigation; found by its name when it is not set.</summary>
    public SceneObject? roomListPanel;

    private List<Server> _servers = [];
    /// <summary>
    /// The field's own placeholder, kept from the first selection on, because AnnounceSelection
    /// writes over it.
    /// </summary>
    private string? _exampleOfCapacity;

    public override void OnCreateClicked()
    {
        var name = TextOf(nameInputField);
        // A failed parse leaves 0, so an empty field, "abc" and a number too large for an int all
        // end at the check for a valid capacity.
        _ = int.TryParse(Digits.ToLatin(TextOf(capacityInputField)), CultureInfo.InvariantCulture, out var capacity);
        var serverId = ResolveServerId();
        if (SelectedRoom is not { } room) ReportTrouble(Texts.Of(NoTemplateSelected));
        else if (name.Length == 0) ReportTrouble(Texts.Of("Please enter a space name."));
        else if (capacity <= 0) ReportTrouble(Texts.Of("Please enter a valid capacity."));
        else if (serverId <= 0) ReportTrouble(Texts.Of("No servers available. Cannot create space."));
        else
        {
            SetLoading(true);
            SetStatus(Texts.Of("Creating space..."));
            // Loading is turned off by the callback, not here.
            KovraApiManager.Instance.CreateSpace(name, capacity, TextOf(descriptionInputField), room.id, serverId, OnSpaceCreated);
        }
    }

    public override void ClearForm()
    {
        base.ClearForm();
        capacityInputField?.Text = "";
    }

    /// <summary>0 when there is none to choose.</summary>
    public int ResolveServerId()
    {
        if (serverDropdown == null) return ServerWithoutDropdown;
        // The empty list is handled first, since Clamp throws when its upper bound is below the
        // lower one. With three servers, a value of 5 takes the last.
        return _servers.Count == 0 ? 0 : _servers[Math.Clamp(serverDropdown.Value, 0, _servers.Count - 1)].id;
    }

    public void GoBackToRoomList()
    {
        // Without navigation the two panels are switched by hand. With it, the user returns to the
        // previous panel, or to the list if there is none.
        if (NavigationManager.Instance is not { } navigation)
        {
            roomListPanel?.ActiveSelf = true;
            SceneObject.ActiveSelf = false;
        }
        else if (navigation.CanGoBack()) navigation.GoBack();
        else navigation.NavigateTo(roomListPanelName, false);
    }

    protected override void OnCreated() => roomListPanel ??= UiManager.FindLobbyUiObject(roomListPanelName);

    protected override void OnBackClicked() => GoBackToRoomList();

    protected override void FetchData()
    {
        base.FetchData();
        // The base has just dropped the selection, so a hint about the earlier template's size
        // must go too.
        if (_exampleOfCapacity != null) capacityInputField?.Placeholder = _exampleOfCapacity;
    }

    protected override void OnTemplateRoomsLoaded(List<AssetBundleRoom>? rooms)
    {
        if (rooms is null or [])
        {
            ReportTrouble(Texts.Of("No template rooms available."));
            Log.Warning("[CreateSpaceUI] No template rooms returned from API.");
            return;
        }
        AssetBundleThumbnailLoader.CacheRooms(rooms);
        Log.Info($"[CreateSpaceUI] Received {rooms.Count} template rooms. Populating list...");
        TryStartPopulateRoutine(rooms);
    }

    protected override void OnServersLoaded(List<Server>? servers)
    {
        // ResolveServerId needs no list in this case.
        if (serverDropdown == null) return;
        // Hidden only for exactly one server. With none it stays, so that the line saying so can
        // be seen.
        serverSection?.ActiveSelf = servers is not [_];
        if (servers is null or [])
        {
            Log.Warning("[CreateSpaceUI] No servers returned from API.");
            serverDropdown.Options = [Texts.Of("No servers available")];
            return;
        }
        _servers = servers;
        serverDropdown.Options = [.. servers.Select(server => Texts.Of(server.name ?? ""))];
        Log.Info($"[CreateSpaceUI] Server dropdown populated with {servers.Count} servers.");
    }

    protected override void AnnounceSelection(AssetBundleRoom room)
    {
        Log.Info($"[CreateSpaceUI] Template room selected: {room.name} (ID: {room.id})");
        // Choosing a template settles this one complaint; a message about anything else stays.
        if (statusText?.Text == Texts.Of(NoTemplateSelected)) SetStatus("");
        // Only the first time, or a later selection would save "Made for 20 people" as the field's
        // own text.
        _exampleOfCapacity ??= capacityInputField?.Placeholder;
        if (room.maxPerson > 0) capacityInputField?.Placeholder = Texts.Of("Made for {0} people", room.maxPerson);
    }

    private async void OnSpaceCreated(bool success, string message)
    {
        // The answer may come after the form has been destroyed.
        if (IsDestroyed) return;
        if (!success)
        {
            SetLoading(false);
            ReportTrouble(Texts.Of("Failed: {0}", Texts.WithFieldNames(Texts.Of(message))));
            Log.Error($"[CreateSpaceUI] Failed to create space: {message}");
            return;
        }
        Log.Info("[CreateSpaceUI] Space created successfully.");
        // Emptied before the wait, so the old input is gone even if the user leaves during the
        // reload.
        ClearForm();
        await RefreshRoomListAndNavigateBack();
    }

    private async Task RefreshRoomListAndNavigateBack()
    {
        if (UiManager.Instance is { } screens) await screens.RefreshRoomListFromApiAsync();
        // Checked again, because the form may have been destroyed during the reload.
        if (IsDestroyed) return;
        SetLoading(false);
        SetStatus("");
        Search.First<GetRoomList>()?.FetchRooms();
        // Whoever left the form meanwhile is back at the list already, and one more step would lead away from it.
        if (IsActive) GoBackToRoomList();
        Notice.ShowSuccess("Space created successfully.");
    }

    /// <summary>
    /// A form without an indicator of its own uses the loading panel of UiManager.
    /// </summary>
    private void SetLoading(bool isLoading)
    {
        (loadingIndicator ?? UiManager.Instance?.panelLoading)?.ActiveSelf = isLoading;
        createButton?.Interactable = !isLoading;
    }

    private void SetStatus(string message)
    {
        // Without a label the message goes to the log, except an empty one, which only clears.
        if (statusText != null) statusText.ShowStatus(message);
        else if (message.Length > 0) Log.Info($"[CreateSpaceUI] {message}");
    }

    private void ReportTrouble(string message)
    {
        SetStatus(message);
        // Marks the text as trouble where there is a label; without one, SetStatus has already
        // logged it.
        statusText?.ShowTrouble(message);
        NotificationManager.Instance?.ShowNotification(message);
    }
}
