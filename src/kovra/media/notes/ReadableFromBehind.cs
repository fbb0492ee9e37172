using System.Numerics;
using Kovra.Engine;

namespace Kovra.Network;

/// <summary>Turns a canvas over for a viewer behind it, who would see mirrored letters. That looks like print on both sides.</summary>
public sealed class ReadableFromBehind : Behaviour
{
    protected override void LateTick()
    {
        if (Camera.Main is not { } viewer) return;
        if (Vector3.Dot(Transform.Forward, Transform.Position - viewer.Transform.Position) < -0.001f)
            Transform.LocalRotation *= Rotation.FromAngles(0, 180, 0);
    }
}
