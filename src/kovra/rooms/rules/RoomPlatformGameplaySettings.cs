/// <summary>What a room allows to the players of one kind of device.</summary>
public struct RoomPlatformGameplaySettings
{
    /// <summary>In a headset: may teleport.</summary>
    public bool canWalk;
    public bool canJump;
    public bool canSprint;

    /// <summary>Updates a second, up to 120; 0 sends with every tick.</summary>
    public int playerSendRate;

    public static RoomPlatformGameplaySettings DefaultNormal =>
        new() { canWalk = true, canJump = true, canSprint = true, playerSendRate = 20 };

    public static RoomPlatformGameplaySettings DefaultCompetitive => DefaultNormal with { playerSendRate = 60 };

    public readonly float PlayerSyncInterval => playerSendRate > 0 ? 1f / playerSendRate : 0;

    public readonly float LookSendInterval => playerSendRate > 0 ? 1f / playerSendRate : 0.05f;
}
