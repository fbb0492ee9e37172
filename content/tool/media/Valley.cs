/*
 * Paints a morning valley as a still picture and as a looping film. PaintLand draws what stands
 * still, from the sky to the nearest hill and trees, and PaintMoment lays clouds, balloons and the
 * mill's sails over it. Both use the coordinates of the still; the film only scales them down.
 * What moves goes through whole turns as moment grows by 1, so the loop closes.
 */
using static Kovra.ContentTool.Brush;

namespace Kovra.ContentTool.Media;

/// <summary>Balloons and a windmill in the morning.</summary>
internal static class Valley
{
    public const int Width = 1280, Height = 720;

    /// <summary>
    /// The scale gives a film of 960 by 540. MillY places the mill's top and sails, while its foot
    /// is fixed at 562, so a change to it alone alters the height of the tower.
    /// </summary>
    private const float FilmScale = 0.75f, MillX = 1010, MillY = 455;

    public static void PaintStill(Brush brush)
    {
        PaintLand(brush);
        PaintMoment(brush, 0.1f);
    }

    public static byte[]? Film() => new Film((int)(Width * FilmScale), (int)(Height * FilmScale), 24, Tunes.MusicBox())
    {
        PaintBackground = brush => brush.At(0, 0, FilmScale, () => PaintLand(brush)),
        PaintMoment = (brush, moment) => brush.At(0, 0, FilmScale, () => PaintMoment(brush, moment)),
    }.Encode();

    private static void PaintLand(Brush brush)
    {
        brush.Box(0, 0, Width, Height, Downwards(0, 500, "#6FA8DC", "#B9D6E8", "#FFE3BD"));
        brush.Glow(640, 400, 420, 320, "#FFF6DCE0");
        brush.Disc(640, 400, 56, "#FFFBEF");
        brush.Shape($"M0 430 L130 340 L220 400 L340 310 L540 460 L720 470 L860 370 L950 420 L1120 320 L1280 430 V720 H0 Z",
            Downwards(310, 520, "#9DA9CF", "#E4D5CE"));
        brush.Shape($"M0 470 Q200 420 480 505 T900 490 T1280 480 V720 H0 Z", Downwards(440, 600, "#8DB9A6", "#BCD2A8"));
        brush.Shape($"M0 620 Q400 620 700 575 T1280 560 V720 H0 Z", Downwards(540, 720, "#84B36B", "#5E9A5C"));
        brush.Shape($"M{MillX - 30} 562 L{MillX - 17} {MillY} h34 L{MillX + 30} 562 Z", Plain("#F7EFE0"));
        brush.Arch(MillX, MillY + 2, 42, 30, Plain("#CF7C58"));
        brush.Arch(MillX, 562, 16, 26, Plain("#96684A"));
        brush.Shape($"M0 570 Q240 550 520 650 T1280 690 V720 H0 Z", Downwards(560, 720, "#4F8F60", "#37705A"));
        foreach (var (x, y, size) in new[] { (70, 590, 1.1f), (150, 600, 1.5f), (235, 610, 1), (1130, 570, 0.7f), (1185, 582, 0.9f) })
            brush.At(x, y, size, () => brush.Shape($"M0 -90 Q26 -40 20 -16 Q16 0 0 0 Q-16 0 -20 -16 Q-26 -40 0 -90 Z", Plain("#2C5F50")));
    }

    private static void PaintMoment(Brush brush, float moment)
    {
        PaintCloud(150, 120, 1.2f);
        PaintCloud(720, 90, 0.8f);
        PaintCloud(1080, 190, 1);
        // The largest balloon comes last, since later ones cover earlier ones.
        PaintBalloon(560, 235, 0.4f, 0.6f, "#FFB35C");
        PaintBalloon(860, 210, 0.7f, 0.3f, "#2FB5A6");
        PaintBalloon(350, 200, 1.25f, 0, "#F06A62");
        for (var sail = 0; sail < 4; sail++)
            brush.Turned(MillX, MillY, 90 * sail + 360 * moment, () => brush.Shape($"M-2 0 V-84 H18 V-20 H2 V0 Z", Plain("#7A5440")));

        float Wave(float start) => MathF.Sin((moment + start) * MathF.Tau);

        // The place also sets the phase, 0.15 of a turn for x = 150, so that the clouds do not
        // drift in step.
        void PaintCloud(float x, float y, float size) => brush.At(x + 18 * Wave(x / 1000), y, size, () =>
            brush.Shape($"M-70 20 a20 20 0 0 1 4 -40 a38 38 0 0 1 72 -10 a26 26 0 0 1 44 12 a19 19 0 0 1 10 38 Z", Plain("#FFFFFFC8")));

        // The two waves are a quarter turn apart, which makes a circle with a radius of 30 * size:
        // 37.5 for the largest balloon, 12 for the smallest, so far ones move less.
        void PaintBalloon(float x, float y, float size, float start, string color) =>
            brush.At(x + 30 * size * Wave(start + 0.25f), y + 30 * size * Wave(start), size, () =>
            {
                brush.Line("M-15 92 L-11 120 M15 92 L11 120", 1.6f, "#5A4030");
                brush.Box(-14, 117, 28, 20, Plain("#96684A"), 5);
                // Three cloths of equal height, each narrower than the one before, leave stripes.
                // Dividing by 4f keeps the fraction at the lower end: 17 gives 4.25.
                foreach (var (half, cloth) in new[] { (72, color), (46, "#FFF6E6"), (17, color) })
                    brush.Shape($"M{-half} 0 a{half} 72 0 0 1 {2 * half} 0 Q{half} 42 {half / 4f} 94 H{-half / 4f} Q{-half} 42 {-half} 0 Z",
                        Plain(cloth));
            });
    }
}
