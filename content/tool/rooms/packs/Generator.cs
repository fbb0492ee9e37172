/*
 * Models a generator, its instrument panel and the parts that are handled apart from it. Round
 * things are made lying flat, with their axis along y, and Upright then tips them so that their
 * face looks towards -z. Layers on such a face are kept millimetres apart, as on the gauge, so
 * that they do not flicker through each other. Gauge, Sector and Needle share one scale, on which
 * 0 to 1 covers 240 degrees with 0.5 at the top; a change to it must be made in all three.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>The machine of the Workshop and its loose parts. All its faces look backwards, at whoever comes in.</summary>
internal static class Generator
{
    /// <summary>
    /// Oil fills the lower part of the oil glass, and Ready marks the green range of the gauge,
    /// from 0.55 to 0.8 of the scale.
    /// </summary>
    private static readonly Color Oil = Color.Parse("#C98A2B"), Ready = Color.Parse("#3FA66B");

    /// <summary>
    /// The oil glass is missing from this list because Body takes it in as part of itself. The
    /// flywheel, gauge, needle, can and plug are modelled around their own origin, so that they can
    /// be turned and placed separately.
    /// </summary>
    public static IEnumerable<Piece> Pieces() =>
        [Body(), Panel(), Flywheel(), Gauge(), Needle(), FuelCan(), SparkPlug(), PlaceMark()];

    /// <summary>
    /// Turns up into -z and +z into up. The chalk mark of the flywheel, made at y = 0.045 and z =
    /// 0.42, thus ends 0.42 above the axle and 0.045 in front of it.
    /// </summary>
    private static Shape Upright(Shape lying) => lying.Turned(-90, 0, 0);

    /// <summary>
    /// Stands on the ground at y = 0, with its long side along x. The places for the other parts
    /// are fixed here: the plug socket at x = 0.4 with its rim at 1.17, the neck of the tank at x =
    /// -0.22 with its rim at 1.22, and the bearing at x = -0.75 and a height of 0.68. Move one of
    /// them and whatever is placed there must follow.
    /// </summary>
    private static Piece Body()
    {
        // Cooling fins at heights from 0.86 to 1.08. They are 0.42 wide around a cylinder of 0.36,
        // so they stand out by 0.03 on all four sides.
        var fins = Shape.Many(5, i => Box(0.42f, 0.035f, 0.42f, 0.012f).At(0.4f, 0.86f + i * 0.055f, 0));
        // Shapes overlap on purpose where they join, and a band needs a slightly larger radius
        // than what it goes around: the rings of 0.3 show on the drum of 0.29. The exhaust leaves
        // sideways and ends upright, since 1.57 is about a quarter turn; it runs from x = -0.4 at
        // 0.6 high to x = -0.9 at 1.85. The oil glass is moved to z = -0.33 because the front of
        // the engine is at -0.31.
        return new Piece("Generator")
        {
            // A sledge of oak on four feet.
            { Wood, Walnut, Box(2.5f, 0.12f, 0.14f, 0.02f).At(0, 0.16f, 0.3f) },
            { Wood, Walnut, Box(2.5f, 0.12f, 0.14f, 0.02f).At(0, 0.16f, -0.3f) },
            { Matt, Iron, Drum(0.07f, 0.1f, 0.02f, 12).Pair(1.05f).At(0, 0, 0.3f) },
            { Matt, Iron, Drum(0.07f, 0.1f, 0.02f, 12).Pair(1.05f).At(0, 0, -0.3f) },
            // The engine with its cylinder, where the plug goes in.
            { Glaze, Teal, Box(1.15f, 0.6f, 0.62f, 0.08f).At(0.1f, 0.53f, 0) },
            { Glaze, Teal.Toned(0.85f), Box(0.36f, 0.34f, 0.36f, 0.03f).At(0.4f, 0.96f, 0) },
            { Matt, Stone, fins },
            { Glaze, Brass, Lathe(16, (0.09f, 1.12f), (0.09f, 1.17f), (0.05f, 1.17f), (0.05f, 1.13f)).At(0.4f, 0, 0) },
            // The tank, with a neck for the can.
            { Glaze, Honey, Box(0.66f, 0.3f, 0.5f, 0.12f).At(-0.22f, 1.02f, 0) },
            { Glaze, Brass, Lathe(16, (0.08f, 1.15f), (0.08f, 1.22f), (0.055f, 1.22f), (0.055f, 1.16f)).At(-0.22f, 0, 0) },
            { Matt, Iron, Shape.Many(2, i => Box(0.05f, 0.32f, 0.52f, 0.02f).At(-0.42f + i * 0.4f, 1.02f, 0)) },
            // What makes the current, and the pipe for the smoke.
            { Glaze, Clay, Drum(0.29f, 0.55f, 0.04f, 24).Turned(0, 0, 90).At(1.22f, 0.55f, 0) },
            { Matt, Iron, Shape.Many(4, i => Lathe(24, (0.3f, 0), (0.3f, 0.03f)).Turned(0, 0, 90).At(0.78f + i * 0.12f, 0.55f, 0)) },
            { Matt, Iron, Tube(12, 10,
                along => new Vector3(-0.4f - 0.5f * MathF.Sin(along * 1.57f), 0.6f + 1.25f * along * along, 0.38f), _ => 0.05f) },
            { Matt, Iron, Lathe(12, (0.05f, 0), (0.1f, 0.04f), (0.1f, 0.3f), (0.05f, 0.34f)).At(-0.9f, 1.35f, 0.38f) },
            // The bearing of the flywheel.
            { Matt, Iron, Box(0.16f, 0.5f, 0.3f, 0.03f).At(-0.75f, 0.45f, -0.1f) },
            { Glaze, Brass, Upright(Drum(0.06f, 0.22f, 0.015f, 16)).At(-0.75f, 0.68f, -0.2f) },
            { OilGlass(), shape => shape.At(0.1f, 0.55f, -0.33f) },
            { Veil, Shade(2.8f, 1.2f, 0.5f).At(0.1f, 0, 0) },
        };
    }

    /// <summary>The oil stands above the red mark.</summary>
    private static Piece OilGlass() => new("Oil glass")
    {
        { Matt, Chalk, Box(0.3f, 0.46f, 0.02f, 0.008f) },
        { Glaze, Oil, Rod(new(-0.04f, -0.18f, -0.03f), new(-0.04f, 0.1f, -0.03f), 0.045f, sides: 14) },
        { Glaze, Linen, Rod(new(-0.04f, 0.1f, -0.03f), new(-0.04f, 0.18f, -0.03f), 0.045f, sides: 14) },
        { Glaze, Brass, Shape.Many(2, i => Box(0.12f, 0.03f, 0.1f, 0.01f).At(-0.04f, i * 0.39f - 0.195f, -0.03f)) },
        { Glow, Color.Parse("#D8412F"), Box(0.2f, 0.014f, 0.1f).At(0, 0.02f, -0.04f) },
        { Matt, Iron, Shape.Many(7, i => Box(0.05f, 0.005f, 0.004f).At(0.09f, i * 0.05f - 0.15f, -0.012f)) },
    };

    /// <summary>Two posts with a board of 1.18 x 0.98 metres, whose face is at z = -0.04 around the height of 1.35.</summary>
    private static Piece Panel() => new("Panel")
    {
        { Wood, Walnut, Box(0.07f, 1.6f, 0.07f, 0.01f).At(0, 0.8f, 0.05f).Pair(0.5f) },
        { Wood, Oak, Box(1.26f, 1.06f, 0.06f, 0.02f).At(0, 1.35f, 0) },
        { Matt, Night, Box(1.18f, 0.98f, 0.02f, 0.01f).At(0, 1.35f, -0.03f) },
        { Veil, Shade(1.3f, 0.4f, 0.3f) },
    };

    /// <summary>Spokes around the origin.</summary>
    private static Piece Flywheel() => new("Flywheel")
    {
        { Glaze, Clay, Upright(Lathe(40, (0.38f, -0.05f), (0.46f, -0.05f), (0.46f, -0.05f), (0.46f, 0.05f), (0.46f, 0.05f),
            (0.38f, 0.05f), (0.38f, 0.05f), (0.38f, -0.05f))) },
        { Glaze, Clay.Toned(0.9f), Upright(Box(0.05f, 0.05f, 0.36f, 0.015f).At(0, 0, 0.21f).Around(6)) },
        { Glaze, Brass, Upright(Drum(0.08f, 0.14f, 0.02f, 16).At(0, -0.06f, 0)) },
        { Matt, Chalk, Upright(Box(0.07f, 0.02f, 0.05f).At(0, 0.045f, 0.42f)) },
    };

    /// <summary>Around its middle, with the range in which the engine starts in green.</summary>
    private static Piece Gauge() => new("Gauge")
    {
        { Glaze, Brass, Upright(Ring(0.19f, 0.016f, 40)) },
        { Matt, Chalk, Upright(Disc(0.185f, 40)) },
        { Matt, Rose, Upright(Sector(0, 1)).At(0, 0, -0.002f) },
        { Matt, Ready, Upright(Sector(0.55f, 0.8f)).At(0, 0, -0.004f) },
        { Matt, Iron, Upright(Shape.Many(11, i => Box(0.006f, 0.002f, 0.03f).At(0, 0.005f, 0.125f).Turned(i * 24 - 120))) },
    };

    /// <summary>The part of a scale from 0 to 1 which runs from -120 to 120 degrees.</summary>
    private static Shape Sector(float from, float to) =>
        Skin(24, 1, (side, row) => OnCircle(Scalars.Lerp(from, to, side / 24f) * 240 - 120, row == 0 ? 0.17f : 0.135f));

    /// <summary>
    /// Points straight up, at 0.5 on the scale; another value needs a turn of value * 240 - 120
    /// degrees around the origin. It reaches 0.135 from the middle, just to the inner edge of the
    /// coloured band, and 0.015 beyond the pivot on the other side.
    /// </summary>
    private static Piece Needle() => new("Needle")
    {
        { Glow, Color.Parse("#D8412F"), Upright(Box(0.012f, 0.004f, 0.15f).At(0, 0, 0.06f)) },
        { Matt, Iron, Upright(Disc(0.022f, 16).At(0, 0.004f, 0)) },
    };

    /// <summary>Both parts stand around their middle.</summary>
    private static Piece FuelCan() => new("Fuel can")
    {
        { Glaze, Color.Parse("#C9473A"), Box(0.3f, 0.32f, 0.18f, 0.04f).At(0, -0.03f, 0) },
        { Glaze, Color.Parse("#A83A30"), Shape.Many(2, i => Box(0.3f, 0.025f, 0.012f).Turned(0, 0, 45 - i * 90).At(0, -0.03f, 0.09f))
            .Around(2) },
        { Matt, Iron, Tube(12, 6, along => new Vector3(-0.09f + 0.18f * along, 0.12f + 0.07f * MathF.Sin(along * MathF.PI), 0),
            _ => 0.014f) },
        { Glaze, Brass, Lathe(10, (0.03f, 0.11f), (0.03f, 0.16f), (0, 0.17f)).At(0.11f, 0, 0) },
    };

    /// <summary>
    /// Stands around its middle, from about -0.18 to 0.2. The lathe with six sides makes the nut.
    /// The thread is six rings, each 0.016 high and 0.016 below the last, so they meet without
    /// gaps. At a radius of 0.036 it goes into the socket of 0.05 on the engine, while the nut of
    /// 0.07 stays on the rim.
    /// </summary>
    private static Piece SparkPlug() => new("Spark plug")
    {
        { Glaze, Chalk, Lathe(14, (0.045f, -0.02f), (0.045f, 0.05f), (0.036f, 0.06f), (0.04f, 0.08f), (0.03f, 0.1f), (0.026f, 0.16f)) },
        { Glaze, Brass, Lathe(10, (0.02f, 0.16f), (0.02f, 0.19f), (0, 0.2f)) },
        { Matt, Stone, Lathe(6, (0, -0.08f), (0.07f, -0.08f), (0.07f, -0.08f), (0.07f, -0.02f), (0.07f, -0.02f), (0, -0.02f)) },
        { Matt, Iron, Shape.Many(6, i => Lathe(12, (0.03f, -0.1f - i * 0.016f), (0.036f, -0.092f - i * 0.016f),
            (0.03f, -0.084f - i * 0.016f))) },
    };

    /// <summary>Where a part belongs.</summary>
    private static Piece PlaceMark() => new("Place mark")
    {
        { Glow, Color.Parse("#37D3BE"), Shape.Join(Ring(0.15f, 0.012f, 32), Ring(0.11f, 0.006f, 32)) },
    };
}
