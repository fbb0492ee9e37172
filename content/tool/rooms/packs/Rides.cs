/*
 * Builds the moving and fixed parts of the rides as separate pieces, which Pieces passes to the
 * ModelMaker base together with those of FerrisWheel. A part that turns or swings is modelled
 * around its own pivot or middle, while frames, rails and tracks are modelled where they stand.
 * Roll makes the striped bars for the beam, the sweeper and the hammer, and Hoop the rings of the
 * portal. Red and Bulb are also used by Towers, so a change to them shows there too.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What carries people or gets in their way. People walk towards +z, over or past it.</summary>
internal sealed class Rides() : ModelMaker("rides")
{
    /// <summary>
    /// Red marks the striped rolls and the ball here, and also the roof of the lift tower and the
    /// slide in Towers.
    /// </summary>
    public static readonly Color Red = Color.Parse("#C4504A"), Mint = Color.Parse("#7FD8C4");

    private static readonly Color Portal = Color.Parse("#37D3BE");

    /// <summary>A small lamp of a chain in which the colours take turns.</summary>
    public static Shape Bulb(int number, int sides = 6) =>
        Ball(0.08f, sides).Tinted((number % 4) switch { 1 => Honey.Toned(1.15f), 3 => Mint, _ => Lamplight });

    protected override IEnumerable<Piece> Pieces() =>
    [
        .. FerrisWheel.Pieces(), Platform(), SpinningBeam(), SweepingBar(), BarRails(),
        HammerFrame(), HammerArm(), HammerHead(), RollingBall(), BallTrack(), PortalFrame(), PortalSwirl(),
    ];

    /// <summary>Stands on the origin, with rails at its sides.</summary>
    private static Piece Platform()
    {
        // Half the width, so the deck measures 2.4 by 2.4; top is the height of the surface that
        // is walked on. The planks are 0.06 thick and therefore centred 0.03 below it.
        const float side = 1.2f, top = 0.16f;
        return new Piece("Platform")
        {
            { Planks, Oak, Box(side * 2, 0.06f, side * 2, 0.02f).MappedFromAbove().At(0, top - 0.03f, 0) },
            { Matt, Teal, Box(side * 2 - 0.1f, 0.1f, side * 2 - 0.1f).At(0, 0.05f, 0) },
            { Glow, Lamplight, Box(side * 2 - 0.06f, 0.025f, side * 2 - 0.06f).At(0, 0.06f, 0) },
            { Matt, Teal, Rod(new(0, top, 0), new(0, 1.1f, 0), 0.03f, sides: 6).Pair(side - 0.06f).At(0, 0, side - 0.1f) },
            { Matt, Teal, Rod(new(0, top, 0), new(0, 1.1f, 0), 0.03f, sides: 6).Pair(side - 0.06f).At(0, 0, 0.1f - side) },
            { Wood, Oak, Box(0.09f, 0.06f, side * 2 - 0.1f, 0.02f).At(0, 1.12f, 0).Pair(side - 0.06f) },
            { Matt, Honey, Box(0.03f, 0.5f, side * 2 - 0.3f, 0.012f).At(0, 0.62f, 0).Pair(side - 0.06f) },
            { Glow, Shape.Many(4, i => Bulb(i, 10).At((i % 2 * 2 - 1) * (side - 0.06f), 1.22f, (i / 2 * 2 - 1) * (side - 0.1f))) },
        };
    }

    /// <summary>A striped roll along z, around its middle.</summary>
    private static Shape Roll(float length, float radius, int stripes)
    {
        // The stripes are stacked upwards from -length / 2; 4.7 in 11 stripes gives steps of about
        // 0.43. The count should be odd, as in every call here, so that both ends are red like the
        // caps.
        var step = length / stripes;
        var middle = Shape.Many(stripes, i =>
            Lathe(14, (radius, 0), (radius, step)).At(0, i * step - length / 2, 0).Tinted(i % 2 == 0 ? Red : Chalk));
        var cap = Lathe(14, (radius, 0), (radius * 0.8f, radius * 0.35f), (0, radius * 0.45f)).At(0, length / 2, 0).Tinted(Red);
        // The roll is built upright. A half turn about x makes the lower cap out of the upper one,
        // and the last quarter turn lays the whole along z, so it has to come after the join.
        return Shape.Join(middle, cap, cap.Turned(180, 0, 0)).Turned(90, 0, 0);
    }

    private static Piece SpinningBeam() => new("Spinning beam")
    {
        { Matt, Roll(4.7f, 0.17f, 11).At(0, 0.45f, 0) },
        { Matt, Teal, Lathe(20, (0.5f, 0), (0.42f, 0.08f), (0.3f, 0.24f), (0.28f, 0.66f), (0.2f, 0.76f), (0, 0.8f)) },
        { Glow, Lamplight, Ball(0.12f, 8).At(0, 0.84f, 0) },
    };

    private static Piece SweepingBar() => new("Sweeping bar")
    {
        { Matt, Roll(2.7f, 0.17f, 9).At(0, 0.4f, 0) },
        { Matt, Iron.Toned(1.4f), Box(0.3f, 0.42f, 0.06f, 0.02f).At(0, 0.24f, 1.42f).Around(2) },
    };

    /// <summary>The bar runs along z between these.</summary>
    private static Piece BarRails() => new("Bar rails")
    {
        { Matt, Iron.Toned(1.4f), Box(0.1f, 0.08f, 3.8f, 0.02f).At(0, 0.04f, 0).Pair(1.42f) },
        { Matt, Honey, Box(0.2f, 0.22f, 0.14f, 0.03f).At(0, 0.11f, 1.95f).Pair(1.42f).Around(2) },
    };

    private static Piece HammerFrame()
    {
        // The legs start at -1.7, below the ground, and meet near the axle at 4.2. Around(2) adds
        // a copy turned by half a circle, so the right leg in front yields the left leg at the
        // back; the other two need a line of their own.
        const float top = 4.2f, side = 2.6f, end = 1.5f;
        return new Piece("Hammer frame")
        {
            { Matt, Teal, Rod(new(side, -1.7f, end), new(0.3f, top, end), 0.11f, 0.09f).Around(2) },
            { Matt, Teal, Rod(new(-side, -1.7f, end), new(-0.3f, top, end), 0.11f, 0.09f).Around(2) },
            { Matt, Teal, Rod(new(-0.4f, top, end), new(0.4f, top, end), 0.12f, sides: 6).Around(2) },
            { Matt, Teal, Rod(new(0, top, -end - 0.2f), new(0, top, end + 0.2f), 0.11f) },
            { Glow, Shape.Many(7, i => Bulb(i).At(0, top + 0.16f, (i - 3) * 0.5f)) },
        };
    }

    /// <summary>Hangs below the origin.</summary>
    private static Piece HammerArm() => new("Hammer arm")
    {
        { Matt, Iron.Toned(1.4f), Rod(new(0, -2.7f, 0), new(0, 0.1f, 0), 0.07f) },
        { Matt, Iron.Toned(1.4f), Drum(0.2f, 0.3f, 0.03f, 12).At(0, -0.15f, 0).Turned(90, 0, 0) },
    };

    /// <summary>Around its middle.</summary>
    private static Piece HammerHead() => new("Hammer head")
    {
        { Matt, Roll(1.1f, 0.5f, 3).Turned(90) },
        { Matt, Honey, Lathe(14, (0.52f, -0.06f), (0.52f, 0.06f)).Turned(0, 0, 90).Pair(0.19f) },
    };

    /// <summary>Around its middle.</summary>
    private static Piece RollingBall()
    {
        const float radius = 0.8f;
        // Two columns of 22.5 degrees make a gore of 45, and eight of them close the ball. The
        // normals are taken from the places while the sphere still has a radius of 1.
        var gore = Skin(2, 12, (side, row) => OnCircle(side * 22.5f, MathF.Sin(MathF.PI * row / 12), -MathF.Cos(MathF.PI * row / 12)))
            .With(vertex => vertex with { Normal = vertex.Place });
        // The quarter turn puts the poles on the z axis. The track runs along x, so the ball rolls
        // about that axis and its stripes are seen to turn. Unlike the beach ball it is not
        // raised, since it has to turn around its middle.
        return new Piece("Rolling ball")
        {
            { Glaze, Shape.Many(8, i => gore.Turned(i * 45).Tinted(i % 2 == 0 ? Red : Chalk)).Turned(90, 0, 0).Scaled(radius) },
        };
    }

    /// <summary>Across the way, with a stop at either end.</summary>
    private static Piece BallTrack() => new("Ball track")
    {
        { Matt, Iron.Toned(1.4f), Box(9.4f, 0.07f, 0.09f, 0.02f).At(0, -0.015f, 0.42f).Around(2) },
        { Wood, Walnut, Box(0.12f, 0.1f, 1.1f).At(0, -0.1f, 0).Pair(4.4f) },
        { Matt, Honey, Box(0.16f, 0.7f, 1.1f, 0.03f).At(0, 0.3f, 0).Pair(4.78f) },
        { Wood, Walnut, Box(0.16f, 1.9f, 0.16f).At(0, -1, 0.42f).Pair(4.4f).Around(2) },
    };

    /// <summary>
    /// The circle of the outer hoop comes down to 1.4 - 1.34 = 0.06, which is inside the plinth of
    /// 0.1, so the frame seems to grow out of it.
    /// </summary>
    private static Piece PortalFrame() => new("Portal")
    {
        { Matt, Night.Toned(0.9f), Hoop(1.34f, 0.17f) },
        { Glow, Portal, Hoop(1.18f, 0.045f).At(0, 0, 0.1f).Around(2) },
        { Matt, Night, Lathe(24, (1.5f, 0), (1.45f, 0.1f), (0, 0.1f)).Scaled(1, 1, 0.75f) },
        { Veil, Shade(3.1f, 2.3f, 0.4f) },
    };

    private static Shape Hoop(float radius, float thickness) => Ring(radius, thickness, 40).Turned(90, 0, 0).At(0, 1.4f, 0);

    /// <summary>Upright around its middle, with a face to either side.</summary>
    private static Piece PortalSwirl()
    {
        const int sides = 48, rings = 10;
        // Ring 0 is the rim at 1.2 and ring 10 the middle. The cast to float matters: whole-number
        // division would leave all rings but the last at the rim.
        var swirl = Skin(sides, rings, (side, ring) => OnCircle(360f * side / sides, 1.2f * (1 - (float)ring / rings))).Tinted(vertex =>
        {
            // Read while the disc still lies flat, so the angle comes from x and z. Outwards is 0
            // in the middle and 1 at the rim.
            var (outwards, around) = (vertex.Place.Length() / 1.2f, MathF.Atan2(vertex.Place.X, vertex.Place.Z));
            // Three arms, each twisted by 7 radians between middle and rim, a little more than one
            // full wave. The factor of the angle has to be a whole number, or the colours would
            // jump where Atan2 goes from pi to -pi.
            var arm = 0.5f + 0.5f * MathF.Sin(around * 3 + outwards * 7);
            // The crest of an arm is 0.8 opaque and the gap between arms 0.35. White is mixed in
            // towards the middle only, up to 0.55, and fades to none at the rim.
            return Color.Lerp(Portal, Color.White, 0.55f * arm * (1 - outwards)).WithAlpha(0.35f + 0.45f * arm);
        });
        // Set upright only after the tint, which needs the flat disc. The copy turned by half a
        // circle is the face on the other side.
        return new Piece("Portal swirl") { { Veil, swirl.Turned(90, 0, 0).Around(2) } };
    }
}
