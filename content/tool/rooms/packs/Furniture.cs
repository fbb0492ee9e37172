/*
 * Supplies the furniture model: Pieces lists what belongs to it, and each builder returns a Piece
 * made of shapes with a finish and mostly a colour. Couch serves for both sofa and armchair and
 * can be called from elsewhere. Frame and Border come from PrivateCircle. Shelf is the one builder
 * that draws random numbers, which it passes on to Books, so the order of its draws decides how it
 * looks.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What people sit on and gather around. Each piece stands on the origin and faces +z.</summary>
internal sealed class Furniture() : ModelMaker("furniture")
{
    protected override IEnumerable<Piece> Pieces() =>
    [
        Chair(), Couch("Sofa", 3, Clay, Honey, Linen), Couch("Armchair", 1, Sage, Linen), Bench(), Pouffe(),
        RoundTable(), CoffeeTable(), CafeTable(), Shelf(), FloorLamp(), ScreenFrame(),
        PrivateCircle.Frame(), PrivateCircle.Border(),
    ];

    private static Piece Chair() => new("Chair")
    {
        { Cloth, Teal, Box(0.52f, 0.1f, 0.5f, 0.05f).At(0, 0.42f, 0.02f) },
        { Cloth, Teal, ChairBack() },
        { Wood, Oak, Rod(new(0.24f, 0, 0.24f), new(0.17f, 0.39f, 0.17f), 0.014f, 0.024f).Around(4) },
        { Wood, Oak, Rod(new(0, 0.38f, -0.18f), new(0, 0.66f, -0.245f), 0.018f).Pair(0.16f) },
        { Veil, Shade(0.55f, 0.55f, 0.25f) },
    };

    /// <summary>A pad that is bent around the sitter.</summary>
    private static Shape ChairBack() => Skin(10, 10, (side, step) =>
    {
        // Runs from -1 to 1 over the pad's length, with the steps closer together towards the
        // ends, where the pad rounds off fastest.
        var along = -MathF.Cos(MathF.PI * step / 10);
        // Thickness of the pad: 1 in the middle, about 0.49 one step from an end and 0 at the
        // ends, which closes them to a point. Max keeps a rounding error from going below 0, where
        // Pow would give NaN.
        var fullness = MathF.Pow(MathF.Max(1 - along * along, 0), 0.3f);
        var (sin, cos) = MathF.SinCos(MathF.Tau * side / 10);
        // The pad follows a circle around the sitter, from 118 to 242 degrees, with 180 at the
        // back. The sine makes it 0.07 thick; the cosine makes it 0.28 high and leans its upper
        // edge back.
        return OnCircle(180 + along * 62, 0.3f + (0.035f * sin + 0.025f * cos) * fullness, 0.71f + 0.14f * cos * fullness);
    }).At(0, 0, 0.03f);

    /// <summary>
    /// Each place adds one seat of 0.76 and one set of cushions, centred on x = 0: three places
    /// give a width of 2.28 with cushions at -0.76, 0 and 0.76. The armrests stand outside that
    /// width.
    /// </summary>
    public static Piece Couch(string name, int places, Color cover, params Color[] pillows)
    {
        const float seat = 0.76f;
        var width = places * seat;
        var cushions = Shape.Join(Box(seat - 0.01f, 0.18f, 0.72f, 0.07f).At(0, 0.38f, 0.1f),
            Box(seat - 0.02f, 0.46f, 0.22f, 0.1f).Turned(-12, 0, 0).At(0, 0.66f, -0.24f));
        var couch = new Piece(name)
        {
            { Cloth, cover.Toned(0.9f), Box(width + 0.2f, 0.18f, 0.88f, 0.05f).At(0, 0.22f, 0) },
            { Cloth, cover.Toned(0.94f), Box(width + 0.2f, 0.62f, 0.18f, 0.08f).At(0, 0.46f, -0.38f) },
            { Cloth, cover.Toned(0.94f), Box(0.2f, 0.5f, 0.92f, 0.09f).At(0, 0.39f, 0).Pair(width / 2 + 0.1f) },
            { Cloth, cover, Shape.Many(places, i => cushions.At((i + 0.5f) * seat - width / 2, 0, 0)) },
            { Wood, Walnut, Rod(new(0, 0, 0.36f), new(0, 0.15f, 0.34f), 0.018f, 0.03f).Pair(width / 2 + 0.05f).Around(2) },
            { Veil, Shade(width + 0.55f, 1.1f, 0.5f) },
        };
        // Zip ends with the shorter list, so only the first two colours get a pillow: the first at
        // -x, the second at +x. With one colour, as in the armchair, there is a pillow at -x only.
        foreach (var (color, side) in pillows.Zip([-1, 1]))
            couch.Add(Cloth, color, Pillow(0.42f, 0.17f).Turned(-22, -28 * side, 0).At(side * (width / 2 - 0.2f), 0.65f, -0.02f));
        return couch;
    }

    /// <summary>
    /// The slats and posts of the back are tilted before they are moved; afterwards, the turn would
    /// swing them about the origin on the floor.
    /// </summary>
    private static Piece Bench() => new("Bench")
    {
        { Wood, Oak, Shape.Many(3, i => Box(1.9f, 0.045f, 0.15f, 0.012f).At(0, 0.44f, (i - 1) * 0.16f)) },
        { Wood, Oak, Shape.Many(2, i => Box(1.9f, 0.15f, 0.035f, 0.012f).At(0, 0.2f + i * 0.17f, 0))
            .Turned(-12, 0, 0).At(0, 0.44f, -0.23f) },
        { Matt, Pine, Box(0.06f, 0.86f, 0.05f).Turned(-12, 0, 0).At(0, 0.42f, -0.27f).Pair(0.78f) },
        { Matt, Pine, Shape.Join(Box(0.06f, 0.42f, 0.05f).At(0, 0.21f, 0.19f), Box(0.06f, 0.05f, 0.48f).At(0, 0.39f, -0.03f)).Pair(0.78f) },
        { Veil, Shade(1.9f, 0.6f, 0.25f) },
    };

    private static Piece Pouffe() => new("Pouffe")
    {
        { Cloth, Honey, Drum(0.32f, 0.44f, 0.1f, 20) },
        { Veil, Shade(0.7f, 0.7f, 0.55f) },
    };

    private static Piece RoundTable() => new("Round table")
    {
        { Wood, Walnut.Toned(1.12f), Drum(1.7f, 0.055f, 0.02f, 64).MappedFromAbove().At(0, 0.695f, 0) },
        { Wood, Oak, Lathe(32, (0.75f, 0), (0.55f, 0.3f), (0.55f, 0.5f), (0.7f, 0.7f)) },
        { Veil, Shade(1.7f, 1.7f, 0.2f) },
    };

    /// <summary>
    /// The legs are set around first and stretched then. The other way round, every second leg
    /// would be turned by 90 degrees with its long and short side exchanged, and miss the oval top.
    /// </summary>
    private static Piece CoffeeTable() => new("Coffee table")
    {
        { Wood, Oak, Drum(0.55f, 0.045f, 0.018f).Scaled(1.4f, 1, 0.85f).MappedFromAbove().At(0, 0.355f, 0) },
        { Wood, Oak, Rod(new(0.36f, 0, 0.36f), new(0.28f, 0.36f, 0.28f), 0.016f, 0.028f).Around(4).Scaled(1.4f, 1, 0.8f) },
        { Veil, Shade(1.4f, 0.85f) },
    };

    private static Piece CafeTable() => new("Cafe table")
    {
        { Glaze, Chalk, Drum(0.55f, 0.035f, 0.015f).At(0, 0.715f, 0) },
        { Matt, Iron, Lathe(16, (0.28f, 0), (0.27f, 0.025f), (0.05f, 0.07f), (0.03f, 0.2f), (0.03f, 0.65f), (0.1f, 0.72f)) },
        { Veil, Shade(0.8f, 0.8f) },
    };

    private static Piece Shelf()
    {
        const float width = 2.4f, pitch = 0.46f, bay = width / 3;
        var shelf = new Piece("Shelf")
        {
            { Wood, Oak, Shape.Many(6, i => Box(width, 0.04f, 0.38f).At(0, 0.08f + i * pitch, 0)) },
            { Wood, Oak, Shape.Many(4, i => Box(0.04f, 2.42f, 0.4f).At(i * bay - width / 2, 1.21f, 0)) },
            { Wood, Oak.Toned(0.66f), Box(width, 2.4f, 0.02f).At(0, 1.2f, -0.18f) },
            { Veil, Shade(width + 0.1f, 0.55f, 0.45f) },
        };
        // A fixed seed, so that the books and vases are the same on each run. A draw added or left
        // out changes whatever is drawn after it.
        var random = new Random(11);
        for (var i = 0; i < 15; i++)
        {
            // Compartments count from the lower left, three to a row. For i = 6, column 0 and row
            // 2 give x = -1.17 and y = 1.02, the top of that board. The division is between
            // integers, so it has to come before pitch.
            var corner = new Vector3(i % 3 * bay - width / 2 + 0.03f, 0.1f + i / 3 * pitch, 0.02f);
            // True for 2, 6, 10 and 14. Books then stop early to leave room for the vase, whose
            // middle is 0.52 from the corner.
            var hasVase = i % 4 == 2;
            shelf.Add(Matt, Books(random, hasVase ? 0.25f : random.Between(0.4f, 0.7f)).At(corner));
            if (hasVase) shelf.Add(Matt, random.OneOf(Chalk, Clay, Teal), Props.Vase.At(corner + new Vector3(0.52f, 0, 0)));
        }
        return shelf;
    }

    private static Shape Books(Random random, float length)
    {
        var books = new List<Shape>();
        // A book is placed as long as its left edge is before length, so the row can end up to
        // 0.065 beyond it: a length of 0.25 takes four to eight books. Each is 3 mm thinner than
        // the room it takes, which leaves a gap to the next.
        for (var x = 0f; x < length;)
        {
            var (thickness, height) = (random.Between(0.035f, 0.065f), random.Between(0.22f, 0.33f));
            books.Add(Block(new(x, 0, -0.12f), new(x + thickness - 0.003f, height, random.Between(0.08f, 0.12f)))
                .Tinted(random.OneOf(Linen, Linen, Chalk, Teal, Clay, Honey, Night, Sage)));
            x += thickness;
        }
        return Shape.Join(books);
    }

    /// <summary>
    /// Three legs lean together under the shade. Its tint starts as Lamplight at the lower edge, y
    /// = 1.36, and is about 47 % Honey at the top: 0.36 * 1.3.
    /// </summary>
    private static Piece FloorLamp() => new("Floor lamp")
    {
        { Wood, Walnut, Rod(new(0, 0, 0.3f), new(0, 1.4f, 0.02f), 0.014f, 0.02f).Around(3) },
        {
            Glow, Lathe(24, (0, 1.38f), (0.28f, 1.36f), (0.28f, 1.36f), (0.21f, 1.72f), (0, 1.72f))
                .Tinted(vertex => Color.Lerp(Lamplight, Honey, (vertex.Place.Y - 1.36f) * 1.3f))
        },
        { Veil, Shade(0.5f, 0.5f, 0.2f) },
    };

    /// <summary>Around its middle, for a picture of 4 x 2.25 metres.</summary>
    private static Piece ScreenFrame() => new("Screen frame") { { Matt, Iron.Toned(0.6f), Box(4.12f, 2.37f, 0.08f, 0.03f) } };
}
