using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What grows near the ground, in shapes that are to be seen from both sides.</summary>
internal static class Herbs
{
    /// <summary>A leaf that lies along +z, folded at its rib; its tip hangs down by a share of its length.</summary>
    public static Shape Blade(float length, float width, float droop, int steps) => Skin(2, steps, (side, step) =>
    {
        var along = (float)step / steps;
        var half = width / 2 * MathF.Pow(MathF.Max(MathF.Sin(MathF.PI * along), 0), 0.7f);
        return new Vector3((1 - side) * half, MathF.Abs(side - 1) * half * 0.3f - droop * length * along * along, along * length);
    });

    public static Shape Tuft(Random random, float height, int blades, Color color) => Shape.Many(blades, _ =>
    {
        var tip = new Vector3(0, height * random.Between(0.6f, 1), height * random.Between(0.1f, 0.5f));
        var half = 0.012f + height * 0.018f;
        return Triangle(new(-half, 0, 0.03f), new(half, 0, 0.03f), tip).Turned(random.Between(0, 360));
    }).Tinted(vertex => color.Toned(0.8f + 0.4f * vertex.Place.Y / height));

    /// <summary>A clump with open blossoms, as daisies have them.</summary>
    public static Shape Flowers(Random random, float height, Color petals)
    {
        var blossom = Lathe(6, (0.05f, 0.015f), (0, 0)).Tinted(vertex => vertex.Place.Y > 0 ? petals : Color.Lerp(petals, Honey, 0.7f));
        var blossoms = Shape.Many(6, _ => blossom.Turned(random.Between(15, 55), 0, 0)
            .At(0, height * random.Between(0.6f, 1), random.Between(0.04f, 0.22f)).Turned(random.Between(0, 360)));
        return Shape.Join(Tuft(random, height, 9, Leaf), blossoms);
    }

    /// <summary>A clump with upright ears, as lavender and reeds have them.</summary>
    public static Shape Spikes(Random random, float height, Color ears) =>
        Shape.Join(Tuft(random, height * 0.8f, 9, Leaf), Shape.Many(8, _ => Spike(random, height, ears)));

    private static Shape Spike(Random random, float height, Color ears)
    {
        var top = height * random.Between(0.7f, 1);
        var stalk = Triangle(new(-0.008f, 0, 0), new(0.008f, 0, 0), new(0, top, 0)).Tinted(Leaf);
        // Flat and crossed: a round ear would be simplified away a few metres off.
        var ear = Triangle(new(0, top - 0.22f, 0), new(0.036f, top - 0.14f, 0), new(0, top, 0)).Around(3);
        return Shape.Join(stalk, ear.Tinted(ears.Toned(random.Between(0.85f, 1.1f))))
            .Turned(random.Between(3, 24), random.Between(0, 360), 0);
    }

    /// <summary>A clump for a flower bed. Neighbours are mostly of one kind, as a gardener plants them.</summary>
    public static Shape Border(Random random, Vector3 place) => KindAt(place / 1.5f) switch
    {
        0 => Flowers(random, 0.45f, Chalk),
        1 => Flowers(random, 0.5f, Color.Parse("#F7C948")),
        2 => Flowers(random, 0.55f, Color.Parse("#EE8296")),
        _ => Spikes(random, 0.65f, Color.Parse("#9A84D6")),
    };

    private static int KindAt(Vector3 patch) => (int)(Noise.Dice((int)MathF.Floor(patch.X), (int)MathF.Floor(patch.Z)) * 5);

    /// <summary>Lit as the ground around it is, so that thin blades do not flicker between light and dark.</summary>
    private static Shape Triangle(params Vector3[] corners) =>
        new([.. corners.Select(corner => new Vertex(corner, Vector3.UnitY, default, Color.White))], [0, 1, 2]);
}
