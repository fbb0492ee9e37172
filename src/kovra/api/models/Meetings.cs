using System.Globalization;
using System.Text.Json.Serialization;

namespace Kovra.API.Models;

/// <summary>People come together at a time, with a code to join by, in a space or in a room of its own.</summary>
public sealed class Meeting
{
    public int id;
    public string? name;
    public string? description;
    public string? port;

    /// <summary>ISO text, as the backend sent it.</summary>
    public string? date_time;
    public int creator_user;
    public bool use_space;
    [JsonPropertyName("spaceId")] public int? space;
    public int asset_bundle;
    public string? code;
    public AssetBundleRoom? assetBundleRoomId;
    public AssetBundleRoom? asset_bundle_data;
    public UserSpace? space_data;
    [JsonPropertyName("serverId")] public int? server;
    public Server? server_data;
    public List<InvitedUser>? invited_users;
    public bool is_locked;
    public bool active;

    public bool IsUiActive => !is_locked;

    /// <summary>None when the backend named no time.</summary>
    [JsonIgnore]
    public DateTimeOffset? StartsAt =>
        DateTimeOffset.TryParse(date_time, CultureInfo.InvariantCulture, DateTimeStyles.AssumeUniversal, out var time) ? time : null;

    /// <summary>Where it is held: the first template with a scene, else the first one at all.</summary>
    public AssetBundleRoom? GetResolvedAssetBundleRoom()
    {
        AssetBundleRoom?[] rooms = [asset_bundle_data, assetBundleRoomId, space_data?.assetBundleRoomId];
        return Array.Find(rooms, HasLoadableScene) ?? Array.Find(rooms, room => room != null);
    }

    public string? GetResolvedSceneAddress() => GetResolvedAssetBundleRoom()?.path;
    /// <summary>A meeting without a port of its own is held in its space, and so on the computer of that space.</summary>
    public Server? GetResolvedServer() => (string.IsNullOrEmpty(port) ? space_data?.server : null) ?? server_data ?? space_data?.server;
    public string? GetResolvedPort() => string.IsNullOrEmpty(port) ? space_data?.port : port;

    public static bool HasLoadableScene(AssetBundleRoom? room) => !string.IsNullOrWhiteSpace(room?.path);
}

/// <summary>A row of the list that shows meetings and spaces together.</summary>
public sealed class MeetingOrSpaceListItem
{
    /// <summary>"meeting" or "space".</summary>
    public string? type;
    public int id;
    public string? name;
    public string? date_time;
    public int port;
    public int capacity;
    public bool is_running;
    public bool is_locked;
    public bool active;
    public AssetBundleRoomSummary? assetBundleRoomId;

    public bool IsMeeting => type == "meeting";
    public bool IsSpace => type == "space";
    public bool IsUiActive => !is_locked;
}
