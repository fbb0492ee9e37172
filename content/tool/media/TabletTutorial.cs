/*
 * Paints a short film of a finger that works a tablet until a slide stands on the room's screen.
 * PaintRoom draws what stays the same, with an empty tablet. PaintMoment turns moment into a step
 * and a share of that step, counts the presses made so far, and paints the page that belongs to
 * that count, with the finger on top. Presses holds plain coordinates that must lie on the buttons
 * the pages paint, so the two have to be moved together.
 */
using static Kovra.ContentTool.Brush;

namespace Kovra.ContentTool.Media;

/// <summary>From the tablet's home page to a slide on the room's screen, in four presses. It has no words to translate.</summary>
internal static class TabletTutorial
{
    private const int Width = 960, Height = 432;
    private const string Night = "#12162A", Surface = "#1D2340", Raised = "#2A3158", Accent = "#37D3BE", Paper = "#FAF7F0";

    /// <summary>The share of a step after which the finger has arrived, and presses.</summary>
    private const float PressAt = 0.6f;

    /// <summary>Where the finger begins, and then: the files, a document, cast, the next page.</summary>
    private static readonly (float X, float Y)[] Presses = [(300, 400), (150, 195), (180, 185), (445, 130), (375, 130)];

    private static readonly (string Icon, string Color)[] Apps =
    [
        ("folder", Accent), ("document", "#FF8F8F"), ("film", "#B3A1FF"),
        ("camera", "#FFB35C"), ("note", "#FFE27A"), ("sky", "#8CC8FF"),
    ];

    private static readonly string[] Files = ["pdf", "image", "video", "3d", "image", "pdf"];

    public static byte[]? Film() =>
        new Film(Width, Height, 24, Tunes.MusicBox()) { PaintBackground = PaintRoom, PaintMoment = PaintMoment }.Encode();

    private static void PaintRoom(Brush brush)
    {
        brush.Box(0, 0, Width, Height, Downwards(0, Height, "#F3E6D3", "#DCC6A8"));
        brush.Box(0, 350, Width, 82, Plain("#B98555"));
        // The slide on this screen is painted at (580, 60) and is 330 by 186, which leaves an edge
        // of 10 all around.
        brush.Box(570, 50, 350, 206, Plain(Night), 10);
        foreach (var (x, color) in new[] { (640, "#2FB5A6"), (745, "#F06A62"), (850, "#5A6488") })
        {
            brush.Arch(x, Height, 84, 96, Plain(color));
            brush.Disc(x, 306, 27, "#5A4030");
        }
        brush.Box(40, 80, 480, 300, Plain(Night), 24);
        brush.Box(54, 94, 452, 272, Plain(Surface), 14);
    }

    private static void PaintMoment(Brush brush, float moment)
    {
        // Five points make four steps. Moment has to stay below 1, or Presses[step + 1] would be
        // past the end. At 0.7 this gives 2.8: step 2, share 0.8.
        var steps = moment * (Presses.Length - 1);
        var step = (int)steps;
        var share = steps - step;
        // The page changes a little after the finger arrives, while the ring of the press still
        // shows. A share of 0.8 is past 0.75, so step 2 then counts as three presses, and the
        // slide is cast.
        var pressesMade = share > PressAt + 0.15f ? step + 1 : step;
        if (pressesMade == 0) PaintHome(brush);
        else if (pressesMade == 1) PaintFiles(brush);
        else PaintPlayer(brush, isCasting: pressesMade > 2, emoji: pressesMade > 3 ? "party" : "idea");
        PaintFinger(brush, Presses[step], Presses[step + 1], share);
    }

    private static void PaintHome(Brush brush)
    {
        foreach (var (index, (icon, color)) in Apps.Index())
        {
            var (x, y) = (110 + index % 3 * 130, 150 + index / 3 * 100);
            brush.Box(x, y - 10, 80, 80, Plain(color), 22);
            // Scales the icon to 52, which leaves 14 on each side of the box of 80.
            brush.At(x + 14, y + 4, 52f / Icons.Pixels, () => Icons.Paint(brush, icon, Night));
        }
    }

    private static void PaintFiles(Brush brush)
    {
        brush.At(72, 104, 40f / Icons.Pixels, () => Icons.Paint(brush, "folder", Accent));
        foreach (var (index, kind) in Files.Index())
        {
            // Two columns, filled row by row: index 3 stands at (284, 224).
            var (x, y) = (68 + index % 2 * 216, 156 + index / 2 * 68);
            brush.Box(x, y, 208, 60, Plain(Raised), 10);
            brush.At(x + 8, y + 8, 44f / FileIcons.Pixels, () => FileIcons.Paint(brush, kind));
            // Bars of falling length, from 120 to 75, take the place of file names.
            brush.Box(x + 64, y + 25, 120 - index * 9, 10, Plain("#A3ACC8"), 5);
        }
    }

    private static void PaintPlayer(Brush brush, bool isCasting, string emoji)
    {
        foreach (var (x, icon) in new[] { (290, "previous"), (350, "next"), (420, "cast") })
        {
            var isLit = isCasting && icon == "cast";
            brush.Box(x, 105, 50, 50, Plain(isLit ? Accent : Raised), 10);
            brush.At(x + 7, 112, 36f / Icons.Pixels, () => Icons.Paint(brush, icon, isLit ? Night : Paper));
        }
        PaintSlide(brush, 115, 168, emoji);
        if (isCasting) PaintSlide(brush, 580, 60, emoji);
    }

    /// <summary>
    /// Serves the tablet and the room's screen alike, so both show the same slide at the same size.
    /// </summary>
    private static void PaintSlide(Brush brush, float x, float y, string emoji)
    {
        brush.Box(x, y, 330, 186, Plain(Paper), 4);
        brush.Box(x + 24, y + 54, 140, 18, Plain(Night), 9);
        brush.Box(x + 24, y + 92, 120, 9, Plain("#A3ACC8"), 4);
        brush.Box(x + 24, y + 114, 90, 9, Plain("#A3ACC8"), 4);
        brush.At(x + 190, y + 36, 114f / Emoji.Pixels, () => Emoji.Paint(brush, emoji));
    }

    private static void PaintFinger(Brush brush, (float X, float Y) from, (float X, float Y) to, float share)
    {
        var way = Math.Min(1, share / PressAt);
        // Eases the finger in and out: a quarter of the time covers about 0.16 of the way, half
        // the time covers half. Both ends stay at 0 and 1.
        way *= way * (3 - 2 * way);
        var (x, y) = (float.Lerp(from.X, to.X, way), float.Lerp(from.Y, to.Y, way));
        // The ring grows from 16 to 48 and is painted first, so that the finger covers its middle.
        if (share is > PressAt and < PressAt + 0.2f) brush.Disc(x, y, 16 + 160 * (share - PressAt), "#FFFFFF50");
        brush.Disc(x, y, 17, "#12162A80");
        brush.Disc(x, y, 14, "#FFFFFF");
    }
}
