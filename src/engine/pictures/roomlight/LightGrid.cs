using System.Numerics;

namespace Kovra.Engine;

/// <summary>The lights of a scene as they stood when a grid was begun.</summary>
internal sealed record LitScene(LitShape[] Shapes, Func<Vector3, Vector3> Sky, Vector3 ToSun, Vector3 SunColor,
    (Vector3 Place, float Range, Vector3 Color)[] Lamps, Vector3 Fill);

/// <summary>What arrives at one point.</summary>
/// <param name="Light">The mean from all sides, as linear colour.</param>
/// <param name="Side">Where it mostly comes from; longer when it is more one-sided, at most 1.</param>
/// <param name="Open">The share of the sky that is seen.</param>
internal readonly record struct ArrivingLight(Vector3 Light, Vector3 Side, float Open)
{
    public static ArrivingLight operator +(ArrivingLight a, ArrivingLight b) => new(a.Light + b.Light, a.Side + b.Side, a.Open + b.Open);
    public static ArrivingLight operator *(ArrivingLight a, float share) => new(a.Light * share, a.Side * share, a.Open * share);
    public static ArrivingLight operator /(ArrivingLight a, float weight) => new(a.Light / weight, a.Side / weight, a.Open / weight);
}

/// <summary>
/// Light that has met walls and floors before it gets anywhere: how much arrives at each point of a grid, in which
/// colour, from which side, and how much of it comes straight from the sky. Without it a closed room would be as bright
/// as the open field.
/// </summary>
internal sealed class LightGrid
{
    private const int Rays = 128, Rounds = 3;
    private const int MostPointsOnASide = 64, MostPoints = 16_000;

    /// <summary>Metres of free air that hold the full fill light. Corners and what is below tables get less.</summary>
    private const float FillDepth = 2;

    /// <summary>Two points differ by so much in how much sky they see when one is inside and the other is not.</summary>
    private const float OpenDifference = 0.15f;

    private static readonly Vector3[] Ways = SpreadWays();

    private readonly ArrivingLight[] _points;

    private LightGrid(Bounds area)
    {
        Spacing = MathF.Max(0.3f, MathF.Max(area.Size.X, MathF.Max(area.Size.Y, area.Size.Z)) / (MostPointsOnASide - 2));
        Spacing = MathF.Max(Spacing, MathF.Cbrt(area.Size.X * area.Size.Y * area.Size.Z / MostPoints));
        // One more point on each side, for what lies right at the border.
        (Width, Height, Depth) = (PointsAlong(area.Size.X), PointsAlong(area.Size.Y), PointsAlong(area.Size.Z));
        Corner = area.Center - new Vector3(Width - 1, Height - 1, Depth - 1) * Spacing / 2;
        _points = new ArrivingLight[Width * Height * Depth];

        int PointsAlong(float length) => Math.Clamp((int)MathF.Ceiling(length / Spacing) + 2, 2, MostPointsOnASide);
    }

    /// <summary>The first point.</summary>
    public Vector3 Corner { get; }
    public float Spacing { get; }
    public int Width { get; }
    public int Height { get; }
    public int Depth { get; }

    public ReadOnlySpan<ArrivingLight> Points => _points;

    /// <summary>The mean light at the point next to a place.</summary>
    public Vector3 At(Vector3 place) => Read(_points, place);

    /// <summary>Takes some tenths of a second, on whatever thread it is called.</summary>
    public static LightGrid Measure(Bounds area, LitScene scene)
    {
        var grid = new LightGrid(area);
        var side = grid.Spacing / 3;
        var blocks = new BlockModel(grid.Corner - new Vector3(grid.Spacing), side,
            (grid.Width + 1) * 3, (grid.Height + 1) * 3, (grid.Depth + 1) * 3);
        foreach (var shape in scene.Shapes) blocks.Add(shape);
        // Each round lets the light of the one before meet one more surface.
        for (var round = 0; round < Rounds; round++) grid.Gather(blocks, scene, isFirst: round == 0);
        grid.Smooth(blocks);
        return grid;
    }

    private void Gather(BlockModel blocks, LitScene scene, bool isFirst)
    {
        var before = isFirst ? null : (ArrivingLight[])_points.Clone();
        var isBuried = new bool[_points.Length];
        for (var z = 0; z < Depth; z++)
            for (var y = 0; y < Height; y++)
                for (var x = 0; x < Width; x++)
                {
                    var at = (z * Height + y) * Width + x;
                    var place = Corner + new Vector3(x, y, z) * Spacing;
                    if (isBuried[at] = blocks.IsSolid(place)) continue;
                    var sum = Vector3.Zero;
                    var side = Vector3.Zero;
                    var open = 0;
                    var near = 0;
                    foreach (var way in Ways)
                    {
                        Vector3 light;
                        if (blocks.Meet(place, way, out var hit, out var normal, out var color, out var glow))
                        {
                            light = glow + color * LightAt(hit + normal * blocks.Side * 0.6f, normal, blocks, scene, before);
                            var distance = Vector3.Distance(hit, place);
                            light += scene.Fill * MathF.Min(distance / FillDepth, 1);
                            if (distance < Spacing) near++;
                        }
                        else
                        {
                            light = scene.Sky(way);
                            open++;
                        }
                        sum += light;
                        side += way * Brightness(light);
                    }
                    // Closed in on nearly all sides: within a wall, which is hollow here.
                    if (isBuried[at] = near > Rays * 0.6f) continue;
                    _points[at] = new(sum / Rays, side / MathF.Max(Brightness(sum), 1e-6f), (float)open / Rays);
                }
        FillBuried(isBuried);
    }

    private Vector3 LightAt(Vector3 place, Vector3 normal, BlockModel blocks, LitScene scene, ArrivingLight[]? before)
    {
        var light = before == null ? default : Read(before, place + normal * Spacing * 0.5f);
        var facing = Vector3.Dot(normal, scene.ToSun);
        if (facing > 0 && scene.SunColor != default && !blocks.Meet(place, scene.ToSun, out _, out _, out _, out _))
            light += scene.SunColor * facing;
        foreach (var (lamp, range, color) in scene.Lamps)
        {
            var way = lamp - place;
            var reach = way.LengthSquared() / (range * range);
            if (reach < 1 && Vector3.Dot(way, normal) is > 0 and var lampFacing)
                light += color * (lampFacing / way.Length() * (1 - reach * reach) * (1 - reach * reach) / (1 + 9 * reach));
        }
        return light;
    }

    private Vector3 Read(ArrivingLight[] points, Vector3 place)
    {
        var point = Vector3.Clamp((place - Corner) / Spacing, default, new Vector3(Width - 1, Height - 1, Depth - 1));
        return points[((int)MathF.Round(point.Z) * Height + (int)MathF.Round(point.Y)) * Width + (int)MathF.Round(point.X)].Light;
    }

    /// <summary>
    /// Points inside of things take over what their neighbours have, because surfaces read between points. In a wall
    /// that is the inner side.
    /// </summary>
    private void FillBuried(bool[] isBuried)
    {
        Span<int> neighbours = stackalloc int[6];
        for (var pass = 0; pass < 2; pass++)
        {
            var was = (bool[])isBuried.Clone();
            for (var at = 0; at < was.Length; at++)
            {
                if (!was[at]) continue;
                var (x, y, z) = (at % Width, at / Width % Height, at / (Width * Height));
                var (count, least) = (0, 1f);
                if (x > 0) neighbours[count++] = at - 1;
                if (x + 1 < Width) neighbours[count++] = at + 1;
                if (y > 0) neighbours[count++] = at - Width;
                if (y + 1 < Height) neighbours[count++] = at + Width;
                if (z > 0) neighbours[count++] = at - Width * Height;
                if (z + 1 < Depth) neighbours[count++] = at + Width * Height;
                foreach (var other in neighbours[..count])
                    if (!was[other]) least = MathF.Min(least, _points[other].Open);

                var sum = default(ArrivingLight);
                var taken = 0;
                foreach (var other in neighbours[..count])
                {
                    if (was[other] || _points[other].Open > least + OpenDifference) continue;
                    sum += _points[other];
                    taken++;
                }
                if (taken == 0) continue;
                _points[at] = sum / taken;
                isBuried[at] = false;
            }
        }
    }

    /// <summary>
    /// Surfaces read between points, also where a wall runs between them. There the brighter side gives way: a little
    /// shade along the outside of a house is not noticed, daylight in the corner of a closed room is. Where nothing is in
    /// between, neighbours share what they have, which evens out what the rays missed.
    /// </summary>
    private void Smooth(BlockModel blocks)
    {
        var before = (ArrivingLight[])_points.Clone();
        Parallel.For(0, Depth, z =>
        {
            for (var y = 0; y < Height; y++)
                for (var x = 0; x < Width; x++)
                {
                    var at = (z * Height + y) * Width + x;
                    var place = Corner + new Vector3(x, y, z) * Spacing;
                    var (all, weight) = (before[at], 1f);
                    var (inner, innerWeight) = (default(ArrivingLight), 0f);
                    for (var i = 0; i < 27; i++)
                    {
                        var (dx, dy, dz) = (i % 3 - 1, i / 3 % 3 - 1, i / 9 - 1);
                        if (i == 13 || (uint)(x + dx) >= Width || (uint)(y + dy) >= Height || (uint)(z + dz) >= Depth) continue;
                        var other = at + (dz * Height + dy) * Width + dx;
                        var way = new Vector3(dx, dy, dz);
                        var share = 1 / way.LengthSquared();
                        if (!IsBetween(blocks, place, way * Spacing))
                        {
                            all += before[other] * share;
                            weight += share;
                        }
                        else if (before[other].Open < before[at].Open - OpenDifference)
                        {
                            inner += before[other] * share;
                            innerWeight += share;
                        }
                    }
                    _points[at] = innerWeight > 0 ? inner / innerWeight : all / weight;
                }
        });
    }

    private static bool IsBetween(BlockModel blocks, Vector3 place, Vector3 way)
    {
        const int steps = 6;
        for (var i = 1; i < steps; i++)
            if (blocks.IsSolid(place + way * i / steps)) return true;
        return false;
    }

    private static float Brightness(Vector3 light) => Vector3.Dot(light, new Vector3(0.3f, 0.6f, 0.1f));

    /// <summary>Evenly over the ball, along a spiral from the top down.</summary>
    private static Vector3[] SpreadWays()
    {
        var ways = new Vector3[Rays];
        for (var i = 0; i < Rays; i++)
        {
            var height = 1 - (i + 0.5f) * 2 / Rays;
            var (sin, cos) = MathF.SinCos(i * 2.39996323f);
            ways[i] = new Vector3(cos * MathF.Sqrt(1 - height * height), height, sin * MathF.Sqrt(1 - height * height));
        }
        return ways;
    }
}
