/*
 * Gives the headset menu's laser button its messages and permission check, and logs a press before
 * the shared base does the toggling.
 */
using Kovra.Engine;

/// <summary>The laser button of the headset's menu.</summary>
public sealed class Headset_LaserUI : HeadsetToolButton<Headset_LaserHandler>
{
    public Button? laserButton;

    protected override Button? Button => laserButton;
    protected override string FoundMessage => "Laser handler found";
    protected override string MissingMessage => "Laser handler not found";
    /// <summary>
    /// Asked again at each read, so a changed permission counts at the next press.
    /// </summary>
    protected override bool IsAllowed => RoomPermissionHelper.LocalUserCanUseLaser();

    public void ToggleLaser() => Toggle();

    protected override void Toggle()
    {
        if (IsAllowed) Log.Info("Laser Button Pressed");
        if (IsAllowed && Handler != null) Log.Info($"ToggleLaser: Calling ToggleTool on laserHandler. handler: {Handler}");
        base.Toggle();
    }
}
