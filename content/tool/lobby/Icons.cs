/*
 * Paints the lobby's icons from a table that pairs each name with SVG path data. LobbyArt walks
 * through Names and has Paint draw each into a picture of its own. Paint scales the grid of 24 up
 * to Pixels and draws the path as strokes, so a closed shape shows as an outline. Ring and Box
 * write the path text of circles and rounded frames while the table is being filled, once, when
 * the class is first used.
 */
namespace Kovra.ContentTool;

/// <summary>Line drawings on a grid of 24, in white, so that a widget can give them its colour.</summary>
internal static class Icons
{
    /// <summary>
    /// Both the size LobbyArt gives the picture and the basis of the scale in Paint, 96 / 24 = 4,
    /// so a change here resizes the picture and its drawing together.
    /// </summary>
    public const int Pixels = 96;

    /// <summary>
    /// The control points at -0.5 and 24.5 lie outside the grid, yet the curves stay inside: a
    /// quadratic curve goes only halfway to its control point, so the lids reach 5.75 at the top
    /// and 18.25 at the bottom.
    /// </summary>
    private const string Eye = "M2.5 12 Q12 -0.5 21.5 12 Q12 24.5 2.5 12 Z";
    /// <summary>
    /// Shared by the plain icon and the one with a stroke across it, so both stay alike. The bow is
    /// a half circle of radius 6.5 around (12, 11); its lowest point is at 11 + 6.5 = 17.5, which
    /// is where the stem has to begin.
    /// </summary>
    private const string Microphone =
        "M9 6.5 A3 3 0 0 1 15 6.5 V11 A3 3 0 0 1 9 11 Z M5.5 11 A6.5 6.5 0 0 0 18.5 11 M12 17.5 V20.5";

    /// <summary>
    /// Each key becomes part of a file name in LobbyArt, so renaming one renames its picture. A key
    /// entered twice raises no error here: the later entry replaces the earlier. Every separate
    /// stroke starts with its own M. A dot is a line only 0.1 long, such as "M12 8 V8.1" in "info",
    /// which gets its breadth from the width of the stroke.
    /// </summary>
    private static readonly Dictionary<string, string> Lines = new()
    {
        ["back"] = "M19 12 H5.5 M11 6.5 L5.5 12 L11 17.5",
        ["forward"] = "M5 12 H18.5 M13 6.5 L18.5 12 L13 17.5",
        ["previous"] = "M14 7.5 L9.5 12 L14 16.5",
        ["next"] = "M10 7.5 L14.5 12 L10 16.5",
        ["add"] = "M12 5.5 V18.5 M5.5 12 H18.5",
        ["check"] = "M5.5 12.5 L10 17 L18.5 7.5",
        ["delete"] = "M5 7.5 H19 M9.5 7.5 V4.5 H14.5 V7.5 M7 7.5 L8 19.5 H16 L17 7.5 M12 11 V16",
        ["rotate"] = "M19 12 A7 7 0 1 1 16.6 6.7 M17.2 3 L17.2 7.3 L12.9 7.3",
        ["scale"] = "M13.5 4.5 H19.5 V10.5 M19.5 4.5 L13.8 10.2 M10.5 19.5 H4.5 V13.5 M4.5 19.5 L10.2 13.8",
        ["distance"] = "M12 4 V20 M8.5 7.5 L12 4 L15.5 7.5 M7 15 L12 20 L17 15",
        ["laser"] = $"M4 20 L8.5 15.5 M11 13 L13 11 {Ring(16, 8, 1)} M16 3 V4 M21 8 H20 M19.6 4.4 L19 5 M12.4 4.4 L13 5 M19.6 11.6 L19 11",
        ["marker"] = "M4.5 19.5 L5.5 15 L16 4.5 L19.5 8 L9 18.5 Z M13.8 6.7 L17.3 10.2",
        ["confetti"] = "M4 20 L8 9 L15 16 Z M12.5 7 L13.5 4 M17 11.5 L20 10.5 M15.5 8.5 L19 5 M8.5 4.5 V4.6 M19.5 15.5 V15.6",
        ["lock"] = $"{Box(5.5f, 10.5f, 13, 9.5f)} M8.5 10.5 V8 A3.5 3.5 0 0 1 15.5 8 V10.5 M12 14.5 V16",
        ["settings"] = $"M4 8 H6.5 M11.5 8 H20 {Ring(9, 8, 2.5f)} M4 16 H12.5 M17.5 16 H20 {Ring(15, 16, 2.5f)}",
        ["power"] = "M12 4 V11.5 M7.2 7 A7.3 7.3 0 1 0 16.8 7",
        ["logout"] = "M11 4.5 H5 V19.5 H11 M10 12 H20 M16.5 8.5 L20 12 L16.5 15.5",
        ["eye-open"] = $"{Eye} {Ring(12, 12, 2.6f)}",
        ["eye-closed"] = "M3.5 9.5 Q12 19.5 20.5 9.5 M12 14.7 V17.7 M7.3 13.3 L5.6 15.8 M16.7 13.3 L18.4 15.8",
        ["person"] = $"{Ring(12, 8, 3.5f)} M5 20 Q5 14.5 12 14.5 Q19 14.5 19 20",
        ["people"] = $"{Ring(9, 8.5f, 3)} M3 19 Q3 14.5 9 14.5 Q15 14.5 15 19 M15.5 5.7 A3 3 0 0 1 15.5 11.3 M18 14.8 Q21 15.8 21 19",
        ["space"] = "M3.5 20 H20.5 M6 20 V10 A6 6 0 0 1 18 10 V20 M10 20 V14 A2 2 0 0 1 14 14 V20",
        ["home"] = "M3.5 11.5 L12 4 L20.5 11.5 M6 9.5 V20 H10 V14.5 H14 V20 H18 V9.5",
        ["smile"] = $"{Ring(12, 12, 8.5f)} M8.3 14 Q12 18 15.7 14 M9.2 9.3 V10.2 M14.8 9.3 V10.2",
        ["refresh"] = "M19.3 14 A7.5 7.5 0 1 1 18.6 8.4 M19.2 4 V8.7 H14.5",
        ["folder"] = "M3.5 7 Q3.5 5 5.5 5 H9.5 L11.5 7.5 H18.5 Q20.5 7.5 20.5 9.5 V17 Q20.5 19 18.5 19 H5.5 Q3.5 19 3.5 17 Z",
        ["document"] = "M8 3.5 H14 L18.5 8 V18.5 Q18.5 20.5 16.5 20.5 H8 Q6 20.5 6 18.5 V5.5 Q6 3.5 8 3.5 Z M9.5 12 H15 M9.5 16 H15",
        ["copy"] = $"{Box(9, 9, 11.5f, 11.5f)} M15 9 V5.5 Q15 3.5 13 3.5 H5.5 Q3.5 3.5 3.5 5.5 V13 Q3.5 15 5.5 15 H9",
        ["film"] = $"{Box(3.5f, 5.5f, 17, 13)} M10.3 9.3 L14.8 12 L10.3 14.7 Z",
        ["image"] = $"{Box(3.5f, 5, 17, 14)} M4 16.5 L9 11.5 L13.5 16 L16 13.5 L20 17 {Ring(15.5f, 9, 0.6f)}",
        ["model"] = "M12 3.5 L19.5 7.7 V16.3 L12 20.5 L4.5 16.3 V7.7 Z M4.5 7.7 L12 12 L19.5 7.7 M12 12 V20.5",
        ["camera"] = $"M3.5 9.5 Q3.5 7.5 5.5 7.5 H8 L9.5 5 H14.5 L16 7.5 H18.5 Q20.5 7.5 20.5 9.5 V19 H3.5 Z {Ring(12, 13, 3)}",
        ["switch"] = "M4.5 8.5 H19 M15.5 5 L19 8.5 L15.5 12 M19.5 15.5 H5 M8.5 12 L5 15.5 L8.5 19",
        ["note"] = "M4.5 4.5 H19.5 V14 L14 19.5 H4.5 Z M19.5 14 H14 V19.5 M8 9 H16 M8 12.5 H11",
        ["drop"] = "M12 3.5 Q18.5 11 18.5 14 A6.5 6.5 0 0 1 5.5 14 Q5.5 11 12 3.5 Z",
        ["sky"] = "M3.5 16 H20.5 M7.5 16 A4.5 4.5 0 0 1 16.5 16 M12 5.5 V8 M4.7 8.7 L6.4 10.4 M19.3 8.7 L17.6 10.4 M8 19.5 H16",
        ["question"] = $"{Ring(12, 12, 8.5f)} M9.4 9.8 A2.6 2.6 0 1 1 13.2 12 Q12 12.6 12 13.6 M12 16.6 V16.7",
        ["play"] = "M8.5 6 L18 12 L8.5 18 Z",
        ["pause"] = "M9 6.5 V17.5 M15 6.5 V17.5",
        ["stop"] = Box(6.5f, 6.5f, 11, 11),
        ["sound-off"] = "M4 9.5 H7.5 L12 5.5 V18.5 L7.5 14.5 H4 Z M16 9.5 L21 14.5 M21 9.5 L16 14.5",
        ["cast"] = "M3.5 8 V5.5 H20.5 V18.5 H14 M3.5 11.5 A7 7 0 0 1 10.5 18.5 M3.5 15 A3.5 3.5 0 0 1 7 18.5 M3.5 18.4 V18.5",
        ["calendar"] = $"{Box(4, 6, 16, 14)} M4 10.5 H20 M8.5 4 V7 M15.5 4 V7",
        ["message"] = "M6 5 H18 Q20 5 20 7 V14 Q20 16 18 16 H12 L8 19.5 V16 H6 Q4 16 4 14 V7 Q4 5 6 5 Z M8.5 10.5 H15.5",
        ["display"] = $"{Box(3.5f, 5, 17, 11)} M12 16 V19.5 M8.5 19.5 H15.5",
        ["sound"] = "M4 9.5 H7.5 L12 5.5 V18.5 L7.5 14.5 H4 Z M15.3 9.5 Q17 12 15.3 14.5 M18 7 Q22 12 18 17",
        ["microphone"] = Microphone,
        ["microphone-off"] = $"{Microphone} M4 3.5 L20 19.5",
        ["globe"] = $"{Ring(12, 12, 8.5f)} M3.5 12 H20.5 M12 3.5 Q4.5 12 12 20.5 Q19.5 12 12 3.5",
        ["info"] = $"{Ring(12, 12, 8.5f)} M12 11.5 V16 M12 8 V8.1",
        ["jump"] = "M12 16 V4.5 M7 9.5 L12 4.5 L17 9.5 M6 20 H18",
        ["sit"] = "M7 4 V20 M7 13.5 H17 V20 M7 10.5 H14",
        ["stand"] = $"{Ring(12, 5, 2)} M12 9 V14.5 M7.5 12 L12 9.5 L16.5 12 M9 20.5 L12 14.5 L15 20.5",
        ["grab"] = "M8 14 V6.5 M11 11 V4.5 M14 11 V5 M17 7.5 V14 Q17 20 12 20 Q8.5 20 7 17 L4.8 13",
        ["tablet"] = $"{Box(3.5f, 5.5f, 17, 13)} M17.3 12 V12.1",
        ["busy"] = "M12 3.5 A8.5 8.5 0 1 1 3.5 12",
        ["download"] = "M12 4.5 V15 M7.5 10.5 L12 15 L16.5 10.5 M5 19.5 H19",
    };

    /// <summary>
    /// Comes straight from the table, so a new entry gets its picture without a change elsewhere.
    /// </summary>
    public static IEnumerable<string> Names => Lines.Keys;

    /// <summary>
    /// The path and the width of 1.8 are both in units of the grid. Dividing by 24f rather than 24
    /// keeps the scale exact should Pixels stop being a multiple of 24. A name that is not in the
    /// table throws a KeyNotFoundException.
    /// </summary>
    public static void Paint(Brush brush, string name, string color = "#FFFFFF") =>
        brush.At(0, 0, Pixels / 24f, () => brush.Line(Lines[name], 1.8f, color));

    /// <summary>
    /// Two half circles, since an SVG arc that ends where it starts draws nothing. It sets out from
    /// the leftmost point: Ring(12, 8, 3.5f) gives "M8.5 8 a3.5 3.5 0 1 0 7 0 a3.5 3.5 0 1 0 -7 0".
    /// The invariant culture keeps the decimal point, as a comma would separate two numbers in a
    /// path.
    /// </summary>
    private static string Ring(float x, float y, float radius) =>
        FormattableString.Invariant($"M{x - radius} {y} a{radius} {radius} 0 1 0 {2 * radius} 0 a{radius} {radius} 0 1 0 {-2 * radius} 0");

    /// <summary>
    /// Clockwise from the end of the upper left corner. Each corner takes 2 units, so the straight
    /// sides are 4 shorter than the frame, and a width or height below 4 would make them run
    /// backwards. Box(4, 6, 16, 14) starts with "M6 6 h12 q2 0 2 2 v10" and comes back with h-12
    /// and v-10.
    /// </summary>
    private static string Box(float x, float y, float width, float height) => FormattableString.Invariant(
        $"M{x + 2} {y} h{width - 4} q2 0 2 2 v{height - 4} q0 2 -2 2 h{4 - width} q-2 0 -2 -2 v{4 - height} q0 -2 2 -2 Z");
}
