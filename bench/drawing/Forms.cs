/*
 * Computes meshes and pictures from formulas alone. Cushion, Leaves and Curtain collect points and
 * triangle indices in lists and turn them into a Mesh with bounds, and Planks and Weave fill a
 * Picture pixel by pixel through Write, with Noise for irregularity. Whatever looks random comes
 * from a seed or from the coordinates, so the same arguments give the same shapes and colours in
 * each run.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>Shapes and surfaces that furniture is made of, so that the measured room needs no files.</summary>
internal static class Forms
{
    /// <summary>A box whose edges are soft, as all things have that people sit on.</summary>
    public static Mesh Cushion(Vector3 size, float radius, int steps = 4)
    {
        // The radius may be at most half of the shortest side, or the core below would turn
        // negative. A rug 0.03 thick allows 0.015 and has a core without height.
        radius = MathF.Min(radius, MathF.Min(size.X, MathF.Min(size.Y, size.Z)) / 2);
        // Half the size of an inner box. Every point of the surface lies one radius away from a
        // corner of it.
        var core = size / 2 - new Vector3(radius);
        var (positions, normals, places, triangles) = (new List<Vector3>(), new List<Vector3>(), new List<Vector2>(), new List<int>());
        // The top and bottom take Z as their upward direction, because a cross product with a
        // parallel Y would be zero.
        foreach (var (outwards, up) in new[]
        {
            (Vector3.UnitX, Vector3.UnitY), (-Vector3.UnitX, Vector3.UnitY), (Vector3.UnitZ, Vector3.UnitY),
            (-Vector3.UnitZ, Vector3.UnitY), (Vector3.UnitY, Vector3.UnitZ), (-Vector3.UnitY, Vector3.UnitZ),
        })
        {
            var right = Vector3.Cross(outwards, up);
            var first = positions.Count;
            // Four steps give 10 points a side, so 162 triangles a face and 972 for the whole box.
            var side = steps * 2 + 2;
            for (var y = 0; y < side; y++)
                for (var x = 0; x < side; x++)
                {
                    // Half of the points round the one edge, half the other; between them lies the flat part.
                    var (u, v) = (Bend(x, steps), Bend(y, steps));
                    // The tangent spaces the normals at even angles. At u = 1 the normal leans 45
                    // degrees, just where the neighbouring face begins, so the faces meet without
                    // a seam.
                    var normal = Vector3.Normalize(outwards + right * MathF.Tan(u * MathF.PI / 4) + up * MathF.Tan(v * MathF.PI / 4));
                    var corner = core * (outwards + right * (x <= steps ? -1 : 1) + up * (y <= steps ? -1 : 1));
                    var place = corner + normal * radius;
                    positions.Add(place);
                    normals.Add(normal);
                    // Measured in units of length and not from 0 to 1, so a cloth has threads of
                    // the same size on large and small cushions.
                    places.Add(new Vector2(Vector3.Dot(place, right), Vector3.Dot(place, up)));
                }
            for (var y = 0; y + 1 < side; y++)
                for (var x = 0; x + 1 < side; x++)
                {
                    var a = first + y * side + x;
                    // The two triangles of a cell are wound so that the cross product of their
                    // edges points outwards.
                    triangles.AddRange([a, a + side, a + side + 1, a, a + side + 1, a + 1]);
                }
        }
        var mesh = new Mesh { Positions = [.. positions], Normals = [.. normals], TextureCoordinates = [.. places], Triangles = [[.. triangles]] };
        mesh.RecalculateBounds();
        return mesh;

        // With 4 steps, 0 to 4 give -1 to 0 and 5 to 9 give 0 to 1. Zero comes twice: both points
        // share a normal but sit at opposite corners of the core, which makes the flat part. Needs
        // at least one step.
        static float Bend(int i, int steps) => i <= steps ? (float)i / steps - 1 : (float)(i - steps - 1) / steps;
    }

    /// <summary>Many bent leaves around a stem.</summary>
    public static Mesh Leaves(int count, float height, int seed)
    {
        var random = new Random(seed);
        var (positions, normals, triangles) = (new List<Vector3>(), new List<Vector3>(), new List<int>());
        for (var leaf = 0; leaf < count; leaf++)
        {
            // 2.4 radians are about 137.5 degrees, so leaves that follow each other point
            // different ways and do not line up.
            var turn = leaf * 2.4f;
            var start = new Vector3(0, height * 0.25f * random.NextSingle(), 0);
            var way = new Vector3(MathF.Cos(turn), 1.2f + random.NextSingle(), MathF.Sin(turn));
            var side = Vector3.Normalize(Vector3.Cross(way, Vector3.UnitY));
            var length = height * (0.5f + 0.35f * random.NextSingle());
            var first = positions.Count;
            const int parts = 8;
            for (var i = 0; i <= parts; i++)
            {
                var t = (float)i / parts;
                // The leaf sets out straight along its way and sinks with the square of t, so its
                // tip ends 0.55 lengths below the straight line.
                var middle = start + Vector3.Normalize(way) * length * t - Vector3.UnitY * length * 0.55f * t * t;
                // The sine is zero at both ends and widest at about t = 0.37. The small addition
                // keeps the ends from shrinking to a point.
                var width = 0.075f * height * MathF.Sin(MathF.PI * MathF.Pow(t, 0.7f)) + 0.004f;
                // The second argument of Cross is the direction of the curve above at t. Its 1.1
                // is twice the 0.55 there, so the two change together.
                var normal = Vector3.Normalize(Vector3.Cross(side, way - Vector3.UnitY * 1.1f * t * way.Length()));
                if (normal.Y < 0) normal = -normal;
                foreach (var edge in new[] { -1f, 0f, 1f })
                {
                    // Both edges are raised by 0.35 of the width, which folds the leaf into a
                    // shallow trough. The normals below lean inwards to match.
                    positions.Add(middle + side * width * edge + normal * width * 0.35f * MathF.Abs(edge));
                    normals.Add(Vector3.Normalize(normal - side * edge * 0.4f));
                }
                // The last row of points has no row after it to join to.
                if (i == parts) continue;
                var a = first + i * 3;
                // Two cells across for each of 8 parts make 32 triangles a leaf.
                foreach (var b in new[] { a, a + 1 }) triangles.AddRange([b, b + 3, b + 4, b, b + 4, b + 1]);
            }
        }
        var mesh = new Mesh { Positions = [.. positions], Normals = [.. normals], Triangles = [[.. triangles]] };
        mesh.RecalculateBounds();
        return mesh;
    }

    /// <summary>A hanging cloth with folds.</summary>
    public static Mesh Curtain(float width, float height, int folds)
    {
        var (columns, rows) = (folds * 10, 6);
        var (positions, triangles) = (new List<Vector3>(), new List<int>());
        for (var row = 0; row <= rows; row++)
            for (var column = 0; column <= columns; column++)
            {
                var (x, y) = ((float)column / columns, (float)row / rows);
                // The folds are 0.06 deep at the bottom and 0.035 at the top, as cloth gathered on
                // a rail would be.
                var depth = 0.05f * MathF.Sin(x * folds * MathF.Tau) * (1.2f - 0.5f * y);
                positions.Add(new Vector3((x - 0.5f) * width, y * height, depth));
                // The last row and column add their point but begin no cell. The indices may name
                // points that are added later, since the mesh is built after the loops.
                if (row == rows || column == columns) continue;
                var a = row * (columns + 1) + column;
                triangles.AddRange([a, a + columns + 1, a + columns + 2, a, a + columns + 2, a + 1]);
            }
        var mesh = new Mesh { Positions = [.. positions], Triangles = [[.. triangles]] };
        mesh.RecalculateNormals();
        mesh.RecalculateBounds();
        return mesh;
    }

    /// <summary>Planks of one wood, each a little different, 2 x 2 metres.</summary>
    public static Picture Planks(Color wood, int seed)
    {
        const int side = 512, planks = 8;
        var picture = new Picture(side, side) { Mipmaps = true, Anisotropy = 4 };
        var random = new Random(seed);
        // Two tones for each plank, one for each of its two pieces.
        var tones = Enumerable.Range(0, planks * 2).Select(_ => 0.86f + 0.22f * random.NextSingle()).ToArray();
        // A joint lies in the left half, so the second one, 256 pixels further, is still inside
        // the picture.
        var joints = Enumerable.Range(0, planks).Select(_ => random.Next(side / 2)).ToArray();
        for (var y = 0; y < side; y++)
            for (var x = 0; x < side; x++)
            {
                var plank = y * planks / side;
                // Two joints, half a picture apart, so that the planks go on where the picture repeats.
                var (within, beyond) = (y % (side / planks), x - joints[plank]);
                // With a joint at 100, pixels 100 to 355 are one piece. The rest is the other,
                // which runs on over the picture's edge in one tone.
                var half = beyond >= 0 && beyond < side / 2 ? 1 : 0;
                // The noise changes far more slowly along x than along y, which draws the grain
                // out along the plank. The plank's number shifts it, so neighbours differ.
                var grain = Noise(x * 0.012f, y * 0.16f + plank * 37, seed) * 0.16f + Noise(x * 0.05f, y * 0.7f + plank * 11, seed + 1) * 0.08f;
                // Darkens the first pixel row of each plank and the column at each joint.
                var gap = within < 1 || beyond is 0 or side / 2 ? 0.55f : 1;
                Write(picture, x, y, wood * (tones[plank * 2 + half] * (0.88f + grain) * gap));
            }
        return picture;
    }

    /// <summary>Threads that cross, for cushions and rugs.</summary>
    public static Picture Weave(Color cloth)
    {
        const int side = 128;
        var picture = new Picture(side, side) { Mipmaps = true };
        for (var y = 0; y < side; y++)
            for (var x = 0; x < side; x++)
            {
                // Squares of 4 pixels alternate between threads along and across. The sine gives
                // about 0.39, 0.93, 0.92 and 0.38 over a square, so each thread looks round.
                var thread = (x / 4 + y / 4) % 2 == 0 ? MathF.Sin(x % 4 * MathF.PI / 4 + 0.4f) : MathF.Sin(y % 4 * MathF.PI / 4 + 0.4f);
                Write(picture, x, y, cloth * (0.84f + 0.12f * thread + 0.06f * Noise(x * 0.3f, y * 0.3f, 5)));
            }
        return picture;
    }

    private static void Write(Picture picture, int x, int y, Color color)
    {
        var at = (y * picture.Width + x) * 4;
        picture.Pixels[at] = Whole(color.R);
        picture.Pixels[at + 1] = Whole(color.G);
        picture.Pixels[at + 2] = Whole(color.B);
        picture.Pixels[at + 3] = 255;

        // Planks can multiply a colour by up to about 1.2, so a bright wood may pass 1 and has to
        // be held to the range of a byte.
        static byte Whole(float value) => (byte)Math.Clamp(value * 255, 0, 255);
    }

    /// <summary>
    /// Blends the values of the four whole-numbered corners around a point, and so stays between 0
    /// and 1. Neighbouring cells share corners, so they join without a step.
    /// </summary>
    private static float Noise(float x, float y, int seed)
    {
        var (left, top) = ((int)MathF.Floor(x), (int)MathF.Floor(y));
        var (u, v) = (Scalars.SmoothStep(x - left), Scalars.SmoothStep(y - top));
        return Scalars.Lerp(Scalars.Lerp(At(0, 0), At(1, 0), u), Scalars.Lerp(At(0, 1), At(1, 1), u), v);

        float At(int right, int down)
        {
            // Scrambles the corner and the seed into one number and relies on the products
            // wrapping around at 32 bits. The same corner always gives the same value.
            var mixed = (uint)(left + right) * 73856093u ^ (uint)(top + down) * 19349663u ^ (uint)seed * 83492791u;
            mixed = (mixed ^ mixed >> 13) * 1274126177u;
            // Takes 16 of the mixed bits and scales them to 0 to 1, both included.
            return (mixed >> 8 & 0xFFFF) / 65535f;
        }
    }
}
