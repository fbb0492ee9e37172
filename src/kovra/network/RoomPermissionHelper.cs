/// <summary>Who may do what in a room.</summary>
public static class RoomPermissionHelper
{
    /// <summary>The backend's roles that make a user the admin of every room, in exactly this spelling.</summary>
    public static readonly IReadOnlySet<string> AdminRoles =
        new HashSet<string> { "Brenquil Admin", "Enterprise Creator", "Enterprise Admin", "Vip Creator", "VIP Admin" };
}
