using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What every room has around it: a sky with clouds, and mountains at the horizon.</summary>
internal sealed class Outdoors() : ModelMaker("outdoors")
{
    private static readonly Color Zenith = Color.Parse("#5E9BDB"), Haze = Color.Parse("#E9EEEA"), Earth = Color.Parse("#9A9C82");

    public override void Make(string folder)
    {
        base.Make(folder);
        File.WriteAllBytes(Path.Combine(folder, "clouds.jpg"), Clouds());
    }

    public static byte[] Clouds() => PictureFile.ToJpeg(Textures.Paint(2048, 1024, SkyAt), 93);

    public static Piece Mountains() => new("Mountains")
    {
        { Glow, Ridge(Land.Reach + 2, 0.5f, 4, 22, Color.Parse("#7FA398")) },
        { Glow, Ridge(Land.Reach + 4, 1.5f, 8, 13, Color.Parse("#97B6BE")) },
        { Glow, Ridge(Land.Reach + 6, 2.5f, 14, 9, Color.Parse("#B2C8DA")) },
    };

    protected override IEnumerable<Piece> Pieces() => [Mountains()];

    /// <summary>A band that faces inwards. It only looks far: paler than what is in front of it, and misty at its foot.</summary>
    private static Shape Ridge(float radius, float least, float most, int peaks, Color color)
    {
        const int steps = 300;
        const float foot = -4;
        return Skin(steps, 1, (step, row) => OnCircle(-360f * step / steps, radius, row == 0 ? foot : Crest((float)step / steps)))
            .Tinted(vertex => Color.Lerp(color, Haze, 0.6f * Scalars.Fraction(most, foot, vertex.Place.Y)));

        float Crest(float around) =>
            Scalars.Lerp(least, most, Scalars.Fraction(0.2f, 0.85f, Noise.Clouds(around * peaks, peaks, 4, peaks)));
    }

    private static Color SkyAt(Vector2 place)
    {
        var (up, level) = MathF.SinCos((place.Y - 0.5f) * MathF.PI);
        if (up <= 0) return Color.Lerp(Haze, Earth, -up * 6);
        var clear = Color.Lerp(Haze, Zenith, 1 - MathF.Exp(-3.2f * up));
        // Where the line of sight meets a layer of clouds.
        var above = OnCircle(place.X * 360, level / (up + 0.22f) * 2.1f);
        var thickness = Noise.Clouds(above.X, above.Z, 5);
        var fartherIn = Noise.Clouds(above.X * 0.965f, above.Z * 0.965f, 4);
        var cloud = Color.Lerp(Color.Parse("#FFFBF4"), Color.Parse("#D3DAE8"), Scalars.Fraction(0.55f, 0.8f, fartherIn));
        return Color.Lerp(clear, cloud, Land.Rise(0.54f, 0.67f, thickness) * Land.Rise(0.02f, 0.16f, up));
    }
}
