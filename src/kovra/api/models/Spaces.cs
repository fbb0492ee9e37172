using System.Text.Json.Serialization;

namespace Kovra.API.Models;

/// <summary>A lasting room of a user, a team or the public.</summary>
public sealed class UserSpace
{
    public int id;
    public string? name;
    public string? description;
    public int capacity;

    /// <summary>Of its room server, as text.</summary>
    public string? port;
    [JsonPropertyName("user_id")] public int userId;

    /// <summary>The whole template, whatever the name says.</summary>
    public AssetBundleRoom? assetBundleRoomId;
    public int serverId;
    public Server? server;
    public string? url;
    public SpaceData? data;
    [JsonPropertyName("isLocked")] public bool is_locked;
    public bool active;

    /// <summary>Not from the backend: the client marks what came in the public list.</summary>
    [JsonIgnore] public bool isPublic;

    public bool IsUiActive => isPublic || !is_locked;
}

public sealed class SpaceData
{
    /// <summary>The space's own picture, for templates that have none.</summary>
    public string? img;
}

/// <summary>All spaces that a user can enter.</summary>
public sealed class UserSpacesCatalog
{
    public List<UserSpace> mySpaces = [];

    /// <summary>Those of the team, then public ones; each once, and none of the user's own.</summary>
    public List<UserSpace> teamMemberSpaces = [];
    public List<UserSpace> publicSpaces = [];

    /// <summary>False when one of the lists failed, and holds nothing for that reason.</summary>
    public bool isComplete = true;

    public bool HasAny => mySpaces.Count > 0 || teamMemberSpaces.Count > 0 || publicSpaces.Count > 0;
}
