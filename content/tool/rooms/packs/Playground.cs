/*
 * Makes the ground of the fairground with its paths, waters and fence, and adds the pieces of
 * Fairground, Course and Towers. FromWater is the shared measure: the height of the land, the sand
 * at the edges, the colour of the water and the tufts on the banks depend on it. The sheets in
 * Water are placed by numbers of their own, so whoever moves a pond must change both. Static
 * fields are initialised from top to bottom, so the named places must stay above Ways and Squares,
 * and those above Walks.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>A fairground among hills. People arrive in the south, at -z, with the ferris wheel before them.</summary>
internal sealed class Playground() : ModelMaker("playground")
{
    /// <summary>
    /// The fence, the border, the tufts and a ring of the ground use this radius, and the hills
    /// begin 2 metres outside it.
    /// </summary>
    private const float FenceRadius = 23, WaterLevel = -0.14f;

    private static readonly Vector3 Arrival = new(0, 0, -16), Square = new(0, 0, -2.5f);
    private static readonly Vector3 Fire = new(-5.6f, 0, -9.6f), Grove = new(-9, 0, 16.6f);

    /// <summary>Each is a bow from its first point to its last, drawn towards those between.</summary>
    private static readonly Vector3[][] Ways =
    [
        [Arrival, Square, new(0, 0, 9.4f)],
        [Arrival, new(-7, 0, -17), new(-13, 0, -16), new(-13, 0, -12.8f)],
        [Arrival, new(8, 0, -17), new(13, 0, -15), new(13, 0, -10.2f)],
        [Square, new(6, 0, -1), new(6.5f, 0, 4), new(7.5f, 0, 9)],
        [Square, new(-7, 0, 0), new(-8.6f, 0, 6), Grove],
        [new(-3.5f, 0, -14), Fire],
    ];

    private static readonly (Vector3 Middle, float Radius)[] Squares =
        [(Arrival, 4.4f), (Square, 4.2f), (Fire, 2.8f), (Grove, 3), (new(13, 0, -9), 2), (new(8.6f, 0, -18.2f), 1.9f)];

    private static readonly Walks Walks = new(2.4f, Ways, Squares);

    private readonly Land _land = new(HeightAt);

    protected override IEnumerable<Piece> Pieces() =>
    [
        Ground(), Walks.Pave(), Water(), Tufts(), Fence(), Border(),
        .. Fairground.Pieces(), .. Course.Pieces(), .. Towers.Pieces(),
        .. _land.Woods(33, _ => true),
    ];

    /// <summary>Metres from the edge of the nearest water; less than 0 within it.</summary>
    private static float FromWater(Vector3 place)
    {
        var pond = (place - new Vector3(13, 0, 1.5f)) with { Y = 0 };
        var around = MathF.Atan2(pond.X, pond.Z);
        // A circle of 4.1 metres with three gentle bulges of 0.35. The 3 must stay a whole number
        // for the outline to close.
        var toPond = pond.Length() - 4.1f - 0.35f * MathF.Sin(around * 3 + 1);
        // Distance to a box of 4.8 by 15.2 metres; taking off 1.6 below widens it to 8 by 18.4
        // with round corners. At x = -8 and z = 0.6 this gives 5 - 2.4 = 2.6, so the water is 1
        // metre away.
        var moat = Vector3.Max(Vector3.Abs(place - new Vector3(-13, 0, 0.6f)) - new Vector3(2.4f, 9, 7.6f), default);
        return MathF.Min(toPond, (moat with { Y = 0 }).Length() - 1.6f);
    }

    /// <summary>Both waters are knee deep with gentle banks: whoever falls in can walk out.</summary>
    private static float HeightAt(Vector3 place) =>
        -0.42f * Land.Rise(0.5f, -0.8f, FromWater(place))
        + Noise.Clouds(place.X / 15, place.Z / 15, 2) * 7 * Land.Rise(FenceRadius + 2, 54, place.Length());

    private Piece Ground()
    {
        const int inner = 29, outer = 14;
        // Rings 0 to 13 come in from the horizon, ring 14 lies right at the fence, and ring 43 is
        // the middle, where the factor reaches 0.
        var ground = _land.Ground(104, inner + outer + 1, (angle, ring) => OnCircle(angle, ring < outer
            ? Scalars.Lerp(Land.Reach, FenceRadius, ring / (float)outer)
            : FenceRadius * (1 - (ring - outer) / (float)inner)));
        return new Piece("Ground") { { Grass, ground.Tinted(vertex => ColorAt(vertex.Place)) } };

        static Color ColorAt(Vector3 place) => Color.Lerp(Sand.Toned(0.75f), Land.GrassAt(place), Land.Rise(0, 0.7f, FromWater(place)));
    }

    private static Piece Water()
    {
        var (deep, shallow) = (Color.Parse("#2F7480"), Color.Parse("#6C9C84"));
        var pond = Lathe(40, (5.2f, 0), (3, 0), (0, 0)).At(13, WaterLevel, 1.5f);
        // Reaches from x = -8.6 to -17.4 and from z = -9.2 to 10.4, a little past the water's
        // edge, so that the banks hide its border. It is cut into cells because the colour is set
        // at the corners.
        var moat = Skin(8, 20, (column, row) => new Vector3(-8.6f - column * 1.1f, WaterLevel, row * 0.98f - 9.2f));
        return new Piece("Water")
        {
            { Glaze, Shape.Join(pond, moat).Tinted(vertex => Color.Lerp(deep, shallow, Land.Rise(-1.3f, 0.3f, FromWater(vertex.Place)))) },
        };
    }

    /// <summary>What the mower misses, along the paths.</summary>
    private static Piece Tufts()
    {
        var random = new Random(9);
        // The square root spreads the places evenly over the area. Those kept lie on a narrow
        // strip along the water or just beside the paving, where the distance is above 0.
        var places = Enumerable.Range(0, 7000).Select(_ => OnCircle(random.Between(0, 360), FenceRadius * MathF.Sqrt(random.NextSingle())))
            .Where(place => FromWater(place) is > 0.5f and < 0.9f || Walks.DistanceTo(place) is > 0 and < 0.25f);
        var tufts = places.Select(place => Herbs.Tuft(random, random.Between(0.1f, 0.24f), 5, Lawn.Toned(0.9f)).At(place));
        return new Piece("Tufts") { { Blades, Shape.Join(tufts) } };
    }

    /// <summary>Pickets in the colours of the fair, and a chain of lamps on tall posts.</summary>
    private static Piece Fence()
    {
        const int posts = 18, pickets = 360;
        // The tops of two neighbouring posts; what hangs between them is made once and repeated
        // around the circle.
        var (left, right) = (OnCircle(0, FenceRadius, 3.3f), OnCircle(360f / posts, FenceRadius, 3.3f));
        // 0.25 wide and pointed at the top. Neighbours are about 0.4 metres apart at this radius,
        // which leaves gaps of 0.15.
        var picket = Skin(1, 2, (column, row) => new Vector3((column - 0.5f) * (row == 2 ? 0.02f : 0.25f), row switch
        {
            0 => -0.05f,
            1 => 0.95f,
            _ => 1.1f,
        }, -FenceRadius));
        // Turning by i degrees closes the circle because there are 360 pickets. Colours change
        // after five: teal, chalk, red, chalk. That repeats after 20 pickets, which is also the
        // distance between two posts.
        return new Piece("Fence")
        {
            {
                Matt, Shape.Many(pickets, i =>
                    picket.Turned(i).Tinted((i / 5 % 4) switch { 0 => Teal, 2 => Rides.Red, _ => Chalk }))
            },
            { Matt, Walnut, Shape.Join(Rail(0.3f), Rail(0.75f)) },
            { Matt, Walnut, Rod(left with { Y = -0.2f }, left, 0.07f, 0.05f, 6).Around(posts) },
            { Matt, Iron, Tube(6, 3, Wire, _ => 0.012f).Around(posts) },
            { Glow, Shape.Many(9, i => Rides.Bulb(i).At(Wire((i + 0.5f) / 9) - Vector3.UnitY * 0.08f)).Around(posts) },
        };

        // A parabola that is 0 at both posts and sags by 3.4 / 4 = 0.85 in the middle, so the wire
        // is 2.45 high there. The lamps use it too and thus hang along the wire.
        Vector3 Wire(float along) => Vector3.Lerp(left, right, along) - Vector3.UnitY * 3.4f * along * (1 - along);

        static Shape Rail(float height) => Lathe(72, (FenceRadius + 0.04f, height + 0.1f), (FenceRadius + 0.04f, height));
    }

    /// <summary>Never shown: the fence as it is for those who try to jump over it, from the top of the wheel too.</summary>
    private static Piece Border() =>
        new("Border") { { Matt, Lathe(32, (0, 40), (FenceRadius - 0.2f, 40), (FenceRadius - 0.2f, -2)) } };
}
