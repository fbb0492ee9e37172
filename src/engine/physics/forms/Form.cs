using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>A convex shape at its place in the world.</summary>
internal readonly record struct Placed(RigidBodyShape Shape, Vector3 Position, Quaternion Rotation)
{
    public Bounds Bounds
    {
        get
        {
            Shape.CalculateBoundingBox(Rotation, Position, out var box);
            return Bounds.Between(box.Min, box.Max);
        }
    }

    public Vector3 Middle
    {
        get
        {
            Shape.GetCenter(out var center);
            return Position + Vector3.Transform(center, Rotation);
        }
    }

    /// <summary>The point of the shape that lies farthest in this direction.</summary>
    public Vector3 Farthest(Vector3 direction)
    {
        Shape.SupportMap(Vector3.Transform(direction, Quaternion.Conjugate(Rotation)), out var point);
        return Position + Vector3.Transform(point, Rotation);
    }
}

/// <summary>What a moving shape meets first: after which share of its way, where, and the direction away from it.</summary>
internal struct Impact
{
    public float Share;
    public Vector3 Point;
    public Vector3 Normal;
}

/// <summary>A collision shape: the geometry of a collider where it stands now, and how it is hit.</summary>
internal abstract class Form(Collider owner) : IDynamicTreeProxy, IRayCastable
{
    public Collider Owner { get; } = owner;

    /// <summary>Where the shape itself stands, which may be off the object's place.</summary>
    public Vector3 Position { get; private protected set; }
    public Quaternion Rotation { get; private protected set; } = Quaternion.Identity;
    public Bounds Bounds { get; private protected set; }

    /// <summary>The shape for a body that forces move; such a body has to be convex.</summary>
    public abstract RigidBodyShape Hull { get; }

    /// <summary>Takes the pose of the collider's object.</summary>
    public abstract void Place(Vector3 position, Quaternion rotation);

    /// <summary>Meets the outside only: a ray that starts within, or hits from behind, passes. The direction has length 1.</summary>
    public abstract bool Ray(Vector3 origin, Vector3 direction, out Vector3 normal, out float distance);

    /// <summary>
    /// True when the moving shape meets this one before the share that the impact already holds. What overlaps at the
    /// start is either passed over, or stops whatever would lead deeper into it.
    /// </summary>
    public abstract bool Sweep(in Placed moving, Vector3 way, bool overlapStops, ref Impact first);

    public abstract bool Overlaps(in Placed other);

    public abstract Vector3 ClosestPoint(Vector3 point);

    // ---- the library's side: where the form hangs in the tree ----

    public int SetIndex { get; set; } = -1;
    public bool IsInTree => SetIndex >= 0;
    int IDynamicTreeProxy.NodePtr { get; set; }
    JVector IDynamicTreeProxy.Velocity => default;
    JBoundingBox IDynamicTreeProxy.WorldBoundingBox => new(Bounds.Min, Bounds.Max);

    bool IRayCastable.RayCast(in JVector origin, in JVector direction, out JVector normal, out float lambda)
    {
        var hit = Ray(origin, direction, out var away, out lambda);
        normal = away;
        return hit;
    }
}
