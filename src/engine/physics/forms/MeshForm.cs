using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

/// <summary>
/// The faces of a mesh, each solid from its front. What stands behind a face is not stopped by it, so that whoever got
/// inside a solid gets out again.
/// </summary>
internal sealed class MeshForm(Collider owner, TriangleTree triangles) : Form(owner)
{
    private readonly List<int> _near = [];

    public TriangleTree Triangles { get; } = triangles;
    public override RigidBodyShape Hull => Triangles.Hull;

    public override void Place(Vector3 position, Quaternion rotation)
    {
        (Position, Rotation) = (position, rotation);
        var toWorld = Matrix4x4.CreateFromQuaternion(rotation);
        toWorld.Translation = position;
        Bounds = Triangles.Bounds.Transformed(toWorld);
    }

    public override bool Ray(Vector3 origin, Vector3 direction, out Vector3 normal, out float distance)
    {
        (origin, direction) = (ToMesh(origin), Turned(direction));
        normal = default;
        distance = 0;
        // A face seen from behind is passed; the next one may be met. A mesh has few layers, and a ray needs an end.
        for (var layer = 0; layer < 64; layer++)
        {
            var reach = float.PositiveInfinity;
            var face = Triangles.Ray(origin + direction * distance, direction, ref reach);
            if (face < 0) return false;
            distance += reach;
            normal = Triangles[face].Normal;
            if (Vector3.Dot(normal, direction) < 0)
            {
                normal = Vector3.Transform(normal, Rotation);
                return true;
            }
            if (layer == 0 && Contains(origin)) return false;
            distance += 1e-4f;
        }
        return false;
    }

    public override bool Sweep(in Placed moving, Vector3 way, bool overlapStops, ref Impact first)
    {
        var inMesh = ToMesh(moving);
        way = Turned(way);
        var round = RoundSweep.Of(inMesh, way);
        var (nearest, found) = (first, false);
        foreach (var index in Near(inMesh, way))
        {
            var face = Triangles[index];
            var away = face.Away;
            var approach = -Vector3.Dot(way, away);
            // The plane of the face is met no later than the face itself.
            if (approach <= 0 || Vector3.Dot(inMesh.Farthest(-away) - face.A, away) >= approach * nearest.Share) continue;
            var hit = nearest;
            if (!(round?.Meets(face, overlapStops, ref hit)
                ?? ConvexForm.Sweep(inMesh, way, face, default, Quaternion.Identity, overlapStops, ref hit)))
                continue;
            if (Vector3.Dot(hit.Normal, away) < 0) continue; // From behind.
            (nearest, found) = (hit, true);
        }
        if (!found || !overlapStops && Contains(inMesh.Middle)) return false;
        first = new Impact { Share = nearest.Share, Point = ToWorld(nearest.Point), Normal = Vector3.Transform(nearest.Normal, Rotation) };
        return true;
    }

    public override bool Overlaps(in Placed other)
    {
        var inMesh = ToMesh(other);
        foreach (var index in Near(inMesh, default))
            if (NarrowPhase.Overlap(Triangles[index], inMesh.Shape, inMesh.Rotation, inMesh.Position)) return true;
        return Contains(inMesh.Middle);
    }

    public override Vector3 ClosestPoint(Vector3 point)
    {
        var inMesh = ToMesh(point);
        return Contains(inMesh) ? point : ToWorld(Triangles.ClosestPoint(inMesh));
    }

    /// <summary>The faces that a shape of this mesh's space may meet on its way.</summary>
    public List<int> Near(in Placed inMesh, Vector3 way)
    {
        var start = inMesh.Bounds;
        _near.Clear();
        Triangles.Collect(start.Including(start with { Center = start.Center + way }), _near);
        return _near;
    }

    public Placed ToMesh(in Placed shape) =>
        new(shape.Shape, ToMesh(shape.Position), Quaternion.Conjugate(Rotation) * shape.Rotation);

    public Vector3 ToWorld(Vector3 pointInMesh) => Position + Vector3.Transform(pointInMesh, Rotation);

    /// <summary>Inside means: whichever way one looks, a face is seen from behind.</summary>
    private bool Contains(Vector3 pointInMesh)
    {
        if (!Triangles.Bounds.Contains(pointInMesh)) return false;
        foreach (var direction in (ReadOnlySpan<Vector3>)[Vector3.UnitY, -Vector3.UnitY, Vector3.UnitX])
        {
            var reach = float.PositiveInfinity;
            var face = Triangles.Ray(pointInMesh, direction, ref reach);
            if (face < 0 || Vector3.Dot(Triangles[face].Normal, direction) <= 0) return false;
        }
        return true;
    }

    private Vector3 ToMesh(Vector3 point) => Turned(point - Position);
    private Vector3 Turned(Vector3 direction) => Vector3.Transform(direction, Quaternion.Conjugate(Rotation));
}
