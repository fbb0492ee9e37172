using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What carries the effects of the bundle "scenery": wood for the fire, a lamp for its beam.</summary>
internal sealed class Scenery() : ModelMaker("scenery")
{
    protected override IEnumerable<Piece> Pieces() => [Campfire(), Floodlight(), Lantern()];

    private static Piece Campfire()
    {
        var random = new Random(7);
        var stones = Shape.Many(11, i => Ball(random.Between(0.13f, 0.17f), 8).Scaled(1.15f, 0.8f, 1).Turned(i * 70)
            .Tinted(Stone.Toned(random.Between(0.65f, 0.95f))).At(OnCircle(i * 360f / 11, 0.66f, 0.06f)));
        return new Piece("Campfire")
        {
            { Matt, stones },
            { Matt, Soil.Toned(0.55f), Lathe(16, (0.62f, 0.01f), (0.3f, 0.07f), (0, 0.09f)) },
            { Glow, Shape.Many(16, i => Ball(random.Between(0.03f, 0.06f), 6)
                .Tinted(Color.Lerp(Color.Parse("#B8320E"), Color.Parse("#FF9A3C"), random.NextSingle()))
                .At(OnCircle(i * 137.5f, 0.07f * MathF.Sqrt(i), 0.08f))) },
            { Wood, Bark, Shape.Many(6, i => Rod(OnCircle(i * 60, 0.42f, 0.06f), OnCircle(i * 60 + 150, 0.07f, 0.6f), 0.062f, 0.05f)) },
            { Wood, Bark, Rod(new(-0.5f, 0.12f, 0.22f), new(0.48f, 0.14f, 0.1f), 0.07f) },
            { Veil, Shade(1.9f, 1.9f) },
        };
    }

    /// <summary>On a mast of 3.4 m, shining down and forwards from (0, 3.3, 0.25).</summary>
    private static Piece Floodlight()
    {
        var housing = Shape.Join(
            Lathe(20, (0, 0.3f), (0.08f, 0.28f), (0.11f, 0.2f), (0.11f, 0.2f), (0.17f, -0.04f), (0.17f, -0.04f), (0.15f, -0.04f))
                .Tinted(Iron.Toned(1.3f)),
            Ring(0.17f, 0.015f, 20).At(0, -0.04f, 0).Tinted(Honey));
        return new Piece("Floodlight")
        {
            { Matt, Iron, Lathe(16, (0.26f, 0), (0.26f, 0.05f), (0.06f, 0.09f), (0.035f, 0.16f), (0.03f, 3.4f), (0, 3.42f)) },
            { Matt, Iron, Tube(6, 6, along => new(0, 3.25f + 0.25f * MathF.Sin(along * MathF.PI), 0.25f * along), _ => 0.02f) },
            { Glaze, housing.Turned(-20, 0, 0).At(0, 3.3f, 0.25f) },
            { Glow, Lamplight, Ball(0.1f, 12).Scaled(1, 0.5f, 1).Turned(-20, 0, 0).At(0, 3.31f, 0.25f) },
            { Veil, Shade(0.9f, 0.9f) },
        };
    }

    /// <summary>Of paper, around its middle.</summary>
    private static Piece Lantern() => new("Paper lantern")
    {
        {
            Glow, Lathe(20, (0.08f, -0.2f), (0.17f, -0.14f), (0.21f, 0), (0.17f, 0.14f), (0.08f, 0.2f))
                .Tinted(vertex => Color.Lerp(Lamplight, Color.Parse("#FF9F4A"), MathF.Abs(vertex.Place.Y) * 4))
        },
        { Matt, Walnut, Ring(0.08f, 0.012f, 16).At(0, 0.2f, 0) },
        { Matt, Walnut, Ring(0.08f, 0.012f, 16).At(0, -0.2f, 0) },
    };
}
