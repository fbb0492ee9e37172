using Kovra.Engine;

/// <summary>The laser pointer of desktops and phones. So far it only keeps what its player tells it: no beam is drawn yet.</summary>
public sealed class LaserPointerController : Behaviour
{
    [NotInScenes] public bool IsBeamVisible { get; private set; }

    public void SetLaserModeEnabled(bool enabled)
    {
        Enabled = enabled;
        IsBeamVisible &= enabled;
    }

    public void SetBeamVisible(bool visible) => IsBeamVisible = visible;
}
