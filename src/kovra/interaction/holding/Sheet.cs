using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Something flat to read or to look at, such as a note or a picture. On a desktop or phone it turns with its holder, and lies on
/// the wall that it is brought up to. In a headset the hand turns it, and the wall only stops it.
/// </summary>
[Requires(typeof(BoxCollider)), OpenToScripts, OpenToPacks]
public sealed class Sheet : Behaviour
{
    /// <summary>Metres between a sheet and what it lies on.</summary>
    private const float Gap = 0.005f;

    /// <summary>Metres by which frames and other sheets may stand out from a wall, and by which it may be uneven.</summary>
    private const float StandsOut = 0.2f, Uneven = 0.05f;

    /// <summary>Of the four. On a chair's back a picture would only turn with every chair that one passes.</summary>
    private const int FewestCorners = 2;

    private const float FarAway = 100;

    private static readonly Vector3[] Corners = [new(-1, -1, 0), new(1, -1, 0), new(-1, 1, 0), new(1, 1, 0)];

    private static readonly LayerMask OtherSheets = 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);

    private readonly RayHit[] _hits = new RayHit[8];

    /// <summary>Metres from its middle to a corner.</summary>
    internal float Radius => (Box.Size * Transform.WorldScale).Length() / 2;

    private BoxCollider Box => Find<BoxCollider>()!;

    internal bool Touches(in RayHit wall) => DepthIn(wall) > 0;

    /// <summary>False, and nothing done, where there is too little of a wall.</summary>
    internal bool TryLieOn(in RayHit wall, Quaternion rotation)
    {
        var before = TrackedPose.Of(Transform);
        Transform.SetPose(wall.Point, rotation);
        var (found, height) = (0, FindHeight(Transform.Position, wall.Normal) ?? 0);
        foreach (var corner in Corners)
        {
            if (FindHeight(PlaceOf(corner), wall.Normal) is not { } there) continue;
            found++;
            height = MathF.Max(height, there);
        }
        if (found < FewestCorners) Transform.SetPose(before.Position, before.Rotation);
        else Transform.Position += wall.Normal * (height + DepthIn(wall) + Gap);
        return found >= FewestCorners;
    }

    // After the hand has moved it.
    protected override void LateTick()
    {
        if (Find<GrabInteractable>() is not { IsSelected: true } || Camera.Main?.Transform.Position is not { } eyes) return;
        var way = Vector3.Zero;
        foreach (var corner in Corners)
        {
            var place = PlaceOf(corner);
            if (!Sight.FindWall(new Ray(eyes, place - eyes), Vector3.Distance(eyes, place), _hits, out var wall)) continue;
            var back = wall.Normal * (DepthIn(wall) + Gap);
            if (back.Length() > way.Length()) way = back;
        }
        if (way != default) Transform.Position += way;
    }

    private Vector3 PlaceOf(Vector3 corner) => Transform.ToWorldPoint(Box.Center + corner * Box.Size / 2);

    /// <summary>How far its farthest corner is behind the wall's face.</summary>
    private float DepthIn(in RayHit wall) =>
        Vector3.Dot(wall.Point - Box.ClosestPoint(Transform.Position - wall.Normal * FarAway), wall.Normal);

    /// <summary>Metres by which the wall, or what hangs on it, stands out at a place. Null where there is none.</summary>
    private float? FindHeight(Vector3 place, Vector3 normal)
    {
        var way = new Ray(place + normal * StandsOut, -normal);
        var least = Sight.FindWall(way, StandsOut + Uneven, _hits, out var wall) ? wall.Distance : (float?)null;
        var count = Physics.RayCastAll(way, _hits, StandsOut, OtherSheets, alsoTriggers: true);
        foreach (var hit in _hits.AsSpan(0, count))
            if (hit.SceneObject.Find<Sheet>() is { } other && other != this) least = MathF.Min(least ?? hit.Distance, hit.Distance);
        return StandsOut - least;
    }
}
