/*
 * Makes the plants, each with its own fixed seed, so that it comes out the same whenever the
 * models are made. The trees and bushes come from Trees; the palm and the rubber plant are built
 * here with their root at y = 0, and Potted lifts them onto the soil.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>Trees, bushes and what grows in pots.</summary>
internal sealed class Plants() : ModelMaker("plants")
{
    protected override IEnumerable<Piece> Pieces() =>
    [
        Trees.Broad("Oak", 1, 7, 2.9f, Leaf, YoungLeaf),
        Trees.Broad("Cherry", 2, 5.8f, 2.3f, Color.Parse("#E39AAA"), Color.Parse("#FFE1E1")),
        Trees.Broad("Maple", 5, 6, 2.3f, Color.Parse("#C9803A"), Color.Parse("#EFC75E")), Trees.Slender("Birch", 3, 7.5f, Chalk),
        Trees.Slender("Fig", 4, 3.9f, Bark), Trees.Bush("Bush", 6, Leaf), Trees.Bush("Rose bush", 7, DarkLeaf, Rose),
        Potted("Palm", Chalk, 0.27f, Palm()), Potted("Rubber plant", Clay, 0.24f, RubberPlant()),
    ];

    private static Piece Potted(string name, Color pot, float radius, Shape plant) => new(name)
    {
        { Matt, pot,
            Lathe(20, (radius * 0.7f, 0), (radius * 0.95f, 0.2f), (radius, 0.5f), (radius * 0.9f, 0.5f), (radius * 0.88f, 0.44f)) },
        { Matt, Soil, Disc(radius * 0.9f, 20).At(0, 0.45f, 0) },
        { Blades, plant.At(0, 0.45f, 0) },
        { Veil, Shade(radius * 2, radius * 2, 0.5f) },
    };

    private static Shape Palm()
    {
        var random = new Random(1);
        // Later fronds are lower and reach further out, from 1.75 high and 0.4 wide to 0.85 and
        // 0.9.
        return Shape.Many(11, i => Frond(0.4f + i * 0.05f, 1.75f - i * 0.09f).Turned(i * 137.5f)
            .Tinted(Color.Lerp(Leaf, YoungLeaf, random.Between(0, 0.4f))));
    }

    private static Shape Frond(float reach, float height)
    {
        const int pairs = 8;
        return Shape.Join(Tube(6, 3, Rib, along => 0.01f - 0.007f * along), Shape.Many(pairs * 2, i =>
        {
            // i / 2 drops the half on purpose, so both leaflets of a pair share a place: 4 and 5
            // both give 0.59. The last pair sits at 1, the tip.
            var along = 0.42f + 0.58f * (i / 2) / (pairs - 1);
            var side = i % 2 * 2 - 1;
            var length = 0.27f + 0.2f * MathF.Sin((along - 0.35f) * 4.4f);
            return Herbs.Blade(length, 0.115f, 0.4f, 3).Turned(5, side * (112 - 90 * along), side * 30).At(Rib(along));
        }));

        // Used for the rib and its leaflets alike, which keeps them joined. The sine peaks at
        // about 0.87, so the tip droops.
        Vector3 Rib(float along) => new(0, height * MathF.Sin(along * 1.8f), 0.04f + reach * along * along);
    }

    private static Shape RubberPlant()
    {
        var random = new Random(2);
        return Shape.Many(3, stem =>
        {
            var tip = OnCircle(stem * 120, 0.22f, 1.35f - stem * 0.28f);
            // Leaves go down the stem by 7 percent each; from 16 leaves on, the last would be
            // below the soil.
            var leaves = Shape.Many(12 - stem * 2, i => Herbs.Blade(random.Between(0.34f, 0.44f), 0.25f, 0.45f, 5)
                .Turned(-55 + i * 4, i * 137.5f, 0).At(tip * (1 - i * 0.07f)).Tinted(Leaf.Toned(random.Between(0.8f, 1.15f))));
            return Shape.Join(Rod(default, tip, 0.015f, 0.008f, 5).Tinted(Bark), leaves);
        });
    }
}
