/*
 * Holds the shapes into which the backend's JSON answers are read, as plain fields with hardly any
 * logic. A field's name decides which JSON name it is read from unless JsonPropertyName gives
 * another, so renaming one can silently leave it empty. Lists are nullable because an answer may
 * lack them; KovraApiManager.ListOf turns such a gap into an empty list. The Spaces properties do
 * the same for their own answers.
 */
using System.Text.Json;
using System.Text.Json.Serialization;

namespace Kovra.API.Models;

// What the backend answers, one record for each endpoint that does not send a bare list.

public sealed class LoginResponse
{
    public string? token;
    public UserData? user;
    public Customer? customer;
}

public sealed class RegisterResponse
{
    public string? token;
    public string? message;
    public UserData? user;
    public Customer? customer;
}

public sealed class GetInfoResponse
{
    public Customer? customer;
    public UserData? user;
    public List<FileData>? files;
    /// <summary>
    /// Read from a different JSON name than files; neither field falls back on the other, so a
    /// reader has to look at both.
    /// </summary>
    [JsonPropertyName("userFiles")] public List<FileData>? userFilesPayload;
    /// <summary>
    /// Kept as raw JSON, so any shape can be read; check its ValueKind before taking a value out.
    /// </summary>
    public JsonElement? selected_avatar;
    public bool has_subscription;
    public JsonElement? subscription_summary;
    /// <summary>
    /// System.Text.Json throws on a JSON null for a plain int, which would fail the whole answer,
    /// hence a converter on this field.
    /// </summary>
    [JsonConverter(typeof(NullToDefaultIntJsonConverter))] public int subscription;
}

public sealed class ValidateTokenResponse
{
    public int status;
    /// <summary>
    /// Stays false when the answer does not mention it.
    /// </summary>
    public bool valid;
    public string? message;
}

/// <summary>Which part of a long list this is. Only first parts are ever asked for.</summary>
public sealed class Pagination
{
    public int count;
    public string? next;
    public string? previous;
}

public sealed class FileListResponse
{
    public List<FileData>? files;
    public Pagination? pagination;
}

public sealed class MeetingResponse
{
    public List<Meeting>? meetings;
}

public sealed class MeetingByCodeResponse
{
    public Meeting? meeting;
}

public sealed class CreateMeetingResponse
{
    public string? message;
    public Meeting? meeting;
}

public sealed class EditMeetingResponse
{
    public string? message;
    public Meeting? meeting;
}

public sealed class MySpacesResponse
{
    public List<UserSpace>? spaces;
}

public class TeamMemberSpacesResponse
{
    [JsonPropertyName("teamMemberSpaces")] public List<UserSpace>? team_member_spaces;

    /// <summary>
    /// Without a list, each call makes a new empty one, so anything added to it is lost.
    /// </summary>
    public List<UserSpace> Spaces => team_member_spaces ?? [];
}

/// <summary>
/// Adds nothing of its own: it reads the same teamMemberSpaces list as its base.
/// </summary>
public sealed class SpaceResponse : TeamMemberSpacesResponse;

public sealed class PublicSpacesResponse
{
    [JsonPropertyName("publicSpaces")] public List<UserSpace>? public_spaces;
    public List<UserSpace>? spaces;

    /// <summary>
    /// The fallback goes by null, not by emptiness: an empty publicSpaces wins over a filled
    /// spaces. JsonIgnore keeps the property out of the JSON, where its name differs from the
    /// spaces field only in case.
    /// </summary>
    [JsonIgnore] public List<UserSpace> Spaces => public_spaces ?? spaces ?? [];
}

public sealed class AssetBundleRoomListResponse
{
    public List<AssetBundleRoom>? assetbundle_rooms;
    public Pagination? pagination;
}

public sealed class ServerListResponse
{
    public List<Server>? servers;
}

public sealed class ServerDateTimeResponse
{
    /// <summary>
    /// All three stay text, so an unexpected format cannot make reading the answer fail.
    /// </summary>
    public string? date;
    public string? time;
    public string? datetime;
}

public sealed class CreateSpaceResponse
{
    public UserSpace? space;
    public string? message;
}

public sealed class SetSelectedAvatarResponse
{
    public string? message;
    public Customer? customer;
    public JsonElement? selected_avatar;
}

public sealed class LatestDownloadsResponse
{
    public List<LatestDownloadEntry>? downloads;
    public Pagination? pagination;
}

public sealed class SendCrashReportResponse
{
    public string? message;
}

/// <summary>Of the room lookup service, which writes its names as they stand here.</summary>
public sealed class RoomResponse
{
    public string? room;
    public string? scene_address;
    public string? build_target;
    public string? catalog_url;
    public string? remote_load_path;
}
