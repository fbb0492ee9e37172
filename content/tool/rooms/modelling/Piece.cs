/*
 * Collects pairs of finish and shape under one name, then turns them into a single mesh with one
 * list of triangles per finish. Its Add methods and its enumerator let a piece be written as a
 * collection initializer, where the arguments in each row pick the overload. Another piece can be
 * taken in whole, its shapes moved and its finishes kept.
 */
using System.Collections;
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>One object of a model file. All that has the same finish becomes one part of its mesh.</summary>
internal sealed class Piece(string name) : IEnumerable<(Finish Finish, Shape Shape)>
{
    private readonly List<(Finish Finish, Shape Shape)> _shapes = [];

    public void Add(Finish finish, Shape shape) => _shapes.Add((finish, shape));

    public void Add(Finish finish, Color color, Shape shape) => Add(finish, shape.Tinted(color));

    /// <summary>All of another piece, each of its shapes moved in the same way.</summary>
    public void Add(Piece other, Func<Shape, Shape> move) => _shapes.AddRange(other.Select(part => (part.Finish, move(part.Shape))));

    public (Mesh Mesh, Finish[] Finishes) ToMesh()
    {
        var vertices = new List<Vertex>();
        var triangles = new List<int[]>();
        var finishes = new List<Finish>();
        // Groups come in the order in which their finishes were first added, so Triangles[i]
        // belongs to finishes[i].
        foreach (var part in _shapes.GroupBy(part => part.Finish, part => part.Shape))
        {
            var (shape, first) = (Shape.Join(part), vertices.Count);
            // OnPicture goes from metres to repeats: 3 metres on a picture of 1.5 metres become 2.
            vertices.AddRange(shape.Vertices.Select(vertex => vertex with { OnPicture = vertex.OnPicture / part.Key.Metres }));
            // All groups share one vertex list, so corner 0 of a group that starts after 40
            // vertices becomes 40.
            triangles.Add(Array.ConvertAll(shape.Triangles, corner => corner + first));
            finishes.Add(part.Key);
        }
        var mesh = new Mesh
        {
            Name = name,
            Positions = [.. vertices.Select(vertex => vertex.Place)],
            Normals = [.. vertices.Select(vertex => vertex.Normal)],
            TextureCoordinates = [.. vertices.Select(vertex => vertex.OnPicture)],
            Colors = [.. vertices.Select(vertex => vertex.Color)],
            Triangles = [.. triangles],
        };
        return (mesh, [.. finishes]);
    }

    public IEnumerator<(Finish Finish, Shape Shape)> GetEnumerator() => _shapes.GetEnumerator();

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
