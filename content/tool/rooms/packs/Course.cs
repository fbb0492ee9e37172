/*
 * Models a footbridge and a separate gate out of simple shapes. Pieces hands over both. Bridge is
 * built straight in course coordinates along z and takes in two copies of Stairs, while the gate
 * is made around its own origin. Decks, stairs and post tops all take their level from Height.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>
/// The footbridge that the obstacles stand on, along z over the water. Higher than anybody jumps out of the water, so that
/// who falls begins anew.
/// </summary>
internal static class Course
{
    public const float Height = 1.4f;

    /// <summary>
    /// Half the width across x, then start and end along z. The round platform in Bridge fills the
    /// space from -8.3 to -3.4: with its centre at -5.8 and radius 2.6 it reaches from -8.4 to
    /// -3.2.
    /// </summary>
    private static readonly (float Side, float From, float To)[] Decks =
        [(1.7f, -11.2f, -8.3f), (0.9f, -3.4f, 1.6f), (1.5f, 1.6f, 5.8f), (0.9f, 5.8f, 9.2f), (1.9f, 9.2f, 12.2f)];

    public static IEnumerable<Piece> Pieces() => [Bridge(), Finish()];

    private static Piece Bridge()
    {
        // Both stairs depend on Decks: the first deck begins at z = -11.2, and the last is 1.9 to
        // a side with its middle at (9.2 + 12.2) / 2 = 10.7.
        var bridge = new Piece("Course")
        {
            { Planks, Oak, Lathe(40, (2.6f, -0.1f), (2.6f, 0), (2.6f, 0), (0, 0)).MappedFromAbove().At(0, Height, -5.8f) },
            { Matt, Rides.Red, Lathe(40, (2.55f, -0.3f), (2.62f, -0.28f), (2.62f, -0.08f)).At(0, Height, -5.8f) },
            { Wood, Walnut, Rod(new(0, -0.6f, 1.6f), new(0, Height - 0.1f, 1.9f), 0.1f, sides: 6).Around(5).At(0, 0, -5.8f) },
            { Stairs(), shape => shape.At(0, 0, -11.2f) },
            { Stairs(), shape => shape.Turned(-90).At(1.9f, 0, 10.7f) },
        };
        foreach (var (side, from, to) in Decks)
        {
            bridge.Add(Planks, Oak, Block(new(-side, Height - 0.08f, from), new(side, Height, to)).MappedFromAbove());
            bridge.Add(Matt, Teal, Block(new(-side + 0.04f, Height - 0.26f, from + 0.03f), new(side - 0.04f, Height - 0.08f, to - 0.03f)));
            var posts = Rod(new(0, -0.6f, 0), new(0, Height - 0.1f, 0), 0.09f, sides: 6).Pair(side - 0.2f);
            bridge.Add(Wood, Walnut, Shape.Join(posts.At(0, 0, from + 0.3f), posts.At(0, 0, to - 0.3f)));
            // Its outer face lies at side - 0.018: beyond the teal skirt, which ends at side -
            // 0.04, yet under the edge of the planks.
            var strip = Block(new(-0.012f, Height - 0.2f, from + 0.05f), new(0.012f, Height - 0.17f, to - 0.05f));
            bridge.Add(Glow, Lamplight, strip.Pair(side - 0.03f));
        }
        return bridge;
    }

    /// <summary>Up towards +z, to a deck that begins at the origin.</summary>
    private static Piece Stairs()
    {
        const int steps = 4;
        // The deck itself is the last step up, hence the + 1: 1.4 / 5 = 0.28, and the highest
        // board lies at 1.12.
        const float rise = Height / (steps + 1), tread = 0.42f;
        var board = Box(1.8f, 0.06f, tread + 0.03f).MappedFromAbove();
        return new Piece("Stairs")
        {
            { Planks, Oak, Shape.Many(steps, i => board.At(0, (i + 1) * rise - 0.03f, (i - steps + 0.5f) * tread)) },
            {
                Matt, Teal, Shape.Many(steps, i => Block(new(-0.85f, 0, (i - steps) * tread), new(0.85f, (i + 1) * rise - 0.06f, 0)))
            },
        };
    }

    /// <summary>A gate with a star, around the way.</summary>
    private static Piece Finish() => new("Finish")
    {
        { Matt, Honey, Rod(default, new(0, 2.7f, 0), 0.07f).Pair(1.5f) },
        { Matt, Honey, Box(3.3f, 0.5f, 0.1f, 0.03f).At(0, 2.7f, 0) },
        { Matt, Night, Shape.Many(22, i => Box(0.14f, 0.14f, 0.12f).At(i * 0.14f - 1.47f, 2.63f + i % 2 * 0.14f, 0)) },
        { Glow, Shape.Many(12, i => Rides.Bulb(i).At((i - 5.5f) * 0.28f, 3.04f, 0)) },
    };
}
