/*
 * Builds the parts of a pair of look-outs, each as a piece around its own origin, to be set up
 * separately. Tower is made twice, with another name and roof colour, and Rail twice, with another
 * length. Towers, masts, track and slide all take their measures from Height, so raising the deck
 * moves them together. The colours and lamps come partly from Rides.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>Two look-outs of 3.6 by 3.6 metres, the rails between them, and a slide. What is open lies along z.</summary>
internal static class Towers
{
    /// <summary>
    /// The surface of the deck: its planks are 0.1 thick and centred 0.05 below.
    /// </summary>
    public const float Height = 4.2f;

    private const float Side = 1.8f;

    /// <summary>
    /// The rails are named "Rail 3.5" and "Rail 1". The invariant format keeps the point in the
    /// name on a computer whose language writes a comma.
    /// </summary>
    public static IEnumerable<Piece> Pieces() =>
        [Tower("Lift tower", Rides.Red), Tower("Slide tower", Teal), LiftMasts(), Track(), Slide(), Rail(3.5f), Rail(1)];

    private static Piece Tower(string name, Color color)
    {
        (float Radius, float Height)[] roof = [(2.75f, 2.3f), (1.5f, 2.85f), (0, 3.6f)];
        // One flat-sided twelfth of the roof, 30 degrees wide, from the eaves at row 0 to the tip
        // at row 2. Its heights count from the deck, so the finished roof is raised by Height.
        var gore = Skin(1, 2, (column, row) => OnCircle(column * 30, roof[row].Radius, roof[row].Height));
        var leg = Rod(new(Side - 0.1f, -0.4f, Side - 0.1f), new(Side - 0.1f, Height + 2.5f, Side - 0.1f), 0.1f, sides: 6);
        // A diagonal across the side at +x, from 0.4 at one leg to 3.7 at the next. Around(4)
        // gives each of the four sides one.
        var brace = Rod(new(Side - 0.1f, 0.4f, Side - 0.1f), new(Side - 0.1f, Height - 0.5f, 0.1f - Side), 0.05f, sides: 4);
        // The lamps sit at the seams of the roof, just below its edge. Their colours repeat after
        // four, and twelve is a multiple of that, so the chain closes without a break.
        return new Piece(name)
        {
            { Wood, Walnut, leg.Around(4) },
            { Wood, Walnut, brace.Around(4) },
            { Planks, Oak, Box(Side * 2, 0.1f, Side * 2).MappedFromAbove().At(0, Height - 0.05f, 0) },
            { Wood, Walnut, Box(Side * 2 - 0.06f, 0.18f, Side * 2 - 0.06f).At(0, Height - 0.19f, 0) },
            { Blades, Shape.Many(12, i => gore.Turned(i * 30).Tinted(i % 2 == 0 ? color : Chalk)).At(0, Height, 0) },
            { Glow, Shape.Many(12, i => Rides.Bulb(i).At(OnCircle(i * 30, 2.72f, Height + 2.24f))) },
            { Matt, Honey, Ball(0.14f, 8).At(0, Height + 3.68f, 0) },
        };
    }

    /// <summary>Along x, on the deck.</summary>
    private static Piece Rail(float length) => new(FormattableString.Invariant($"Rail {length:0.#}"))
    {
        { Wood, Oak, Box(length, 0.07f, 0.09f, 0.02f).At(0, 1.05f, 0) },
        { Wood, Walnut, Box(length, 0.05f, 0.05f).At(0, 0.2f, 0) },
        { Matt, Chalk, Shape.Many((int)(length / 0.24f), i => Box(0.05f, 0.85f, 0.03f).At((i + 0.5f) * 0.24f - length / 2, 0.62f, 0)) },
    };

    /// <summary>A lift of 2.4 metres goes up between them.</summary>
    private static Piece LiftMasts() => new("Lift masts")
    {
        { Matt, Iron.Toned(1.5f), Box(0.12f, Height + 1.6f, 0.16f).At(0, Height / 2 + 0.8f, 0).Pair(1.34f) },
        { Matt, Iron.Toned(1.5f), Box(2.8f, 0.12f, 0.16f).At(0, Height + 2.6f, 0) },
        { Matt, Iron.Toned(1.5f), Box(0.12f, 1.1f, 0.16f).At(0, Height + 2.1f, 0).Pair(1.34f) },
        { Glow, Shape.Many(14, i => Rides.Bulb(i / 2).Scaled(0.8f).At((i % 2 * 2 - 1) * 1.42f, 0.5f + i / 2 * 0.85f, 0)) },
    };

    /// <summary>From tower to tower, 11.4 metres along z, below a platform.</summary>
    private static Piece Track() => new("Track")
    {
        { Matt, Iron.Toned(1.5f), Box(0.1f, 0.14f, 11.4f).At(0, Height - 0.26f, 0).Pair(0.85f) },
        { Wood, Walnut, Shape.Many(11, i => Box(1.9f, 0.06f, 0.12f).At(0, Height - 0.36f, (i - 5) * 1.05f)) },
        { Matt, Iron.Toned(1.5f), Rod(new(1.6f, -0.7f, 0), new(0.7f, Height - 0.35f, 0), 0.09f, sides: 6).Around(2) },
    };

    /// <summary>Down from the origin towards -z, steeper than anybody can stand.</summary>
    private static Piece Slide()
    {
        // Seven columns bend across the chute and eleven rows lead down it.
        var chute = Skin(6, 10, (column, row) =>
        {
            // From -90 to 90 degrees, which makes half an ellipse: the middle column is the
            // lowest, and the edges are 0.72 out and 0.62 up. The division has to be by a float to
            // give fractions.
            var (sin, cos) = MathF.SinCos((column / 6f - 0.5f) * MathF.PI);
            var along = row / 10f;
            // The last row ends at (0, -4.2, -3.5), a slope of about 50 degrees.
            return new Vector3(0.72f * sin, 0.62f * (1 - cos), 0) + new Vector3(0, -Height * along, -3.5f * along);
        });
        // The lights follow the same slope just above and outside the edges of the chute, so their
        // end points have to change along with it.
        return new Piece("Slide")
        {
            { Blades, Rides.Red, chute },
            { Glow, Lamplight, Rod(new(0, 0.64f, 0), new(0, 0.64f - Height, -3.5f), 0.035f, sides: 5).Pair(0.74f) },
        };
    }
}
