using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Forms;

namespace Kovra.ContentTool.Rooms;

/// <summary>The skies that a room can be given, each as a cube and as a small picture to choose it by.</summary>
internal static class Skies
{
    public static readonly Color Haze = Color.Parse("#E9EEEA");

    private static readonly Color Zenith = Color.Parse("#5E9BDB"), Cloud = Color.Parse("#FFFBF4"), CloudShade = Color.Parse("#D3DAE8");
    private static readonly Color Gold = Color.Parse("#FFD08A"), Ember = Color.Parse("#F2927A"), Dusk = Color.Parse("#565A9E");
    private static readonly Color EveningCloud = Color.Parse("#FFB792"), EveningCloudShade = Color.Parse("#A5739A");

    public static void Save(string folder)
    {
        Save("summer", 512, Summer, hills: "#A9C2CC", earth: "#9A9C82");
        Save("evening", 512, Evening, hills: "#8A6488", earth: "#5E4A4C");
        Save("night", 768, NightSky.At, hills: "#1C2450", earth: "#1A2140");

        void Save(string name, int side, Func<Vector3, Color> sky, string hills, string earth)
        {
            var scenery = OverLake(sky, Color.Parse(hills), Color.Parse(earth));
            var preview = Textures.Paint(384, 240, at => scenery(Vector3.Normalize(new(at.X * 1.3f - 0.65f, at.Y * 0.8f - 0.2f, 1))));
            File.WriteAllBytes(Path.Combine(folder, $"{name}.cube.jpg"), PictureFile.ToJpeg(Textures.PaintCube(side, scenery), 93));
            File.WriteAllBytes(Path.Combine(folder, $"{name}-preview.jpg"), PictureFile.ToJpeg(preview, 90));
        }
    }

    public static byte[] SummerPanorama() => PictureFile.ToJpeg(Textures.Paint(2048, 1024, place =>
    {
        var (up, level) = MathF.SinCos((place.Y - 0.5f) * MathF.PI);
        return up > 0 ? Summer(OnCircle(place.X * 360 - 180, level, up)) : Color.Lerp(Haze, Color.Parse("#9A9C82"), -up * 6);
    }), 93);

    /// <summary>A room's own land hides hills and water. They are for where the sky is seen alone, as in a window that shows it.</summary>
    private static Func<Vector3, Color> OverLake(Func<Vector3, Color> sky, Color hills, Color earth) => way =>
    {
        var above = way with { Y = MathF.Abs(way.Y) + 0.001f };
        var crest = 0.008f + 0.06f * Noise.Clouds((MathF.Atan2(way.X, way.Z) / MathF.Tau + 0.5f) * 20, 3, 3, 20);
        var color = Color.Lerp(hills, sky(above), Land.Rise(crest - 0.003f, crest + 0.003f, above.Y));
        return way.Y > 0 ? color : Color.Lerp(Color.Lerp(color, hills.Toned(0.7f), 0.4f), earth, Land.Rise(0.15f, 0.6f, above.Y));
    };

    private static Color Summer(Vector3 way) => Clouded(way, Color.Lerp(Haze, Zenith, 1 - MathF.Exp(-3.2f * way.Y)), Cloud, CloudShade);

    /// <summary>It glows all around, since each room has its sun elsewhere.</summary>
    private static Color Evening(Vector3 way)
    {
        var low = Color.Lerp(Gold, Ember, Land.Rise(0.02f, 0.24f, way.Y));
        return Clouded(way, Color.Lerp(low, Dusk, Land.Rise(0.08f, 0.7f, way.Y)), EveningCloud, EveningCloudShade);
    }

    private static Color Clouded(Vector3 way, Color clear, Color lit, Color shaded)
    {
        // Where the line of sight meets a layer of clouds.
        var above = -way * (2.1f / (way.Y + 0.22f));
        var thickness = Noise.Clouds(above.X, above.Z, 5);
        var fartherIn = Noise.Clouds(above.X * 0.965f, above.Z * 0.965f, 4);
        var cloud = Color.Lerp(lit, shaded, Scalars.Fraction(0.55f, 0.8f, fartherIn));
        return Color.Lerp(clear, cloud, Land.Rise(0.54f, 0.67f, thickness) * Land.Rise(0.02f, 0.16f, way.Y));
    }
}
