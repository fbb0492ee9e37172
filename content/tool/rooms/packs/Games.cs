/*
 * Builds the props for two games: a board with its socket and three tiles, and a skittle with a
 * ball and stands for both. The emblems Sun, Petal and Drop are bare shapes around the origin;
 * Pieces stands them upright and hands them to Tile, which sets them on both faces. Stand is used
 * twice, with different widths.
 */
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>The props to play with: a board with tiles, and skittles with their balls.</summary>
internal static class Games
{
    private static Shape Sun => Shape.Join(Disc(0.04f, 20), Box(0.014f, 0.001f, 0.03f).At(0, 0, 0.072f).Around(8));
    private static Shape Petal => Ball(0.085f, 16).Scaled(0.45f, 0.02f, 1);
    private static Shape Drop => Lathe(16, (0, -0.08f), (0.038f, -0.068f), (0.055f, -0.03f), (0.04f, 0.015f), (0, 0.085f));

    /// <summary>
    /// Sun and Petal lie flat, so they are turned by -90 about x, while Drop is upright already and
    /// only flattened. The leaf gets its slant of 35 degrees while it still lies; once upright, the
    /// same turn would twist it out of the tile's face.
    /// </summary>
    public static IEnumerable<Piece> Pieces() =>
    [
        Board(), Socket(),
        Tile("Sun tile", Honey, Sun.Turned(-90, 0, 0)),
        Tile("Leaf tile", Leaf, Petal.Turned(35).Turned(-90, 0, 0)),
        Tile("Drop tile", Teal, Drop.Scaled(1, 1, 0.04f)),
        Skittle(), SmallBall(), Stand("Skittle stand", 1.8f), Stand("Ball stand", 0.7f),
    ];

    /// <summary>
    /// Faces -z. The cloth's surface lies at z = 0, a centimetre before the wooden frame, and the
    /// ledge below starts there with its top at 0.86.
    /// </summary>
    private static Piece Board() => new("Board")
    {
        { Wood, Oak, Box(1.5f, 1.2f, 0.05f, 0.015f).At(0, 1.4f, 0.035f) },
        { Cloth, Pine, Box(1.38f, 1.08f, 0.02f).At(0, 1.4f, 0.01f) },
        { Wood, Oak, Box(1.5f, 0.06f, 0.24f, 0.012f).At(0, 0.83f, -0.12f) },
        { Wood, Walnut, Box(0.06f, 1.9f, 0.06f, 0.01f).At(0, 0.95f, 0.09f).Pair(0.6f) },
        { Wood, Walnut, Box(0.07f, 0.06f, 0.7f, 0.015f).At(0, 0.03f, 0.05f).Pair(0.6f) },
        { Veil, Shade(1.5f, 0.7f, 0.2f) },
    };

    /// <summary>The outline of a tile, around its middle.</summary>
    private static Piece Socket() => new("Socket")
    {
        { Matt, Chalk, Box(0.2f, 0.004f, 0.012f).At(0, 0, 0.125f).Around(4).Turned(90, 0, 0) },
    };

    /// <summary>The emblem stands upright around the origin, and goes on both faces.</summary>
    private static Piece Tile(string name, Color color, Shape emblem) => new(name)
    {
        { Matt, color, Box(0.24f, 0.24f, 0.1f, 0.02f).At(0, 0.12f, 0) },
        { Matt, Chalk, emblem.At(0, 0.12f, -0.051f).Around(2) },
    };

    /// <summary>
    /// The clay band follows the neck 2 mm outside it, for example 0.026 against 0.024 at a height
    /// of 0.28, so that it isn't hidden in the body.
    /// </summary>
    private static Piece Skittle() => new("Skittle")
    {
        {
            Glaze, Chalk, Lathe(14, (0, 0), (0.04f, 0), (0.06f, 0.07f), (0.062f, 0.13f), (0.045f, 0.21f), (0.024f, 0.28f),
                (0.028f, 0.32f), (0.036f, 0.36f), (0.024f, 0.392f), (0, 0.4f))
        },
        { Glaze, Clay, Lathe(14, (0.038f, 0.24f), (0.026f, 0.28f), (0.028f, 0.3f)) },
    };

    /// <summary>
    /// Rests on the ground. The ring reaches 0.071 + 0.007 = 0.078 and so shows 3 mm above the
    /// ball's surface.
    /// </summary>
    private static Piece SmallBall() => new("Small ball")
    {
        { Matt, Clay, Ball(0.075f, 16).At(0, 0.075f, 0) },
        { Matt, Chalk, Ring(0.071f, 0.007f, 20).Turned(60, 0, 20).At(0, 0.075f, 0) },
    };

    /// <summary>Its top is 0.9 m high.</summary>
    private static Piece Stand(string name, float width) => new(name)
    {
        { Wood, Oak, Box(width, 0.06f, 0.34f, 0.012f).At(0, 0.87f, 0) },
        { Wood, Walnut, Rod(new(0, -0.1f, 0.24f), new(0, 0.85f, 0.08f), 0.025f).Around(2).Pair(width / 2 - 0.12f) },
    };
}
