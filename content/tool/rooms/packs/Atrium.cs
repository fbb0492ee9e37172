/*
 * Models the hall in metres, with the floor at height 0, the glass towards +x and +z, and solid
 * walls at -x and -z. Pieces lists the separate objects. Sideboard, Door, Glazing and Painting are
 * not among them: Hall, Windows and Pictures take them in with a move, so their shapes join the
 * larger piece. Each of these is built around its own origin. Walls, roof and frames are measured
 * from the same constants, which must be changed together.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>The hall: 20 by 15 metres, with glass towards the lake and the sun, and a glass roof over its middle.</summary>
internal sealed class Atrium() : ModelMaker("atrium")
{
    /// <summary>
    /// Side and End are half the inner width and depth. Bay must divide the glazed lengths: from
    /// GlassFrom to Side are 12.5 metres or 5 bays, and from -End to End are 15 metres or 6 bays,
    /// the numbers that Windows passes to Glazing.
    /// </summary>
    private const float Side = 10, End = 7.5f, Height = 4.6f, Thick = 0.4f, Bay = 2.5f;
    private const float GlassFrom = -2.5f, GlassTop = 4;

    /// <summary>
    /// The spread at the end adds the pieces of the surroundings to the same model.
    /// </summary>
    protected override IEnumerable<Piece> Pieces() =>
        [Hall(), Roof(), Windows(), Pictures(), Counter(), Planter(), Rugs(), Halo(), Terrace(), .. Lakeside.Pieces()];

    /// <summary>
    /// Walls stand outside the floor's edge, and the one at the back runs on by Thick at both ends
    /// to close the corners. Where there is glass, only a strip from GlassTop to Height is built.
    /// </summary>
    private static Piece Hall() => new("Hall")
    {
        { Planks, Oak, Flat(-Side, -End, Side, End, 0) },
        { Plaster, Chalk, Block(new(-Side - Thick, 0, -End), new(-Side, Height, End)) },
        { Plaster, Chalk, Block(new(-Side - Thick, 0, -End - Thick), new(Side + Thick, Height, -End)) },
        { Plaster, Chalk, Block(new(GlassFrom, GlassTop, End), new(Side + Thick, Height, End + Thick)) },
        { Plaster, Chalk, Block(new(Side, GlassTop, -End), new(Side + Thick, Height, End)) },
        { Plaster, Pine.Toned(1.3f), Block(new(-Side - Thick, 0, End), new(GlassFrom, Height, End + Thick)) },
        { Wood, Oak, Block(new(-Side, 0, -End), new(-Side + 0.025f, 0.14f, End)) },
        { Wood, Oak, Block(new(-Side, 0, -End), new(Side, 0.14f, -End + 0.025f)) },
        { Sideboard(), shape => shape.At(-6, 0, End - 0.25f) },
        { Door(), shape => shape.At(0, 0, -End) },
    };

    /// <summary>
    /// The sheet is upright and centred, so it is laid down and then moved to the middle of its
    /// bounds. Mapping comes last and uses the final places, so the picture runs on from one
    /// rectangle to a neighbour at the same coordinates.
    /// </summary>
    private static Shape Flat(float left, float back, float right, float front, float height) =>
        Sheet(right - left, front - back).Turned(-90, 0, 0).At((left + right) / 2, height, (back + front) / 2).MappedFromAbove();

    /// <summary>
    /// The front looks towards -z. Six doors of 0.785 stand 0.8 apart, and the darker body shows
    /// through the gaps of 0.015.
    /// </summary>
    private static Piece Sideboard() => new("Sideboard")
    {
        { Wood, Oak.Toned(0.6f), Box(4.76f, 0.42f, 0.42f).At(0, 0.36f, 0.02f) },
        { Wood, Oak, Shape.Many(6, i => Box(0.785f, 0.42f, 0.04f, 0.008f).At((i - 2.5f) * 0.8f, 0.36f, -0.21f)) },
        { Wood, Oak, Box(4.86f, 0.04f, 0.5f, 0.012f).At(0, 0.6f, 0) },
        { Veil, Shade(4.9f, 0.7f, 0.5f) },
    };

    /// <summary>
    /// Each layer reaches further towards +z than the one behind it: 0.06, 0.09, 0.105 and 0.15.
    /// Leaves of 1.1 at 0.56 to either side leave a gap of 0.02 between them.
    /// </summary>
    private static Piece Door() => new("Door")
    {
        { Wood, Walnut, Box(2.5f, 2.9f, 0.08f).At(0, 1.45f, 0.02f) },
        { Wood, Oak, Box(1.1f, 2.75f, 0.06f, 0.015f).At(0, 1.39f, 0.06f).Pair(0.56f) },
        { Wood, Oak.Toned(0.9f), Box(0.76f, 2.3f, 0.03f, 0.012f).At(0, 1.42f, 0.09f).Pair(0.6f) },
        { Matt, Iron, Box(0.03f, 0.6f, 0.06f, 0.012f).At(0, 1.15f, 0.12f).Pair(0.1f) },
    };

    private static Piece Roof()
    {
        // These bound the opening, 7.5 metres each way, which the four slabs below leave free. The
        // eaves reach 0.2 beyond the outer face of the walls.
        const float left = -2.5f, right = 5, back = -2.5f, front = 5, top = Height + 0.35f, eaves = 0.6f;
        // The large beams lie at z = -5, -2.5, 0, 2.5 and 5, and their tops go 2 millimetres into
        // the slabs. The five thin bars split the opening into six strips of 1.25.
        return new Piece("Roof")
        {
            { Matt, Chalk, Block(new(-Side - eaves, Height, -End - eaves), new(left, top, End + eaves)) },
            { Matt, Chalk, Block(new(right, Height, -End - eaves), new(Side + eaves, top, End + eaves)) },
            { Matt, Chalk, Block(new(left, Height, -End - eaves), new(right, top, back)) },
            { Matt, Chalk, Block(new(left, Height, front), new(right, top, End + eaves)) },
            { Wood, Oak, Shape.Many(5, i => Box(Side * 2, 0.36f, 0.18f).At(0, Height - 0.178f, (i - 2) * Bay)) },
            { Wood, Oak,
                Shape.Many(5, i => Box(0.1f, 0.2f, front - back).At(left + (i + 1) * Bay / 2, Height + 0.1f, (front + back) / 2)) },
        };
    }

    /// <summary>
    /// Glazing runs along +x, so the second one is turned to run from End back to -End. Curtains
    /// hang at the ends of the glass, 0.2 inside the room.
    /// </summary>
    private static Piece Windows() => new("Windows")
    {
        { Glazing(5), shape => shape.At(GlassFrom, 0, End + 0.1f) },
        { Glazing(6), shape => shape.Turned(90).At(Side + 0.1f, 0, End) },
        { Matt, Chalk, Curtain().At(GlassFrom + 0.1f, 0, End - 0.2f) },
        { Matt, Chalk, Curtain().At(Side - 1.2f, 0, End - 0.2f) },
        { Matt, Chalk, Curtain().Turned(90).At(Side - 0.2f, 0, -End + 1.2f) },
    };

    /// <summary>
    /// Frames along +x. The panes are left out: clean glass is not seen, and drawing it would cost half the picture again.
    /// </summary>
    private static Piece Glazing(int bays) => new("Glazing")
    {
        { Wood, Oak, Shape.Many(bays + 1, i => Box(0.13f, GlassTop, 0.26f).At(i * Bay, GlassTop / 2, 0)) },
        { Wood, Oak, Block(new(0, 0, -0.16f), new(bays * Bay, 0.3f, 0.16f)) },
        { Wood, Oak, Block(new(0, 3, -0.05f), new(bays * Bay, 3.08f, 0.05f)) },
        { Wood, Oak, Block(new(0, GlassTop - 0.1f, -0.12f), new(bays * Bay, GlassTop + 0.02f, 0.12f)) },
    };

    /// <summary>
    /// A fold takes 7 columns, so 42 columns give 6. The inner sine moves only the top row, which
    /// keeps the folds from being quite regular. The tint reads the depth before the curtain is
    /// turned or moved: folds towards -z, the room's side, are lighter.
    /// </summary>
    private static Shape Curtain() => Skin(42, 1, (column, row) =>
    {
        var fold = MathF.Sin(column * MathF.Tau / 7 + row * MathF.Sin(column * 0.3f)) * (0.07f - row * 0.02f);
        return new Vector3(1.1f - column * 1.1f / 42, row == 0 ? 0.04f : Height, fold);
    }).Tinted(vertex => Grey(0.97f - vertex.Place.Z));

    /// <summary>
    /// The last painting is stretched in width and height only. Its depth stays at 1 so that the
    /// paper layers keep their 2 millimetres of distance and do not flicker through each other.
    /// </summary>
    private static Piece Pictures() => new("Pictures")
    {
        { Painting(1, Honey, Rose, Clay, Pine), shape => shape.Turned(90).At(-Side, 2.1f, 0.9f) },
        { Painting(2, Clay, Sage, Teal, Night), shape => shape.Turned(90).At(-Side, 2.1f, 2.7f) },
        { Painting(3, Rose, Honey, Sage, Teal), shape => shape.Turned(90).At(-Side, 2.1f, 4.5f) },
        { Painting(4, Honey, Sage, Teal, Pine), shape => shape.Scaled(2.4f, 1.1f, 1).At(-5.5f, 2.2f, -End) },
    };

    /// <summary>A sun over hills, cut from coloured paper.</summary>
    private static Piece Painting(int seed, Color sun, params Color[] hills) => new("Painting")
    {
        { Wood, Walnut, Box(1.4f, 1.8f, 0.06f, 0.01f).At(0, 0, 0.02f) },
        { Matt, Chalk, Sheet(1.32f, 1.72f).At(0, 0, 0.052f) },
        { Matt, Linen, Sheet(1.1f, 1.5f).At(0, 0, 0.054f) },
        { Matt, sun, Disc(0.2f).Turned(90, 0, 0).At(Noise.Dice(seed) * 0.5f - 0.25f, 0.38f, 0.056f) },
        {
            Matt, Shape.Many(hills.Length, i => Skin(20, 1, (column, row) => new Vector3(column * 0.055f - 0.55f,
                row == 0 ? -0.75f : 0.1f - i * 0.28f + 0.12f * MathF.Sin(column * 0.22f + seed * 2 + i * 2.4f), 0.058f + i * 0.002f))
                    .Tinted(hills[i]))
        },
    };

    /// <summary>A coffee bar with its back to a wall.</summary>
    private static Piece Counter()
    {
        // The cable ends at Height - 2.5 within the lamp, and the lamp hangs at 2.5, so it meets
        // the ceiling exactly when the counter stands on the floor.
        var lamp = Lathe(16, (0.2f, 0), (0.17f, 0.12f), (0.04f, 0.22f), (0.01f, 0.26f), (0.01f, Height - 2.5f)).At(0, 2.5f, 0.2f);
        // Things rest on what is below them by their numbers: the worktop ends at 0.905 + 0.025 =
        // 0.93, where the machine's boxes begin, and the shelf ends at 1.725, where the vases
        // stand. The three glowing bulbs repeat the lamps' places at -1.4, 0 and 1.4.
        return new Piece("Counter")
        {
            { Plaster, Clay.Toned(1.05f), Box(5, 3.3f, 0.06f).At(0, 1.65f, -0.36f) },
            { Matt, Pine.Toned(0.6f), Box(4.5f, 0.88f, 0.62f).At(0, 0.44f, -0.02f) },
            { Matt, Pine.Toned(1.2f), Shape.Many(6, i => Box(0.735f, 0.76f, 0.04f, 0.01f).At((i - 2.5f) * 0.75f, 0.49f, 0.3f)) },
            { Glaze, Chalk, Box(4.6f, 0.05f, 0.74f, 0.015f).At(0, 0.905f, 0) },
            { Wood, Oak, Box(3.6f, 0.05f, 0.26f).At(0, 1.7f, -0.2f) },
            {
                Glaze, Shape.Many(7, i => Props.Vase.Scaled(0.6f + Noise.Dice(i) * 0.6f).At(i * 0.5f - 1.5f, 1.725f, -0.2f)
                    .Tinted(i % 3 == 1 ? Teal : Chalk))
            },
            { Glaze, Iron, Box(0.6f, 0.42f, 0.24f, 0.03f).At(1.3f, 1.14f, -0.15f) },
            { Glaze, Iron, Box(0.6f, 0.04f, 0.42f, 0.015f).At(1.3f, 0.95f, -0.05f) },
            { Glaze, Linen, Box(0.62f, 0.16f, 0.44f, 0.035f).At(1.3f, 1.3f, -0.05f) },
            { Matt, Honey, Shape.Join(lamp, lamp.Pair(1.4f)) },
            { Glow, Lamplight,
                Shape.Many(3, i => Lathe(16, (0, -0.07f), (0.12f, -0.05f), (0.19f, 0.005f)).At((i - 1) * 1.4f, 2.5f, 0.2f)) },
            { Veil, Shade(4.7f, 0.9f, 0.5f) },
        };
    }

    /// <summary>A round bench with a bed for a tree in it.</summary>
    private static Piece Planter()
    {
        // A fixed seed gives the same plants each time the model is made.
        var random = new Random(5);
        // In i / 9 * 36 the division is of whole numbers, so blades 0 to 8 share 0 degrees, 9 to
        // 17 share 36, and so on: ten tufts of nine. Each blade is tilted before it is moved, so
        // it leans from its own foot. The soil is wider than the seat's inner edge and leaves no
        // gap.
        return new Piece("Planter")
        {
            { Plaster, Chalk, Lathe(40, (1.1f, 0), (1.18f, 0.4f)) },
            {
                Wood, Walnut, Lathe(40, (1.1f, 0.39f), (1.26f, 0.39f), (1.28f, 0.42f), (1.26f, 0.45f), (0.82f, 0.45f), (0.8f, 0.39f))
                    .MappedFromAbove()
            },
            { Matt, Soil, Disc(0.85f).At(0, 0.4f, 0) },
            {
                Blades, Shape.Many(90, i => Herbs.Blade(random.Between(0.35f, 0.6f), 0.11f, 0.5f, 4)
                    .Turned(random.Between(-80, -45), random.Between(0, 360), 0).At(OnCircle(i / 9 * 36, 0.45f, 0.4f))
                    .Tinted(Color.Lerp(DarkLeaf, YoungLeaf, random.Between(0.1f, 0.7f))))
            },
            { Veil, Shade(2.3f, 2.3f, 0.4f) },
        };
    }

    private static Piece Rugs()
    {
        // Neighbouring bands share a radius and do not overlap, as they lie at the same height.
        var round = Shape.Join(Band(3.2f, 3.05f, Linen), Band(3.05f, 2.93f, Clay), Band(2.93f, 0, Linen));
        (float Width, Color Color)[] stripes = [(0.3f, Linen), (0.1f, Teal), (0.1f, Linen), (0.1f, Honey), (4, Linen)];
        // The lambda below moves this on from stripe to stripe. Arguments are evaluated from left
        // to right, so Flat gets the old x as its left edge and the new one as its right. The
        // edges are -2.6, -2.3, -2.2, -2.1 and -2, and the last stripe of 4 is cut at 0. The
        // stripes must be gone through just once, as Join does.
        var x = -2.6f;
        var half = Shape.Join(stripes.Select(stripe => Flat(x, -2.1f, x = MathF.Min(x + stripe.Width, 0), 2.1f, 0).Tinted(stripe.Color)));
        // Around(2) adds the half turned by 180 degrees, which makes a rug of 5.2 by 4.2. All rugs
        // lie 0.012 above the planks so that the two surfaces do not flicker.
        return new Piece("Rugs")
        {
            { Cloth, round.At(-5.8f, 0.012f, 2.8f) },
            { Cloth, half.Around(2).At(6.2f, 0.012f, 3.7f) },
            { Cloth, Shape.Join(Band(1.9f, 1.7f, Sage), Band(1.7f, 0, Linen)).At(-7.2f, 0.012f, -5) },
        };

        // With an inner radius of 0 the band closes to a full disc. It is mapped before it is
        // moved, so the weave is placed from the rug's own middle.
        static Shape Band(float outer, float inner, Color color) => Lathe(64, (outer, 0), (inner, 0)).MappedFromAbove().Tinted(color);
    }

    /// <summary>The ring of light over the table.</summary>
    private static Piece Halo() => new("Halo")
    {
        { Wood, Oak, Lathe(48, (1.26f, 3.5f), (1.26f, 3.62f), (1.14f, 3.62f), (1.14f, 3.5f)) },
        { Glow, Lamplight, Ring(1.2f, 0.055f, 48).At(0, 3.49f, 0) },
        { Matt, Stone, Rod(new(0, 3.6f, 1.2f), new(0, Height, 0.1f), 0.008f, sides: 4).Around(3) },
    };

    /// <summary>
    /// Two rectangles form an L outside the glass and meet at z = End without overlapping. They lie
    /// 0.03 below the floor inside.
    /// </summary>
    private static Piece Terrace() => new("Terrace")
    {
        { Paving, Sand, Flat(-Side, End, Side + 2.4f, End + 2.5f, -0.03f) },
        { Paving, Sand, Flat(Side, -End - 1, Side + 2.4f, End, -0.03f) },
    };
}
