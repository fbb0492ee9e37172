using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// As solid as a mesh looks, or as its convex hull. Use the hull for triggers and for what forces move: a body that is
/// not kinematic takes the hull in any case. Two colliders that are not convex never touch each other.
/// </summary>
[OpenToPacks]
public sealed class MeshCollider : Collider
{
    private int _version;

    /// <summary>To be set again after the mesh itself was changed.</summary>
    public Mesh? Mesh
    {
        get;
        set
        {
            if (field == value && _version == value?.Version) return;
            field = value;
            _version = value?.Version ?? 0;
            Reshape();
        }
    }

    public bool Convex { get; set { field = value; Reshape(); } }

    private protected override Form? MakeForm(in Matrix4x4 stretch)
    {
        if (!Mesh.Exists()) return null;
        var triangles = TriangleTree.Of(Mesh, stretch);
        if (triangles.Count == 0) return null;
        return Convex ? new ConvexForm(this, triangles.Hull.Clone(), default, Quaternion.Identity) : new MeshForm(this, triangles);
    }
}
