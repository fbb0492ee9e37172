using Kovra.Netcode;

/// <summary>Who may do what in a room. Rooms cannot bring their own rules yet, so laser and confetti are open to all.</summary>
public static class RoomPermissionHelper
{
    /// <summary>The backend's roles that make a user the admin of every room, in exactly this spelling.</summary>
    public static readonly IReadOnlySet<string> AdminRoles =
        new HashSet<string> { "Brenquil Admin", "Enterprise Creator", "Enterprise Admin", "Vip Creator", "VIP Admin" };

    /// <summary>Shapes the buttons of this client only; the server decides for itself.</summary>
    public static bool LocalUserHasAdminRole() =>
        ClientSessionManager.CurrentUser?.roles is { Count: > 0 } roles
            ? roles.Exists(AdminRoles.Contains)
            : !ClientSessionManager.UserExist();

    public static bool LocalUserCanUseLaser() => true;

    public static bool ServerConnectionCanUseLaser(NetworkConnection? connection) => true;

    public static bool ServerConnectionCanUseConfetti(NetworkConnection? connection) => true;
}
