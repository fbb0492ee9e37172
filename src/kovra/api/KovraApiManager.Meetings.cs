using System.Globalization;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

// Meetings, and the backend's clock that their times are chosen by.
public sealed partial class KovraApiManager
{
    public SceneEvent<List<Meeting>> OnMeetingsLoaded { get; } = new();
    public SceneEvent<List<MeetingOrSpaceListItem>> OnMeetingsAndSpacesLoaded { get; } = new();

    /// <summary>None after a failure.</summary>
    public async Task<List<Meeting>?> LoadMeetingsAsync(CancellationToken ct = default)
    {
        var meetings = ListOf(await Api.GetMeetingsAsync(ct), answer => answer.meetings, "meetings");
        if (meetings != null) OnMeetingsLoaded.Invoke(meetings);
        return meetings;
    }

    /// <summary>From one date to another, or all when one of them is missing.</summary>
    public async Task<List<MeetingOrSpaceListItem>?> LoadMeetingsAndSpacesAsync(string? start, string? end, CancellationToken ct = default)
    {
        var items = ListOf(await Api.GetMeetingsAndSpacesAsync(start, end, ct), answer => answer, "meetings and spaces");
        if (items != null) OnMeetingsAndSpacesLoaded.Invoke(items);
        return items;
    }

    public async Task<Meeting?> GetMeetingByCodeAsync(string? code, CancellationToken ct = default) =>
        (await FindMeetingAsync(code, ct)).Meeting;

    /// <summary>The same. The trouble is why nobody could be asked; the code may well be right then.</summary>
    public async Task<(Meeting? Meeting, string? Trouble)> FindMeetingAsync(string? code, CancellationToken ct = default)
    {
        if (string.IsNullOrEmpty(code))
        {
            Log.Warning("[KovraApiManager] Meeting code is empty.");
            return default;
        }
        var response = await Api.GetMeetingByCodeAsync(code, ct);
        if (response.Data?.meeting is { } meeting) return (meeting, null);
        LogFailure("Failed to get meeting", response.Message);
        // After too many wrong codes from one address, the backend looks up no right one either.
        var wasLookedUp = response.IsSuccess || response is { ErrorType: ApiErrorType.Validation, StatusCode: not 429 };
        return (null, wasLookedUp ? null : response.Message);
    }

    /// <summary>In a space, or in a room of its own made from a template. The other of the two ids is not sent.</summary>
    public async Task<(bool Success, string Message, Meeting? Meeting)> CreateMeetingAsync(
        string name, string? description, string dateTimeIso, bool useSpace, int? spaceId, int? assetBundleId, int? serverId,
        List<int>? userIds, CancellationToken ct = default)
    {
        var response = await Api.CreateMeetingAsync(new CreateMeetingRequest
        {
            name = name,
            description = description ?? "",
            date_time = dateTimeIso,
            use_space = useSpace,
            space = useSpace ? spaceId : null,
            asset_bundle = useSpace ? null : assetBundleId,
            server = serverId,
            user_ids = userIds ?? [],
        }, ct);
        if (response.Data?.meeting is not { } meeting)
        {
            LogMessage(false, $"Failed to create meeting: {response.Message}");
            return (false, response.Message, null);
        }
        LogMessage(true, $"Meeting '{name}' created. Code: {meeting.code}");
        return (true, response.Data.message ?? "Meeting created successfully.", meeting);
    }

    /// <summary>What time it is for the backend, as "2026-05-01T06:50:30Z"; none when it cannot be told.</summary>
    public async Task<string?> GetServerDateTimeIsoAsync(CancellationToken ct = default)
    {
        var response = await Api.GetServerDateTimeAsync(ct);
        if (response.Data is not { } answer)
        {
            LogFailure("Failed to get server datetime", response.Message);
            return null;
        }
        var text = answer.datetime;
        if (string.IsNullOrWhiteSpace(text))
        {
            if (string.IsNullOrWhiteSpace(answer.date) || string.IsNullOrWhiteSpace(answer.time)) return null;
            text = $"{answer.date}T{answer.time}";
        }
        if (DateTimeOffset.TryParse(text, CultureInfo.InvariantCulture, DateTimeStyles.AssumeUniversal, out var time))
            return time.UtcDateTime.ToString("yyyy-MM-dd'T'HH:mm:ss'Z'", CultureInfo.InvariantCulture);
        LogFailure("Could not parse server datetime", text);
        return null;
    }

    public void LoadMeetings(Action<List<Meeting>?>? callback) => CallBack(LoadMeetingsAsync(), callback);

    public void LoadMeetingsAndSpaces(Action<List<MeetingOrSpaceListItem>?>? callback, string? start, string? end) =>
        CallBack(LoadMeetingsAndSpacesAsync(start, end), callback);

    public void GetMeetingByCode(string? code, Action<Meeting?>? callback) => CallBack(GetMeetingByCodeAsync(code), callback);

    public void CreateMeeting(
        string name, string? description, string dateTimeIso, bool useSpace, int? spaceId, int? assetBundleId, int? serverId,
        List<int>? userIds, Action<bool, string, Meeting?>? callback) =>
        CallBack(CreateMeetingAsync(name, description, dateTimeIso, useSpace, spaceId, assetBundleId, serverId, userIds),
            result => callback?.Invoke(result.Success, result.Message, result.Meeting));
}
