using Kovra.Engine;

/// <summary>Leaves its object out on all other kinds of device. A headset, for one, has no use for buttons on the screen.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class ForDevices : Behaviour
{
    public DeviceKind[] kinds = [];

    protected override void OnStarted() => SceneObject.ActiveSelf = kinds.Contains(SceneObject.World.Settings.Device);
}
