/*
 * Builds a Ferris wheel as separate pieces: the wheel, its legs, the deck and four gondolas in
 * different colours. The wheel is modelled around its axle and a gondola around the point it hangs
 * from, whereas legs and deck stand on the ground. So they fit only through the shared constants:
 * Radius, Rim, Drop and AxleHeight must agree with the deck's top. OnWheel and Spun lay things out
 * around the wheel, and Mark and Fence are set into the deck.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>A wheel that turns about z between two pairs of legs, with gondolas between its rims. People board from -z.</summary>
internal static class FerrisWheel
{
    /// <summary>The rims are so far to either side of the middle. A gondola hangs from both, its floor so far below.</summary>
    private const float Radius = 6.2f, Rim = 1.25f, Drop = 2.4f;
    /// <summary>
    /// Brings the floor of the lowest gondola level with the deck: 8.86 - Radius 6.2 - Drop 2.4 =
    /// 0.26, one centimetre above the deck's top of 0.25. Change one of these and the others have
    /// to follow.
    /// </summary>
    private const float AxleHeight = 8.86f;
    private const int Gondolas = 8;

    /// <summary>
    /// The middle of the place where gondolas pick people up. It lies off the axle, for their floors end before the chest.
    /// </summary>
    private const float Boarding = 0.3f;

    public static IEnumerable<Piece> Pieces() =>
    [
        Wheel(), Legs(), Deck(),
        Gondola(1, Rides.Red), Gondola(2, Honey), Gondola(3, Teal), Gondola(4, Night.Toned(1.5f)),
    ];

    /// <summary>Around its axle.</summary>
    private static Piece Wheel()
    {
        // One spoke straight up, with two braces that leave it at 0.62 of the radius. They reach
        // the rim 22.5 degrees to either side, half way to the next of eight spokes, where they
        // meet the neighbour's brace.
        var spoke = Shape.Join(Rod(new(0, 0.4f, 0), new(0, Radius, 0), 0.055f, 0.04f, 5),
            Rod(OnWheel(0, 0.62f), OnWheel(22.5f, 1), 0.028f, sides: 4), Rod(OnWheel(0, 0.62f), OnWheel(-22.5f, 1), 0.028f, sides: 4));
        // One face of the wheel, with its lights at z above 0, the outer side. Bulbs are scaled
        // before they are moved; the other way round, their distance from the axle would grow too.
        var side = new Piece("Side")
        {
            { Matt, Linen, Spun(spoke, Gondolas) },
            { Matt, Linen, Ring(Radius, 0.07f, 48).Turned(90, 0, 0) },
            { Glow, Honey.Toned(1.1f), Ring(Radius + 0.06f, 0.045f, 48).Turned(90, 0, 0).At(0, 0, 0.07f) },
            { Glow, Rides.Mint, Ring(Radius * 0.62f, 0.035f, 32).Turned(90, 0, 0).At(0, 0, 0.06f) },
            { Matt, Linen, Ring(Radius * 0.62f, 0.045f).Turned(90, 0, 0) },
            { Glow, Lamplight, Star(1).At(0, 0, 0.28f) },
            { Glow, Shape.Many(32, i => Rides.Bulb(i).Scaled(1.9f).At(OnWheel(i * 11.25f, 1))).At(0, 0, 0.1f) },
            { Glow, Shape.Many(16, i => Rides.Bulb(i).Scaled(1.6f).At(OnWheel(i * 22.5f, 0.62f))).At(0, 0, 0.1f) },
            { Glow, Spun(Shape.Many(3, i => Rides.Bulb(i).Scaled(1.6f).At(OnWheel(0, 0.3f + i * 0.22f))), Gondolas).At(0, 0, 0.1f) },
        };
        // Around(2) turns the second side by half a circle about y, so it lands at -Rim with its
        // lights outwards as well. The drum is moved down by half its length of 3 before it is
        // laid along z, which centres it between the sides. The eight rods across join the rims at
        // the ends of the spokes.
        return new Piece("Ferris wheel")
        {
            { side, shape => shape.At(0, 0, Rim).Around(2) },
            { Matt, Iron.Toned(1.6f), Drum(0.42f, Rim * 2 + 0.5f, 0.05f, 12).At(0, -Rim - 0.25f, 0).Turned(90, 0, 0) },
            { Matt, Linen, Spun(Rod(new(0, Radius, -Rim - 0.1f), new(0, Radius, Rim + 0.1f), 0.05f, sides: 6), Gondolas) },
        };
    }

    /// <summary>
    /// Degrees count from straight up, and share is the part of Radius: 0 is the axle, 1 the rim.
    /// </summary>
    private static Vector3 OnWheel(float degrees, float share)
    {
        var place = OnCircle(degrees, Radius * share);
        // OnCircle lies flat, so its z becomes the height here.
        return new Vector3(place.X, place.Z, 0);
    }

    private static Shape Spun(Shape shape, int count) => Shape.Many(count, i => shape.Turned(0, 0, 360f * i / count));

    /// <summary>Upright, facing +z.</summary>
    private static Shape Star(float radius) =>
        Skin(10, 1, (side, row) => row == 1 ? default : OnCircle(side * 36, side % 2 == 0 ? radius : radius * 0.45f)).Turned(90, 0, 0);

    private static Piece Legs()
    {
        const float foot = 4.9f, depth = Rim + 1.2f;
        // The legs lean inwards, from z = 2.45 at the ground to 1.67 here.
        var axle = new Vector3(0, AxleHeight, Rim + 0.42f);
        // The crossbar joins the legs at half their height, so its z is the mean of both ends: Rim
        // + (1.2 + 0.42) / 2 = Rim + 0.81. It must change along with either of them.
        var side = Shape.Join(Rod(new(foot, 0, depth), axle, 0.17f, 0.12f), Rod(new(-foot, 0, depth), axle, 0.17f, 0.12f),
            Rod(new(foot / 2, AxleHeight / 2, Rim + 0.81f), new(-foot / 2, AxleHeight / 2, Rim + 0.81f), 0.07f, sides: 6),
            Drum(0.34f, 0.2f, 0.04f, 16).Turned(90, 0, 0).At(axle));
        return new Piece("Ferris wheel legs")
        {
            { Matt, Teal.Toned(0.9f), side.Around(2) },
            { Matt, Iron, Box(0.9f, 0.6f, 0.8f, 0.03f).Pair(foot).At(0, 0, depth).Around(2) },
        };
    }

    /// <summary>Wide enough that nobody stands beside it where a gondola comes down.</summary>
    private static Piece Deck()
    {
        const float side = 6.2f, front = -3.8f, back = 1.9f, top = 0.25f;
        // Planks, arrows, mark and fence all start from top. The arrows float 6 mm above the
        // planks, so that the two surfaces don't coincide.
        return new Piece("Ferris wheel deck")
        {
            { Planks, Oak.Toned(0.92f), Block(new(-side, top - 0.06f, front), new(side, top, back)).MappedFromAbove() },
            { Wood, Walnut, Block(new(-side + 0.06f, -0.1f, front + 0.06f), new(side - 0.06f, top - 0.06f, back - 0.06f)) },
            { Glow, Lamplight, Block(new(-side, 0.1f, front + 0.03f), new(side, 0.13f, front + 0.07f)) },
            { Mark(), shape => shape.At(Boarding, top, -0.15f) },
            { Matt, Honey, Shape.Many(2, i => Arrow.At(Boarding, top + 0.006f, -3.1f + i * 0.8f)) },
            { Fence(), shape => shape.At(0, top, 0) },
            { Veil, Shade(side * 2 + 0.4f, back - front + 0.4f, 0.35f).At(0, 0, (front + back) / 2) },
        };
    }

    /// <summary>A mat with the soles of two people, as large as the place where a gondola picks up whoever stands there.</summary>
    private static Piece Mark()
    {
        const float side = 1.1f, end = 0.85f, line = 0.08f;
        var sole = Shape.Join(Disc(0.1f).Scaled(0.8f, 1, 1.5f), Disc(0.065f).At(0, 0, -0.22f)).Pair(0.13f);
        // Layers rise by 4 mm, from mat to border, so that they don't flicker through each other.
        return new Piece("Mark")
        {
            { Matt, Teal, Block(new(-side, 0, -end), new(side, 0.004f, end)) },
            { Glow, Honey, Shape.Join(Block(new(-side, 0, -end), new(side, 0.008f, line - end)).Around(2),
                Block(new(side - line, 0, -end), new(side, 0.008f, end)).Around(2)) },
            { Glow, Lamplight, sole.Pair(0.5f).At(0, 0.008f, 0.05f) },
        };
    }

    /// <summary>
    /// Keeps people out of the way of the gondolas. Its only gate leads to the mark, which beams of light part from the rest: gondolas
    /// go through them.
    /// </summary>
    private static Piece Fence()
    {
        // The fence keeps just clear of the gondolas: their floor reaches to z = -1.35 in front
        // and their back wall stands at 0.95. The gate spans x from 0.3 - 1.25 = -0.95 to 1.55,
        // which leaves 0.15 on either side of the mark.
        const float side = 5.6f, front = -1.4f, back = 1.13f, gate = 1.25f, height = 1.05f;
        var beams = Shape.Many(3, i => Rod(new(0, 0.3f + i * 0.3f, front), new(0, 0.3f + i * 0.3f, back), 0.014f, sides: 4));
        return new Piece("Fence")
        {
            { Matt, Chalk, Shape.Join(Front(-side, Boarding - gate), Front(Boarding + gate, side), Rails(side * 2).At(0, 0, back),
                Rails(back - front).Turned(90).Pair(side).At(0, 0, (front + back) / 2)) },
            { Matt, Rides.Red, Rod(default, new(0, height + 0.25f, 0), 0.06f).Pair(gate).At(Boarding, 0, front) },
            { Matt, Rides.Red, Rod(default, new(0, height + 0.05f, 0), 0.06f).Pair(gate).At(Boarding, 0, back) },
            { Glow, Rides.Red.Toned(1.5f), beams.Pair(gate).At(Boarding, 0, 0) },
            { Glow, Lamplight, Ball(0.11f, 10).At(0, height + 0.33f, 0).Pair(gate).At(Boarding, 0, front) },
        };

        static Shape Front(float left, float right) => Rails(right - left).At((left + right) / 2, 0, front);

        static Shape Rails(float length)
        {
            // Counts the spans, none longer than 1.4, so one post more is set. A length of 4.65
            // gives 4 spans and 5 posts, 1.16 apart. The length must be above 0, or the division
            // by posts below has no result.
            var posts = (int)MathF.Ceiling(length / 1.4f);
            return Shape.Join(Box(length, 0.07f, 0.07f, 0.02f).At(0, height, 0), Box(length, 0.05f, 0.04f).At(0, height * 0.55f, 0),
                Shape.Many(posts + 1, i => Box(0.06f, height, 0.06f).At((i / (float)posts - 0.5f) * length, height / 2, 0)));
        }
    }

    /// <summary>Flat on the ground, towards +z.</summary>
    private static Shape Arrow => Skin(2, 1, (column, row) => new Vector3((1 - column) * 0.5f, 0, (column == 1 ? 0.35f : 0) + row * 0.18f));

    /// <summary>Hangs below the origin. Open towards -z.</summary>
    private static Piece Gondola(int number, Color color)
    {
        const float side = 1.15f, end = 0.95f, wall = 0.85f, gap = 0.55f, step = 0.4f;
        // One twelfth of the canopy: 30 degrees wide, from the rim at 1.35 up to a point in the
        // middle.
        var gore = Skin(1, 2, (column, row) => OnCircle(column * 30, row switch { 0 => 1.35f, 1 => 0.75f, _ => 0 }, -0.62f + row * 0.22f));
        // Walls from the floor up. The one towards -z is two pieces, each from 0.55 to 1.15 off
        // the middle, which leaves an entrance 1.1 wide.
        var panel = new Piece("Panel")
        {
            { Matt, color, Box(side * 2, wall, 0.06f, 0.02f).At(0, wall / 2, end) },
            { Matt, color, Box(0.06f, wall, end * 2, 0.02f).At(0, wall / 2, 0).Pair(side) },
            { Matt, color, Box(side - gap, wall, 0.06f, 0.02f).At(0, wall / 2, -end).Pair((side + gap) / 2) },
            { Matt, Chalk, Box(side * 2 + 0.1f, 0.06f, 0.12f, 0.02f).At(0, wall, end) },
            { Matt, Chalk, Box(0.12f, 0.06f, end * 2 + 0.1f, 0.02f).At(0, wall, 0).Pair(side) },
            { Matt, Chalk, Box(side - gap + 0.04f, 0.06f, 0.12f, 0.02f).At(0, wall, -end).Pair((side + gap) / 2) },
        };
        // The origin is the point it hangs from, hence the - Drop for whatever belongs to the
        // floor. The floor juts out by step on the side of the entrance only. The canopy is
        // squeezed to 0.8 along z, so it reaches 1.08 and stays between the rims at 1.25. Its
        // bulbs have only their places squeezed, which keeps the bulbs themselves in shape.
        return new Piece($"Gondola {number}")
        {
            { panel, shape => shape.At(0, -Drop, 0) },
            { Planks, Oak, Box(side * 2, 0.1f, end * 2 + step).MappedFromAbove().At(0, -Drop - 0.05f, -step / 2) },
            { Wood, Walnut, Box(0.4f, 0.36f, end * 2 - 0.1f).At(side - 0.22f, 0.18f - Drop, 0) },
            { Matt, Chalk, Box(0.42f, 0.05f, end * 2 - 0.08f, 0.02f).At(side - 0.22f, 0.38f - Drop, 0) },
            { Matt, Chalk, Rod(new(side, -Drop, end), new(side, -0.55f, end * 0.85f), 0.03f, sides: 5).Around(2) },
            { Matt, Chalk, Rod(new(side, -Drop, -end), new(side, -0.55f, -end * 0.85f), 0.03f, sides: 5).Around(2) },
            { Matt, Chalk, Rod(new(0, -0.25f, 0), default, 0.05f, sides: 6) },
            { Blades, Shape.Many(12, i => gore.Turned(i * 30).Tinted(i % 2 == 0 ? color : Chalk)).Scaled(1, 1, 0.8f) },
            { Glow, Lamplight, Ball(0.11f, 8).At(0, -0.5f, 0) },
            { Glow, Shape.Many(12, i => Rides.Bulb(i, 8).Scaled(0.7f).At(OnCircle(i * 30, 1.35f, -0.66f) * new Vector3(1, 1, 0.8f))) },
        };
    }
}
