/*
 * Builds trees and bushes from seeded random numbers, so that the same arguments give the same
 * plant. Broad, Slender and Bush choose the middles of their lobes and pass each to AddLobe, which
 * adds the leaves and draws from the same Random. The order of draws is therefore part of the
 * look: one more draw changes what comes after it. Distant returns a bare shape and takes the
 * generator from its caller.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>A crown is some lobes, each of many flat twigs that are lit as if they were one soft ball.</summary>
internal static class Trees
{
    public static Piece Broad(string name, int seed, float height, float radius, Color dark, Color light)
    {
        var (tree, random) = (new Piece(name), new Random(seed));
        var fork = new Vector3(0.1f, height * 0.3f, 0.05f);
        var girth = height * 0.034f;
        // The trunk starts at -0.1 of the fork's height, below the ground, and ends at 1.05 of it,
        // so branches that start at the fork begin inside the wood. Its radius falls from 1.85 to
        // 0.85 of girth, mostly near the foot.
        tree.Add(Wood, Bark, Tube(5, 9, along => fork * new Vector3(along * along, along * 1.15f - 0.1f, along),
            along => girth * (0.85f + MathF.Pow(1 - along, 4))));
        for (var i = 0; i < 8; i++)
        {
            // Six lobes form a ring, at 0.56 and 0.65 of the height in turn. The last two come to
            // 1080 and 1260 degrees, which are opposite sides, and fill the top near the middle.
            var lobe = i < 6
                ? OnCircle(i * 60 + random.Between(-15, 15), radius * random.Between(0.52f, 0.66f), height * (0.56f + i % 2 * 0.09f))
                : OnCircle(i * 180, radius * 0.22f, height - radius * random.Between(0.45f, 0.6f));
            tree.Add(Wood, Bark, Branch(fork, lobe, girth * 0.6f));
            AddLobe(tree, random, lobe, radius * random.Between(0.42f, 0.5f), 30, dark, light, isDense: true);
        }
        return tree;
    }

    public static Piece Slender(string name, int seed, float height, Color bark)
    {
        var (tree, random) = (new Piece(name), new Random(seed));
        tree.Add(Wood, bark, Tube(8, 8, Trunk, along => height * 0.017f * (1.1f - along)));
        for (var i = 0; i < 9; i++)
        {
            // The reach shrinks from 0.17 of the height at i = 0 to about 0.019 at i = 8. A tenth
            // lobe would make it negative.
            var lobe = OnCircle(i * 137.5f, height * 0.17f * (1 - i * i / 72f), height * (0.56f + i * 0.042f));
            tree.Add(Wood, bark, Branch(Trunk(0.42f + i * 0.05f), lobe, height * 0.004f));
            AddLobe(tree, random, lobe, height * 0.115f, 17, Leaf, YoungLeaf, isDense: false);
        }
        return tree;

        // Both the trunk and the starts of the branches use this curve, so branches stay attached
        // when it is changed. It runs from 0.02 of the height below the ground to 0.9 above.
        Vector3 Trunk(float along) =>
            new Vector3(0.012f * MathF.Sin(along * 7), along * 0.92f - 0.02f, 0.01f * MathF.Sin(along * 5)) * height;
    }

    public static Piece Bush(string name, int seed, Color green, Color? blossoms = null)
    {
        var (bush, random) = (new Piece(name), new Random(seed));
        for (var i = 0; i < 3; i++)
        {
            var lobe = OnCircle(i * 120, 0.38f, 0.38f + i * 0.12f);
            AddLobe(bush, random, lobe, 0.55f, 26, green, Color.Lerp(green, YoungLeaf, 0.6f), isDense: true);
            // Blossoms draw from the same Random between lobes, so one seed gives different second
            // and third lobes with and without them.
            if (blossoms is { } color)
                bush.Add(Matt, Shape.Many(22, _ =>
                    Ball(0.06f, 6).At(lobe + random.Direction() * 0.6f).Tinted(color.Toned(random.Between(0.95f, 1.2f)))));
        }
        return bush;
    }

    /// <summary>One metre high and of few triangles, for woods that are far away.</summary>
    public static Shape Distant(Random random)
    {
        var color = Color.Lerp(DarkLeaf, YoungLeaf, random.Between(0.1f, 0.7f));
        var crown = random.Next(3) == 0
            ? Shape.Many(3, i => Lathe(7, (0.27f - i * 0.06f, 0.1f + i * 0.24f), (0, 0.66f + i * 0.24f)))
                .Tinted(DarkLeaf.Toned(random.Between(0.95f, 1.25f)))
            : Shape.Many(3, i => Ball(0.3f - i * 0.02f, 8)
                .At(OnCircle(random.Between(0, 360), 0.17f - i * 0.06f, 0.36f + i * 0.14f))).Tinted(color);
        // This multiplies the crown's own colour: 0.75 at a height of 0.1, and full from 0.875
        // upwards.
        return Shape.Join(crown.Tinted(vertex => Grey(0.72f + 0.32f * vertex.Place.Y)),
            Rod(new(0, -0.1f, 0), new(0, 0.3f, 0), 0.03f, sides: 4).Tinted(Bark));
    }

    /// <summary>
    /// The sag is 0.125 at the middle and 0 at both ends, so a branch still meets its fork and its
    /// lobe.
    /// </summary>
    private static Shape Branch(Vector3 from, Vector3 to, float radius) =>
        Tube(3, 5, along => Vector3.Lerp(from, to, along) - Vector3.UnitY * 0.5f * along * (1 - along),
            along => radius * (1 - 0.7f * along));

    private static void AddLobe(Piece tree, Random random, Vector3 middle, float radius, int twigs, Color dark, Color light, bool isDense)
    {
        // A solid heart hides the twigs behind it, which are then not drawn.
        if (isDense) tree.Add(Matt, Ball(radius * 0.68f, 8).Tinted(vertex => dark.Toned(0.86f + 0.12f * vertex.Normal.Y)).At(middle));
        tree.Add(Foliage, Shape.Many(twigs, i =>
        {
            // Even steps in height spread the twigs evenly over a ball. With 30 twigs they run
            // from 0.967 to -0.967, and the root below gives outwards a length of 1.
            var height = 1 - (i + 0.5f) * 2 / twigs;
            var outwards = OnCircle(i * 137.5f, MathF.Sqrt(1 - height * height), height);
            var facing = Rotation.Looking(outwards + random.Direction() * 0.75f) * Rotation.FromAngles(0, 0, random.Between(0, 360));
            var color = Color.Lerp(dark, light, 0.4f + 0.35f * height + random.Between(-0.2f, 0.2f));
            // Around(2) adds a sheet turned by 180 degrees, back to back with the first, since a
            // crown without a heart also shows its twigs from behind.
            var twig = isDense ? Sheet(1, 1) : Sheet(1, 1).Around(2);
            // The normal is taken while places are still relative to the lobe's middle; after the
            // last At it would point away from the tree's foot instead. The added half radius
            // bends it upwards.
            return twig.Scaled(radius * (isDense ? 1.05f : 1.3f)).Turned(facing)
                .At(outwards * radius * random.Between(isDense ? 0.75f : 0.4f, 0.92f))
                .With(vertex => vertex with { Normal = Vector3.Normalize(vertex.Place + Vector3.UnitY * radius * 0.5f), Color = color })
                .At(middle);
        }));
    }
}
