/*
 * Paints a doorway with a figure in it and then the lettering, all at twice the size of the
 * coordinates. It serves as a lobby picture and, made smaller, on the covers of the talks.
 */
namespace Kovra.ContentTool;

/// <summary>Somebody in a doorway, and the name in letters of one line width.</summary>
internal static class WordMark
{
    public const int Width = 640, Height = 180;

    /// <summary>
    /// Each letter has its absolute place in one shared row, so widening one means moving those
    /// after it.
    /// </summary>
    private static readonly string[] Letters =
    [
        "M0 12 V70 M26 32 L1 55 M12 46 L28 70",
        "M39 51 a19 19 0 1 0 38 0 a19 19 0 1 0 -38 0",
        "M90 32 L106 70 L122 32",
        "M139 70 V32 M139 52 Q139 32 159 32",
        "M170 51 a19 19 0 1 0 38 0 a19 19 0 1 0 -38 0 M208 32 V70",
    ];

    public static void Paint(Brush brush) => brush.At(8, 4, 2, () =>
    {
        brush.Line("M6 70 V40 a28 28 0 0 1 56 0 V70", 10, "#37D3BE");
        brush.Disc(34, 42, 8.5f, "#FFB35C");
        brush.Arch(34, 75, 26, 20, Brush.Plain("#FFB35C"));
        brush.At(98, 0, 1, () => brush.Line(string.Join(' ', Letters), 9, "#F3F5FB"));
    });
}
