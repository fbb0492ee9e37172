using Kovra.Netcode;

/// <summary>
/// Who may do what in a room. Each right has two tests. <c>LocalUser...</c> shapes the buttons of this client and protects
/// nothing; <c>ServerConnection...</c> belongs into every command that changes what people share.
/// </summary>
public static class RoomPermissionHelper
{
    /// <summary>The backend's roles that make a user the admin of every room, in exactly this spelling.</summary>
    public static readonly IReadOnlySet<string> AdminRoles =
        new HashSet<string> { "Brenquil Admin", "Enterprise Creator", "Enterprise Admin", "Vip Creator", "VIP Admin" };

    public static bool TvContentAdminOnly => Rules.tvContentAdminOnly;
    public static bool SpawnContentAdminOnly => Rules.spawnContentAdminOnly;
    public static bool GrabItemsAdminOnly => Rules.grabItemsAdminOnly;
    public static bool AllowLaser => Rules.allowLaser;
    public static bool AllowConfetti => Rules.allowConfetti;
    public static bool AllowSetTheme => Rules.allowSetTheme;

    /// <summary>A room without settings keeps nothing back, not even its TVs.</summary>
    private static RoomContentPermissions Rules =>
        KovraRoomSettings.Instance?.contentPermissions ?? RoomContentPermissions.DefaultEveryone with { tvContentAdminOnly = false };

    // ---- on a client ----

    public static bool LocalUserCanControlTv() => !TvContentAdminOnly || LocalUserHasAdminRole();
    public static bool LocalUserCanSpawnContent() => !SpawnContentAdminOnly || LocalUserHasAdminRole();
    public static bool LocalUserCanGrabItems() => !GrabItemsAdminOnly || LocalUserHasAdminRole();
    public static bool LocalUserCanUseLaser() => AllowLaser;
    public static bool LocalUserCanUseConfetti() => AllowConfetti;
    public static bool LocalUserCanSetTheme() => AllowSetTheme;

    /// <summary>Reads the stored user, so ask when something happens and not in every frame.</summary>
    public static bool LocalUserHasAdminRole()
    {
        if (ClientSessionManager.UserRoles is not { Count: > 0 } roles) return AssumeAdminWhenRolesUnavailable();
        return roles.Exists(static role => AdminRoles.Contains(role));
    }

    /// <summary>Whoever tries a room without signing in sees all buttons. The server grants nothing for that.</summary>
    public static bool AssumeAdminWhenRolesUnavailable() => !ClientSessionManager.UserExist();

    // ---- on the server ----

    public static bool ServerConnectionCanControlTv(NetworkConnection? connection) =>
        !TvContentAdminOnly || ConnectionIsRoomAdmin(connection);

    public static bool ServerConnectionCanSpawnContent(NetworkConnection? connection) =>
        !SpawnContentAdminOnly || ConnectionIsRoomAdmin(connection);

    public static bool ServerConnectionCanGrabItems(NetworkConnection? connection) =>
        !GrabItemsAdminOnly || ConnectionIsRoomAdmin(connection);

    public static bool ServerConnectionCanUseLaser(NetworkConnection? connection) => AllowLaser;
    public static bool ServerConnectionCanUseConfetti(NetworkConnection? connection) => AllowConfetti;
    public static bool ServerConnectionCanSetTheme(NetworkConnection? connection) => AllowSetTheme;

    /// <summary>By the roles that the backend told the server, never by the client's word.</summary>
    public static bool ConnectionIsRoomAdmin(NetworkConnection? connection) =>
        connection?.Player?.Find<NetworkBasePlayer>() is { IsRoomAdmin: true };

    /// <summary>Spawning such a template takes the right to confetti instead of the right to spawn.</summary>
    public static bool IsConfettiTemplate(string? name) => name?.Contains("confetti", StringComparison.OrdinalIgnoreCase) == true;
}
