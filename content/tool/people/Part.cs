using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>A piece of a person that can be moved onto another one, such as the hair or the shoes.</summary>
internal sealed record Part(string Name, Surface Surface, Func<Vector3, BoneWeights> Weigh)
{
    /// <summary>The same surface, vertex for vertex, as each blend shape leaves it.</summary>
    public (string Name, Surface Surface)[] Shapes { get; init; } = [];

    public float Roughness { get; init; } = 0.85f;

    public Mesh ToMesh() => new()
    {
        Name = Name,
        Positions = [.. Surface.Vertices.Select(vertex => vertex.Place)],
        Normals = [.. Surface.Vertices.Select(vertex => vertex.Normal)],
        Colors = [.. Surface.Vertices.Select(vertex => Vector3.Min(vertex.Color, Vector3.One)).Select(c => new Color(c.X, c.Y, c.Z))],
        Triangles = [[.. Surface.Triangles]],
        BoneWeights = [.. Surface.Vertices.Select(vertex => Weigh(vertex.Place))],
        BindPoses = [.. Skeleton.Bones.Select(bone => bone.FromPerson)],
        BlendShapes =
        [
            .. Shapes.Select(shape => new BlendShape(shape.Name,
                [.. shape.Surface.Vertices.Zip(Surface.Vertices, (moved, still) => moved.Place - still.Place)],
                [.. shape.Surface.Vertices.Zip(Surface.Vertices, (moved, still) => moved.Normal - still.Normal)])),
        ],
    };
}
