/*
 * Builds a furnished hall with a meadow and trees before its window. Make lets the ModelMaker base
 * do its work and then has TrainingSounds save into the same folder. Pieces creates one Land,
 * which the meadow and the woods share so that both follow the same ground. The building rests on
 * a few constants: RoofAt gives walls and posts their height, Slope tilts the roof and its
 * trusses, and OnWire places wires, sockets and bulbs. The furniture is modelled around its own
 * origin, and seeded random numbers keep its variety the same on every run.
 */
using System.Numerics;
using Kovra.ContentTool.Media;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>A wooden hall under a gable, 12 by 10.5 metres, with its window towards +z and its door towards -z.</summary>
internal sealed class Workshop() : ModelMaker("workshop")
{
    /// <summary>
    /// Side is half the width, measured from the middle, while Back and Front are places along z.
    /// Eaves is the height of the roof above the side walls and Ridge its height above x = 0.
    /// </summary>
    private const float Side = 6, Back = -5, Front = 5.5f, Eaves = 3.3f, Ridge = 5.1f, Depth = Front - Back;
    /// <summary>
    /// Window is half the width of the opening in the front wall, and Sill the height of its lower
    /// edge.
    /// </summary>
    private const float Window = 4.5f, Sill = 0.35f;

    /// <summary>
    /// In degrees, as Turned expects: a rise of 1.8 over 6 gives about 16.7. Where a cosine is
    /// needed it is turned back into radians.
    /// </summary>
    private static readonly float Slope = MathF.Atan2(Ridge - Eaves, Side) * Rotation.ToDegrees;

    public override string[] Sources => [.. base.Sources, "tool/media"];
    public override string Program => "flite";

    public override void Make(string folder)
    {
        base.Make(folder);
        TrainingSounds.Save(folder);
    }

    protected override IEnumerable<Piece> Pieces()
    {
        // Up to 12 metres from the middle the ground is flat at -0.15, so it stays below the floor
        // at 0 and cannot come through it. From there the hills rise and reach their full height
        // at 45 metres.
        var land = new Land(place => Noise.Clouds(place.X / 16, place.Z / 16, 2) * 7 * Land.Rise(12, 45, place.Length()) - 0.15f);
        // The condition keeps the trees to the side that the window looks out on.
        return
        [
            Hall(), Roof(), Workbench(), Tools(), FlowerTable(), Garland(), Bulbs(0), Bulbs(1), Bulbs(2), BoardFrame(), Clipboard(),
            Arrow(),
            .. Generator.Pieces(), Meadow(land), .. land.Woods(26, place => place.Z > 0),
        ];
    }

    /// <summary>
    /// The underside of the roof: 5.1 in the middle, 3.75 at the edge of the window and 3.3 at the
    /// side walls. It is the same on both sides, so walls may be turned around without a change in
    /// height.
    /// </summary>
    private static float RoofAt(float x) => Scalars.Lerp(Ridge, Eaves, MathF.Abs(x) / Side);

    /// <summary>
    /// The front wall is only two strips beside the window. A half turn makes them face inwards and
    /// swaps their sides, so the gable from 4.5 to 6 ends up at -6 to -4.5. The seven posts stand
    /// 1.5 apart from -4.5 to 4.5 and so frame the opening too.
    /// </summary>
    private static Piece Hall() => new("Hall")
    {
        { Planks, Oak, Sheet(Side * 2, Depth).Turned(-90, 0, 0).At(0, 0, (Back + Front) / 2).MappedFromAbove() },
        { Plaster, Pine.Toned(1.35f), Block(new(-Side - 0.3f, 0, Back), new(-Side, Eaves, Front)) },
        { Plaster, Chalk, Block(new(Side, 0, Back), new(Side + 0.3f, Eaves, Front)) },
        { Plaster, Chalk, Gable(-Side, Side, 0).At(0, 0, Back) },
        // The gable alone is a sheet, round which the sky would light the corners.
        { Plaster, Chalk, Block(new(-Side - 0.3f, 0, Back - 0.6f), new(Side + 0.3f, Eaves, Back - 0.02f)) },
        { Plaster, Chalk, Gable(Window, Side, 0).Turned(180).At(0, 0, Front) },
        { Plaster, Chalk, Gable(-Side, -Window, 0).Turned(180).At(0, 0, Front) },
        { Wood, Oak, Block(new(-Window, 0, Front - 0.1f), new(Window, Sill, Front + 0.2f)) },
        { Wood, Oak, Shape.Many(7, i => Post(i * 1.5f - Window)) },
        { Wood, Oak, Block(new(-Window, 2.75f, Front), new(Window, 2.85f, Front + 0.1f)) },
        { Wood, Walnut, Box(0.03f, 0.16f, Depth).At(0, 0.08f, (Back + Front) / 2).Pair(Side - 0.015f) },
        { Wood, Walnut, Box(Side * 2, 0.16f, 0.03f).At(0, 0.08f, Back + 0.015f) },
        { Door(), shape => shape.At(0, 0, Back) },
        { Cloth, Honey, Shape.Join(Band(2.55f, 2.47f), Band(2.4f, 2.37f)).At(0.2f, 0.012f, 2.9f) },
    };

    /// <summary>A wall that reaches up to the roof, facing +z.</summary>
    private static Shape Gable(float left, float right, float bottom)
    {
        // A corner below the ridge, or the roof would be cut off there.
        float[] columns = left < 0 && right > 0 ? [left, 0, right] : [left, right];
        // Row 0 is the bottom and row 1 the edge at the roof. The back wall gets tops of 3.3, 5.1
        // and 3.3; a strip beside the window needs just two, 3.75 and 3.3, as the roof is straight
        // between them.
        return Skin(columns.Length - 1, 1, (column, row) => new Vector3(columns[column], row == 0 ? bottom : RoofAt(columns[column]), 0));
    }

    /// <summary>
    /// Goes 0.1 into the roof so that no light shows above it. On its lower side that is about
    /// 0.118 above the underside, still less than the 0.125 that the boards measure upright.
    /// </summary>
    private static Shape Post(float x) => Block(new(x - 0.06f, 0, Front - 0.05f), new(x + 0.06f, RoofAt(x) + 0.1f, Front + 0.15f));

    /// <summary>
    /// The points run inwards, which makes the ring face up; the other way round it would face the
    /// floor.
    /// </summary>
    private static Shape Band(float outer, float inner) => Lathe(64, (outer, 0), (inner, 0)).MappedFromAbove();

    /// <summary>
    /// Eight boards at steps of 0.21 make up the 1.68 of the two crossbars. Each is 0.205 wide,
    /// which leaves a dark joint of 0.005. The layers come forward along z, so the handle is the
    /// outermost.
    /// </summary>
    private static Piece Door() => new("Door")
    {
        { Wood, Walnut, Box(1.9f, 2.5f, 0.08f).At(0, 1.25f, 0.02f) },
        { Wood, Clay, Shape.Many(8, i => Box(0.205f, 2.35f, 0.05f, 0.01f).At((i - 3.5f) * 0.21f, 1.18f, 0.06f)) },
        { Wood, Clay.Toned(0.85f), Box(1.68f, 0.16f, 0.05f, 0.01f).At(0, 0.4f, 0.1f) },
        { Wood, Clay.Toned(0.85f), Box(1.68f, 0.16f, 0.05f, 0.01f).At(0, 1.95f, 0.1f) },
        { Matt, Iron, Ring(0.07f, 0.012f, 16).Turned(90, 0, 0).At(0.62f, 1.1f, 0.13f) },
    };

    /// <summary>Boards on beams, with a skylight on the side of the sun.</summary>
    private static Piece Roof()
    {
        // How far the roof reaches beyond the walls: 0.7 at the sides, 0.4 at the back and 0.9 in
        // front.
        const float outer = Side + 0.7f, back = Back - 0.4f, front = Front + 0.9f, thick = 0.12f;
        // The length along the slope that covers 6.7 metres seen from above, about 7.
        var slope = outer / MathF.Cos(Slope * Rotation.ToRadians);
        // Built level with its upper edge at the origin, so that the turn leaves this edge in
        // place and lowers the other by about 2 metres. Only then is it raised to the ridge.
        var left = Block(new(-slope, 0, back), new(0, thick, front)).Turned(0, 0, Slope);
        // Two strips over the full length and two short blocks between them leave the skylight
        // open, from 1.2 to 4.2 down the slope and from -2 to 3 along z.
        Shape[] right =
        [
            Block(new(0, 0, back), new(1.2f, thick, front)), Block(new(4.2f, 0, back), new(slope, thick, front)),
            Block(new(1.2f, 0, back), new(4.2f, thick, -2)), Block(new(1.2f, 0, 3), new(4.2f, thick, front)),
        ];
        // At z = -2, -0.33, 1.33 and 3, so the outer two cover the ends of the skylight. They are
        // 3.1 long for an opening of 3, which lets each end rest 0.05 in the boards.
        var bars = Shape.Many(4, i => Box(3.1f, 0.16f, 0.06f).At(2.7f, 0, i * 5 / 3f - 2));
        return new Piece("Roof")
        {
            { Wood, Oak.Toned(1.1f), Shape.Join([left, .. right.Select(Lean)]).At(0, Ridge, 0) },
            { Wood, Oak, Lean(bars).At(0, Ridge, 0) },
            { Wood, Oak.Toned(0.9f), Shape.Many(4, i => Truss().At(0, 0, Back + 1.4f + i * 2.6f)) },
            { Wood, Oak.Toned(0.9f), Box(0.16f, 0.22f, Depth).At(0, Ridge - 0.1f, (Back + Front) / 2) },
        };

        // Falls towards +x, the mirror of the left side. Boards and bars go through it alike, so
        // the bars stay in the plane of the skylight.
        static Shape Lean(Shape shape) => shape.Turned(0, 0, -Slope);
    }

    private static Shape Truss()
    {
        // The length along the slope from wall to ridge, about 6.26.
        var rafter = Box(Side / MathF.Cos(Slope * Rotation.ToRadians), 0.18f, 0.14f);
        // Each rafter is centred halfway between wall and ridge. Lowered by 0.08, with half its
        // thickness being 0.09, it still reaches a little into the boards above, so no gap is
        // left.
        return Shape.Join(
            Box(Side * 2, 0.2f, 0.14f).At(0, Eaves, 0),
            Box(0.14f, Ridge - Eaves, 0.12f).At(0, (Ridge + Eaves) / 2, 0),
            rafter.Turned(0, 0, Slope).At(-Side / 2, (Ridge + Eaves) / 2 - 0.08f, 0),
            rafter.Turned(0, 0, -Slope).At(Side / 2, (Ridge + Eaves) / 2 - 0.08f, 0));
    }

    /// <summary>With its back to a wall, facing +z. Its top is 0.92 m high.</summary>
    private static Piece Workbench()
    {
        // The boxes on the shelf draw their heights and colours first and the pencils after them,
        // so another box also changes the pencils.
        var random = new Random(7);
        // What lies on the bench starts from its top at 0.88 + 0.04 = 0.92. The plan floats 0.001
        // above that and its lines rise above the paper, since faces in one plane would flicker.
        return new Piece("Workbench")
        {
            { Wood, Oak, Box(3.4f, 0.08f, 0.72f, 0.015f).At(0, 0.88f, 0) },
            { Wood, Walnut, Box(0.1f, 0.84f, 0.1f).At(0, 0.42f, 0.28f).Pair(1.6f) },
            { Wood, Walnut, Box(0.1f, 0.84f, 0.1f).At(0, 0.42f, -0.28f).Pair(1.6f) },
            { Wood, Walnut, Box(3.2f, 0.04f, 0.6f).At(0, 0.3f, 0) },
            { Wood, Oak.Toned(0.9f), Shape.Many(3, i => Box(0.6f, 0.2f, 0.05f, 0.01f).At(0.95f - i * 0.64f, 0.73f, 0.33f)) },
            { Matt, Iron, Shape.Many(3, i => Box(0.16f, 0.025f, 0.03f).At(0.95f - i * 0.64f, 0.75f, 0.37f)) },
            {
                Matt, Shape.Many(5, i => Box(0.42f, random.Between(0.2f, 0.34f), 0.4f, 0.02f).At(i * 0.6f - 1.2f, 0.46f, 0)
                    .Tinted(random.OneOf(Teal, Honey, Clay, Sage, Linen)))
            },
            // A vice, a pot of pencils and a plan.
            { Matt, Teal.Toned(0.9f), Shape.Join(Box(0.2f, 0.16f, 0.1f, 0.02f).At(-1.35f, 1, 0.3f), Box(0.2f, 0.12f, 0.06f, 0.02f)
                .At(-1.35f, 1, 0.44f)) },
            { Matt, Stone, Rod(new(-1.35f, 0.96f, 0.25f), new(-1.35f, 0.96f, 0.56f), 0.02f) },
            { Glaze, Chalk, Lathe(12, (0.05f, 0), (0.06f, 0.14f), (0.05f, 0.14f), (0.045f, 0.02f)).At(1.45f, 0.92f, -0.2f) },
            { Matt, Shape.Many(5, i => Rod(default, OnCircle(i * 72, 0.05f, 0.24f), 0.007f, sides: 5).At(1.45f, 0.94f, -0.2f)
                .Tinted(random.OneOf(Clay, Honey, Teal))) },
            { Matt, Chalk, Box(0.7f, 0.004f, 0.46f).Turned(8).At(0.75f, 0.923f, 0.02f) },
            { Matt, Teal, Shape.Many(4, i => Box(0.5f - i * 0.08f, 0.004f, 0.01f).At(0.75f, 0.926f, 0.14f - i * 0.08f)) },
            { Veil, Shade(3.5f, 0.9f, 0.5f) },
        };
    }

    /// <summary>A board of tools on a wall, around its middle, facing +z.</summary>
    private static Piece Tools()
    {
        // Hammer, saw and spanner are pieces of their own around the origin. They are added to the
        // board several times, each time with a function that scales and places their shapes.
        var hammer = new Piece("Hammer")
        {
            { Wood, Oak, Box(0.035f, 0.34f, 0.03f, 0.01f) },
            { Matt, Iron, Box(0.17f, 0.055f, 0.05f, 0.012f).At(0, 0.18f, 0) },
        };
        // The blade is a single sheet that narrows from 0.13 at the handle to 0.06 at the tip; its
        // lower edge stays level at -0.05.
        var saw = new Piece("Saw")
        {
            { Glaze, Stone, Skin(1, 1, (column, row) => new Vector3(column * 0.5f - 0.25f, row * (0.13f - column * 0.07f) - 0.05f,
                0.01f)) },
            { Wood, Clay, Box(0.1f, 0.14f, 0.03f, 0.015f).At(-0.29f, 0.01f, 0) },
        };
        var spanner = new Piece("Spanner")
        {
            { Glaze, Stone, Box(0.03f, 0.26f, 0.012f, 0.005f) },
            { Glaze, Stone, Ring(0.032f, 0.011f, 12).Turned(90, 0, 0).At(0, 0.15f, 0) },
            { Glaze, Stone, Ring(0.025f, 0.009f, 12).Turned(90, 0, 0).At(0, -0.14f, 0) },
        };
        // In these functions the scaling comes before the move; the other way round it would
        // shrink the distance from the middle of the board as well.
        var tools = new Piece("Tools")
        {
            { Wood, Walnut, Box(3.3f, 1.2f, 0.04f, 0.01f) },
            { Wood, Linen, Box(3.2f, 1.1f, 0.02f).At(0, 0, 0.02f) },
            { hammer, shape => shape.At(-1.35f, 0.1f, 0.06f) },
            { hammer, shape => shape.Scaled(0.8f).At(-1.08f, 0.13f, 0.06f) },
            { saw, shape => shape.At(-0.52f, 0.26f, 0.05f) },
            { saw, shape => shape.Scaled(0.8f).At(-0.55f, -0.02f, 0.05f) },
            { Wood, Oak, Box(1, 0.04f, 0.14f).At(-0.95f, -0.42f, 0.09f) },
        };
        // Six sizes from 1.15 down to 0.6, each a little further right and lower than the one
        // before.
        for (var i = 0; i < 6; i++) tools.Add(spanner, shape => shape.Scaled(1.15f - i * 0.11f)
            .At(0.1f + i * 0.13f, 0.24f - i * 0.015f, 0.05f));
        for (var i = 0; i < 6; i++)
        {
            // A screwdriver: the handle ends at -0.1 - 0.06 = -0.16, which is where the blade
            // below begins.
            var handle = Lathe(8, (0.012f, -0.06f), (0.022f, 0), (0.018f, 0.07f), (0, 0.08f)).At(0.1f + i * 0.12f, -0.1f, 0.07f);
            tools.Add(Glaze, i % 2 == 0 ? Honey : Teal, handle);
            tools.Add(Matt, Iron, Rod(new(0.1f + i * 0.12f, -0.16f, 0.07f), new(0.1f + i * 0.12f, -0.32f, 0.07f), 0.006f, sides: 5));
        }
        // Three rings that get smaller from 0.11 to 0.09 on their way down to the right.
        for (var i = 0; i < 3; i++)
            tools.Add(Matt, i == 1 ? Honey : Clay, Ring(0.11f - i * 0.01f, 0.022f, 20).Turned(90, 0, 0)
                .At(1.12f + i * 0.12f, 0.3f - i * 0.3f, 0.06f));
        // The vase has its base at its origin, so -0.4, the top of the shelf, is the height to put
        // it at, whatever its scale.
        for (var i = 0; i < 4; i++)
            tools.Add(Glaze, Props.Vase.Scaled(0.5f).Tinted(i % 2 == 0 ? Teal : Chalk).At(-1.32f + i * 0.24f, -0.4f, 0.09f));
        return tools;
    }

    /// <summary>Its top is 0.8 m high. The flowers leave room at the left.</summary>
    private static Piece FlowerTable()
    {
        // The four boards lie 0.15 apart around the middle and are 0.145 wide, so narrow gaps show
        // between them.
        var (table, random) = (new Piece("Flower table")
        {
            { Wood, Oak, Shape.Many(4, i => Box(2.2f, 0.045f, 0.145f, 0.01f).At(0, 0.78f, i * 0.15f - 0.225f)) },
            { Wood, Walnut, Rod(new(1, 0, 0.24f), new(0.95f, 0.77f, 0.2f), 0.025f, 0.035f).Around(2) },
            { Wood, Walnut, Rod(new(-1, 0, 0.24f), new(-0.95f, 0.77f, 0.2f), 0.025f, 0.035f).Around(2) },
            { Veil, Shade(2.3f, 0.8f, 0.4f) },
        }, new Random(4));
        for (var i = 0; i < 5; i++)
        {
            // From 0.92 to -0.12 along the table, with every other pot further forward. Beyond the
            // last one the table stays free.
            var place = new Vector3(0.92f - i * 0.26f, 0.8f, i % 2 * 0.16f - 0.12f);
            // Drawn before the plant, which goes on with the same random numbers.
            var size = random.Between(0.85f, 1.1f);
            table.Add(Matt, i % 2 == 0 ? Clay : Chalk, Lathe(14, (0.06f, 0), (0.085f, 0.13f), (0.095f, 0.13f), (0.095f, 0.16f),
                (0.08f, 0.16f), (0, 0.14f)).Scaled(size).At(place));
            // The earth in a pot is at 0.14 of its unscaled height, so the plant is raised by 0.14
            // times the size of the pot and neither floats nor sinks.
            table.Add(Blades, Herbs.Border(random, new Vector3(i * 3, 0, i)).Scaled(0.6f).At(place + new Vector3(0, 0.14f * size, 0)));
        }
        return table;
    }

    /// <summary>
    /// A parabola between the side walls: 3.15 high at both ends and 2.6 in the middle. The wires
    /// 0, 1 and 2 hang at z = -2.4, 0.2 and 2.8.
    /// </summary>
    private static Vector3 OnWire(int wire, float along) =>
        new(Scalars.Lerp(-Side, Side, along), Eaves - 0.15f - 0.55f * (1 - MathF.Pow(along * 2 - 1, 2)), wire * 2.6f - 2.4f);

    /// <summary>
    /// The 36 sockets are counted through all wires, twelve to each: number 17 is on wire 1 at 5.5
    /// / 12. Bulbs uses the same places, and its glass begins at -0.07, where the socket ends.
    /// Change both together.
    /// </summary>
    private static Piece Garland() => new("Garland")
    {
        { Matt, Iron, Shape.Many(3, wire => Tube(24, 4, along => OnWire(wire, along), _ => 0.008f)) },
        { Matt, Iron, Shape.Many(36, i => Lathe(6, (0.022f, -0.07f), (0.018f, 0)).At(OnWire(i / 12, (i % 12 + 0.5f) / 12))) },
    };

    /// <summary>White, so that whoever switches them on chooses the colour.</summary>
    private static Piece Bulbs(int wire) => new($"Bulbs {wire + 1}")
    {
        {
            Glow, Shape.Many(12, i => Lathe(8, (0, -0.19f), (0.035f, -0.17f), (0.048f, -0.13f), (0.022f, -0.07f))
                .At(OnWire(wire, (i + 0.5f) / 12)))
        },
    };

    /// <summary>An easel for a sheet of 1.5 x 1.8 metres, which stands around (0, 1.5, 0) and faces backwards.</summary>
    private static Piece BoardFrame() => new("Board frame")
    {
        { Wood, Oak, Box(1.62f, 1.92f, 0.04f, 0.012f).At(0, 1.5f, 0.03f) },
        { Wood, Walnut, Rod(new(0, -0.02f, 0.09f), new(0, 2.6f, 0.09f), 0.028f).Pair(0.62f) },
        { Wood, Walnut, Rod(new(0, -0.02f, 0.75f), new(0, 2.5f, 0.12f), 0.028f) },
        { Wood, Walnut, Box(1.5f, 0.05f, 0.16f, 0.01f).At(0, 0.52f, -0.02f) },
        { Veil, Shade(1.5f, 0.9f, 0.3f).At(0, 0, 0.3f) },
    };

    /// <summary>For a sheet of 0.3 x 0.36 metres around its middle. Its face looks forward.</summary>
    private static Piece Clipboard() => new("Clipboard")
    {
        { Wood, Walnut, Box(0.33f, 0.42f, 0.012f, 0.005f).At(0, 0.015f, -0.01f) },
        { Glaze, Stone, Box(0.12f, 0.035f, 0.02f, 0.008f).At(0, 0.205f, 0.002f) },
    };

    /// <summary>Its tip is at the origin.</summary>
    private static Piece Arrow() => new("Arrow")
    {
        { Glow, Color.Parse("#37D3BE"), Lathe(16, (0, 0), (0.1f, 0.16f), (0.1f, 0.16f), (0.04f, 0.16f), (0.04f, 0.16f), (0.04f, 0.32f),
            (0, 0.32f)) },
    };

    private static Piece Meadow(Land land)
    {
        // The border alone draws from it, so the ground does not depend on the seed.
        var random = new Random(3);
        // Ring 0 is at the far end of the land, and each further one lies 2.4 metres nearer to the
        // hall.
        var ground = land.Ground(72, 24, (angle, ring) => OnCircle(angle, Land.Reach - ring * 2.4f));
        var border = Shape.Many(110, i =>
        {
            // A strip close outside the window, from z = 6.2 to 7.3. Land.On sets the plant on the
            // ground, which is flat and at -0.15 here.
            var place = land.On(new Vector3(random.Between(-5, 5), 0, random.Between(Front + 0.7f, Front + 1.8f)));
            // The plant is built around the origin, though it is told its place, and has to be
            // moved there afterwards.
            return Herbs.Border(random, place).At(place);
        });
        // The grass is coloured by the place of each point on the finished ground, while the
        // plants bring their own colours.
        return new Piece("Meadow") { { Grass, ground.Tinted(vertex => Land.GrassAt(vertex.Place)) }, { Blades, border } };
    }
}
