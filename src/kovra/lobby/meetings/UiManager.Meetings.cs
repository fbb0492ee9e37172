using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

// Joining a meeting by its code.
public sealed partial class UiManager
{
    public MeetingCodeInput? meetingCodeInput;
    public string meetingCodePanelName = "JoinMeeting_Panel";
    public Label? joinMeetingStatusText;

    /// <summary>The boxes that show the host the code of a new meeting.</summary>
    public MeetingCodeInput? newMeetingCode;

    /// <summary>Asks whether the user still waits for a meeting. Who went elsewhere may try another code.</summary>
    private Func<bool>? _isJoiningMeeting;

    public void OnDashboardToMeetingListClicked() => OpenMeetingCodePanel();

    public void OpenMeetingCodePanel()
    {
        meetingCodeInput?.Clear();
        joinMeetingStatusText?.ShowStatus("");
        NavigationManager.Instance?.NavigateTo(meetingCodePanelName, true);
    }

    public async void OnSubmitMeetingCodeClicked()
    {
        if (meetingCodeInput == null)
        {
            Log.Warning("[UiManager] MeetingCodeInput is not assigned.");
            Notice.Show("Meeting code input is not configured.");
        }
        else if (!meetingCodeInput.IsComplete) Notice.Show("Please enter the full meeting code.");
        else await JoinMeetingByCodeAsync(meetingCodeInput.Code);
    }

    /// <summary>From the list of the user's own meetings, for which nobody needs to know the code.</summary>
    private async void JoinListedMeeting(Meeting meeting)
    {
        var isStillHere = NavigationManager.WatchPanel();
        // A code that is being looked up may lead to another meeting, and two at once would mix up their servers.
        while (_isJoiningMeeting?.Invoke() == true) await Task.Yield();
        _isJoiningMeeting = isStillHere;
        if (this.Exists() && isStillHere()) await JoinMeetingAsync(meeting);
        if (_isJoiningMeeting == isStillHere) _isJoiningMeeting = null;
        // The lobby is still there, so something has gone wrong.
        if (this.Exists()) Search.All<SelectMeetingButton>(alsoInactive: true).Find(row => row.Meeting == meeting)?.SetLoading(false);
    }

    public async void OnJoinNewMeetingClicked() => await JoinMeetingByCodeAsync(newMeetingCode?.Code);

    public async Task JoinMeetingByCodeAsync(string? code)
    {
        if (_isJoiningMeeting?.Invoke() == true) return;
        if (string.IsNullOrWhiteSpace(code))
        {
            Notice.Show("Please enter a meeting code.");
            return;
        }
        var isStillHere = NavigationManager.WatchPanel();
        _isJoiningMeeting = isStillHere;
        try
        {
            joinMeetingStatusText?.ShowStatus(Texts.Of("Looking for the meeting..."));
            var (meeting, trouble) = await KovraApiManager.Instance.FindMeetingAsync(Digits.ToLatin(code.Trim()));
            if (!this.Exists()) return;
            joinMeetingStatusText?.ShowStatus("");
            if (!isStillHere()) return;
            if (meeting != null) await JoinMeetingAsync(meeting);
            else if (trouble != null) Notice.Show(trouble);
            else
            {
                Notice.Show("Meeting not found. Check the code and try again.");
                meetingCodeInput?.Clear();
            }
        }
        finally
        {
            if (_isJoiningMeeting == isStillHere) _isJoiningMeeting = null;
        }
    }

    public async Task JoinMeetingAsync(Meeting? meeting)
    {
        if (meeting == null)
        {
            Log.Warning("No meeting to join");
            return;
        }
        Log.Info($"Joining meeting: {meeting.name}");
        if (meeting.GetResolvedSceneAddress() is not { Length: > 0 } address)
        {
            Log.Error($"Meeting '{meeting.name}' has no addressable scene address. "
                + $"asset_bundle_data.path={meeting.asset_bundle_data?.path}, assetBundleRoomId.path={meeting.assetBundleRoomId?.path}, "
                + $"space_data.path={meeting.space_data?.assetBundleRoomId?.path}");
            Notice.Show("This meeting has no room configured.");
            return;
        }
        if (!SetServerConnectionInfo(meeting))
        {
            Notice.Show("Failed to join meeting.");
            joinMeetingStatusText?.ShowTrouble(Texts.Of(ServerIsMisconfigured));
            return;
        }
        ShowLoadingPicture(meeting.GetResolvedAssetBundleRoom()!);
        var trouble = await EnterRoomAsync(meeting.name, address, row: null, "Meeting scene load failed");
        if (trouble == null || !this.Exists()) return;
        Notice.Show("Failed to join meeting.");
        joinMeetingStatusText?.ShowTrouble(Texts.Of(trouble));
    }

    /// <summary>As for a space; a meeting without a server or port of its own has those of its space.</summary>
    public static bool SetServerConnectionInfo(Meeting? meeting) =>
        SetServerConnectionInfo(meeting?.GetResolvedServer(), meeting?.GetResolvedPort(), "Meeting");

    /// <summary>A meeting has no row that could bring its picture to the loading panel.</summary>
    private async void ShowLoadingPicture(AssetBundleRoom room)
    {
        if (AssetBundleThumbnailLoader.GetImageUrl(room) is not { } url) return;
        if (await SpriteCache.Instance.GetOrDownloadSprite(url, ThumbnailKeys.Of(room)) is { } picture)
            contentLoading.OrNone()?.Picture = picture;
    }
}
