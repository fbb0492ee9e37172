/*
 * Builds the props of a fair from primitive shapes, each as a Piece of its own. Pieces calls one
 * builder per prop, and Booth twice with another name and colour. The small helpers return bare
 * shapes that the builders repeat and move: Flag for the arch, Glimmer for the lamp, Tub for the
 * counter of a booth. Nothing is shared between calls but the constant Warmth, so the builders may
 * run in any order.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What makes a lawn a fair. Everything stands on the origin and faces -z, where people come from.</summary>
internal static class Fairground
{
    /// <summary>
    /// In Glimmer its alpha falls from the full strength in the middle to 0 at the rim. For radius
    /// 3.6 and strength 0.7 it is about 0.37 at a third of the way out and 0.12 at two thirds.
    /// Glimmer tints before it lifts the patch: with the height added, the rim would be farther
    /// away than the radius, and Pow of a negative base with exponent 1.6 is NaN.
    /// </summary>
    private static readonly Color Warmth = Color.Parse("#FFC46B");

    public static IEnumerable<Piece> Pieces() =>
    [
        Arch(), Lamp(), Booth("Popcorn booth", Rides.Red), Booth("Prize booth", Teal), Balloons(),
        Log(), Signpost(),
    ];

    private static Piece Arch()
    {
        const float side = 3.5f, foot = 3.6f, top = 5.2f;
        return new Piece("Arch")
        {
            { Matt, Rides.Red, Lathe(12, (0.3f, 0), (0.26f, 0.3f), (0.17f, 0.4f), (0.15f, foot)).Pair(side) },
            { Matt, Chalk, Ball(0.22f, 10).At(0, foot + 0.1f, 0).Pair(side) },
            { Matt, Teal, Tube(16, 6, Bow(0), _ => 0.07f) },
            { Matt, Teal, Tube(16, 6, Bow(0.55f), _ => 0.05f) },
            { Blades, Shape.Many(22, i => Flag(i).At(Bow(0)((i + 0.5f) / 22))) },
            { Glow, Shape.Many(26, i => Rides.Bulb(i, 8).At(Bow(0.55f)((i + 0.5f) / 26) + Vector3.UnitY * 0.1f)) },
        };

        // Half a sine wave from post to post. Both ends lie at y = foot whatever is raised, so the
        // two bows meet on the posts and part in the middle, at 5.2 and 5.75.
        static Func<float, Vector3> Bow(float raised) =>
            along => new Vector3((along * 2 - 1) * side, foot + (top + raised - foot) * MathF.Sin(MathF.PI * along), 0);
    }

    /// <summary>A pennant that hangs from its upper edge.</summary>
    private static Shape Flag(int number) =>
        Skin(1, 1, (column, row) => new Vector3((column - 0.5f) * 0.26f * row, (row - 1) * 0.34f, 0))
            .Tinted((number % 4) switch { 0 => Honey, 2 => Rides.Red, _ => Chalk });

    /// <summary>With the light that it throws on the ground, since real lamps cost much.</summary>
    private static Piece Lamp() => new("Fair lamp")
    {
        { Matt, Night, Lathe(10, (0.16f, 0), (0.13f, 0.25f), (0.06f, 0.4f), (0.045f, 2.9f), (0.1f, 2.98f)) },
        { Glow, Lamplight, Ball(0.2f, 16).At(0, 3.17f, 0) },
        { Matt, Night, Lathe(10, (0.12f, 3.34f), (0.04f, 3.42f), (0, 3.5f)) },
        { Veil, Lamplight.WithAlpha(0.16f), Shape.Join(Ball(0.34f, 16), Ball(0.5f, 16)).At(0, 3.17f, 0) },
        { Veil, Glimmer(3.6f, 0.7f) },
    };

    /// <summary>A warm patch on the ground.</summary>
    private static Shape Glimmer(float radius, float strength) => Lathe(24, (radius, 0), (radius * 0.66f, 0), (radius * 0.33f, 0), (0, 0))
        .Tinted(vertex => Warmth.WithAlpha(strength * MathF.Pow(1 - vertex.Place.Length() / radius, 1.6f))).At(0, 0.034f, 0);

    private static Piece Booth(string name, Color color)
    {
        const float side = 1.5f, front = -0.9f, back = 0.9f, eaves = 2.35f, ridge = 3.1f;
        // One strip of the roof's front half, 0.3 wide towards -x. Rows 0 and 1 hang straight down
        // as a valance from 2.35 to 2.05, and from there the strip climbs to the ridge at z = 0.1.
        var stripe = Skin(1, 3, (column, row) => new Vector3(-column * 0.3f, row switch { 0 => eaves - 0.3f, 1 => eaves, _ => ridge },
            row switch { 0 or 1 => front - 0.35f, _ => 0.1f }));
        // The back half climbs towards -z, so its columns run towards +x, against those of the
        // stripe. That way both halves wind alike and face outwards.
        var hind = Skin(1, 1, (column, row) => new Vector3(column * 0.3f - 0.3f, row == 0 ? eaves : ridge, row == 0 ? back + 0.1f : 0.1f));
        // The 11 roof strips span 3.3, so they overhang the walls by 0.15 at each end, and the odd
        // count gives both ends the booth's colour. Tubs stand at 1.05, the top of the counter.
        // Each Tub is six hexagonal cups turned by 10 degrees from one to the next: a hexagon
        // repeats after 60, so their corners stand out in turn as red and white stripes.
        return new Piece(name)
        {
            { Wood, Shape.Many(10, i => Box(0.3f, 1, 0.08f).At((i - 4.5f) * 0.3f, 0.5f, front).Tinted(i % 2 == 0 ? color : Chalk)) },
            { Wood, Chalk, Box(0.08f, 1, back - front).At(0, 0.5f, 0).Pair(side - 0.04f) },
            { Wood, Linen, Box(side * 2, eaves, 0.06f).At(0, eaves / 2, back) },
            { Glow, Warmth.Toned(0.9f), Sheet(side * 2 - 0.2f, eaves - 1.1f).Turned(180).At(0, eaves / 2 + 0.55f, back - 0.035f) },
            { Wood, Oak, Box(side * 2 + 0.16f, 0.06f, 0.5f, 0.02f).At(0, 1.02f, front) },
            { Matt, Chalk, Rod(new(0, 1, front - 0.02f), new(0, eaves, front - 0.02f), 0.04f, sides: 6).Pair(side - 0.05f) },
            { Blades, Shape.Many(11, i => Shape.Join(stripe, hind).At(1.65f - i * 0.3f, 0, 0).Tinted(i % 2 == 0 ? color : Chalk)) },
            { Glow, Shape.Many(11, i => Rides.Bulb(i, 8).At((i - 5) * 0.3f, eaves - 0.33f, front - 0.36f)) },
            { Glow, Lamplight, Box(side * 1.7f, 0.05f, 0.06f).At(0, eaves - 0.15f, back - 0.08f) },
            { Matt, Shape.Many(7, i => Tub.At((i - 3) * 0.36f, 1.05f, front + 0.05f)) },
            { Veil, Shade(side * 2 + 0.3f, 2.1f, 0.4f) },
        };
    }

    /// <summary>Full of popcorn.</summary>
    private static Shape Tub => Shape.Join(
        Shape.Many(6, i => Lathe(6, (0.08f, 0), (0.11f, 0.24f)).Turned(i * 10).Tinted(i % 2 == 0 ? Rides.Red : Chalk)),
        Shape.Many(7, i => Ball(0.05f, 6).At(OnCircle(i * 60, i == 0 ? 0 : 0.065f, i == 0 ? 0.29f : 0.25f)).Tinted(Lamplight)));

    private static Piece Balloons()
    {
        // The fixed seed gives the same bunch on each run. One number is drawn per balloon, so a
        // further draw in the loop would change the heights of those after it.
        var (bunch, random) = (new Piece("Balloons"), new Random(4));
        Color[] colors = [Rides.Red, Honey, Rides.Mint, Chalk, Teal];
        for (var i = 0; i < 9; i++)
        {
            // Steps of 137.5 degrees keep balloons from lining up, while the distance from the
            // middle grows from 0.2 to 0.48.
            var place = OnCircle(i * 137.5f, 0.2f + 0.1f * MathF.Sqrt(i), 2.5f + random.Between(0, 0.7f));
            bunch.Add(Glaze, colors[i % 5], Lathe(12, (0, -0.24f), (0.09f, -0.16f), (0.17f, 0), (0.14f, 0.13f), (0, 0.2f)).At(place));
            // All strings start at one point 1 m up and end 0.24 below the balloon's place, where
            // its profile has its lowest point.
            bunch.Add(Matt, Linen, Rod(new(0, 1, 0), place - Vector3.UnitY * 0.24f, 0.005f, sides: 3));
        }
        return bunch;
    }

    /// <summary>To sit on: 1.7 m long and as high as a chair.</summary>
    private static Piece Log() => new("Log")
    {
        { Wood, Bark, Lathe(12, (0.22f, 0), (0.23f, 1.7f)).Turned(0, 0, 90).At(0.85f, 0.23f, 0) },
        { Wood, Oak, Disc(0.22f, 12).Turned(0, 0, -90).At(0.85f, 0.23f, 0).Around(2) },
        { Veil, Shade(1.8f, 0.6f, 0.5f) },
    };

    /// <summary>For a sign of 1.5 by 0.62 metres towards -z.</summary>
    private static Piece Signpost() => new("Signpost")
    {
        { Wood, Walnut, Rod(new(0, -0.1f, 0.05f), new(0, 2.1f, 0.05f), 0.05f, sides: 6).Pair(0.62f) },
        { Wood, Walnut, Box(1.6f, 0.72f, 0.06f, 0.02f).At(0, 1.62f, 0) },
        { Glow, Shape.Many(7, i => Rides.Bulb(i, 8).Scaled(0.6f).At((i - 3) * 0.24f, 2.02f, 0)) },
        { Veil, Shade(1.5f, 0.4f, 0.3f) },
    };
}
