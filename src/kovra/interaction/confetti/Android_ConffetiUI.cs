/*
 * Lets a phone's button ask the local player's ConffetiBlast for a blast. The right to use
 * confetti is tested at the start, to wire the button or hide it, and once more at each click.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The confetti button of a phone.</summary>
public sealed class Android_ConffetiUI : Behaviour
{
    public Button? confettiButton;

    public void OnConfettiButtonClicked()
    {
        if (!RoomPermissionHelper.LocalUserCanUseConfetti()) return;
        if (NetworkClient.LocalPlayer is not { } player) Log.Warning("The conffeti not found on Android");
        else if (player.SceneObject.FindInChildren<ConffetiBlast>() is { } confetti) confetti.RequestConfetti();
        else Log.Warning("Request turned into problem");
    }

    protected override void OnStarted()
    {
        // A missing network manager compares as null, which is not Android, so the object is
        // hidden then too.
        if (MultiPlatformNetworkManager.singleton?.runtimePlatform != CustomRuntimePlatform.Android) SceneObject.ActiveSelf = false;
        else if (RoomPermissionHelper.LocalUserCanUseConfetti()) confettiButton?.Clicked.AddListener(OnConfettiButtonClicked);
        else confettiButton?.SceneObject.ActiveSelf = false;
    }
}
