/*
 * Paints three wide scenes for the dashboard: a room with windows, people at a table, and a group
 * portrait. LobbyArt moves the origin to the middle part before it calls them, so x from 0 to 640
 * is the middle, and backgrounds have to start at -Left to fill the whole width. Person and Plant
 * draw around their own foot, and the scenes place and scale them with Brush.At. Later shapes
 * cover earlier ones, so the order runs from back to front.
 */
using static Kovra.ContentTool.Brush;

namespace Kovra.ContentTool;

/// <summary>What the large buttons of the dashboard show.</summary>
internal static class TilePictures
{
    /// <summary>The low tiles of a phone show all of it. A desktop's show the middle, which has its origin at <see cref="Left"/>.</summary>
    public const int Width = 1096, Height = 376, Left = (Width - 640) / 2;

    private sealed record Look(string Skin, string Hair, string Shirt, bool HasLongHair = false);

    private static readonly Look Teal = new("#E9B48C", "#3A2A33", "#37D3BE", HasLongHair: true);
    private static readonly Look Amber = new("#A9704F", "#221C2B", "#FFB35C");
    private static readonly Look Violet = new("#F3CDB0", "#9A5A3C", "#8C93F0");

    public static void Spaces(Brush brush)
    {
        const float floor = 284;
        brush.Box(-Left, 0, Width, floor, Downwards(0, floor, "#2A3158", "#3D3F70"));
        brush.Box(-Left, floor, Width, Height - floor, Downwards(floor, Height, "#8A5F58", "#5A4052"));
        // The first and last windows lie wholly outside 0 to 640, so they show only where the full
        // width does.
        foreach (var x in (float[])[-130, 170, 320, 470, 770])
        {
            brush.Arch(x, floor, 116, 228, Downwards(56, 240, "#6A6CB0", "#E58F8A", "#FFD9A0"));
            if (x == 320) brush.Disc(x, 196, 30, "#FFF3D6");
            // Land behind the glass, 58 + 58 = 116 wide like the window. The term with x bends its
            // outline differently in each one: about -8.9 at 320, but 7.8 at 470.
            brush.Shape($"M{x - 58} {floor} V226 q30 {(x - 400) / 9} 58 -6 t58 4 V{floor} Z", Plain("#9A6788"));
            // Light on the floor, 92 deep because 376 - 284 = 92, and 60 wider at its lower end.
            // It leans away from the middle: at 320 it spreads by 30 to either side, while at 470
            // the lower end also moves 90 to the right.
            brush.Shape($"M{x - 58} {floor} h116 l{(x - 320) * 0.6f + 30} 92 h-176 Z", Downwards(floor, Height, "#FFD9A060", "#FFD9A000"));
        }
        foreach (var x in (float[])[196, 444])
        {
            brush.Box(x - 36, 250, 72, 64, Plain("#259C98"), 22);
            brush.Box(x - 44, 290, 88, 38, Plain("#37D3BE"), 16);
            brush.Line(FormattableString.Invariant($"M{x - 28} 330 l-4 14 M{x + 28} 330 l4 14"), 5, "#241F38");
        }
        // The leg comes before the table top, which hides its upper end.
        brush.Line("M320 300 V342 M298 344 H342", 8, "#241F38");
        brush.Oval(320, 296, 62, 13, "#F3E3CF");
        foreach (var x in (float[])[54, 586]) brush.At(x, 310, 1, () => Plant(brush));
    }

    public static void Meetings(Brush brush)
    {
        brush.Box(-Left, 0, Width, Height, Downwards(0, Height, "#1E4A66", "#2B7F86"));
        brush.Glow(320, 260, 380, 260, "#B5E6BC60");
        // The two at the sides come first so that the middle one stands in front of them. The
        // table is painted after all three and hides the flat lower edges of their bodies.
        brush.At(168, 330, 0.72f, () => Person(brush, Amber));
        brush.At(472, 330, 0.72f, () => Person(brush, Violet));
        brush.At(320, 318, 0.66f, () => Person(brush, Teal));
        brush.Oval(320, 372, 300, 66, "#C99A74");
        brush.Oval(320, 366, 300, 62, "#F3E3CF");
        brush.Shape($"M236 44 h168 q22 0 22 22 v26 q0 22 -22 22 h-68 l-16 18 l-16 -18 h-68 q-22 0 -22 -22 v-26 q0 -22 22 -22 Z",
            Plain("#F3F5FB"));
        // Six boxes in steps of 30 run from 234 to 406, centred on 320 like the bubble. The first
        // four are dark, the last two pale.
        for (var digit = 0; digit < 6; digit++) brush.Box(234 + digit * 30, 64, 22, 30, Plain(digit < 4 ? "#2A3158" : "#C6CCE0"), 6);
    }

    public static void Avatar(Brush brush)
    {
        brush.Box(-Left, 0, Width, Height, Downwards(0, Height, "#4A3A6C", "#C0747C"));
        brush.Glow(320, 300, 400, 300, "#FFD9A080");
        brush.Disc(320, 210, 158, "#F3F5FB22");
        // Everybody's foot is on the lower edge of the picture. The middle figure comes last and
        // larger, so it overlaps its neighbours.
        brush.At(104, Height, 0.8f, () => Person(brush, Violet));
        brush.At(536, Height, 0.8f, () => Person(brush, Amber));
        brush.At(320, Height, 1.25f, () => Person(brush, Teal));
        brush.Disc(436, 102, 26, "#F3F5FB");
        brush.Line("M424 103 l8 8 l16 -17", 6, "#2A3158");
    }

    /// <summary>Head and shoulders, 230 high, above the middle of the chest.</summary>
    private static void Person(Brush brush, Look look)
    {
        // Long hair has to come first, to hang behind the shoulders, neck and face. The fringe
        // follows after the face, as it lies on the forehead.
        if (look.HasLongHair) brush.Box(-60, -228, 120, 150, Plain(look.Hair), 58);
        brush.Shape($"M-88 0 V-30 Q-88 -90 -24 -96 H24 Q88 -90 88 -30 V0 Z", Plain(look.Shirt));
        brush.Box(-17, -130, 34, 52, Plain(look.Skin), 17);
        brush.Oval(0, -112, 17, 12, "#00000020");
        brush.Oval(0, -162, 46, 52, look.Skin);
        brush.Shape($"M-48 -160 Q-58 -224 0 -224 Q58 -224 48 -160 Q40 -182 22 -192 Q-10 -176 -40 -180 Z", Plain(look.Hair));
        foreach (var side in (float[])[-1, 1])
        {
            brush.Oval(side * 17, -158, 4, 5, "#2A2238");
            brush.Oval(side * 28, -143, 8, 5, "#FF6B6B38");
        }
        brush.Line("M-11 -138 Q0 -128 11 -138", 3.5f, "#7A3C3C");
    }

    private static void Plant(Brush brush)
    {
        // A leaf goes from the stem at (0, -30) to its tip and back, and the two different control
        // points give it its breadth: for the tip (42, -104) they are (12, -72.8) and (68, -62.4).
        // The pot, painted afterwards, covers where the leaves meet.
        foreach (var (x, y) in ((float, float)[])[(-40, -96), (42, -104), (-18, -140), (16, -156)])
            brush.Shape($"M0 -30 Q{x - 30} {y * 0.7f} {x} {y} Q{x + 26} {y * 0.6f} 0 -30 Z", Downwards(-156, -30, "#58C49A", "#1F6F6E"));
        brush.Shape($"M-24 -36 h48 l-7 44 h-34 Z", Plain("#E8C9A8"));
    }
}
