using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>The plain forms that everything in the rooms is put together from.</summary>
internal static class Forms
{
    private static readonly Vector3[] Axes = [Vector3.UnitX, Vector3.UnitY, Vector3.UnitZ];

    /// <summary>The point at so many degrees to the right of straight ahead.</summary>
    public static Vector3 OnCircle(float degrees, float radius, float height = 0) =>
        new(MathF.Sin(degrees * Rotation.ToRadians) * radius, height, MathF.Cos(degrees * Rotation.ToRadians) * radius);

    /// <summary>
    /// A smooth skin over points in columns and rows; with columns to the right and rows upwards it faces +z. A row that is
    /// given twice makes a crease.
    /// </summary>
    public static Shape Skin(int columns, int rows, Func<int, int, Vector3> pointAt)
    {
        var points = new Vector3[columns + 1, rows + 1];
        for (var row = 0; row <= rows; row++)
            for (var column = 0; column <= columns; column++) points[column, row] = pointAt(column, row);

        var (vertices, triangles) = (new List<Vertex>(), new List<int>());
        var upwards = 0f;
        for (var row = 0; row <= rows; row++)
        {
            var sideways = 0f;
            upwards += Vector3.Distance(points[0, row], points[0, Math.Max(row - 1, 0)]);
            for (var column = 0; column <= columns; column++)
            {
                sideways += Vector3.Distance(points[column, row], points[Math.Max(column - 1, 0), row]);
                var corner = vertices.Count;
                vertices.Add(new Vertex(points[column, row], NormalAt(column, row), new Vector2(upwards, sideways), Color.White));
                if (row < rows && column < columns) triangles.AddRange(Quad(corner, columns + 1));
            }
        }
        return new Shape([.. vertices], [.. triangles]);

        Vector3 NormalAt(int column, int row)
        {
            var (below, above) = (Math.Max(row - 1, 0), Math.Min(row + 1, rows));
            // Where a row shrinks to a point, its neighbours say which way it runs.
            var across = Across(column, row) is var own && own.LengthSquared() > 1e-10f
                ? own
                : Across(column, below) + Across(column, above);
            var normal = Vector3.Cross(across, points[column, above] - points[column, below]);
            return normal.LengthSquared() > 1e-20f ? Vector3.Normalize(normal) : Vector3.UnitY;
        }

        Vector3 Across(int column, int row) => Vector3.Distance(points[0, row], points[columns, row]) < 1e-4f
            ? points[(column + 1) % columns, row] - points[(column + columns - 1) % columns, row]
            : points[Math.Min(column + 1, columns), row] - points[Math.Max(column - 1, 0), row];
    }

    /// <summary>Upright, around its middle, facing +z.</summary>
    public static Shape Sheet(float width, float height) =>
        Skin(1, 1, (column, row) => new Vector3((column - 0.5f) * width, (row - 0.5f) * height, 0));

    /// <summary>Turned on a lathe. The outline runs from the bottom to the top.</summary>
    public static Shape Lathe(int sides, params (float Radius, float Height)[] outline) =>
        Skin(sides, outline.Length - 1, (side, row) => OnCircle(360f * side / sides, outline[row].Radius, outline[row].Height));

    /// <summary>A cylinder that stands on the ground, with a soft rim.</summary>
    public static Shape Drum(float radius, float height, float rim, int sides = 32) => Lathe(sides,
        (0, 0), (radius - rim, 0), (radius, rim),
        (radius, height - rim), (radius - rim * 0.3f, height - rim * 0.3f), (radius - rim, height), (0, height));

    public static Shape Disc(float radius, int sides = 32) => Lathe(sides, (radius, 0), (0, 0));

    public static Shape Ball(float radius, int sides = 12) => Lump(sides, _ => radius);

    /// <summary>A ball whose radius depends on the direction.</summary>
    public static Shape Lump(int sides, Func<Vector3, float> radius) => Skin(sides, sides / 2, (side, row) =>
    {
        var (sin, cos) = MathF.SinCos(MathF.PI * row / (sides / 2));
        var way = OnCircle(360f * side / sides, sin, -cos);
        return way * radius(way);
    });

    /// <summary>From one point to another; thinner or thicker at its end if a second radius is given.</summary>
    public static Shape Rod(Vector3 from, Vector3 to, float radius, float? endRadius = null, int sides = 8) =>
        Tube(1, sides, along => Vector3.Lerp(from, to, along), along => Scalars.Lerp(radius, endRadius ?? radius, along));

    /// <summary>Along a way that runs from 0 to 1.</summary>
    public static Shape Tube(int steps, int sides, Func<float, Vector3> way, Func<float, float> radius)
    {
        var turns = new Quaternion[steps + 1];
        var ahead = Vector3.UnitY;
        var turn = Quaternion.Identity;
        for (var step = 0; step <= steps; step++)
        {
            // Each ring turns as little as it can from the one before, so that the tube is not wrung.
            var next = Vector3.Normalize(way(MathF.Min((step + 0.1f) / steps, 1)) - way(MathF.Max((step - 0.1f) / steps, 0)));
            turns[step] = turn = Rotation.Between(ahead, next) * turn;
            ahead = next;
        }
        return Skin(sides, steps, (side, step) =>
            way((float)step / steps) + Vector3.Transform(OnCircle(360f * side / sides, radius((float)step / steps)), turns[step]));
    }

    /// <summary>A lying ring.</summary>
    public static Shape Ring(float radius, float thickness, int steps = 32) =>
        Tube(steps, 6, along => OnCircle(360 * along, radius), _ => thickness);

    /// <summary>A box between two corners.</summary>
    public static Shape Block(Vector3 min, Vector3 max) => Box(max.X - min.X, max.Y - min.Y, max.Z - min.Z).At((min + max) / 2);

    /// <summary>Around its middle, with edges rounded to a radius. The grain of each face follows its longer side.</summary>
    public static Shape Box(float width, float height, float depth, float radius = 0)
    {
        var size = new Vector3(width, height, depth);
        var steps = radius == 0 ? 0 : radius < 0.04f ? 1 : 2;
        return Shape.Many(6, face => Face(size, Axes[face % 3] * (face < 3 ? 1 : -1), Axes[(face + 1) % 3], radius, steps));
    }

    /// <summary>Plump in the middle and thin at its seam; upright, facing +z.</summary>
    public static Shape Pillow(float side, float thickness)
    {
        const int steps = 6;
        var half = Skin(steps, steps, (column, row) =>
        {
            var (x, y) = (-MathF.Cos(MathF.PI * column / steps), -MathF.Cos(MathF.PI * row / steps));
            var plump = MathF.Sqrt(MathF.Max((1 - x * x) * (1 - y * y), 0));
            return new Vector3(x * (0.92f + 0.08f * y * y) * side, y * (0.92f + 0.08f * x * x) * side, plump * thickness) / 2;
        });
        return half.Around(2);
    }

    /// <summary>The darkness that gathers on the floor below a thing; the light of a room is too coarse to show it.</summary>
    public static Shape Shade(float width, float depth, float darkness = 0.3f)
    {
        const float aboveRugs = 0.03f;
        var blur = MathF.Min(0.3f, MathF.Min(width, depth) * 0.4f);
        float[] borders = [blur, 0, -blur];
        float[] shares = [0, 0.35f, 1, 1];
        var patch = Skin(16, 3, (side, ring) =>
        {
            var way = OnCircle(side * 22.5f, 1);
            var squarish = way / MathF.Cbrt(MathF.Pow(MathF.Abs(way.X), 3) + MathF.Pow(MathF.Abs(way.Z), 3));
            return ring == 3 ? default : squarish * new Vector3(width / 2 + borders[ring], 0, depth / 2 + borders[ring]);
        });
        Vertex[] vertices =
            [.. patch.Vertices.Select((vertex, i) => vertex with { Color = Palette.Shadow.WithAlpha(darkness * shares[i / 17]) })];
        return (patch with { Vertices = vertices }).At(0, aboveRugs, 0);
    }

    private static int[] Quad(int corner, int rowLength) =>
        [corner, corner + 1, corner + rowLength + 1, corner, corner + rowLength + 1, corner + rowLength];

    private static Shape Face(Vector3 size, Vector3 outwards, Vector3 up, float radius, int steps)
    {
        var right = Vector3.Cross(up, outwards);
        var core = Vector3.Max(size / 2 - new Vector3(radius), default);
        var isWide = MathF.Abs(Vector3.Dot(size, right)) >= Vector3.Dot(size, up);
        var side = steps * 2 + 2;
        var (vertices, triangles) = (new List<Vertex>(), new List<int>());
        for (var y = 0; y < side; y++)
            for (var x = 0; x < side; x++)
            {
                // Half of the points round the one edge and half the other; between them lies the flat part.
                var normal = Vector3.Normalize(outwards + right * Bend(x) + up * Bend(y));
                var place = core * (outwards + right * (x <= steps ? -1 : 1) + up * (y <= steps ? -1 : 1)) + normal * radius;
                var (across, upwards) = (Vector3.Dot(place, right), Vector3.Dot(place, up));
                if (x + 1 < side && y + 1 < side) triangles.AddRange(Quad(vertices.Count, side));
                vertices.Add(new Vertex(place, normal, isWide ? new Vector2(across, upwards) : new Vector2(upwards, across), Color.White));
            }
        return new Shape([.. vertices], [.. triangles]);

        float Bend(int i) => steps == 0 ? 0 : MathF.Tan(MathF.PI / 4 * (i <= steps ? i - steps : i - steps - 1) / steps);
    }
}
