/*
 * Paints one icon for each kind of file: a coloured sheet, its folded corner and a white sign on
 * top. Paint looks up colour and sign by name and scales the grid of 32 by 128 / 32 = 4.
 */
namespace Kovra.ContentTool.Media;

/// <summary>A sheet with a folded corner for each kind of file, on a grid of 32.</summary>
internal static class FileIcons
{
    public const int Pixels = 128;

    /// <summary>
    /// Signs are drawn as strokes, never filled, so the triangle of "video" is an outline.
    /// </summary>
    private static readonly Dictionary<string, (string Color, string Sign)> Kinds = new()
    {
        ["image"] = ("#22B5A2", "M9.5 24.5 L14 18.5 L17.5 22.5 L19.5 20.5 L22.5 24.5 Z M19 15 a1.2 1.2 0 1 0 2.4 0 a1.2 1.2 0 1 0 -2.4 0"),
        ["video"] = ("#8A6CE8", "M13 14.5 L21 19.5 L13 24.5 Z"),
        ["pdf"] = ("#F25F5F", "M10.5 15 H17 M10.5 19.5 H21.5 M10.5 24 H21.5"),
        ["3d"] = ("#F29A38", "M16 13 L21.5 16 V22.5 L16 25.5 L10.5 22.5 V16 Z M10.5 16 L16 19 L21.5 16 M16 19 V25.5"),
        ["file"] = ("#7C87AD", "M11.5 21 h0.1 M16 21 h0.1 M20.5 21 h0.1"),
    };

    public static IEnumerable<string> Names => Kinds.Keys;

    public static void Paint(Brush brush, string name) => brush.At(0, 0, Pixels / 32f, () =>
    {
        brush.Shape($"M8 2 H19 L27 10 V27 Q27 30 24 30 H8 Q5 30 5 27 V5 Q5 2 8 2 Z", Brush.Plain(Kinds[name].Color));
        // Half-transparent white makes the fold a lighter tone of whatever colour the sheet has.
        brush.Shape($"M19 2 L27 10 H21.5 Q19 10 19 7.5 Z", Brush.Plain("#FFFFFF80"));
        brush.Line(Kinds[name].Sign, 1.7f, "#FFFFFF");
    });
}
