using Kovra.Engine;

namespace Kovra.Network;

/// <summary>Keeps a sign upright and turned to the camera, so that it can be read from every side.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class FacesViewer : Behaviour
{
    protected override void LateTick()
    {
        if (Camera.Main is not { } viewer) return;
        var away = (Transform.Position - viewer.Transform.Position).Level();
        if (away.LengthSquared() > 0.01f) Transform.LookAt(Transform.Position + away);
    }
}
