/*
 * Fills the list with one row per meeting whenever the object is enabled or FetchMeetings is
 * called. Reload takes the API call and a callback, OnMeetingsLoaded, which adds the rows or shows
 * a status.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>The meetings that the user has made, is invited to or has joined.</summary>
public sealed class GetMeetingList : LoadedList<SelectMeetingButton>
{
    public void FetchMeetings() => Reload<List<Meeting>?>(KovraApiManager.Instance.LoadMeetings, OnMeetingsLoaded);

    protected override void OnEnabled() => FetchMeetings();

    private void OnMeetingsLoaded(List<Meeting>? meetings)
    {
        if (meetings is null or [])
        {
            // Null gets the notice of incomplete loading; an empty list is a valid answer.
            SetStatus(meetings == null ? Notice.NotAllLoaded : "No meetings found.");
            Log.Warning("[GetMeetingList] No meetings returned from API.");
            return;
        }
        Log.Info($"[GetMeetingList] Received {meetings.Count} meetings. Populating list...");
        foreach (var meeting in meetings) AddRow(contentParent, $"Meeting_{meeting.id}")?.Setup(meeting);
    }
}
