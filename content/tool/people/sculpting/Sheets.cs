using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>Surfaces that are too fine to be cast, laid out in rows and columns instead.</summary>
internal static class Sheets
{
    /// <summary>Both shares run from 0 to 1. With the first along x and the second along y it faces forward.</summary>
    public static Surface Grid(int columns, int rows, Func<float, float, Vertex> at)
    {
        var vertices = from row in Enumerable.Range(0, rows + 1)
                       from column in Enumerable.Range(0, columns + 1)
                       select at((float)column / columns, (float)row / rows);
        var triangles = from row in Enumerable.Range(0, rows)
                        from column in Enumerable.Range(0, columns)
                        let low = row * (columns + 1) + column
                        let high = low + columns + 1
                        from corner in new[] { low, low + 1, high + 1, low, high + 1, high }
                        select corner;
        return new Surface().Add(vertices, triangles);
    }

    /// <summary>A grid that is shaded as it bends.</summary>
    public static Surface Bent(int columns, int rows, Vector3 color, Func<float, float, Vector3> at) => Grid(columns, rows, (u, v) =>
    {
        var (across, along) = (Direction(share => at(share, v), u), Direction(share => at(u, share), v));
        return new Vertex(at(u, v), Vector3.Cross(across, along).Normalized(), color);
    });

    /// <param name="up">A direction in which the path never runs.</param>
    /// <param name="size">Half the width, and half the height in that direction.</param>
    /// <param name="round">How much of the way round is made. Less than all lies on something, and is darker towards it.</param>
    public static Surface Tube(int steps, int sides, Vector3 color, Func<float, Vector3> path, Func<float, Vector3> up,
        Func<float, Vector2> size, float round = 1) =>
        Grid(sides, steps, (around, along) =>
        {
            var ahead = Direction(path, along);
            var beside = Vector3.Cross(ahead, up(along)).Normalized();
            var above = Vector3.Cross(beside, ahead);
            var (sine, cosine) = MathF.SinCos((around - 0.5f) * round * MathF.Tau);
            var half = Vector2.Max(size(along), new Vector2(0.0002f));
            var normal = above * (round < 1 ? MathF.Max(cosine, 0.3f) : cosine) * half.X + beside * sine * half.Y;
            var shaded = round < 1 ? color * (0.86f + 0.16f * cosine) : color;
            return new Vertex(path(along) + above * cosine * half.Y + beside * sine * half.X, Vector3.Normalize(normal), shaded);
        });

    /// <summary>The upper half of a tube, for what lies on the front of something.</summary>
    public static Surface Ridge(int steps, Vector3 color, Func<float, Vector3> path, Func<float, Vector2> size) =>
        Tube(steps, 2, color, path, _ => Vector3.UnitZ, size, round: 0.5f);

    public static Surface Wire(int steps, Vector3 color, float radius, Vector3 up, Func<float, Vector3> path) =>
        Tube(steps, 4, color, path, _ => up, _ => new Vector2(radius));

    /// <summary>A low round boss that faces forward: a button, a freckle, a glint.</summary>
    public static Surface Dot(Field on, float x, float y, float radius, float height, Vector3 color)
    {
        const int sides = 7;
        var rim = Enumerable.Range(0, sides).Select(i => MathF.SinCos(i * MathF.Tau / sides))
            .Select(way => on.Front(x + way.Cos * radius, y + way.Sin * radius));
        var vertices = rim.Append(on.Front(x, y) + Vector3.UnitZ * radius / 4)
            .Select(place => new Vertex(place + Vector3.UnitZ * height, on.NormalAt(place), color));
        return new Surface().Add(vertices, Enumerable.Range(0, sides).SelectMany(i => new[] { sides, i, (i + 1) % sides }));
    }

    private static Vector3 Direction(Func<float, Vector3> path, float share) =>
        (path(MathF.Min(share + 0.02f, 1)) - path(MathF.Max(share - 0.02f, 0))).Normalized();
}
