/*
 * Shapes the JSON bodies for meetings, spaces, the chosen avatar and crash reports; callers fill
 * the fields, and SetSelectedAvatarRequest takes its value through the constructor.
 */
using System.Text.Json.Serialization;

namespace Kovra.API.Models;

// What is sent as JSON. Members without a value are left out.

public class CreateMeetingRequest
{
    public string? name;
    public string? description;
    public string? date_time;
    public bool use_space;
    [JsonPropertyName("spaceId")] public int? space;
    /// <summary>
    /// Nullable, so that "not given" stays distinct from the number 0.
    /// </summary>
    public int? asset_bundle;
    [JsonPropertyName("serverId")] public int? server;
    public List<int>? user_ids;
}

/// <summary>
/// Inherits the fields of a new meeting, so a field added there is part of edits too.
/// </summary>
public sealed class EditMeetingRequest : CreateMeetingRequest
{
    public int meeting_id;
}

public sealed class CreateSpaceRequest
{
    public string? name;
    public string? description;
    public int capacity;
    public int assetBundleRoomId;
    public int serverId;
}

public sealed class SetSelectedAvatarRequest(int avatarId)
{
    public int avatar_id = avatarId;
}

public sealed class SendCrashReportRequest
{
    public string? exceptionMessage;
    public string? stackTrace;
    public string? appVersion;
    public string? platform;
}
