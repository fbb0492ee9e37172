/*
 * Paints a looping film all around a lake at night, with houses on the shore and lanterns in the
 * air and on the water. Film hands two painters to the encoder: PaintNight for what stands still,
 * PaintLights for what changes with moment. Both draw places and sizes from a Random with a fixed
 * seed, so the order of the draws decides the picture. The motion repeats when moment grows by 1,
 * which lets the end of the film meet its start.
 */
using static Kovra.ContentTool.Brush;
using static Kovra.ContentTool.Media.Panorama;

namespace Kovra.ContentTool.Media;

/// <summary>All around somebody in the middle of a lake, on a night when paper lanterns rise.</summary>
internal static class LanternLake
{
    /// <summary>
    /// The row of the waterline, four below the middle at 512, where Stretch is 1.
    /// </summary>
    private const int Shore = 516;

    public static byte[]? Film() =>
        new Film(Width, Height, 15, Tunes.MusicBox()) { PaintBackground = PaintNight, PaintMoment = PaintLights }.Encode();

    private static void PaintNight(Brush brush)
    {
        var chance = new Random(8);
        brush.Box(0, 0, Width, Shore, Downwards(60, Shore, "#10153A", "#1B2356", "#2E3676", "#5B4C8E", "#E0908A"));
        for (var i = 0; i < 420; i++)
        {
            var (y, size) = (chance.Next(130, 430), 0.4f + 0.6f * chance.NextSingle());
            brush.Oval(chance.Next(4, Width - 4), y, size * Stretch(y), size, $"#FFFFFF{chance.Next(60, 220):X2}");
        }
        // The moon stands to the right of straight ahead.
        brush.Glow(1170, 400, 90, 85, "#FFF3D660");
        brush.Oval(1170, 400, 18, 17, "#FFF6E0");

        brush.Box(0, Shore, Width, Height - Shore, Downwards(Shore, 860, "#9A6C88", "#3F3F78", "#232A5E", "#171D48", "#12173C"));
        PaintRidge(brush, Shore - 42, 17, 7, Downwards(Shore - 70, Shore, "#4A4380", "#7C5C8C"), foot: Shore);
        PaintRidge(brush, Shore - 18, 9, 11, Plain("#2B2C60"), foot: Shore);
        // The negative height mirrors the ridge above in the water: where that one stands 27 above
        // the shore, this one reaches 24 below it.
        PaintRidge(brush, Shore + 16, -8, 11, Plain("#2B2C60A0"), foot: Shore);
        for (var i = 0; i < 150; i++)
            Around(brush, chance.Next(Width), Shore + 1, 0.5f + 0.7f * chance.NextSingle(),
                () => brush.Shape($"M-5 0 L0 -19 L5 0 L0 12 Z", Plain("#1A1E48")));
        // Integer division makes seven groups of four houses, 290 apart: i = 5 is the second house
        // of the second group, at 377 plus up to 5.
        for (var i = 0; i < 28; i++)
            Around(brush, i / 4 * 290 + 70 + i % 4 * 17 + chance.Next(6), Shore + 1, 0.8f + 0.4f * chance.NextSingle(), () =>
            {
                brush.Shape($"M-6 0 V-6 L0 -11 L6 -6 V0 Z", Plain("#141838"));
                brush.Box(-2, -5.5f, 3, 3, Plain("#FFD28A"));
                brush.Oval(0, 9, 1.2f, 7, "#FFD28A50");
            });
    }

    private static void PaintLights(Brush brush, float moment)
    {
        // The same seed at each call keeps every lantern in its place from one moment to the next.
        // A draw added here would move all that come after it.
        var chance = new Random(9);
        for (var i = 0; i < 26; i++)
        {
            var (y, sway) = (Shore + 24 + i * 6, 3 * Wave(moment * 2 + i * 0.37f));
            // Opacity sinks from 150 to 25 down the path. It must not fall below zero, since a
            // negative number takes more than two hex digits; 31 rows are the limit.
            brush.Oval(1170 + sway, y, 6 + i * 0.5f + chance.Next(9), 0.9f, $"#FFF3D6{150 - i * 5:X2}");
        }
        // Far ones first. Each rises a little way, and fades before it begins again.
        for (var i = 0; i < 190; i++)
        {
            var (size, risen) = (0.22f + 1.3f * MathF.Pow(i / 190f, 3), (moment + chance.NextSingle()) % 1);
            var y = Shore - 26 - 250 * MathF.Pow(chance.NextSingle(), 1.4f) - 44 * size * risen;
            // Zero at both ends of the rise, so the jump back to the start is not seen, and full
            // from about 0.11 to 0.89.
            var opacity = MathF.Min(1, 3 * MathF.Sin(risen * MathF.PI));
            Around(brush, chance.Next(Width) + 3 * size * Wave(risen + i * 0.1f), y, size, () => PaintLantern(brush, Stretch(y), opacity));
        }
        for (var i = 0; i < 46; i++)
        {
            // Size also sets the row, from about 547 for the smallest to 658, so nearer lanterns
            // float lower and cover the farther ones.
            var size = 0.3f + 1.1f * MathF.Pow(i / 46f, 2);
            Around(brush, chance.Next(Width), Shore + 105 * size + size * Wave(moment * 2 + i * 0.3f), size, () =>
            {
                brush.Glow(0, 22, 11, 26, "#FFB35C70");
                brush.Oval(0, 10, 12, 2.6f, "#2A1E30");
                PaintLantern(brush, 1, 1);
            });
        }
    }

    private static void PaintLantern(Brush brush, float stretch, float opacity)
    {
        var (top, foot, alpha) = (8 * stretch, 5.5f * stretch, $"{(int)(255 * opacity):X2}");
        brush.Glow(0, 0, 26 * stretch, 26, $"#FFA850{(int)(90 * opacity):X2}");
        brush.Shape($"M{-foot} 9 L{-top} -6 Q0 -14 {top} -6 L{foot} 9 Z", Downwards(-10, 9, "#F07A3C" + alpha, "#FFE9A8" + alpha));
    }

    /// <summary>The higher something stands, the wider it has to be painted to look round.</summary>
    private static float Stretch(float y) => 1 / MathF.Sin(y / Height * MathF.PI);
}
