/*
 * Builds the solid things that effects are attached to, and paints one picture. Make lets the
 * ModelMaker base do its work, then writes glass.png into the same folder. Pieces lists the
 * models, which are independent of each other except that Basin and Water share the constants for
 * radius and water level. Basin and Campfire vary their stones with seeded random numbers, so the
 * order and number of draws decide how they look.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What carries the effects of the bundle "scenery": wood for the fire, a lamp for its beam, a basin for the water.</summary>
internal sealed class Scenery() : ModelMaker("scenery")
{
    /// <summary>
    /// Both belong together with the profile in Basin: its rim lies at 0.33, above the water, and
    /// its wall slopes inwards below that.
    /// </summary>
    private const float BasinRadius = 2, WaterLevel = 0.27f;

    public override void Make(string folder)
    {
        base.Make(folder);
        // Replaces a picture that is already there, but does not create the folder, which must
        // exist by now.
        File.WriteAllBytes(Path.Combine(folder, "glass.png"), PictureFile.ToPng(Glass()));
    }

    protected override IEnumerable<Piece> Pieces() => [Campfire(), Floodlight(), Lantern(), Basin(), Water(), Nozzle(), OldEngine()];

    private static Piece Basin()
    {
        // One sequence serves the rim and then the boulders in the water, so another number of rim
        // stones also changes the boulders.
        var random = new Random(5);
        // 26 stones on a circle of 2.05 lie about 0.5 apart, close to twice their radius, so they
        // form a closed rim. Each is turned by the angle of its place, which keeps its longer side
        // along the rim.
        var rim = Shape.Many(26, i => Boulder(random, random.Between(0.25f, 0.31f)).Turned(i * 360f / 26)
            .At(OnCircle(i * 360f / 26, BasinRadius + 0.05f, 0.15f)));
        // Steps of 80 degrees and a radius that grows from 1.1 to 1.5 avoid a regular pattern. The
        // smallest boulder reaches up to roughly 0.17 + 0.2 * 0.78 = 0.33, so it still shows above
        // the water at 0.27.
        var boulders = Shape.Many(5, i => Boulder(random, random.Between(0.2f, 0.32f)).Turned(i * 80)
            .At(OnCircle(i * 80 + 25, 1.1f + 0.1f * i, 0.17f)));
        return new Piece("Basin")
        {
            { Matt, Sand.Toned(0.8f), Lathe(32, (BasinRadius + 0.1f, 0), (BasinRadius + 0.04f, 0.32f), (BasinRadius, 0.33f),
                (BasinRadius - 0.45f, 0.2f), (0.8f, 0.03f), (0, 0.02f)) },
            { Matt, rim },
            { Matt, boulders },
            { Veil, Shade(4.9f, 4.9f) },
        };
    }

    /// <summary>Worn by water, and lying on its side.</summary>
    private static Shape Boulder(Random random, float radius)
    {
        // Offsets for the two waves below, so that each boulder has its bumps elsewhere. Both are
        // drawn before the tilt and the tone.
        var (one, other) = (random.NextSingle() * 6, random.NextSingle() * 6);
        // The factor stays between 0.77 and 1.13 of the radius. The tilt of 60 to 100 degrees lays
        // the lump on its side before it is flattened, so the flattening always acts on the
        // height.
        return Lump(12, way => radius * (0.95f + 0.09f * MathF.Sin(3 * way.X + one) + 0.09f * MathF.Sin(4 * way.Y + other)))
            .Turned(random.Between(60, 100), 0, 0).Scaled(1.1f, 0.78f, 0.95f).Tinted(Stone.Toned(random.Between(0.72f, 1)));
    }

    /// <summary>
    /// At the water level the wall of the basin has a radius of about 1.79. The disc reaches to
    /// 1.9, into the wall, so that no gap opens along the shore.
    /// </summary>
    private static Piece Water() => new("Basin water") { { Glaze, Color.Parse("#2F7480"), Disc(BasinRadius - 0.1f).At(0, WaterLevel, 0) } };

    /// <summary>For a spray at (0, 1.25, 0).</summary>
    private static Piece Nozzle() => new("Fountain")
    {
        { Matt, Linen, Lathe(20, (0.34f, 0), (0.2f, 0.2f), (0.13f, 0.45f), (0.12f, 0.9f), (0.3f, 1.08f), (0.34f, 1.2f), (0.28f, 1.2f),
            (0, 1.12f)) },
    };

    /// <summary>Its first part is painted in another colour than its second.</summary>
    private static Piece OldEngine()
    {
        // Built flat around the origin: a rim, six spokes and a hub. It is set upright and moved
        // beside the boiler only where it is added.
        var wheel = Shape.Join(
            Tube(28, 6, along => OnCircle(360 * along, 0.62f), _ => 0.055f),
            Shape.Many(6, i => Rod(default, OnCircle(i * 60, 0.62f), 0.035f, sides: 6)),
            Drum(0.11f, 0.2f, 0.02f, 16).At(0, -0.1f, 0));
        // Also built upright, then laid along x by a quarter turn. The points given twice keep the
        // barrel and its rounded ends from sharing a row of points.
        var boiler = Lathe(24, (0, 0), (0.4f, 0.03f), (0.48f, 0.12f), (0.48f, 0.12f), (0.48f, 1.5f), (0.48f, 1.5f), (0.4f, 1.59f),
            (0, 1.62f));
        // Starts at 1.3, inside the boiler, whose top is at 0.95 + 0.48 = 1.43, so the curved
        // joint is covered. The last points lead back down inside and close the opening.
        var chimney = Lathe(16, (0.11f, 1.3f), (0.11f, 2.2f), (0.11f, 2.2f), (0.2f, 2.32f), (0.2f, 2.4f), (0.14f, 2.4f), (0, 2.3f));
        // No colours are given here. All Matt shapes come before the Glaze ones, and the first and
        // second part of the summary rest on that order.
        return new Piece("Old engine")
        {
            { Matt, boiler.Turned(0, 0, 90).At(0.8f, 0.95f, 0) },
            { Matt, Shape.Many(3, i => Ring(0.49f, 0.025f, 24).Turned(0, 0, 90).At(-0.5f + i * 0.5f, 0.95f, 0)) },
            { Matt, chimney.At(0.5f, 0, 0) },
            { Matt, Box(0.5f, 0.42f, 0.5f).At(-0.45f, 1.5f, 0) },
            { Glaze, Box(2, 0.14f, 0.9f).At(0, 0.2f, 0) },
            { Glaze, Box(0.16f, 0.5f, 0.8f).Pair(0.6f).At(0, 0.45f, 0) },
            { Glaze, wheel.Turned(90, 0, 0).At(-0.45f, 0.95f, -0.62f) },
            { Glaze, Rod(new(-0.45f, 0.95f, -0.7f), new(-0.45f, 0.95f, 0.55f), 0.05f) },
            { Glaze, Rod(new(-0.2f, 1.4f, -0.62f), new(0.5f, 0.95f, -0.56f), 0.03f) },
            { Glaze, Rod(new(0.42f, 0.95f, -0.56f), new(0.95f, 0.95f, -0.56f), 0.12f, sides: 16) },
        };
    }

    /// <summary>Clear in the middle, with the light of a window at its upper edge.</summary>
    private static Picture Glass() => Textures.Paint(256, 96, place =>
    {
        // Y grows upwards. Between 0.18 and 0.5 both ramps are 0, which leaves the clear middle at
        // 0.35; the upper one adds up to 0.7 and the lower one up to 0.35.
        var shine = Scalars.SmoothStep((place.Y - 0.5f) * 2.2f) * 0.7f + Scalars.SmoothStep((0.18f - place.Y) * 5) * 0.35f;
        // At the upper edge the sum is 0.35 + 0.7 = 1.05, hence the clamp.
        return Color.White.WithAlpha(Math.Clamp(0.35f + shine, 0, 1));
    });

    private static Piece Campfire()
    {
        // The stones draw first and the embers go on with the same sequence, so a change to the
        // stones also changes the embers.
        var random = new Random(7);
        var stones = Shape.Many(11, i => Ball(random.Between(0.13f, 0.17f), 8).Scaled(1.15f, 0.8f, 1).Turned(i * 70)
            .Tinted(Stone.Toned(random.Between(0.65f, 0.95f))).At(OnCircle(i * 360f / 11, 0.66f, 0.06f)));
        // Each leaning log has its foot at 0.42 from the middle and its tip 150 degrees further
        // round at 0.07, so the logs pass the centre and cross near the top like the poles of a
        // tent.
        return new Piece("Campfire")
        {
            { Matt, stones },
            { Matt, Soil.Toned(0.55f), Lathe(16, (0.62f, 0.01f), (0.3f, 0.07f), (0, 0.09f)) },
            { Glow, Shape.Many(16, i => Ball(random.Between(0.03f, 0.06f), 6)
                .Tinted(Color.Lerp(Color.Parse("#B8320E"), Color.Parse("#FF9A3C"), random.NextSingle()))
                .At(OnCircle(i * 137.5f, 0.07f * MathF.Sqrt(i), 0.08f))) },
            { Wood, Bark, Shape.Many(6, i => Rod(OnCircle(i * 60, 0.42f, 0.06f), OnCircle(i * 60 + 150, 0.07f, 0.6f), 0.062f, 0.05f)) },
            { Wood, Bark, Rod(new(-0.5f, 0.12f, 0.22f), new(0.48f, 0.14f, 0.1f), 0.07f) },
            { Veil, Shade(1.9f, 1.9f) },
        };
    }

    /// <summary>On a mast of 3.4 m, shining down and forwards from (0, 3.3, 0.25).</summary>
    private static Piece Floodlight()
    {
        // Modelled around the origin with its mouth pointing down, so that the tilt of -20 degrees
        // turns it in place. Tilting it after the move to the mast would swing it away from there.
        var housing = Shape.Join(
            Lathe(20, (0, 0.3f), (0.08f, 0.28f), (0.11f, 0.2f), (0.11f, 0.2f), (0.17f, -0.04f), (0.17f, -0.04f), (0.15f, -0.04f))
                .Tinted(Iron.Toned(1.3f)),
            Ring(0.17f, 0.015f, 20).At(0, -0.04f, 0).Tinted(Honey));
        // The glowing ball repeats the tilt and nearly the place of the housing; change them
        // together, or the light leaves its mouth.
        return new Piece("Floodlight")
        {
            { Matt, Iron, Lathe(16, (0.26f, 0), (0.26f, 0.05f), (0.06f, 0.09f), (0.035f, 0.16f), (0.03f, 3.4f), (0, 3.42f)) },
            { Matt, Iron, Tube(6, 6, along => new(0, 3.25f + 0.25f * MathF.Sin(along * MathF.PI), 0.25f * along), _ => 0.02f) },
            { Glaze, housing.Turned(-20, 0, 0).At(0, 3.3f, 0.25f) },
            { Glow, Lamplight, Ball(0.1f, 12).Scaled(1, 0.5f, 1).Turned(-20, 0, 0).At(0, 3.31f, 0.25f) },
            { Veil, Shade(0.9f, 0.9f) },
        };
    }

    /// <summary>Of paper, around its middle.</summary>
    private static Piece Lantern() => new("Paper lantern")
    {
        {
            Glow, Lathe(20, (0.08f, -0.2f), (0.17f, -0.14f), (0.21f, 0), (0.17f, 0.14f), (0.08f, 0.2f))
                .Tinted(vertex => Color.Lerp(Lamplight, Color.Parse("#FF9F4A"), MathF.Abs(vertex.Place.Y) * 4))
        },
        { Matt, Walnut, Ring(0.08f, 0.012f, 16).At(0, 0.2f, 0) },
        { Matt, Walnut, Ring(0.08f, 0.012f, 16).At(0, -0.2f, 0) },
    };
}
