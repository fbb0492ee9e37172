/*
 * Paints a reef all around a diver, as a looping film and as a still picture cut from the same
 * panorama. PaintSea lays down what does not move: water, beams of light, ridges and corals.
 * PaintLife adds weeds, fish and bubbles for a moment, and comes back to the same picture when
 * moment grows by 1. Fixed seeds keep everything in place between calls, so adding or moving a
 * draw changes what is drawn after it.
 */
using static Kovra.ContentTool.Brush;
using static Kovra.ContentTool.Media.Panorama;

namespace Kovra.ContentTool.Media;

/// <summary>All around a diver.</summary>
internal static class Reef
{
    private const int Floor = 620;

    private static readonly string[] Corals = ["#F58A7B", "#FFB35C", "#C58AE0", "#F7A8C4"];

    public static byte[]? Film() =>
        new Film(Width, Height, 15, Tunes.Depths()) { PaintBackground = PaintSea, PaintMoment = PaintLife }.Encode();

    /// <summary>
    /// Shows an enlarged part of the panorama: its point (x, y) lands at (1.7x - 700, 1.7y - 560),
    /// so the floor at 620 comes to 494.
    /// </summary>
    public static void PaintStill(Brush brush) => brush.At(-700, -560, 1.7f, () =>
    {
        PaintSea(brush);
        PaintLife(brush, 0);
    });

    private static void PaintSea(Brush brush)
    {
        var chance = new Random(3);
        brush.Box(0, 0, Width, Height, Downwards(0, Floor, "#E6FBF5", "#7FDCE0", "#35AECB", "#1D83B3", "#17649A"));
        for (var x = 0; x < Width; x += 128)
        {
            // A beam grows by half on its way down: 40 wide at the top, it is 60 wide at the
            // bottom.
            var width = chance.Next(16, 60);
            Around(brush, x + chance.Next(60), 0, 1, () =>
                brush.Shape($"M0 60 h{width} l70 520 h{-1.5f * width} Z", Downwards(60, 580, "#FFFFFF00", "#FFFFFF30", "#FFFFFF00")));
        }
        PaintRidge(brush, Floor - 70, 26, 5, Downwards(Floor - 110, Floor, "#1A6A9E", "#1B5F90"));
        PaintRidge(brush, Floor - 30, 16, 9, Downwards(Floor - 60, Floor, "#17567F", "#246C8C"));
        PaintRidge(brush, Floor, 6, 7, Downwards(Floor, Height - 120, "#4F9BA6", "#A9C7B0", "#DCD6AE", "#E6DAB0"));
        // From back to front: each row stands 34 lower and is 0.22 larger, so nearer corals cover
        // farther ones. Within a row, each has a random place in its own fourteenth of the width.
        for (var row = 0; row < 3; row++)
            for (var i = 0; i < 14; i++)
                PaintCoral(
                    brush, chance, (i + chance.NextSingle()) * Width / 14, Floor + 14 + 34 * row + chance.Next(14), 0.45f + 0.22f * row);
    }

    private static void PaintCoral(Brush brush, Random chance, float x, float y, float size)
    {
        // Drawn before Around, which paints twice near a side: draws inside the action would give
        // the two copies different corals. Kind 2 has only the stones.
        var (color, kind) = (Corals[chance.Next(Corals.Length)], chance.Next(3));
        Around(brush, x, y, size, () =>
        {
            brush.Oval(0, 3, 46, 8, "#17567F30");
            if (kind == 0)
                brush.Line("M0 0 V-70 M0 -16 Q-28 -20 -28 -52 M0 -28 Q24 -30 24 -62 M-22 -28 Q-44 -26 -44 -40 M18 -36 Q40 -32 40 -48",
                    9, color);
            if (kind == 1) brush.Line("M-15 0 L-22 -30 M0 0 V-46 M15 0 L21 -24", 14, color);
            brush.Shape($"M-8 6 Q-6 -14 14 -14 Q36 -14 38 6 Z M-34 6 Q-32 -7 -20 -7 Q-8 -7 -6 6 Z", Plain("#4B7F96"));
        });
    }

    private static void PaintLife(Brush brush, float moment)
    {
        var chance = new Random(5);
        for (var i = 0; i < 26; i++)
        {
            var (sway, size) = (12 * Wave(moment * 2 + i * 0.17f), 0.6f + 0.6f * chance.NextSingle());
            Around(brush, (i + chance.NextSingle()) * Width / 26, Floor + chance.Next(20, 70), size, () =>
            {
                // The root stays while the tip goes with sway and the bend against it: at a sway
                // of 12 the tip is at 6 and the first control point at -28.
                brush.Shape($"M-3 0 Q{-16 - sway} -45 {sway - 6} -90 Q{2 - sway} -45 3 0 Z", Plain("#3FB58A"));
                brush.Shape($"M1 0 Q{4 - sway} -30 {sway + 16} -62 Q{20 - sway} -30 7 0 Z", Plain("#6BCB8E"));
            });
        }
        PaintSchools(brush, moment, count: 5, members: 14, level: 400, size: 0.3f, "#CFF3F5");
        PaintSchools(brush, -moment, count: 4, members: 5, level: 480, size: 0.6f, "#FFD65C");
        PaintSchools(brush, moment, count: 6, members: 2, level: 560, size: 0.95f, "#FF8A4C");
        for (var i = 0; i < 60; i++)
        {
            // A bubble is see-through at both ends of its rise, which hides the jump from row 240
            // back to the floor.
            var risen = (moment + chance.NextSingle()) % 1;
            var (x, size) = (i % 7 * Width / 7 + 90 + 8 * Wave(risen * 3 + i * 0.3f), 2 + 3 * chance.NextSingle());
            brush.Disc(x, Floor - 380 * risen, size, $"#FFFFFF{(int)(130 * MathF.Sin(risen * MathF.PI)):X2}");
        }
    }

    /// <summary>Equal schools at equal distances: after one loop each is where the next one was.</summary>
    private static void PaintSchools(Brush brush, float moment, int count, int members, float level, float size, string color)
    {
        // Tests the sign and not "less than zero", because at moment 0 the caller passes -0, and
        // those fish must face left then too.
        var leftwards = float.IsNegative(moment);
        for (var school = 0; school < count; school++)
        {
            // The same seed for each school makes them equal, which the loop relies on.
            var chance = new Random(members);
            for (var member = 0; member < members; member++)
            {
                // Adding 1 keeps the sum from going negative when moment runs down towards -1.
                // With five schools, the last one at moment 1 is at 6 * 2048 / 5, which wraps to
                // 409.6, where the first one began.
                var x = ((school + moment + 1) * Width / count + member * 170 / members + chance.Next(20)) % Width;
                // Three whole waves fit the width, so the height agrees where x wraps.
                var y = level + chance.Next(-36, 36) + 16 * Wave(3 * x / Width);
                var tail = 4 * Wave(moment * 12 + member * 0.3f);
                Around(brush, x, y, size,
                    () => brush.At(0, 0, leftwards ? -1 : 1, () => PaintFish(brush, color, tail), upsideDown: leftwards));
            }
        }
    }

    private static void PaintFish(Brush brush, string color, float tail)
    {
        // The color must have six digits, since an opacity is appended to it here.
        brush.Shape($"M-20 0 L{-40 + tail} -15 Q{-34 + tail} 0 {-40 + tail} 15 Z M-12 -10 Q-4 -26 12 -14 Z", Plain(color + "D0"));
        brush.Shape($"M-26 0 C-8 -22 22 -20 30 0 C22 20 -8 22 -26 0 Z", Plain(color));
        brush.Line("M7 -13 Q3 0 7 13 M-9 -10 Q-12 0 -9 10", 4.5f, "#FFFFFFE0");
        brush.Disc(19, -3, 2.6f, "#1D2340");
    }
}
