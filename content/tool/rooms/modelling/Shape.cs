using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>A corner of triangles. Its place on the picture is in metres; the finish says how large a picture is.</summary>
internal readonly record struct Vertex(Vector3 Place, Vector3 Normal, Vector2 OnPicture, Color Color);

/// <summary>Triangles that are being worked on. Every step gives a new shape, so that one can be used many times.</summary>
internal sealed record Shape(Vertex[] Vertices, int[] Triangles)
{
    public static Shape Join(params IEnumerable<Shape> shapes)
    {
        var (vertices, triangles) = (new List<Vertex>(), new List<int>());
        foreach (var shape in shapes)
        {
            var first = vertices.Count;
            triangles.AddRange(shape.Triangles.Select(corner => corner + first));
            vertices.AddRange(shape.Vertices);
        }
        return new Shape([.. vertices], [.. triangles]);
    }

    /// <summary>So many shapes, each made from its number.</summary>
    public static Shape Many(int count, Func<int, Shape> make) => Join(Enumerable.Range(0, count).Select(make));

    public Shape At(float x, float y, float z) => At(new Vector3(x, y, z));

    public Shape At(Vector3 place) => With(vertex => vertex with { Place = vertex.Place + place });

    /// <summary>Degrees to the right, about the upright axis.</summary>
    public Shape Turned(float degrees) => Turned(0, degrees, 0);

    public Shape Turned(float x, float y, float z) => Turned(Rotation.FromAngles(x, y, z));

    public Shape Turned(Quaternion turn) =>
        With(vertex => vertex with { Place = Vector3.Transform(vertex.Place, turn), Normal = Vector3.Transform(vertex.Normal, turn) });

    public Shape Scaled(float factor) => Scaled(factor, factor, factor);

    public Shape Scaled(float x, float y, float z) => With(vertex => vertex with
    {
        Place = vertex.Place * new Vector3(x, y, z),
        Normal = Vector3.Normalize(vertex.Normal / new Vector3(x, y, z)),
    });

    /// <summary>Copies in a circle about the upright axis.</summary>
    public Shape Around(int count) => Many(count, i => Turned(360f * i / count));

    /// <summary>Copies at the left and at the right.</summary>
    public Shape Pair(float x) => Join(At(-x, 0, 0), At(x, 0, 0));

    public Shape Tinted(Color color) => Tinted(_ => color);

    public Shape Tinted(Func<Vertex, Color> color) => With(vertex => vertex with { Color = vertex.Color * color(vertex) });

    /// <summary>The picture lies on it like a cloth, as the grain of a table top does.</summary>
    public Shape MappedFromAbove() => With(vertex => vertex with { OnPicture = new Vector2(vertex.Place.X, vertex.Place.Z) });

    public Shape With(Func<Vertex, Vertex> change) => this with { Vertices = Array.ConvertAll(Vertices, vertex => change(vertex)) };
}
