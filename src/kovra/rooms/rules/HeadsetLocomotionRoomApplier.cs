/*
 * Sets the movement parts of a headset by the room's canWalk: teleporting follows it, gliding is
 * off either way. On other platforms it does nothing. It can run repeatedly, and has to after a
 * scene load, since it reaches only parts that exist at that moment.
 */
using Kovra.Engine;

/// <summary>In a room a headset teleports or stays where it is. It never glides, which makes many people sick.</summary>
public static class HeadsetLocomotionRoomApplier
{
    private const string TeleportRayName = "Teleport Interactor";

    public static void Apply(RoomPlatformGameplaySettings settings)
    {
        if (Config.currentRuntimePlatform != CustomRuntimePlatform.Headset) return;
        // Inactive parts are searched too, because Switch turns their objects off: a later room
        // that allows teleporting could not find them otherwise.
        var sticks = Search.All<StickMode>(alsoInactive: true);
        var movers = Search.All<MoveProvider>(alsoInactive: true);
        var teleporters = Search.All<TeleportProvider>(alsoInactive: true);

        foreach (var stick in sticks)
        {
            stick.Enabled = settings.canWalk;
            if (settings.canWalk) stick.SmoothMotion = false;
        }
        foreach (var mover in movers) Switch(mover, false);
        foreach (var teleporter in teleporters) Switch(teleporter, settings.canWalk);
        foreach (var ray in Search.All<RayInteractor>(alsoInactive: true))
            if (ray.Name == TeleportRayName) Switch(ray, settings.canWalk);

        Log.Info($"[HeadsetLocomotionRoomApplier] locomotion={(settings.canWalk ? "Teleport" : "Disabled")} "
            + $"managers={sticks.Count} move={movers.Count} teleport={teleporters.Count}");
    }

    private static void Switch(Behaviour part, bool isOn)
    {
        part.Enabled = isOn;
        part.SceneObject.ActiveSelf = isOn;
    }
}
