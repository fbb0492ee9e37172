/*
 * Paints a square of six by six tiles, each turned by quarter circles and colored from a shuffled
 * list, with a fixed seed so that the pattern stays the same.
 */
namespace Kovra.ContentTool.Media;

/// <summary>A pattern of quarter circles, with corners that are see-through.</summary>
internal static class Tiles
{
    public const int Side = Count * Tile;

    private const int Count = 6, Tile = 160, Half = Tile / 2;

    public static void Paint(Brush brush)
    {
        var chance = new Random(12);
        string[] colors = ["#2A3158", "#37D3BE", "#FFB35C", "#F5F0E6", "#FF6B6B"];
        for (var row = 0; row < Count; row++)
            for (var column = 0; column < Count; column++)
            {
                var isCorner = row % (Count - 1) == 0 && column % (Count - 1) == 0;
                // PaintQuarter puts its right angle at the lower right. Clockwise from the upper
                // left, the corners take 0, 1, 2 and 3 turns, so that the right angle points
                // inwards and the outer edge is round.
                var quarters = !isCorner ? chance.Next(4) : row == 0 ? (column == 0 ? 0 : 1) : (column == 0 ? 3 : 2);
                // The first three of the shuffled colors differ, so ground, large and small
                // quarter stand apart.
                chance.Shuffle(colors);
                brush.Turned(column * Tile + Half, row * Tile + Half, 90 * quarters, () =>
                {
                    if (!isCorner) brush.Box(-Half, -Half, Tile, Tile, Brush.Plain(colors[0]));
                    PaintQuarter(brush, Tile, colors[1]);
                    PaintQuarter(brush, Half, colors[2]);
                });
            }
    }

    private static void PaintQuarter(Brush brush, int radius, string color) =>
        brush.Shape($"M{Half} {Half} h{-radius} a{radius} {radius} 0 0 1 {radius} {-radius} Z", Brush.Plain(color));
}
