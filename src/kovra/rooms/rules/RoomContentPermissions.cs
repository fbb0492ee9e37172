/// <summary>What a room keeps for its admins, and what it allows to nobody. <see cref="RoomPermissionHelper"/> applies it.</summary>
public struct RoomContentPermissions
{
    /// <summary>Casting to the room's TVs and working them. Everybody can still watch on the own tablet.</summary>
    public bool tvContentAdminOnly;

    /// <summary>Images, notes, models, drawn lines and other things.</summary>
    public bool spawnContentAdminOnly;
    public bool grabItemsAdminOnly;

    // These three hold for admins too.
    public bool allowLaser;
    public bool allowConfetti;
    public bool allowSetTheme;

    public static RoomContentPermissions DefaultEveryone =>
        new() { tvContentAdminOnly = true, allowLaser = true, allowConfetti = true, allowSetTheme = true };
}
