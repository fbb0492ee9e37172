using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Something flat to read or to look at, such as a note or a picture. What a desktop or phone would push into a wall lies flat on
/// it. In a headset the hand turns it, and the wall only stops it.
/// </summary>
[Requires(typeof(BoxCollider)), OpenToScripts, OpenToPacks]
public sealed class Sheet : Behaviour
{
    /// <summary>Metres between a sheet and the wall.</summary>
    private const float Gap = 0.005f;

    private const float FarAway = 100;

    private readonly RayHit[] _hits = new RayHit[8];

    private BoxCollider Box => Find<BoxCollider>()!;

    internal bool SinksIntoWall(Vector3 eyes, out RayHit wall)
    {
        var way = Transform.Position - eyes;
        var radius = (Box.Size * Transform.WorldScale).Length() / 2;
        return LineOfSight.FindWall(new Ray(eyes, way), way.Length() + radius, _hits, out wall) && DepthIn(wall) > 0;
    }

    internal void LeaveWall(in RayHit wall) => Transform.Position += wall.Normal * (DepthIn(wall) + Gap);

    // After the hand has moved it.
    protected override void LateTick()
    {
        if (Find<GrabInteractable>() is not { IsSelected: true } || Camera.Main is not { } eyes) return;
        if (SinksIntoWall(eyes.Transform.Position, out var wall)) LeaveWall(wall);
    }

    /// <summary>How far its farthest corner is behind the wall's face.</summary>
    private float DepthIn(in RayHit wall) =>
        Vector3.Dot(wall.Point - Box.ClosestPoint(Transform.Position - wall.Normal * FarAway), wall.Normal);
}
