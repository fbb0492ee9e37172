using Kovra.Engine;

/// <summary>The rule sheet of a room. Rooms cannot bring their own yet, so all of them have the usual rules.</summary>
public sealed class KovraRoomSettings : Behaviour
{
    public static void ApplyToLocalPlayer(NetworkBasePlayer? player)
    {
        if (player is { IsLocalPlayer: true }) player.ApplyRoomGameplaySettings(RoomPlatformGameplaySettings.DefaultNormal);
    }

    public static void ApplyRoomVoiceMode() { }
}
