/*
 * Builds the gallery's furniture and showpieces out of simple shapes, each added to a Piece with a
 * finish and a colour. GalleryArt joins the result of Pieces to the terrace and the mountains.
 * Each piece is modelled about its own origin with the ground at height 0, so a box that stands on
 * the ground is lifted by half its height.
 */
using System.Numerics;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What stands on the decks of the gallery. All of it is seen from -z.</summary>
internal static class Exhibits
{
    public static IEnumerable<Piece> Pieces() => [Steps(), Niche(), FireBowl(), Easel(), Bench(), Lectern()];

    /// <summary>
    /// The blocks are 0.5, 1.2 and 1.9 high, and each stands on the ground rather than on the one
    /// before. The boards are centred on their tops and stick out 0.03 at either end.
    /// </summary>
    private static Piece Steps() => new("Steps")
    {
        { Plaster, Night, Shape.Many(3, i => Box(4.7f, 0.5f + 0.7f * i, 0.8f, 0.02f).At(0, 0.25f + 0.35f * i, 0.8f * i)) },
        { Wood, Oak, Shape.Many(3, i => Box(4.76f, 0.04f, 0.83f, 0.01f).At(0, 0.5f + 0.7f * i, 0.8f * i)) },
    };

    /// <summary>All in white, so that every colour on it comes from a lamp.</summary>
    private static Piece Niche() => new("Niche")
    {
        { Plaster, Chalk, Shape.Many(21, i => Column(i - 10)) },
        { Matt, Chalk, Shape.Join(Drum(0.42f, 0.7f, 0.02f).At(0, 0, 0.6f), Drum(0.34f, 0.45f, 0.02f).Pair(1.45f).At(0, 0, 0.3f)) },
        { Glaze, Chalk, Tube(120, 12, Knot, _ => 0.085f).At(0, 1.25f, 0.6f) },
        { Glaze, Chalk, Ball(0.3f, 28).At(-1.45f, 0.75f, 0.3f) },
        { Glaze, Chalk, Vase().At(1.45f, 0.45f, 0.3f) },
    };

    /// <summary>
    /// From -10 to 10 the columns span 59 degrees to each side and sink from 2.5 in the middle to
    /// about 1.12 at the ends. Steps of 5.9 degrees at radius 2.9 put them 0.3 apart, so neighbours
    /// just meet.
    /// </summary>
    private static Shape Column(int fromMiddle) =>
        Drum(0.15f, 2.5f - MathF.Pow(fromMiddle / 8.5f, 2), 0.05f, 12).At(OnCircle(fromMiddle * 5.9f, 2.9f));

    /// <summary>
    /// A trefoil knot, closed because all its waves fit whole into one turn. Its lowest point is
    /// about 0.35 below its middle, so at height 1.25 the tube clears the drum, which is 0.7 high.
    /// </summary>
    private static Vector3 Knot(float along)
    {
        var turn = along * MathF.Tau;
        return new Vector3(
            MathF.Sin(turn) + 2 * MathF.Sin(2 * turn), 2 * MathF.Cos(2 * turn) - MathF.Cos(turn), MathF.Sin(3 * turn)) * 0.17f;
    }

    /// <summary>
    /// The last point lies on the axis just below the rim, which closes the mouth as a shallow
    /// hollow.
    /// </summary>
    private static Shape Vase() =>
        Lathe(28, (0.12f, 0), (0.21f, 0.12f), (0.26f, 0.28f), (0.23f, 0.44f), (0.12f, 0.58f), (0.08f, 0.7f), (0.12f, 0.82f), (0, 0.78f));

    private static Piece FireBowl() => new("Fire bowl")
    {
        { Matt, Iron, Lathe(28, (0.3f, 0), (0.18f, 0.12f), (0.45f, 0.24f), (0.6f, 0.46f), (0.56f, 0.46f), (0, 0.36f)) },
        { Wood, Bark, Rod(new Vector3(0, 0.4f, 0.4f), new Vector3(0.06f, 0.66f, 0), 0.055f).Around(5) },
        { Veil, Shade(1.2f, 1.2f) },
    };

    /// <summary>For a canvas of 4 by 2.2 metres, with its middle 1.7 metres high.</summary>
    private static Piece Easel() => new("Easel")
    {
        { Wood, Walnut, Box(4.16f, 2.36f, 0.08f, 0.03f).At(0, 1.7f, 0.06f) },
        { Wood, Oak, Box(0.14f, 3.05f, 0.14f, 0.01f).Pair(1.6f).At(0, 1.52f, 0.17f) },
    };

    /// <summary>
    /// The legs end at 0.4 and the seat begins at 0.385, so they overlap and no gap shows.
    /// </summary>
    private static Piece Bench() => new("Bench")
    {
        { Wood, Walnut, Box(1.5f, 0.07f, 0.45f, 0.02f).At(0, 0.42f, 0) },
        { Matt, Chalk, Box(0.12f, 0.4f, 0.38f, 0.01f).Pair(0.55f).At(0, 0.2f, 0) },
    };

    /// <summary>For a canvas of 1.5 by 1.1 metres, with its middle 1.15 metres high.</summary>
    private static Piece Lectern() => new("Lectern")
    {
        { Wood, Walnut, Box(1.58f, 1.18f, 0.06f, 0.025f).At(0, 1.15f, 0.045f) },
        { Matt, Chalk, Lathe(24, (0.4f, 0), (0.38f, 0.05f), (0.08f, 0.12f), (0.05f, 0.4f), (0.05f, 1.2f)).At(0, 0, 0.12f) },
    };
}
