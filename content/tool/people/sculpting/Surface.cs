using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>The colour is red, green and blue as on screen.</summary>
internal readonly record struct Vertex(Vector3 Place, Vector3 Normal, Vector3 Color);

/// <summary>Coloured triangles in the making. Every step changes the surface and answers with it.</summary>
internal sealed class Surface
{
    /// <summary>A corner so near to a border counts as on it: a cut there would only add slivers.</summary>
    private const float NearEnough = 0.0004f;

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

    /// <summary>Colours what lies in all these regions, with a sharp border.</summary>
    public Surface Paint(Vector3 color, params Field[] regions) => Add(TakeOut(regions).Fill(color));

    /// <summary>Raises what lies in all these regions as a piece of cloth that is sewn on.</summary>
    public Surface Sew(Vector3 color, float height, params Field[] regions) =>
        Add(TakeOut(regions).Fill(color).Raise(height).Hem(height + 0.002f));

    public Surface Raise(float height) => Change(vertex => vertex with { Place = vertex.Place + vertex.Normal * height });

    public Surface Move(Matrix4x4 by) =>
        Change(vertex => vertex with { Place = Vector3.Transform(vertex.Place, by), Normal = Vector3.TransformNormal(vertex.Normal, by) });

    /// <summary>Darkens it where a form keeps the light from all around away, which no room's light is fine enough to do.</summary>
    public Surface Shade(Field form, Vector3 shadow) => Change(vertex =>
    {
        var covered = 0f;
        foreach (var step in (ReadOnlySpan<float>)[0.012f, 0.025f, 0.045f])
            covered += Math.Clamp(0.9f - form(vertex.Place + vertex.Normal * step) / step, 0, 1) / 3;
        return vertex with { Color = vertex.Color * Vector3.Lerp(Vector3.One, shadow, covered) };
    });

    public Surface Remove(params Field[] regions)
    {
        TakeOut(regions);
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

    /// <summary>Gives cloth a thickness.</summary>
    public Surface Hem(float depth) => Add(Rims(depth));

    /// <summary>A strip for every open edge, which turns inward from there.</summary>
    public Surface Rims(float depth)
    {
        var edges = Triangles.Chunk(3).SelectMany(t => new (int From, int To)[] { (t[0], t[1]), (t[1], t[2]), (t[2], t[0]) }).ToHashSet();
        var open = edges.Where(edge => !edges.Contains((edge.To, edge.From))).ToArray();
        var along = new Vector3[Vertices.Count];
        foreach (var (from, to) in open)
        {
            along[from] += Vertices[to].Place - Vertices[from].Place;
            along[to] += Vertices[to].Place - Vertices[from].Place;
        }
        var outer = Vertices.Select((vertex, i) =>
            vertex with { Normal = (Vector3.Cross(along[i], vertex.Normal).Normalized() + vertex.Normal * 0.4f).Normalized() });
        var inner = outer.Select((vertex, i) => new Vertex(vertex.Place - Vertices[i].Normal * depth, vertex.Normal, vertex.Color * 0.8f));
        var count = Vertices.Count;
        return new Surface().Add(outer.Concat(inner),
            open.SelectMany(edge => new[] { edge.To, edge.From, edge.From + count, edge.To, edge.From + count, edge.To + count }));
    }

    /// <summary>Adds corners along a border, as far as it runs through all these regions.</summary>
    public Surface Split(Field border, params Field[] regions)
    {
        var whole = Triangles.Chunk(3).ToArray();
        var distances = Vertices.Select(vertex => border(vertex.Place)).ToArray();
        var crossings = new Dictionary<(int, int), int>();
        foreach (var corners in whole)
            for (var i = 0; i < 3; i++)
            {
                var (inside, outside) = (corners[i], corners[(i + 1) % 3]);
                if (distances[inside] > distances[outside]) (inside, outside) = (outside, inside);
                if (distances[inside] > -NearEnough || distances[outside] < NearEnough) continue;
                if (crossings.ContainsKey((inside, outside))) continue;
                if (!regions.All(region => corners.Any(corner => region(Vertices[corner].Place) < 0))) continue;
                crossings[(inside, outside)] = crossings[(outside, inside)] = Vertices.Count;
                Vertices.Add(OnBorder(border, Vertices[inside], Vertices[outside]));
            }

        Triangles = [];
        foreach (var corners in whole)
        {
            int[] cuts = [.. Enumerable.Range(0, 3).Select(i => crossings.GetValueOrDefault((corners[i], corners[(i + 1) % 3]), -1))];
            var first = Enumerable.Range(0, 3).FirstOrDefault(edge => cuts[edge] >= 0 && cuts[(edge + 1) % 3] < 0);
            var (a, b, c) = (corners[first], corners[(first + 1) % 3], corners[(first + 2) % 3]);
            var (ab, ca) = (cuts[first], cuts[(first + 2) % 3]);
            Triangles.AddRange(ab < 0 ? corners : ca < 0 ? [a, ab, c, ab, b, c] : [a, ab, ca, ab, b, c, ab, c, ca]);
        }
        return this;
    }

    /// <summary>Cuts out what lies in all these regions. Told one by one, their borders meet in sharp corners.</summary>
    public Surface TakeOut(params Field[] regions)
    {
        foreach (var region in regions) Split(region, regions);
        var isInside = Triangles.Chunk(3).ToLookup(corners =>
            regions.All(region => corners.Sum(corner => region(Vertices[corner].Place)) < 0));
        var taken = new Surface().Add(Vertices, isInside[true].SelectMany(corners => corners));
        Become(Vertices, [.. isInside[false].SelectMany(corners => corners)]);
        return taken;
    }

    private static Vertex OnBorder(Field region, Vertex inside, Vertex outside)
    {
        var share = 0.5f;
        for (var step = 0.25f; step > 0.001f; step /= 2)
            share += region(Vector3.Lerp(inside.Place, outside.Place, share)) < 0 ? step : -step;
        return new Vertex(Vector3.Lerp(inside.Place, outside.Place, share), Vector3.Lerp(inside.Normal, outside.Normal, share).Normalized(),
            Vector3.Lerp(inside.Color, outside.Color, share));
    }

    private Surface Become(List<Vertex> vertices, List<int> triangles)
    {
        (Vertices, Triangles) = ([], []);
        return Add(vertices, triangles);
    }
}
