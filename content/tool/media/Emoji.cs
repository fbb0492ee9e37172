/*
 * Paints the reaction pictures, each found by name in a table of painting methods. Paint puts the
 * origin in the middle of the picture and sets the scale, then runs the painter, so painters work
 * only in grid coordinates. Most faces start with Face and add what is special to them, while the
 * emotes share Figure. The slides in Documents use these pictures too.
 */
using static Kovra.ContentTool.Brush;

namespace Kovra.ContentTool.Media;

/// <summary>Faces and signs to react with, on a grid from -50 to 50.</summary>
internal static class Emoji
{
    /// <summary>
    /// With a grid 100 wide, one unit is 2.56 pixels.
    /// </summary>
    public const int Pixels = 256;

    private const string Ink = "#5A3520", Red = "#F2545B", Water = "#5CB8F2";
    private const string Smile = "M-19 13 Q0 33 19 13", HappyEyes = "M-25 -7 Q-17 -19 -9 -7 M9 -7 Q17 -19 25 -7";

    /// <summary>
    /// An entry here is all that a new picture needs to appear in Names and be found by Paint.
    /// Slides refer to some of these keys, so renaming one means changing them as well.
    /// </summary>
    private static readonly Dictionary<string, Action<Brush>> Painters = new()
    {
        ["smile"] = brush => Face(brush, Smile, -16, 16),
        ["wink"] = brush => Face(brush, $"{Smile} M9 -8 Q17 -15 25 -8", -16),
        ["laugh"] = Laugh,
        ["love"] = Love,
        ["surprised"] = Surprised,
        ["sad"] = Sad,
        ["cool"] = Cool,
        ["thinking"] = brush => Face(brush, "M-10 23 L14 18 M-24 -22 H-10 M9 -26 Q17 -32 25 -25", -16, 16),
        ["heart"] = brush => Heart(brush, 0, 0, 1),
        ["thumbs-up"] = ThumbsUp,
        ["party"] = Party,
        ["idea"] = Idea,
        ["wave"] = brush => Figure(brush, "M-17 18 L-13 -6 H13 L28 -12 L31 -32 M-7 16 V43 M7 16 V43", "M41 -38 Q46 -29 41 -20"),
        ["clap"] = brush => Figure(brush, "M-10 -7 H14 L28 5 L34 -10 M-7 16 V43 M7 16 V43", "M33 -22 V-29 M41 -18 L46 -24 M44 -8 H49"),
        ["dance"] = brush => Figure(brush, "M-31 -30 L-26 -11 L-10 -6 H12 L27 2 L19 14 M-6 16 L-11 43 M6 15 L20 27 L13 41",
            "M29 -22 Q24 -18 27 -16 Q33 -15 33 -22 V-40 L42 -35"),
    };

    public static IEnumerable<string> Names => Painters.Keys;

    public static void Paint(Brush brush, string name) => brush.At(Pixels / 2f, Pixels / 2f, Pixels / 100f, () => Painters[name](brush));

    /// <summary>
    /// Takes the x of each open eye. The wink passes only -16 and draws its closed eye as a line;
    /// the faces for laughing, love and sunglasses pass none, because they bring eyes or glasses of
    /// their own.
    /// </summary>
    private static void Face(Brush brush, string lines, params float[] openEyes)
    {
        // Corners of 46, half the side, turn the box into a disc that can take a gradient.
        brush.Box(-46, -46, 92, 92, Gold(), 46);
        brush.Oval(-29, 8, 8, 5.5f, "#FF7A5C50");
        brush.Oval(29, 8, 8, 5.5f, "#FF7A5C50");
        if (lines.Length > 0) brush.Line(lines, 4.5f, Ink);
        foreach (var x in openEyes) brush.Oval(x, -9, 5, 7, Ink);
    }

    /// <summary>The sign of an emote.</summary>
    private static void Figure(Brush brush, string limbs, string motion)
    {
        // The limbs come first so that the body covers their inner ends.
        brush.Line(limbs, 9, "#37D3BE");
        brush.Box(-12, -11, 24, 33, Plain("#37D3BE"), 6);
        brush.Disc(0, -28, 13, "#FFC74F");
        brush.Line(motion, 3.5f, "#FFC74F");
    }

    /// <summary>
    /// Runs over fixed heights, -46 to 46, and not over the shape it fills. Parts that touch, such
    /// as the hand and fingers of the raised thumb, therefore have the same tone at the same height
    /// and merge.
    /// </summary>
    private static SkiaSharp.SKShader Gold() => Downwards(-46, 46, "#FFE070", "#FFB340");

    private static void Laugh(Brush brush)
    {
        Face(brush, HappyEyes);
        // The curve goes three quarters of the way to its control points, so the mouth ends at 7 +
        // 0.75 * 35 = 33.25. The tongue reaches down to 32 and just stays inside.
        brush.Shape($"M-24 7 H24 C24 42 -24 42 -24 7 Z", Plain(Ink));
        brush.Shape($"M-20 9.5 H20 Q20 13 18 16 H-18 Q-20 13 -20 9.5 Z", Plain("#FFFFFF"));
        brush.Oval(0, 27.5f, 10, 4.5f, "#FF7A7A");
    }

    private static void Love(Brush brush)
    {
        Face(brush, Smile);
        Heart(brush, -18, -10, 0.32f);
        Heart(brush, 18, -10, 0.32f);
    }

    private static void Surprised(Brush brush)
    {
        Face(brush, "M-25 -23 Q-18 -30 -10 -26 M25 -23 Q18 -30 10 -26", -16, 16);
        brush.Oval(0, 21, 9, 12, Ink);
    }

    private static void Sad(Brush brush)
    {
        Face(brush, "M-14 26 Q0 13 14 26 M-26 -19 L-12 -25 M26 -19 L12 -25", -16, 16);
        brush.Shape($"M24 1 Q32 13 31 17 A7 7 0 0 1 17 17 Q16 13 24 1 Z", Plain(Water));
    }

    private static void Cool(Brush brush)
    {
        Face(brush, "M-14 20 Q5 30 19 15");
        // The bar goes below the lenses and the pale glints on top of them.
        brush.Line("M-42 -16 H42", 4, "#2A3158");
        brush.Shape($"M-35 -18 H-4 C-3 9 -36 9 -35 -18 Z M35 -18 H4 C3 9 36 9 35 -18 Z", Plain("#2A3158"));
        brush.Line("M-27 -7 L-21 -13 M12 -7 L18 -13", 2.5f, "#FFFFFF70");
    }

    /// <summary>
    /// Drawn around its own middle, so one drawing serves as a whole sign at size 1 and as an eye
    /// at 0.32.
    /// </summary>
    private static void Heart(Brush brush, float x, float y, float size) => brush.At(x, y, size, () =>
    {
        brush.Shape($"M0 42 C-70 -4 -36 -62 0 -24 C36 -62 70 -4 0 42 Z", Downwards(-40, 40, "#FF7078", "#E63E55"));
        brush.Line("M-32 -12 Q-31 -25 -20 -26", 5, "#FFFFFF80");
    });

    private static void ThumbsUp(Brush brush)
    {
        brush.Shape($"M-24 -2 Q-8 -14 -6 -38 Q-5 -46 3 -44 Q16 -39 9 -12 H26 V40 H-4 Q-14 40 -24 34 Z", Gold());
        // Fingers 13 high lie edge to edge from -12 down, each 2.5 shorter than the one above. As
        // they share one gradient, the lines that follow, at 1, 14 and 27, mark the seams between
        // them.
        for (var finger = 0; finger < 4; finger++) brush.Box(8, -12 + 13 * finger, 34 - 2.5f * finger, 13, Gold(), 6.5f);
        brush.Line("M18 1 H35 M17 14 H33 M16 27 H30", 1.8f, "#DB8A28");
        brush.Box(-43, -7, 21, 48, Plain("#2FBFAC"), 5);
    }

    private static void Party(Brush brush)
    {
        brush.Shape($"M-44 44 L-20 -20 L20 20 Z", Gold());
        brush.Shape($"M-35 20 L-31 9 L-9 31 L-20 35 Z M-27 -1 L-24 -10 L10 24 L1 27 Z", Plain(Red));
        // The opening of the cone runs from (-20, -20) to (20, 20): a slope of 45 degrees, and
        // half its length is 20 * √2 = 28.3. Moving those corners means changing both numbers. The
        // streamers come later, so they seem to rise out of it.
        brush.Turned(0, 0, 45, () => brush.Oval(0, 0, 28.3f, 9, "#C9802A"));
        brush.Line("M-4 -4 Q6 -20 -2 -28 T2 -44", 4, "#8A6CE8");
        brush.Line("M5 4 Q20 -6 28 2 T44 0", 4, "#2FBFAC");
        brush.Line("M12 -13 L28 -29", 4, Red);
        var dots = new[] { (38, -38, "#FFB340"), (17, -37, Water), (39, -16, "#8A6CE8"), (-20, -36, Red), (35, 22, "#FFB340") };
        foreach (var (x, y, color) in dots) brush.Disc(x, y, 3.8f, color);
    }

    private static void Idea(Brush brush)
    {
        // The bulb comes next and covers the top of this socket, from 24 to 30, so no gap shows.
        brush.Box(-11, 24, 22, 21, Plain("#8892B5"), 7);
        brush.Shape($"M-13 30 C-13 16 -26 12 -26 -6 A26 26 0 0 1 26 -6 C26 12 13 16 13 30 Z", Gold());
        brush.Line("M-4 28 L-8 2 Q0 10 8 2 L4 28", 2.6f, "#DB8A28");
        brush.Line("M0 -40 V-46 M-25 -31 L-30 -36 M25 -31 L30 -36 M-35 -7 H-42 M35 -7 H42", 4, "#FFC74F");
    }
}
