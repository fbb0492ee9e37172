/*
 * Renders a person in software: Draw poses the bones, bends each part's vertices with them,
 * flattens these onto the picture without perspective and fills the triangles one by one. Colours
 * and depths are kept for a grid finer than the picture, and Clear must set both before the first
 * Fill. Develop comes last and averages the grid down to pixels.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>Draws head and shoulders before a coloured backdrop. It needs no display and no graphics driver.</summary>
internal sealed class Portrait
{
    /// <summary>Each pixel is the mean of Samples by Samples points.</summary>
    private const int Size = 512, Samples = 2, Points = Size * Samples;
    /// <summary>
    /// Width and height alike: around Middle, the picture reaches from 1.302 to 1.832 m above the
    /// floor.
    /// </summary>
    private const float MetresShown = 0.53f;

    private static readonly Vector3 Middle = new(0, 1.567f, 0);
    /// <summary>
    /// Both point from the person towards the light. Positive z is towards the viewer, so Key
    /// shines from the front and Rim from behind.
    /// </summary>
    private static readonly Vector3 Key = Vector3.Normalize(new(0.45f, 0.45f, 0.85f)), Rim = Vector3.Normalize(new(-0.8f, 0.4f, -0.45f));

    private readonly Vector3[] _colors = new Vector3[Points * Points];
    private readonly float[] _depths = new float[Points * Points];

    public static Picture Draw(Look look)
    {
        var portrait = new Portrait();
        portrait.Clear(look.Backdrop);
        var posture = Movements.Idle(0);
        // Turn sets an angle and does not add to it, so these two replace what Idle gave the hips
        // and the head.
        posture.Turn("Hips", 0, 16, 0);
        posture.Turn("Head", 2, -9, 4);
        // Each matrix takes a point from the person into the unposed bone, and from there out
        // again with the posed one.
        Matrix4x4[] bones = [.. Skeleton.Bones.Select(bone => bone.FromPerson * posture.MatrixOf(bone))];
        foreach (var part in Person.Of(look))
        {
            Vertex[] posed = [.. part.Surface.Vertices.Select(vertex => OnPicture(vertex, part.Weigh(vertex.Place), bones))];
            foreach (var corners in part.Surface.Triangles.Chunk(3))
                portrait.Fill(posed[corners[0]], posed[corners[1]], posed[corners[2]], part.Roughness);
        }
        return portrait.Develop();
    }

    private void Clear(Vector3 backdrop)
    {
        // Larger depths are nearer, so the lowest number lets the first triangle at any point
        // through.
        Array.Fill(_depths, float.MinValue);
        for (var i = 0; i < _colors.Length; i++)
        {
            var fromGlow = Vector2.Distance(new Vector2(i % Points, i / Points) / Points, new Vector2(0.5f, 0.42f));
            _colors[i] = Vector3.Lerp(Vector3.Lerp(backdrop, Vector3.One, 0.42f), backdrop * 0.94f, Clay.Ramp(0.1f, 0.75f, fromGlow));
        }
    }

    /// <summary>The place becomes column, row and nearness. The person faces us, so their right is our left.</summary>
    private static Vertex OnPicture(Vertex vertex, BoneWeights on, Matrix4x4[] bones)
    {
        // The four weights must add up to 1, or the blended matrix would also scale the vertex
        // towards or away from the origin.
        var bent = bones[on.Bone0] * on.Weights.X + bones[on.Bone1] * on.Weights.Y
            + bones[on.Bone2] * on.Weights.Z + bones[on.Bone3] * on.Weights.W;
        var place = Vector3.Transform(vertex.Place, bent) - Middle;
        // Rows count downwards, so y is negated as well as x. A place 0.1 m along x from Middle
        // lands at (0.5 - 0.1 / 0.53) * 1024, about column 319.
        var point = (new Vector2(0.5f) - place.AsVector2() / MetresShown) * Points;
        return vertex with { Place = new Vector3(point, place.Z), Normal = Vector3.TransformNormal(vertex.Normal, bent) };
    }

    private void Fill(Vertex a, Vertex b, Vertex c, float roughness)
    {
        var area = Area(a.Place, b.Place, c.Place);
        // Drops triangles that face away, and those seen edge-on, whose zero area would be divided
        // by below.
        if (area <= 0) return;
        var min = Vector3.Max(Vector3.Min(a.Place, Vector3.Min(b.Place, c.Place)), default);
        var max = Vector3.Min(Vector3.Max(a.Place, Vector3.Max(b.Place, c.Place)), new Vector3(Points - 1));
        for (var y = (int)min.Y; y <= max.Y; y++)
            for (var x = (int)min.X; x <= max.X; x++)
            {
                var point = new Vector3(x, y, 0);
                // Each corner's share is the area left when the point takes that corner's place.
                // For corners (0,0), (4,0), (0,4) and point (1,1) the areas are 8, 4 and 4 of 16,
                // so the shares are 0.5, 0.25 and 0.25. A negative share means outside.
                var areas = new Vector3(Area(point, b.Place, c.Place), Area(a.Place, point, c.Place), Area(a.Place, b.Place, point));
                var shares = areas / area;
                var depth = Vector3.Dot(shares, new Vector3(a.Place.Z, b.Place.Z, c.Place.Z));
                if (shares.X < 0 || shares.Y < 0 || shares.Z < 0 || depth <= _depths[y * Points + x]) continue;
                var normal = (a.Normal * shares.X + b.Normal * shares.Y + c.Normal * shares.Z).Normalized();
                _colors[y * Points + x] = Lit(a.Color * shares.X + b.Color * shares.Y + c.Color * shares.Z, normal, roughness);
                _depths[y * Points + x] = depth;
            }
    }

    private static float Area(Vector3 a, Vector3 b, Vector3 c) => (b.X - a.X) * (c.Y - a.Y) - (b.Y - a.Y) * (c.X - a.X);

    /// <summary>A soft main light, warm shadows and a bright edge from behind. Squaring stands in for the screen's curve.</summary>
    private static Vector3 Lit(Vector3 color, Vector3 normal, float roughness)
    {
        var light = new Vector3(0.56f, 0.44f, 0.42f) + new Vector3(0.62f, 0.7f, 0.68f) * Clay.Ramp(-0.25f, 1.1f, Vector3.Dot(normal, Key));
        var edge = Clay.Ramp(0.25f, 0.95f, Vector3.Dot(normal, Rim));
        // The highlight peaks where the normal lies halfway between the light and the viewer, who
        // looks along z.
        var mirroring = MathF.Max(Vector3.Dot(normal, Vector3.Normalize(Key + Vector3.UnitZ)), 0);
        // From a roughness of 0.8 upwards there is no shine; at 0.5 it peaks at 0.06.
        var shine = MathF.Pow(mirroring, 30) * MathF.Max(0.8f - roughness, 0) * 0.2f;
        return Vector3.SquareRoot(color * color * (light + new Vector3(0.5f * edge)) + new Vector3(shine + 0.04f * edge));
    }

    private Picture Develop()
    {
        var pixels = new byte[Size * Size * 4];
        for (var i = 0; i < Size * Size; i++)
        {
            var sum = Vector3.Zero;
            // Pixel 513 is column 1 of row 1 and takes its four points from rows 2 and 3, columns
            // 2 and 3.
            for (var sample = 0; sample < Samples * Samples; sample++)
                sum += _colors[(i / Size * Samples + sample / Samples) * Points + i % Size * Samples + sample % Samples];
            ByteColor color = new Color(sum.X, sum.Y, sum.Z) * (1f / (Samples * Samples));
            (pixels[i * 4], pixels[i * 4 + 1], pixels[i * 4 + 2], pixels[i * 4 + 3]) = (color.R, color.G, color.B, byte.MaxValue);
        }
        return new Picture(Size, Size, pixels);
    }
}
