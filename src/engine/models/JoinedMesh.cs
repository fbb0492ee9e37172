using System.Numerics;

namespace Kovra.Engine;

/// <summary>All meshes of a model as one, each where its object stands. For a collider: it has no normals and no materials.</summary>
internal static class JoinedMesh
{
    public static Mesh Of(string name, IReadOnlyDictionary<ObjectPlan, Mesh> shown)
    {
        var positions = new List<Vector3>();
        var triangles = new List<int>();
        foreach (var (plan, mesh) in shown)
        {
            var toModel = plan.ToTop;
            var first = positions.Count;
            positions.AddRange(mesh.Positions.Select(position => Vector3.Transform(position, toModel)));
            var corners = mesh.Triangles.SelectMany(part => part).Select(corner => first + corner);
            // A mirrored object would face inwards.
            triangles.AddRange(toModel.GetDeterminant() < 0 ? corners.Reverse() : corners);
        }
        return new Mesh { Name = name, Positions = [.. positions], Triangles = [[.. triangles]] };
    }
}
