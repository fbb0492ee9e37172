/*
 * Shows one meeting as a row and reports a click on it. Setup stores the meeting and fills the
 * controls; a click runs OnMeetingSelected, which marks the row busy and raises an event with the
 * stored meeting. The event belongs to the world and not to the row, so one listener hears the
 * rows of every list in it.
 */
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>A meeting in a <see cref="GetMeetingList"/>.</summary>
public sealed class SelectMeetingButton : Behaviour
{
    public Label? meetingNameText;
    public Label? meetingDateText;

    /// <summary>For a host whom a guest asks for it, and when the meeting begins by the reader's own clock.</summary>
    public Label? meetingCodeText;
    public CopyButton? copyButton;
    public Button? selectButton;
    public SceneObject? lockedIndicator;
    public SceneObject? loadingIndicator;

    private Meeting? _meetingData;

    /// <summary>The row stays busy until a listener calls <see cref="SetLoading"/>.</summary>
    public static SceneEvent<Meeting> OnMeetingSelectedEvent => World.Current.Service<Events>().OnMeetingSelectedEvent;

    [NotInScenes] public Meeting? Meeting => _meetingData;

    public void Setup(Meeting? meeting)
    {
        _meetingData = meeting;
        meetingNameText?.Text = meeting?.name ?? "";
        meetingDateText?.Text = meeting?.date_time ?? "";
        var code = Texts.Of("Code: {0}", meeting?.code);
        // A meeting without a start time shows the code alone; otherwise the start follows after a
        // dot.
        meetingCodeText?.Text = meeting?.StartsAt is { } start ? $"{code} · {DayAndHour.Of(start)}" : code;
        copyButton?.Code = meeting?.code ?? "";
        selectButton?.Interactable = meeting is { IsUiActive: true };
        lockedIndicator?.ActiveSelf = meeting is { IsUiActive: false };
    }

    public void OnMeetingSelected()
    {
        // The method is public, so it checks for itself that there is a meeting and that it is
        // active.
        if (_meetingData is not { IsUiActive: true } meeting) return;
        Log.Info($"[SelectMeetingButton] Selected meeting: {meeting.name} (ID: {meeting.id})");
        // Has to come before the event: a listener that calls SetLoading(false) at once would
        // otherwise be overruled and the row stay busy.
        SetLoading(true);
        OnMeetingSelectedEvent.Invoke(meeting);
    }

    public void SetLoading(bool isLoading)
    {
        loadingIndicator?.ActiveSelf = isLoading;
        selectButton?.Interactable = !isLoading;
    }

    protected override void OnCreated()
    {
        // Added once; the handler reads the stored meeting at the click, so Setup may run again
        // without rewiring.
        selectButton?.Clicked.AddListener(OnMeetingSelected);
        loadingIndicator?.ActiveSelf = false;
    }

    protected override void OnDestroyed() => selectButton?.Clicked.RemoveListener(OnMeetingSelected);

    private sealed class Events
    {
        public readonly SceneEvent<Meeting> OnMeetingSelectedEvent = new();
    }
}
