/*
 * Makes the garden out of named pieces that share one plan: the wall radius, the pond outline, and
 * the ways and squares that feed Walks. ShoreAt gives the outline of the pond, FromShore measures
 * a place against it and ByShore goes the other way. The height of the land, the sand, the tufts
 * and the colour of the water follow from these, so they move together when the outline changes.
 * Static fields are initialised in the order they are written, so Arrival must stay above Ways and
 * Squares, and those above Walks.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>A level lawn in a hollow of the hills, with a wall around it, a pond, paths and a stage.</summary>
internal sealed class Garden() : ModelMaker("garden")
{
    private const float WallRadius = 18, WaterLevel = -0.14f;

    private static readonly Vector3 PondMiddle = new(5.5f, 0, 2.5f), Arrival = new(0, 0, -8.5f);

    /// <summary>Each is a bow from its first point to its last, drawn towards the two between.</summary>
    private static readonly Vector3[][] Ways =
    [
        [Arrival, new(0, 0, -3), new(-1.8f, 0, -0.7f), new(-5.9f, 0, 8.9f)],
        [Arrival, new(14, 0, -8), new(15, 0, 3), new(10.5f, 0, 8.5f)],
        [new(10.5f, 0, 8.5f), new(7, 0, 12.8f), new(-0.7f, 0, 9.5f), new(-5.3f, 0, 7.5f)],
        [Arrival, new(-4, 0, -8), new(-6, 0, -4), new(-10.5f, 0, -3.5f)],
    ];

    private static readonly (Vector3 Middle, float Radius)[] Squares =
        [(Arrival, 4.6f), (new(-11, 0, -3.5f), 2.9f), (new(8.4f, 0, -10.7f), 2.9f)];

    private static readonly Walks Walks = new(2.2f, Ways, Squares);

    /// <summary>
    /// The index of a bed becomes both its seed and the number in its name, so a new bed in the
    /// middle of the list renames and replants those after it.
    /// </summary>
    private static readonly (Vector3 Middle, float Radius)[] Beds =
    [
        (new(-3.6f, 0, -2.6f), 1.3f), (new(3.2f, 0, -3.3f), 1.1f), (new(-0.4f, 0, 12.6f), 1.4f), (new(-11.5f, 0, 6), 1.4f),
        (new(13.6f, 0, -5.6f), 1.4f), (new(-7.5f, 0, -9.5f), 1.5f), (new(14.8f, 0, 6.5f), 1.2f),
    ];

    private readonly Land _land = new(HeightAt);

    protected override IEnumerable<Piece> Pieces() =>
    [
        Ground(), Walks.Pave(), Tufts(), Pond(), Shore(), Wall(), Fence(), Stage.Make(), Lantern(), Parasol(),
        .. Beds.Select(Bed), .. _land.Woods(33, _ => true),
    ];

    /// <summary>
    /// Radius of the pond in a direction, between 3.3 and 4.9 metres; at 0 degrees it is 4.1 + 0.55
    /// * sin 0.6, about 4.41. The factors 2 and 3 must stay whole numbers, or the outline would not
    /// close at 360 degrees.
    /// </summary>
    private static float ShoreAt(float degrees) =>
        4.1f + 0.55f * MathF.Sin(degrees * 2 * Rotation.ToRadians + 0.6f) + 0.25f * MathF.Sin(degrees * 3 * Rotation.ToRadians);

    /// <summary>Metres from the water's edge; less than 0 within it.</summary>
    private static float FromShore(Vector3 place)
    {
        // The distance is taken along the ray from the middle of the pond, not square to the bank.
        // X goes before Z in Atan2 to count angles as OnCircle does; otherwise this and ByShore
        // would disagree about the shore.
        var way = (place - PondMiddle) with { Y = 0 };
        return way.Length() - ShoreAt(MathF.Atan2(way.X, way.Z) * Rotation.ToDegrees);
    }

    /// <summary>The pond is knee deep with gentle banks: whoever walks in can walk out.</summary>
    private static float HeightAt(Vector3 place) =>
        -0.42f * Land.Rise(0.6f, -0.9f, FromShore(place))
        + Noise.Clouds(place.X / 15, place.Z / 15, 2) * 6 * Land.Rise(WallRadius + 3, 52, place.Length());

    private Piece Ground()
    {
        // Metres inland for the rings around the pond, close together where the bank bends;
        // negative ones lie under water.
        float[] nearShore = [3, 1.8f, 1, 0.6f, 0.3f, 0, -0.4f, -0.9f];
        const int farRings = 20;
        // Rings run from the horizon inwards: 0 to 19 are far, 20 to 27 take their distance from
        // nearShore, and 28 collapses into the middle of the pond, hence the + 1.
        var ground = _land.Ground(72, farRings + nearShore.Length + 1, (angle, ring) =>
        {
            // Dividing by farRings - 1 puts ring 19 right at 4.5 metres from the shore, just
            // outside the first near ring at 3.
            if (ring < farRings) return Vector3.Lerp(OnCircle(angle, Land.Reach), ByShore(angle, 4.5f), ring / (farRings - 1f));
            return ring - farRings < nearShore.Length ? ByShore(angle, nearShore[ring - farRings]) : PondMiddle;
        });
        return new Piece("Ground") { { Grass, ground.Tinted(vertex => ColorAt(vertex.Place)) } };

        static Color ColorAt(Vector3 place) => Color.Lerp(Sand.Toned(0.8f), Land.GrassAt(place), Land.Rise(0, 0.6f, FromShore(place)));
    }

    private static Vector3 ByShore(float degrees, float metresInland) => PondMiddle + OnCircle(degrees, ShoreAt(degrees) + metresInland);

    /// <summary>What the mower misses: along the paths and at the foot of the wall.</summary>
    private static Piece Tufts()
    {
        var random = new Random(9);
        // The square root spreads the places evenly over the area; without it they would crowd in
        // the middle. A distance of 0 is on the paving and is left out. The query is lazy and
        // shares its random numbers with the tufts below, so running it twice would give other
        // places.
        var places = Enumerable.Range(0, 9000).Select(_ => OnCircle(random.Between(0, 360), WallRadius * MathF.Sqrt(random.NextSingle())))
            .Where(place => place.Length() > WallRadius - 0.25f || Walks.DistanceTo(place) is > 0 and < 0.3f);
        var tufts = places.Where(place => FromShore(place) > 0.6f)
            .Select(place => Herbs.Tuft(random, random.Between(0.1f, 0.22f), 6, Lawn.Toned(0.9f)).At(place));
        return new Piece("Tufts") { { Blades, Shape.Join(tufts) } };
    }

    private static Piece Pond()
    {
        // 48 sides of 7.5 degrees close the circle. The rings lie 0.3 metres inland, 1.3 metres
        // out and in the middle; the outer one ends inside the bank, which hides the edge of the
        // water.
        var water = Skin(48, 2, (side, ring) => ring == 2 ? PondMiddle : ByShore(side * 7.5f, 0.3f - ring * 1.6f)).At(0, WaterLevel, 0);
        var (deep, shallow) = (Color.Parse("#2F7480"), Color.Parse("#6C9C84"));
        return new Piece("Pond")
        {
            { Glaze, water.Tinted(vertex => Color.Lerp(deep, shallow, Land.Rise(-1.3f, 0.3f, FromShore(vertex.Place)))) },
        };
    }

    private Piece Shore()
    {
        var (shore, random) = (new Piece("Shore"), new Random(6));
        for (var angle = 0f; angle < 360; angle += random.Between(4, 9))
        {
            var place = _land.On(ByShore(angle, random.Between(0, 0.35f)));
            // Reeds grow in three arcs and leave the rest of the shore to the pebbles, so the
            // water stays in view.
            var hasReeds = angle is > 10 and < 60 or > 110 and < 135 or > 290 and < 315;
            if (hasReeds) shore.Add(Blades, Herbs.Spikes(random, random.Between(1, 1.4f), Walnut).At(place));
            else shore.Add(Matt, Pebble(random, random.Between(0.14f, 0.36f)).At(place));
            shore.Add(Blades, Herbs.Tuft(random, 0.4f, 10, Lawn).At(_land.On(ByShore(angle + 2, random.Between(0.4f, 0.7f)))));
        }
        for (var i = 0; i < 30; i++)
        {
            // Three groups of pads, in the arcs 0 to 45, 105 to 150 and 210 to 255 degrees.
            var onPond = ByShore(i % 3 * 105 + random.Between(0, 45), random.Between(-2, -0.7f));
            // Every pad lies 0.4 millimetres above the one before, so that overlapping pads do not
            // flicker.
            var place = onPond with { Y = WaterLevel + 0.01f + i * 0.0004f };
            // Ten steps of 33 degrees make 330, which leaves the notch of a lily pad.
            var pad = Skin(10, 1, (side, row) => OnCircle(side * 33, row == 0 ? 1 : 0))
                .Scaled(random.Between(0.14f, 0.26f)).Turned(random.Between(0, 360));
            shore.Add(Matt, Color.Lerp(Leaf, YoungLeaf, random.NextSingle()), pad.At(place));
            if (i % 4 == 0) shore.Add(Blades, Rose.Toned(1.2f), Herbs.Blade(0.14f, 0.07f, -0.4f, 3).Turned(-25, 0, 0).Around(7).At(place));
        }
        return shore;
    }

    private static Shape Pebble(Random random, float size)
    {
        // Shifts the noise, so that pebbles of the same size still differ in shape.
        var seed = random.Between(0, 100);
        return Lump(8, way => size * (0.75f + 0.5f * Noise.Bumps(way.X * 1.3f + seed, way.Z * 1.3f + way.Y))).Scaled(1.2f, 0.62f, 0.95f)
            .Turned(random.Between(0, 360)).Tinted(Stone.Toned(random.Between(0.75f, 1)));
    }

    /// <summary>A low wall of field stones shows where the garden ends.</summary>
    private static Piece Wall() => new("Wall")
    {
        {
            Paving, Stone.Toned(1.1f),
                Lathe(64, (WallRadius + 0.5f, 0.95f), (WallRadius, 0.95f), (WallRadius, 0.95f), (WallRadius - 0.05f, -0.05f))
                .With(vertex => vertex with { OnPicture = vertex.OnPicture * new Vector2(2.6f, 1.4f) })
        },
        {
            Matt, Sand, Lathe(64, (WallRadius + 0.55f, 1.03f), (WallRadius - 0.05f, 1.03f),
                (WallRadius - 0.08f, 1), (WallRadius - 0.08f, 0.93f), (WallRadius, 0.93f))
        },
    };

    /// <summary>Never shown: the wall as it is for those who try to jump over it.</summary>
    private static Piece Fence() => new("Fence") { { Matt, Lathe(32, (0, 30), (WallRadius, 30), (WallRadius, -2)) } };

    private static Piece Bed((Vector3 Middle, float Radius) bed, int number)
    {
        var random = new Random(number);
        // The number grows with the area, which keeps beds equally dense: a radius of 1.3 gives 33
        // flowers.
        var count = (int)(bed.Radius * bed.Radius * 20);
        var flowers = Shape.Many(count, i =>
        {
            // Turning by 137.5 degrees, with the square root for the distance, spaces the flowers
            // evenly without visible rows. Their height is that of the bed's middle, not of the
            // land, so a bed must lie on level lawn.
            var place = bed.Middle + OnCircle(i * 137.5f, bed.Radius * MathF.Sqrt((i + 0.5f) / count));
            return Herbs.Border(random, place).Scaled(1.3f - 0.5f * i / count).At(place);
        });
        return new Piece($"Bed {number + 1}")
        {
            { Blades, flowers },
            { Veil, Shade(bed.Radius * 2, bed.Radius * 2, 0.45f).At(bed.Middle) },
        };
    }

    private static Piece Lantern() => new("Lantern")
    {
        { Matt, Pine, Lathe(10, (0.1f, 0), (0.09f, 0.3f), (0.045f, 0.4f), (0.035f, 2.3f), (0.11f, 2.38f)) },
        { Glow, Lamplight, Lathe(10, (0.1f, 2.38f), (0.16f, 2.7f)) },
        { Matt, Pine, Lathe(10, (0, 2.7f), (0.24f, 2.69f), (0.24f, 2.69f), (0.05f, 2.84f), (0, 2.93f)) },
    };

    private static Piece Parasol()
    {
        // One twelfth of the cloth, from the rim at 1.9 metres to the pole. Its 30 degrees must
        // match the twelve turns below; the top comes to about 2.93 metres, so the pole of 3
        // metres sticks out.
        var gore = Skin(1, 3, (side, row) => OnCircle(side * 30, 1.9f - row * 1.9f / 3, 2.35f + 0.6f * MathF.Sin(row * 0.45f)));
        return new Piece("Parasol")
        {
            { Blades, Shape.Many(12, i => gore.Turned(i * 30).Tinted(i % 2 == 0 ? Chalk : Honey)) },
            { Wood, Oak, Rod(default, new(0, 3, 0), 0.025f) },
        };
    }
}
