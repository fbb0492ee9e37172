/*
 * Builds the lake, the plaza, one deck with its footbridge, three islands and the water lilies as
 * separate pieces. People walk at about height 0, and whatever meets the lake is placed by
 * WaterLevel. Kerb makes the stone rings of plaza, basin and deck, while Island and Lilies scatter
 * their parts with seeded random numbers, so repeated builds agree.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>Where the gallery stands: a round place in a lake, decks around it, and islands with trees.</summary>
internal static class Terrace
{
    /// <summary>
    /// DeckDistance runs from the plaza's middle to a deck's middle. It only sets the bridge's
    /// length here, as the deck is modelled about its own origin.
    /// </summary>
    private const float WaterLevel = -0.45f, PlazaRadius = 5.6f, DeckRadius = 3.4f, DeckDistance = 11.5f;

    public static IEnumerable<Piece> Pieces() =>
    [
        Lake(), Plaza(), Deck(),
        Island("Cherry island", Trees.Broad("", 2, 5.8f, 2.3f, Color.Parse("#E39AAA"), Color.Parse("#FFE1E1"))),
        Island("Maple island", Trees.Broad("", 5, 6, 2.3f, Color.Parse("#C9803A"), Color.Parse("#EFC75E"))),
        Island("Oak island", Trees.Broad("", 1, 6.4f, 2.6f, Leaf, YoungLeaf)),
        Lilies(),
    ];

    private static Piece Lake() => new("Lake") { { Glaze, Color.Parse("#3C8F9A"), Disc(Land.Reach + 8, 48).At(0, WaterLevel, 0) } };

    /// <summary>
    /// Each flat disc reaches a little under its kerb, which hides the edge: the paving ends at
    /// 5.4, and the outer kerb covers 5.3 to 5.6.
    /// </summary>
    private static Piece Plaza() => new("Plaza")
    {
        { Paving, Sand.Toned(1.1f), Disc(PlazaRadius - 0.2f, 64).MappedFromAbove() },
        { Matt, Linen, Kerb(PlazaRadius, 0.3f, 0.02f) },
        { Matt, Chalk, Kerb(1.7f, 0.25f, 0.36f) },
        { Matt, Chalk, Lathe(24, (0.3f, 0), (0.14f, 0.5f), (0.14f, 0.7f), (0.55f, 0.85f), (0.6f, 0.95f), (0.5f, 0.95f), (0, 0.88f)) },
        { Glaze, Color.Parse("#58B0B5"), Disc(1.5f).At(0, 0.25f, 0) },
    };

    /// <summary>A ring of stone that rises from below the water.</summary>
    private static Shape Kerb(float radius, float width, float top) => Lathe(64,
        (radius, WaterLevel - 0.1f), (radius, top - 0.04f), (radius, top - 0.04f), (radius - 0.04f, top), (radius - 0.04f, top),
        (radius - width, top), (radius - width, top), (radius - width, -0.01f));

    /// <summary>With its footbridge, which leads back to the plaza.</summary>
    private static Piece Deck()
    {
        // 11.5 - 5.6 - 3.4 leaves a gap of 2.5, and the extra 0.2 lets the beams reach 0.1 under
        // the kerb at either end. Nine boards over 2.7 lie 0.3 apart, with gaps of 0.03.
        const float bridge = DeckDistance - PlazaRadius - DeckRadius + 0.2f;
        return new Piece("Deck")
        {
            { Planks, Oak, Disc(DeckRadius - 0.1f, 48).MappedFromAbove() },
            { Matt, Linen, Kerb(DeckRadius, 0.2f, 0.02f) },
            { Wood, Oak.Toned(0.85f),
                Shape.Many(9, i => Box(1.6f, 0.08f, 0.27f, 0.01f).At(0, -0.04f, -DeckRadius - 0.05f - i * bridge / 9)) },
            { Wood, Walnut, Box(0.12f, 0.16f, bridge).Pair(0.6f).At(0, -0.16f, 0.1f - DeckRadius - bridge / 2) },
        };
    }

    private static Piece Island(string name, Piece tree)
    {
        // The length of the name is the seed. The three names have 13, 12 and 10 letters and
        // spaces, so their rocks differ; a name of another length changes the rocks and the bush.
        var random = new Random(name.Length);
        var rocks = Shape.Many(14, i => Ball(random.Between(0.25f, 0.55f), 8).Scaled(1.3f, 0.7f, 1).Turned(i * 50)
            .At(OnCircle(random.Between(0, 360), 2.6f, WaterLevel)));
        var island = new Piece(name)
        {
            { Grass, Lawn, Lathe(24, (2.7f, WaterLevel - 0.05f), (2.4f, -0.15f), (1.5f, 0.08f), (0, 0.15f)).MappedFromAbove() },
            { Matt, Stone, rocks },
        };
        island.Add(tree, shape => shape);
        // The bush starts slightly below the slope, so no gap shows under it. The tree stays in
        // the middle.
        island.Add(Trees.Bush("", name.Length, Leaf), shape => shape.At(1.4f, -0.05f, -0.6f));
        return island;
    }

    private static Piece Lilies()
    {
        var random = new Random(4);
        // The array fixes the places. Left as a query, they would be drawn anew at each use, and
        // the blossoms would miss their pads.
        var places = Enumerable.Range(0, 13)
            .Select(_ => OnCircle(random.Between(0, 360), random.Between(0.2f, 1.4f), WaterLevel))
            .ToArray();
        var blossom = Herbs.Blade(0.17f, 0.09f, 0, 2).Turned(-40, 0, 0).Around(8);
        return new Piece("Lilies")
        {
            { Matt, Shape.Many(places.Length, i => Pad(random).At(places[i] + Vector3.UnitY * (0.02f + i * 0.002f))) },
            { Blades, Rose.Toned(1.15f), Shape.Many(3, i => blossom.At(places[i] + Vector3.UnitY * 0.05f)) },
        };
    }

    private static Shape Pad(Random random) =>
        Disc(random.Between(0.16f, 0.3f), 12).Tinted(Color.Lerp(Leaf, YoungLeaf, random.NextSingle()));
}
