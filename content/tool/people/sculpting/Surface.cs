using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>The colour is red, green and blue as on screen.</summary>
internal readonly record struct Vertex(Vector3 Place, Vector3 Normal, Vector3 Color);

/// <summary>Coloured triangles in the making. Every step changes the surface and answers with it.</summary>
internal sealed class Surface
{
    public List<Vertex> Vertices { get; private set; } = [];
    public List<int> Triangles { get; private set; } = [];

    public Surface Add(Surface other) => Add(other.Vertices, other.Triangles);

    /// <summary>Vertices that no triangle uses are left out.</summary>
    public Surface Add(IEnumerable<Vertex> vertices, IEnumerable<int> triangles)
    {
        var offered = vertices.ToArray();
        var taken = new Dictionary<int, int>();
        foreach (var corner in triangles)
        {
            if (taken.TryAdd(corner, Vertices.Count)) Vertices.Add(offered[corner]);
            Triangles.Add(taken[corner]);
        }
        return this;
    }

    public Surface Change(Func<Vertex, Vertex> change)
    {
        Vertices = [.. Vertices.Select(change)];
        return this;
    }

    public Surface Fill(Vector3 color) => Change(vertex => vertex with { Color = color });

    /// <summary>Mixes a colour in softly, by a share from 0 to 1 for each place.</summary>
    public Surface Tint(Vector3 color, Func<Vector3, float> share) =>
        Change(vertex => vertex with { Color = Vector3.Lerp(vertex.Color, color, share(vertex.Place)) });

    /// <summary>Colours a region with a sharp border.</summary>
    public Surface Paint(Vector3 color, Field region) => Add(TakeOut(region).Fill(color));

    public Surface Remove(Field region)
    {
        TakeOut(region);
        return this;
    }

    /// <summary>Drops the triangles that lie in a region with all their corners, and cuts none.</summary>
    public Surface RemoveHidden(Field region)
    {
        var shown = Triangles.Chunk(3).Where(corners => corners.Any(corner => region(Vertices[corner].Place) >= 0));
        return Become(Vertices, [.. shown.SelectMany(corners => corners)]);
    }

    /// <summary>The same on the other side of the person.</summary>
    public Surface Mirrored() => new Surface().Add(
        Vertices.Select(vertex => vertex with { Place = Side.Left.Of(vertex.Place), Normal = Side.Left.Of(vertex.Normal) }),
        Enumerable.Reverse(Triangles));

    public Surface OnBothSides() => Add(Mirrored());

    /// <summary>Gives cloth a thickness: every open edge gets a rim that turns inward.</summary>
    public Surface Hem(float depth)
    {
        var edges = Triangles.Chunk(3).SelectMany(t => new[] { (t[0], t[1]), (t[1], t[2]), (t[2], t[0]) }).ToHashSet();
        var inner = new Dictionary<int, int>();
        foreach (var (from, to) in edges.Where(edge => !edges.Contains((edge.Item2, edge.Item1))))
            Triangles.AddRange(to, from, Inner(from), to, Inner(from), Inner(to));
        return this;

        int Inner(int corner)
        {
            var (place, normal, color) = Vertices[corner];
            if (inner.TryAdd(corner, Vertices.Count)) Vertices.Add(new Vertex(place - normal * depth, normal, color * 0.7f));
            return inner[corner];
        }
    }

    /// <summary>Cuts the triangles along the border of a region and hands out what lies inside.</summary>
    public Surface TakeOut(Field region)
    {
        var isInside = Vertices.Select(vertex => region(vertex.Place) < 0).ToArray();
        var crossings = new Dictionary<(int, int), int>();
        List<int> inside = [], outside = [];
        foreach (var corners in Triangles.Chunk(3))
        {
            var count = corners.Count(corner => isInside[corner]);
            if (count % 3 == 0)
            {
                (count == 3 ? inside : outside).AddRange(corners);
                continue;
            }
            var alone = Array.FindIndex(corners, corner => isInside[corner] == (count == 1));
            var (a, b, c) = (corners[alone], corners[(alone + 1) % 3], corners[(alone + 2) % 3]);
            var (ab, ac) = (Crossing(a, b), Crossing(a, c));
            (count == 1 ? inside : outside).AddRange(a, ab, ac);
            (count == 1 ? outside : inside).AddRange(ab, b, c, ab, c, ac);
        }
        var taken = new Surface().Add(Vertices, inside);
        Become(Vertices, outside);
        return taken;

        int Crossing(int from, int to)
        {
            if (!isInside[from]) (from, to) = (to, from);
            if (crossings.TryAdd((from, to), Vertices.Count)) Vertices.Add(OnBorder(region, Vertices[from], Vertices[to]));
            return crossings[(from, to)];
        }
    }

    private static Vertex OnBorder(Field region, Vertex inside, Vertex outside)
    {
        var share = 0.5f;
        for (var step = 0.25f; step > 0.001f; step /= 2) share += region(Vector3.Lerp(inside.Place, outside.Place, share)) < 0 ? step : -step;
        return new Vertex(Vector3.Lerp(inside.Place, outside.Place, share), Vector3.Lerp(inside.Normal, outside.Normal, share).Normalized(),
            Vector3.Lerp(inside.Color, outside.Color, share));
    }

    private Surface Become(List<Vertex> vertices, List<int> triangles)
    {
        (Vertices, Triangles) = ([], []);
        return Add(vertices, triangles);
    }
}
