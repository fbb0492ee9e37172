using System.Numerics;

namespace Kovra.Engine;

/// <summary>A thing as it counts for the light in a room: its triangles, and one colour for all of them.</summary>
internal readonly record struct LitShape(Mesh Mesh, int Part, Matrix4x4 ToWorld, Material? Material);

/// <summary>
/// The scene in small cubes, each empty or of one colour. Rays find their way through it quickly, however many triangles
/// there were.
/// </summary>
internal sealed class BlockModel
{
    /// <summary>Of a triangle that was cut at six borders, and some more for what rounding bends.</summary>
    private const int MostCorners = 16;

    private readonly byte[] _cells;
    private readonly List<(Vector3 Color, Vector3 Glow)> _surfaces = [default];

    public BlockModel(Vector3 corner, float side, int width, int height, int depth)
    {
        Corner = corner;
        Side = side;
        Width = width;
        Height = height;
        Depth = depth;
        _cells = new byte[width * height * depth];
    }

    public Vector3 Corner { get; }
    public float Side { get; }
    public int Width { get; }
    public int Height { get; }
    public int Depth { get; }

    public void Add(in LitShape shape)
    {
        var surface = SurfaceFor(SurfaceColors.Of(shape));
        var (positions, toWorld) = (shape.Mesh.Positions, shape.ToWorld);
        var triangles = shape.Mesh.Triangles[shape.Part];
        for (var i = 0; i + 2 < triangles.Length; i += 3)
        {
            if (Math.Max(triangles[i], Math.Max(triangles[i + 1], triangles[i + 2])) >= positions.Length) return;
            var (a, b, c) = (positions[triangles[i]], positions[triangles[i + 1]], positions[triangles[i + 2]]);
            FillInside(surface, ToCells(a), ToCells(b), ToCells(c));
        }

        Vector3 ToCells(Vector3 position) => (Vector3.Transform(position, toWorld) - Corner) / Side;
    }

    public bool IsSolid(Vector3 place)
    {
        var cell = (place - Corner) / Side;
        return Contains((int)MathF.Floor(cell.X), (int)MathF.Floor(cell.Y), (int)MathF.Floor(cell.Z))
            && At((int)cell.X, (int)cell.Y, (int)cell.Z) != 0;
    }

    /// <summary>
    /// The first cube that a ray enters after the one it starts in. False when it leaves the model without meeting any.
    /// </summary>
    public bool Meet(Vector3 from, Vector3 way, out Vector3 place, out Vector3 normal, out Vector3 color, out Vector3 glow)
    {
        (place, normal, color, glow) = (default, default, default, default);
        var start = (from - Corner) / Side;
        var (x, y, z) = ((int)MathF.Floor(start.X), (int)MathF.Floor(start.Y), (int)MathF.Floor(start.Z));
        var (stepX, stepY, stepZ) = (way.X < 0 ? -1 : 1, way.Y < 0 ? -1 : 1, way.Z < 0 ? -1 : 1);
        // How far along the ray the next border lies in each direction, and how far apart borders are.
        var (apartX, apartY, apartZ) =
            (1 / MathF.Max(MathF.Abs(way.X), 1e-9f), 1 / MathF.Max(MathF.Abs(way.Y), 1e-9f), 1 / MathF.Max(MathF.Abs(way.Z), 1e-9f));
        var nextX = (stepX > 0 ? x + 1 - start.X : start.X - x) * apartX;
        var nextY = (stepY > 0 ? y + 1 - start.Y : start.Y - y) * apartY;
        var nextZ = (stepZ > 0 ? z + 1 - start.Z : start.Z - z) * apartZ;
        while (true)
        {
            float distance;
            if (nextX < nextY && nextX < nextZ)
            {
                (distance, normal) = (nextX, new Vector3(-stepX, 0, 0));
                x += stepX;
                nextX += apartX;
            }
            else if (nextY < nextZ)
            {
                (distance, normal) = (nextY, new Vector3(0, -stepY, 0));
                y += stepY;
                nextY += apartY;
            }
            else
            {
                (distance, normal) = (nextZ, new Vector3(0, 0, -stepZ));
                z += stepZ;
                nextZ += apartZ;
            }
            if (!Contains(x, y, z)) return false;
            if (At(x, y, z) is not (> 0 and var surface)) continue;
            place = from + way * distance * Side;
            (color, glow) = _surfaces[surface];
            return true;
        }
    }

    private bool Contains(int x, int y, int z) => (uint)x < (uint)Width && (uint)y < (uint)Height && (uint)z < (uint)Depth;

    private byte At(int x, int y, int z) => _cells[(z * Height + y) * Width + x];

    /// <summary>
    /// Cut off where the model ends: the ground reaches far beyond it, and a corner of a broken thing to the end of the world.
    /// </summary>
    private void FillInside(byte surface, Vector3 a, Vector3 b, Vector3 c)
    {
        if (!(Vector3.Abs(a) + Vector3.Abs(b) + Vector3.Abs(c)).IsFinite()) return;
        Span<Vector3> corners = stackalloc Vector3[MostCorners];
        (corners[0], corners[1], corners[2]) = (a, b, c);
        var (count, size) = (3, new Vector3(Width, Height, Depth));
        for (var axis = 0; axis < 3; axis++)
        {
            count = Cut(corners, count, axis, 0, inwards: 1);
            count = Cut(corners, count, axis, size[axis], inwards: -1);
        }
        for (var i = 2; i < count; i++) Fill(surface, corners[0], corners[i - 1], corners[i]);
    }

    /// <summary>Keeps what lies on the inner side of a border, and answers with the number of its corners.</summary>
    private static int Cut(Span<Vector3> corners, int count, int axis, float border, float inwards)
    {
        Span<Vector3> kept = stackalloc Vector3[MostCorners];
        var keptCount = 0;
        for (var i = 0; i < count; i++)
        {
            var (from, to) = (corners[i], corners[(i + 1) % count]);
            var (depth, nextDepth) = ((from[axis] - border) * inwards, (to[axis] - border) * inwards);
            if (depth >= 0) kept[keptCount++] = from;
            if (depth >= 0 == nextDepth >= 0) continue;
            // Measured from the inner end: at the far one, a whole room may be less than a number can tell.
            if (depth < 0) (from, to, depth, nextDepth) = (to, from, nextDepth, depth);
            kept[keptCount++] = from + (to - from) * (depth / (depth - nextDepth));
        }
        kept[..keptCount].CopyTo(corners);
        return keptCount;
    }

    /// <summary>Points on the triangle, close enough together that no cube is left out.</summary>
    private void Fill(byte surface, Vector3 a, Vector3 b, Vector3 c)
    {
        var longest = MathF.Max(Vector3.Distance(a, b), MathF.Max(Vector3.Distance(b, c), Vector3.Distance(c, a)));
        var steps = (int)MathF.Ceiling(longest / 0.7f);
        for (var i = 0; i <= steps; i++)
            for (var j = 0; j <= steps - i; j++)
            {
                var point = steps == 0 ? a : a + (b - a) * ((float)i / steps) + (c - a) * ((float)j / steps);
                var (x, y, z) = ((int)MathF.Floor(point.X), (int)MathF.Floor(point.Y), (int)MathF.Floor(point.Z));
                if (Contains(x, y, z)) _cells[(z * Height + y) * Width + x] = surface;
            }
    }

    private byte SurfaceFor((Vector3 Color, Vector3 Glow) look)
    {
        for (var i = 1; i < _surfaces.Count; i++)
            if (Vector3.Distance(_surfaces[i].Color, look.Color) + Vector3.Distance(_surfaces[i].Glow, look.Glow) < 0.02f
                || i == byte.MaxValue) return (byte)i;
        _surfaces.Add(look);
        return (byte)(_surfaces.Count - 1);
    }
}
