using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>Pictures of surfaces. They are nearly white, take their colour from what they lie on, and repeat without a seam.</summary>
internal static class Textures
{
    /// <summary>Asks for the colour of each pixel; places run from (0, 0) at the lower left to (1, 1).</summary>
    public static Picture Paint(int width, int height, Func<Vector2, Color> colorAt)
    {
        var picture = new Picture(width, height);
        Parallel.For(0, height, y =>
        {
            for (var x = 0; x < width; x++)
            {
                ByteColor color = colorAt(new Vector2((x + 0.5f) / width, 1 - (y + 0.5f) / height));
                ReadOnlySpan<byte> pixel = [color.R, color.G, color.B, color.A];
                pixel.CopyTo(picture.Pixels.AsSpan((y * width + x) * 4));
            }
        });
        return picture;
    }

    /// <summary>Six squares in a row, as a cube's file has them. Asks for the colour in each direction.</summary>
    public static Picture PaintCube(int side, Func<Vector3, Color> colorAt)
    {
        // How one turns from the front to see the right, left, upper, lower, front and back side.
        Vector3[] angles = [new(0, 90, 0), new(0, -90, 0), new(-90, 0, 0), new(90, 0, 0), default, new(0, 180, 0)];
        var turns = Array.ConvertAll(angles, Rotation.FromAngles);
        return Paint(side * turns.Length, side, place =>
        {
            var number = (int)(place.X * turns.Length);
            var onSide = place with { X = place.X * turns.Length - number };
            return colorAt(Vector3.Normalize(Vector3.Transform(new Vector3(onSide * 2 - Vector2.One, 1), turns[number])));
        });
    }

    public static Picture Grain() => Paint(256, 256, place => Timber(GrainAt(place, 2, 24)));

    public static Picture Planks() => Paint(768, 768, place =>
    {
        const int rows = 16;
        var row = (int)(place.Y * rows);
        var along = (place.X + Noise.Dice(row)) % 1 * 2;
        var tone = Noise.Dice(row, 1 + (int)along);
        var isJoint = place.Y * rows % 1 < 0.025f || along % 1 < 0.003f;
        return Timber(GrainAt(place with { X = place.X + tone }, 4, 80) * (0.9f + 0.1f * tone) * (isJoint ? 0.76f : 1));
    });

    public static Picture Plaster() => Paint(256, 256, place => Palette.Grey(0.955f + 0.045f * Noise.Tiled(place, 5, 5, 6)));

    public static Picture Weave() => Paint(128, 128, place =>
        Palette.Grey(0.84f + 0.08f * Noise.Tiled(place, 16, 128) + 0.08f * Noise.Tiled(place, 128, 16)));

    public static Picture Grass() => Paint(384, 384, place =>
    {
        var light = 0.16f * Noise.Tiled(place, 128, 128) + 0.14f * Noise.Tiled(place, 12, 12, 3);
        return new Color(0.66f + light * 1.15f, 0.74f + light * 0.9f, 0.72f + light * 0.6f);
    });

    /// <summary>Each stone is the ground that is nearer to its middle than to any other.</summary>
    public static Picture Flagstones() => Paint(512, 512, place =>
    {
        const int count = 6;
        var (nearest, next, tone) = (9f, 9f, 0f);
        for (var i = 0; i < 9; i++)
        {
            var (x, y) = ((int)(place.X * count) + i % 3 - 1, (int)(place.Y * count) + i / 3 - 1);
            var stone = (x + count) % count + (y + count) % count * count;
            var middle = new Vector2(x + 0.15f + 0.7f * Noise.Dice(stone, 1), y + 0.15f + 0.7f * Noise.Dice(stone, 2));
            var distance = Vector2.Distance(place * count, middle);
            if (distance < nearest) (nearest, next, tone) = (distance, nearest, Noise.Dice(stone, 3));
            else next = MathF.Min(next, distance);
        }
        var light = 0.8f + 0.1f * tone + 0.1f * Noise.Tiled(place, 16, 16, 4);
        return Color.Lerp(new Color(0.64f, 0.66f, 0.56f), Palette.Grey(light), Scalars.Fraction(0.025f, 0.07f, next - nearest));
    });

    /// <summary>A bunch of leaves with air between them.</summary>
    public static Picture Twig()
    {
        var random = new Random(4);
        var leaves = Enumerable.Range(0, 64).Select(i =>
        {
            var (angle, reach) = (i * 2.4f, 0.4f * MathF.Sqrt(1 - i / 64f));
            var (sin, cos) = MathF.SinCos(angle + random.Between(-0.7f, 0.7f));
            var middle = new Vector2(0.5f + reach * MathF.Cos(angle), 0.5f + reach * MathF.Sin(angle));
            return (Middle: middle, Way: new Vector2(cos, sin), Tone: random.Between(0.8f, 1));
        }).ToArray();
        return Paint(256, 256, place =>
        {
            var color = Palette.Grey(0.88f).WithAlpha(0);
            foreach (var (middle, way, tone) in leaves)
            {
                var along = Vector2.Dot(place - middle, way) / 0.075f;
                var across = Vector2.Dot(place - middle, new Vector2(-way.Y, way.X)) / 0.038f;
                if (MathF.Abs(across) < 1 - along * along) color = Palette.Grey(tone * (across > 0 ? 1 : 0.94f));
            }
            return color;
        });
    }

    private static float GrainAt(Vector2 place, int across, int up) =>
        0.84f + 0.1f * Noise.Tiled(place, across, up, 2) + 0.06f * Noise.Tiled(place, across * 3, up * 4);

    /// <summary>The darker wood is, the redder.</summary>
    private static Color Timber(float light) => new(light, MathF.Pow(light, 1.15f), MathF.Pow(light, 1.35f));
}
