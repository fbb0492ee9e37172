/*
 * Collects a name, a description, an optional start time and a place, and has the backend make a
 * meeting of them. Enabling the form attaches its listeners and asks for spaces, templates and
 * servers, whose answers fill the dropdowns and rows. OnCreateClicked checks the input and starts
 * CreateMeetingRoutine, which takes the backend's time when none was typed, sends the request and
 * passes the outcome to OnMeetingCreated. ShouldShowTemplateRooms decides which section counts,
 * for the checks, the caption and the server section alike.
 */
using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>The form for a new meeting, in one of the user's spaces or in a room of its own. It ends with the code to join by.</summary>
public sealed partial class CreateMeetingUI : TemplatePickerForm
{
    /// <summary>Free text; empty means now.</summary>
    public TextField? dateTimeInputField;

    /// <summary>On: in one of the user's spaces. Off or missing: in a room template.</summary>
    public Toggle? useSpaceToggle;
    public SceneObject? useSpaceSection;
    public Dropdown? mySpaceDropdown;
    public SceneObject? useTemplateSection;

    /// <summary>Names what is chosen in either section, and how many fit in.</summary>
    public Label? placeCaption;

    /// <summary>Taken when there is no server to choose.</summary>
    public int defaultServerId = 1;

    /// <summary>Looks for what is not set below the form's own object.</summary>
    public bool autoBindReferences = true;

    /// <summary>
    /// In the order of the dropdown's options, because ResolveServerId uses the dropdown's value as
    /// an index into it.
    /// </summary>
    private List<Server> _servers = [];
    /// <summary>
    /// Only the spaces that may be chosen, in the order of the dropdown's options. It is empty
    /// while the dropdown says that there are none.
    /// </summary>
    private List<UserSpace> _selectableMySpaces = [];
    private Routine? _createMeetingRoutine;

    /// <summary>
    /// An index outside the list gives null. So the line "No available spaces" at index 0 never
    /// counts as a space.
    /// </summary>
    private UserSpace? SelectedSpace => mySpaceDropdown == null ? null : _selectableMySpaces.ElementAtOrDefault(mySpaceDropdown.Value);

    public static bool TryParseMeetingDateTime(string? raw, [NotNullWhen(true)] out string? isoUtc)
    {
        // TryRead gives the time in UTC, so the Z written below is true:
        // "2026-06-28T16:30:00+02:00" becomes "2026-06-28T14:30:00Z". Fractions of a second are
        // dropped.
        var isTime = MeetingTime.TryRead(raw, out var time);
        isoUtc = isTime ? time.ToString("yyyy-MM-dd'T'HH:mm:ss'Z'", CultureInfo.InvariantCulture) : null;
        return isTime;
    }

    /// <summary>
    /// Shows only the first trouble it finds and starts nothing then. The time is read last, and
    /// its out value goes to the routine.
    /// </summary>
    public override void OnCreateClicked()
    {
        // The routine may end inside its start, so a handle alone does not mean that it runs.
        if (_createMeetingRoutine is { HasEnded: false }) return;
        var (name, rawTime, useSpace) = (TextOf(nameInputField), TextOf(dateTimeInputField), !ShouldShowTemplateRooms());
        // The word for now is treated like an empty field: time stays null, and the routine asks
        // the backend for it.
        if (MeetingTime.IsNow(rawTime)) rawTime = "";
        var space = SelectedSpace;
        string? time = null;
        if (name.Length == 0) ShowTrouble("Meeting name is required.");
        else if (useSpace && space == null) ShowTrouble("Create a space first, or switch to template room mode.");
        else if (!useSpace && SelectedRoom == null) ShowTrouble("Select an available template room.");
        else if (rawTime.Length > 0 && !TryParseMeetingDateTime(rawTime, out time))
            ShowTrouble("Invalid date/time. Use format: 2026-06-28T14:30:00Z");
        else
            _createMeetingRoutine = StartRoutine(
                CreateMeetingRoutine(name, TextOf(descriptionInputField), time, useSpace, space?.id, SelectedRoom?.id,
                    useSpace && space?.server is { } server ? server.id : ResolveServerId()));
    }

    public override void ClearForm()
    {
        // The base also raises the visit count, so spaces that were asked for before are not
        // filled in after this.
        base.ClearForm();
        dateTimeInputField?.Text = "";
        // Null empties the list of spaces, so that those of one user do not stay for the next.
        OnMySpacesLoaded(null);
    }

    /// <summary>
    /// A missing dropdown, an empty list and a value out of range all end at defaultServerId. In
    /// space mode, OnCreateClicked prefers the server of the space.
    /// </summary>
    public int ResolveServerId() =>
        (serverDropdown == null ? null : _servers.ElementAtOrDefault(serverDropdown.Value))?.id ?? defaultServerId;

    protected override void OnCreated()
    {
        if (autoBindReferences) TryAutoBindReferences();
    }

    protected override void OnEnabled()
    {
        useSpaceToggle?.ValueChanged.AddListener(OnUseSpaceModeChanged);
        mySpaceDropdown?.ValueChanged.AddListener(OnMySpaceSelected);
        dateTimeInputField?.ValueChanged.AddListener(OnTimeTyped);
        // The base starts the fetching, so it comes after the form's own listeners are in place.
        base.OnEnabled();
    }

    /// <summary>A request that is under way still makes its meeting; nobody is told.</summary>
    protected override void OnDisabled()
    {
        base.OnDisabled();
        useSpaceToggle?.ValueChanged.RemoveListener(OnUseSpaceModeChanged);
        mySpaceDropdown?.ValueChanged.RemoveListener(OnMySpaceSelected);
        dateTimeInputField?.ValueChanged.RemoveListener(OnTimeTyped);
        StopRoutine(_createMeetingRoutine);
        // A stopped routine never reaches FinishCreateRequest, so without this the create button
        // would still be disabled when the form is shown again.
        SetLoading(false);
    }

    /// <summary>
    /// A missing toggle matches too, so a scene without one works with templates only.
    /// </summary>
    protected override bool ShouldShowTemplateRooms() => useSpaceToggle is not { IsOn: true };

    protected override void Select(AssetBundleRoom? room)
    {
        base.Select(room);
        // Reads SelectedRoom, so it has to follow the base call that sets it.
        ShowPlace();
    }

    protected override void OnBackClicked() => GoBackToDashboard();

    protected override void FetchData()
    {
        // Spaces are asked for at each fetch, whereas the base skips the templates while their
        // cache is fresh.
        Ask(() => KovraApiManager.Instance.LoadMySpacesAsync(), OnMySpacesLoaded);
        base.FetchData();
    }

    protected override void OnTemplateRoomsLoaded(List<AssetBundleRoom>? rooms)
    {
        // An empty or failed answer leaves the rows that are shown as they are.
        if (rooms is null or []) return;
        // Cached in space mode as well, so that the rows can be filled when the toggle is
        // switched.
        AssetBundleThumbnailLoader.CacheRooms(rooms);
        if (ShouldShowTemplateRooms()) TryStartPopulateRoutine(rooms);
    }

    protected override void OnServersLoaded(List<Server>? servers)
    {
        // A failed load counts as no servers: the section is hidden and ResolveServerId gives the
        // default.
        _servers = servers ?? [];
        serverDropdown?.Options = [.. _servers.Select(server => $"{Texts.Of(server.name ?? "")} ({server.ip})")];
        RefreshServerSection();
    }

    protected override void AnnounceSelection(AssetBundleRoom room) =>
        statusText?.ShowStatus(Texts.Of("Template selected: {0}", Texts.Of(room.name ?? "")));

    private void TryAutoBindReferences()
    {
        // What the scene has set already is kept, and a path that is not found leaves null.
        nameInputField ??= FindComponent<TextField>("Input/Name_InputField");
        // Only the number in the path tells this field from those for the name and the
        // description, so renaming the scene's objects breaks the binding.
        dateTimeInputField ??= FindComponent<TextField>("Input/Name_InputField (1)");
        descriptionInputField ??= FindComponent<TextField>("Input/Name_InputField (3)");
        createButton ??= FindComponent<Button>("Button_Register");
        backButton ??= FindComponent<Button>("Back_Button");
        templateContentParent ??= Transform.FindChild("Scroll View/Viewport/Content");
        useTemplateSection ??= Transform.FindChild("Scroll View")?.SceneObject;
        ResolveMeetingCodePanelReferences();
    }

    private T? FindComponent<T>(string path) where T : Component => Transform.FindChild(path)?.Find<T>();

    private void OnMySpacesLoaded(List<UserSpace>? spaces)
    {
        // Filtered before the options are made, so that both have the same indexes.
        _selectableMySpaces = spaces?.FindAll(space => space.IsUiActive) ?? [];
        mySpaceDropdown?.Options = _selectableMySpaces.Count == 0
            ? [Texts.Of("No available spaces")]
            : [.. _selectableMySpaces.Select(space => $"{space.name} (ID: {space.id})")];
        // The space behind the dropdown's value may have changed though the value has not, so the
        // caption is written anew.
        ShowPlace();
    }

    private void OnMySpaceSelected(int index) => ShowPlace();

    /// <summary>The hour that is typed is not the one on the user's clock, and guests would come when that shows it.</summary>
    private void OnTimeTyped(string text) =>
        statusText?.ShowStatus(StartInWords(MeetingTime.TryRead(text, out var time) ? time : null));

    /// <summary>
    /// Text that is no time yet gives an empty line, which removes the hint for what was typed
    /// before.
    /// </summary>
    private static string StartInWords(DateTimeOffset? start) =>
        start is { } time ? Texts.Of("It begins {0}.", DayAndHour.Of(time)) : "";

    private void ShowPlace()
    {
        var useSpace = !ShouldShowTemplateRooms();
        // With nothing chosen this is 0, and the caption names the kind of place alone. A template
        // for 20 gives "Template room · At most 20 people".
        var mostPeople = (useSpace ? SelectedSpace?.capacity : SelectedRoom?.maxPerson) ?? 0;
        var place = Texts.Of(useSpace ? "Your space" : "Template room");
        placeCaption?.Text = mostPeople > 0 ? $"{place} · {Texts.Of("At most {0} people", mostPeople)}" : place;
    }

    private async void OnUseSpaceModeChanged(bool useSpace)
    {
        useSpaceSection?.ActiveSelf = useSpace;
        useTemplateSection?.ActiveSelf = !useSpace;
        ShowPlace();
        RefreshServerSection();
        // Trouble reported for the other mode no longer applies.
        statusText?.ShowStatus("");
        if (useSpace) return;
        if (!AssetBundleThumbnailLoader.HasCachedRooms) await AssetBundleThumbnailLoader.PreloadForCreatePanelAsync();
        // During the wait the user may have switched back or the form may be gone, so both are
        // checked again.
        if (!IsDestroyed && ShouldShowTemplateRooms()) TryStartPopulateRoutine(AssetBundleThumbnailLoader.CachedRooms);
    }

    /// <summary>A space has a server already.</summary>
    private void RefreshServerSection() => serverSection?.ActiveSelf = ShouldShowTemplateRooms() && _servers.Count > 1;

    /// <param name="time">None takes that of the backend.</param>
    private IEnumerator<Wait> CreateMeetingRoutine(
        string meetingName, string description, string? time, bool useSpace, int? spaceId, int? assetBundleId, int serverId)
    {
        var api = KovraApiManager.Instance;
        SetLoading(true);
        statusText?.ShowStatus(Texts.Of("Preparing meeting..."));
        if (time == null)
        {
            // An iterator cannot await, so the task is polled once a frame.
            var now = api.GetServerDateTimeIsoAsync();
            while (!now.IsCompleted) yield return Wait.Frame;
            // Result would throw for a failed task; null leads to the same message as an answer
            // without a time.
            time = now.IsCompletedSuccessfully ? now.Result : null;
        }
        if (time == null)
        {
            FinishCreateRequest(false, "Could not get server date/time.", null);
            yield break;
        }

        statusText?.ShowStatus(Texts.Of("Creating meeting..."));
        // Both ids may be set, since a choice in the hidden section is kept. The useSpace argument
        // tells which kind of place is meant.
        var creation = api.CreateMeetingAsync(meetingName, description, time, useSpace, spaceId, assetBundleId, serverId, userIds: null);
        while (!creation.IsCompleted) yield return Wait.Frame;
        // GetBaseException takes the real error out of the task's AggregateException. A cancelled
        // task has no exception, and OnMeetingCreated then puts in its general message.
        if (creation.IsCompletedSuccessfully)
            FinishCreateRequest(creation.Result.Success, creation.Result.Message, creation.Result.Meeting);
        else FinishCreateRequest(false, creation.Exception?.GetBaseException().Message, null);
    }

    private void FinishCreateRequest(bool success, string? message, Meeting? meeting)
    {
        // Done for success and failure alike, so that the user can try again.
        SetLoading(false);
        OnMeetingCreated(success, message, meeting);
    }

    private void OnMeetingCreated(bool success, string? message, Meeting? meeting)
    {
        if (!success)
        {
            if (string.IsNullOrEmpty(message)) message = "Failed to create meeting.";
            ShowTrouble(message);
            Notice.Show(message);
            Log.Error($"[CreateMeetingUI] {message}");
        }
        else if (meeting?.code is { Length: > 0 } code)
        {
            Log.Info($"[CreateMeetingUI] Meeting created. Code: {code}");
            Notice.ShowSuccess("Meeting created. Join code: {0}", code);
            // The panel gets the start that the backend returned, not the text that was typed.
            ShowMeetingCodePanel(code, meeting.StartsAt);
        }
        else
        {
            // The meeting exists, so the user is led away from the form, and the notice repeats
            // what the status line says.
            ShowTrouble("Meeting created, but no code was returned.");
            GoBackToDashboard();
            Notice.Show("Meeting created, but no join code was returned.");
        }
    }

    private void SetLoading(bool isLoading)
    {
        loadingIndicator?.ActiveSelf = isLoading;
        createButton?.Interactable = !isLoading;
    }

    private void ShowTrouble(string sentence) => statusText?.ShowTrouble(Texts.WithFieldNames(Texts.Of(sentence)));
}
