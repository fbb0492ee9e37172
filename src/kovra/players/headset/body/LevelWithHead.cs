using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Keeps its object at a head, turned as that is but upright: what hangs on it stays above or below the eyes of whoever nods. It
/// comes before those who place something there.
/// </summary>
[Order(-1)]
public sealed class LevelWithHead : Behaviour
{
    public Transform? head;

    protected override void LateTick()
    {
        if (head != null) Transform.SetPose(head.Position, Rotation.FromAngles(0, head.Angles.Y, 0));
    }
}
