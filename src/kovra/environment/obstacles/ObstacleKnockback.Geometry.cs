using System.Numerics;
using Kovra.Engine;

// On which side somebody leaves an obstacle, and whether they stand on top of it. Directions have length 1.
public sealed partial class ObstacleKnockback
{
    private const float NoDirection = 1e-4f;

    /// <summary>Middle and half size of a collider in the space of its object.</summary>
    public static bool GetLocalExtents(Collider? col, out Vector3 localCenter, out Vector3 localExtents)
    {
        (localCenter, localExtents) = col switch
        {
            BoxCollider box => (box.Center, box.Size / 2),
            SphereCollider sphere => (sphere.Center, new Vector3(sphere.Radius)),
            CapsuleCollider capsule => (capsule.Center, new Vector3(capsule.Radius, capsule.Height / 2, capsule.Radius)),
            MeshCollider { Mesh: { IsDestroyed: false, Bounds: var bounds } } => (bounds.Center, bounds.Extents),
            not null => FromWorldBounds(col),
            null => default,
        };
        // However small: many a model is tiny, and its object a hundred times as large.
        return localExtents != default;
    }

    /// <summary>
    /// Looks who is near a collider. The box turns with it: around a bar that lies askew, an upright one would hold people who are
    /// metres away.
    /// </summary>
    internal static int OverlapAround(Collider part, float skin)
    {
        // The parts are found once, and a room may switch some of them on and off.
        if (!part.IsActive || !GetLocalExtents(part, out var center, out var extents)) return 0;
        var place = part.Transform;
        var size = Vector3.Abs(extents * place.WorldScale) + new Vector3(skin);
        return ObstaclePhysicsQuery.OverlapBox(place.ToWorldPoint(center), size, place.WorldRotation);
    }

    /// <summary>Level, as everything here is that is not said to be otherwise.</summary>
    public static Vector3 FlattenWorldDirection(Vector3 worldDir, Vector3 fallback)
    {
        if (worldDir.Level().LengthSquared() >= NoDirection) return worldDir.Level().Normalized();
        return fallback.Level().LengthSquared() >= NoDirection ? fallback.Level().Normalized() : Vector3.UnitZ;
    }

    /// <summary>Out of the left or the right side, whichever the point is on.</summary>
    public static Vector3 LocalSideDirection(Transform t, Vector3 local, Vector3 localExtents, bool hasExtents)
    {
        var side = !hasExtents && MathF.Abs(local.X) < 0.001f || local.X >= 0 ? Vector3.UnitX : -Vector3.UnitX;
        return FlattenWorldDirection(t.ToWorldDirection(side), FlattenWorldDirection(t.Right, Vector3.UnitX));
    }

    /// <summary>Out of the nearer one of the four upright faces.</summary>
    public static Vector3 LocalHorizontalExitDirection(Transform t, Vector3 localCenter, Vector3 localExtents, Vector3 worldPoint)
    {
        var offset = t.ToLocalPoint(worldPoint) - localCenter;
        var depth = localExtents - Vector3.Abs(offset);
        var face = depth.X <= depth.Z ? Vector3.UnitX * SignOf(offset.X) : Vector3.UnitZ * SignOf(offset.Z);
        return FlattenWorldDirection(t.ToWorldDirection(face), t.Forward);
    }

    /// <summary>From the obstacle towards the point, or only to its left or right.</summary>
    public static Vector3 AwayFromPlayerDirection(Collider? col, Transform root, Vector3 worldPoint, bool sidesOnly)
    {
        var t = col?.Transform ?? root;
        var hasExtents = GetLocalExtents(col, out var center, out var extents);
        var offset = hasExtents ? t.ToLocalPoint(worldPoint) - center : t.ToLocalDirection(worldPoint - root.Position);
        offset = offset.Level();
        if (sidesOnly) return LocalSideDirection(t, offset, extents, hasExtents);
        if (offset.LengthSquared() > NoDirection) return FlattenWorldDirection(t.ToWorldDirection(offset.Normalized()), t.Forward);
        return hasExtents
            ? LocalHorizontalExitDirection(t, center, extents, worldPoint)
            : FlattenWorldDirection(t.Forward, Vector3.UnitZ);
    }

    /// <summary>Whether the feet are over the bounds, were it only by the rim of the capsule.</summary>
    public static bool OccupiesHorizontally(Bounds bounds, CharacterController cc, Vector3 playerPosition)
    {
        var (least, most) = (bounds.Min - playerPosition, bounds.Max - playerPosition);
        return least.X < cc.Radius && most.X > -cc.Radius && least.Z < cc.Radius && most.Z > -cc.Radius;
    }

    public static bool IsStandingOnTop(Bounds bounds, CharacterController cc, Vector3 playerPosition, Vector3 playerCenter, float skin) =>
        OccupiesHorizontally(bounds, cc, playerPosition)
        && playerPosition.Y >= bounds.Max.Y - skin
        && playerCenter.Y >= bounds.Max.Y - cc.Radius;

    /// <summary>For a point on or inside the collider; it may also lead up or down.</summary>
    public static Vector3 ExitDirectionFromBounds(Collider? col, Vector3 worldPoint, Transform fallback)
    {
        if (col == null) return fallback.Forward;
        if (!GetLocalExtents(col, out var center, out var extents)) return Vector3.UnitY;
        var offset = col.Transform.ToLocalPoint(worldPoint) - center;
        var depth = extents - Vector3.Abs(offset);
        var way = offset;
        if (depth is { X: >= 0, Y: >= 0, Z: >= 0 })
        {
            var (least, axis) = depth.Y <= depth.X
                ? (depth.Y, Vector3.UnitY * SignOf(offset.Y))
                : (depth.X, Vector3.UnitX * SignOf(offset.X));
            way = depth.Z < least ? Vector3.UnitZ * SignOf(offset.Z) : axis;
        }
        var exit = col.Transform.ToWorldDirection(way);
        return exit.LengthSquared() >= NoDirection ? exit.Normalized() : fallback.Forward;
    }

    private static (Vector3 Center, Vector3 Extents) FromWorldBounds(Collider col)
    {
        var center = col.Transform.ToLocalPoint(col.Bounds.Center);
        var toMin = Vector3.Abs(col.Transform.ToLocalPoint(col.Bounds.Min) - center);
        var extents = Vector3.Max(toMin, Vector3.Abs(col.Transform.ToLocalPoint(col.Bounds.Max) - center));
        // A collider without a form has the bounds of a point, give or take some rounding.
        return (center, extents.LengthSquared() > NoDirection ? extents : default);
    }

    private static float SignOf(float value) => value < 0 ? -1 : 1;
}
