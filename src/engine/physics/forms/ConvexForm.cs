using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>A box, ball, capsule or convex hull, somewhere in the space of its object.</summary>
internal sealed class ConvexForm(Collider owner, RigidBodyShape shape, Vector3 offset, Quaternion turn, bool upright = false) : Form(owner)
{
    public Placed Placed => new(shape, Position, Rotation);
    public override RigidBodyShape Hull => shape;

    public override void Place(Vector3 position, Quaternion rotation)
    {
        Position = position + Vector3.Transform(offset, rotation);
        Rotation = upright ? turn : rotation * turn;
        Bounds = Placed.Bounds;
    }

    public override bool Ray(Vector3 origin, Vector3 direction, out Vector3 normal, out float distance)
    {
        var back = Quaternion.Conjugate(Rotation);
        var hit = shape.LocalRayCast(Vector3.Transform(origin - Position, back), Vector3.Transform(direction, back),
            out var away, out distance);
        normal = Vector3.Transform(away, Rotation);
        return hit && normal != default; // Without a normal the ray started inside.
    }

    public override bool Sweep(in Placed moving, Vector3 way, bool overlapStops, ref Impact first) =>
        Sweep(moving, way, shape, Position, Rotation, overlapStops, ref first);

    public override bool Overlaps(in Placed other) =>
        NarrowPhase.Overlap(shape, other.Shape, Rotation, other.Rotation, Position, other.Position);

    public override Vector3 ClosestPoint(Vector3 point) =>
        NarrowPhase.Distance(SupportPrimitives.CreatePoint(), shape, JQuaternion.Identity, Rotation, point, Position,
            out _, out var nearest, out _, out _)
            ? nearest
            : point;

    /// <summary>The sweep against one convex piece; see <see cref="Form.Sweep"/>.</summary>
    public static bool Sweep<TPiece>(in Placed moving, Vector3 way, in TPiece piece, Vector3 position, Quaternion rotation,
        bool overlapStops, ref Impact first) where TPiece : ISupportMappable
    {
        if (!NarrowPhase.Sweep(moving.Shape, piece, moving.Rotation, rotation, moving.Position, position, way, JVector.Zero,
                out _, out var point, out var towards, out var share) || share >= first.Share) return false;
        var least = 0f;
        if (towards == JVector.Zero)
        {
            // They overlap already, or touch so closely that only a start from farther back tells from which side.
            if (!overlapStops) return false;
            var back = way * (0.01f / way.Length());
            if (!NarrowPhase.MprEpa(moving.Shape, piece, moving.Rotation, rotation, moving.Position, position,
                    out _, out point, out towards, out _)
                && !NarrowPhase.Sweep(moving.Shape, piece, moving.Rotation, rotation, moving.Position - back, position, way, JVector.Zero,
                    out _, out point, out towards, out _)) return false;
            share = 0;
            // Rounding must not hold back what goes along a surface that it has sunk into.
            least = 1e-4f * way.Length();
        }
        var normal = -(Vector3)towards;
        if (-Vector3.Dot(way, normal) <= least) return false;
        first = new Impact { Share = share, Point = point, Normal = normal };
        return true;
    }
}
