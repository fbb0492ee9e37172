using Kovra.Engine;
using Kovra.Netcode;

/// <summary>A thing that phones pick up. So far it stays where it is.</summary>
public sealed class Android_GrabbableObject : NetworkComponent
{
    public bool isTaken => false;

    public void Grab(Camera? camera) { }

    public void Release() { }

    public void SetTabletBlocked(bool blocked) { }
}
