using Kovra.Engine;

/// <summary>The laser button of the headset's menu.</summary>
public sealed class Headset_LaserUI : HeadsetToolButton<Headset_LaserHandler>
{
    public Button? laserButton;

    protected override Button? Button => laserButton;
    protected override string FoundMessage => "Laser handler found";
    protected override bool IsAllowed => RoomPermissionHelper.LocalUserCanUseLaser();

    public void ToggleLaser()
    {
        if (!IsAllowed) return;
        Log.Info("Laser Button Pressed");
        if (Handler == null) Log.Warning("Laser handler not found");
        else Log.Info($"ToggleLaser: Calling ToggleTool on laserHandler. handler: {Handler}");
        Handler?.ToggleTool();
    }

    protected override bool IsOut(Headset_LaserHandler handler) => handler.isToolActive;

    protected override void Toggle() => ToggleLaser();
}
