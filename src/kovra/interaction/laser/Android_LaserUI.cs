/*
 * Hides its object off Android and the button from a user without the right to a laser, and lets
 * each click switch whichever laser the local player has at that moment.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The laser button of a phone.</summary>
public sealed class Android_LaserUI : Behaviour
{
    public Button? laserButton;

    protected override void OnStarted()
    {
        // Without a network manager the platform is null, which is not Android either, so the
        // object is hidden then too.
        if (MultiPlatformNetworkManager.singleton?.runtimePlatform != CustomRuntimePlatform.Android) SceneObject.ActiveSelf = false;
        else if (laserButton == null) Log.Warning("Laser button is NOT assigned in Inspector!");
        else if (!RoomPermissionHelper.LocalUserCanUseLaser()) laserButton.SceneObject.ActiveSelf = false;
        else
        {
            laserButton.Clicked.AddListener(Toggle);
            Log.Info("Laser button listener registered");
        }
    }

    private static void Toggle()
    {
        if (NetworkClient.LocalPlayer is not { } player) Log.Warning("Laser: local player not found");
        else if (player.Find<Android_NetworkCharacterController>() is { } phone) phone.ToggleLaserPointer();
        else if (player.SceneObject.FindInChildren<LaserPointerController>(alsoInactive: true) is { } laser)
        {
            // The start asked for the right only once, so it is asked again here, but a laser that
            // is on can be switched off without it.
            if (!laser.Enabled && !RoomPermissionHelper.LocalUserCanUseLaser()) return;
            laser.SetLaserModeEnabled(!laser.Enabled);
            player.Find<NetworkBasePlayer>()?.SetLaserArmPose(laser.IsLaserModeEnabled);
        }
        else Log.Warning("Laser: LaserPointerController not found");
    }
}
