using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>
/// The faces of a mesh as moving bodies meet them. The library would keep an object for each face; here they stay in
/// their tree, and only what a body comes near to is looked at.
/// </summary>
internal sealed class MeshSurface(MeshForm form, Jitter2.Dynamics.RigidBody body) : IDynamicTreeProxy
{
    // A body that has sunk in no deeper than this came through a face and leaves through it. Were it held by the rims of
    // the faces around, it would be caught on every seam of a floor.
    private const float Shallow = 0.1f;

    // The library tells contacts apart by numbers; each face has its own.
    private readonly ulong _firstId = Jitter2.World.RequestId(form.Triangles.Count).Item1;

    public Collider Owner => form.Owner;

    /// <summary>Registers all contacts that the body's shape has now or will have within the step.</summary>
    public bool Meet(RigidBodyShape shape, float seconds, out Vector3 point, out Vector3 normal)
    {
        (point, normal) = (default, default);
        var other = shape.RigidBody!;
        if (other.MotionType != MotionType.Dynamic) return false;
        var inMesh = form.ToMesh(new Placed(shape, other.Position, other.Orientation));
        var way = Vector3.Transform((Vector3)(other.Velocity - body.Velocity) * seconds, Quaternion.Conjugate(form.Rotation));
        var met = false;
        foreach (var index in form.Near(inMesh, way))
        {
            var face = form.Triangles[index];
            var away = face.Normal;
            var approach = MathF.Max(0, -Vector3.Dot(way, away));
            var gap = Vector3.Dot(inMesh.Farthest(-away) - face.A, away);
            if (gap > approach) continue;

            var isShallow = gap > -Shallow;
            JVector onFace, onShape, direction;
            var overlaps = NarrowPhase.MprEpa(face, shape, inMesh.Rotation, inMesh.Position, out onFace, out onShape, out direction, out _);
            if (!overlaps)
            {
                if (gap <= 0 && isShallow || approach == 0) continue;
                var willMeet = NarrowPhase.Sweep(face, shape, inMesh.Rotation, inMesh.Position, way,
                    out onFace, out onShape, out direction, out var share);
                if (!willMeet || share > 1) continue;
            }
            if (Vector3.Dot(direction, away) < -0.1f) continue; // From behind.
            if (overlaps && isShallow) direction = away;

            met = true;
            point = form.ToWorld(onFace);
            normal = Vector3.Transform(direction, form.Rotation);
            var manifold = new CollisionManifold();
            manifold.BuildManifold(face, shape, form.Rotation, other.Orientation, form.Position,
                other.Position, point, form.ToWorld(onShape), normal);
            body.World.RegisterContact(_firstId + (ulong)index, shape.ShapeId, body, other, normal, ref manifold);
        }
        return met;
    }

    int IDynamicTreeProxy.NodePtr { get; set; }
    int Jitter2.DataStructures.IPartitionedSetIndex.SetIndex { get; set; } = -1;
    JVector IDynamicTreeProxy.Velocity => default;
    JBoundingBox IDynamicTreeProxy.WorldBoundingBox => new(form.Bounds.Min, form.Bounds.Max);
}
