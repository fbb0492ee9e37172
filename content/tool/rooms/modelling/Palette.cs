/*
 * Holds the named colours that models are tinted with, and derives shades from them. Toned scales
 * red, green and blue alike and keeps alpha; Grey applies it to white. Shape.Tinted multiplies by
 * such a colour, so Grey works as a brightness on a shape that already has its own colour.
 */
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>Few colours, so that whatever is put together fits.</summary>
internal static class Palette
{
    public static readonly Color Oak = Color.Parse("#DDB485"), Walnut = Color.Parse("#96684A"), Bark = Color.Parse("#80684F");
    public static readonly Color Chalk = Color.Parse("#F5F0E6"), Linen = Color.Parse("#E9DDC8"), Stone = Color.Parse("#B9B1A2");
    public static readonly Color Teal = Color.Parse("#3F8583"), Pine = Color.Parse("#37615F"), Sage = Color.Parse("#A3B596");
    public static readonly Color Clay = Color.Parse("#CF7C58"), Honey = Color.Parse("#E8B158"), Rose = Color.Parse("#E9B3A4");
    public static readonly Color Night = Color.Parse("#343C5C"), Iron = Color.Parse("#3A3A3E"), Soil = Color.Parse("#4A382B");
    public static readonly Color Leaf = Color.Parse("#5C9146"), YoungLeaf = Color.Parse("#A2C25B"), DarkLeaf = Color.Parse("#376B43");
    public static readonly Color Lawn = Color.Parse("#7FA650"), DryLawn = Color.Parse("#A9B85E"), Sand = Color.Parse("#D6C5A2");
    public static readonly Color Lamplight = Color.Parse("#FFEFCF"), Shadow = Color.Parse("#20160F"), Brass = Color.Parse("#D9A85C");

    /// <summary>Darker below 1 and lighter above.</summary>
    public static Color Toned(this Color color, float factor) =>
        new(MathF.Min(color.R * factor, 1), MathF.Min(color.G * factor, 1), MathF.Min(color.B * factor, 1), color.A);

    /// <summary>
    /// Grey(0.5f) halves white's red, green and blue. A level above 1 still ends as plain white,
    /// since Toned stops there.
    /// </summary>
    public static Color Grey(float level) => Color.White.Toned(level);
}
