/*
 * Makes the view outside as three kinds of pieces, a meadow, a lake and woods, that rest on one
 * height function. HeightAt sinks the ground below LakeLevel, and the flat sheet of the lake shows
 * where it does, so the shoreline is nowhere written down.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What is seen from the windows of the Atrium: a meadow that falls towards a lake.</summary>
internal static class Lakeside
{
    private const float LakeLevel = -1.5f;

    public static IEnumerable<Piece> Pieces()
    {
        var land = new Land(HeightAt);
        // No trees where the walls hide them.
        return [Meadow(land), Lake(), .. land.Woods(38, place => place.Y > LakeLevel + 0.4f && (place.X > 0 || place.Z > 0))];
    }

    private static float HeightAt(Vector3 place)
    {
        var away = place.Length();
        var hills = (Noise.Clouds(place.X / 16, place.Z / 16, 2) * 5 - 1.6f) * Land.Rise(17, 42, away);
        // Distance in units of an ellipse of 27 by 25 metres, with noise to roughen the shore. The
        // origin comes to about 1.79, well past 1.32, and so is dry land at -0.12.
        var fromLake = ((place - new Vector3(9, 0, 44)) / new Vector3(27, 1, 25)).Length() + 0.2f * Noise.Bumps(place.X / 7, place.Z / 7);
        return Scalars.Lerp(LakeLevel - 0.8f, hills - 0.12f, Land.Rise(0.75f, 1.32f, fromLake));
    }

    private static Piece Meadow(Land land)
    {
        var random = new Random(3);
        var ground = land.Ground(96, 26, (angle, ring) => OnCircle(angle, Land.Reach - ring * 2.08f));
        // The bed in front has a gap, for the sake of the view.
        var border = Shape.Join(Bed(-3, 10.3f, 3, 1), Bed(7.5f, 10.3f, 6, 1), Bed(12.7f, -8, 1, 18));
        return new Piece("Meadow")
        {
            {
                Grass, ground.Tinted(vertex =>
                    Color.Lerp(Sand, Land.GrassAt(vertex.Place), Scalars.Fraction(LakeLevel, LakeLevel + 0.4f, vertex.Place.Y)))
            },
            { Blades, border },
        };

        // Five plants to the square metre, so 3 by 1 gives 15. The beds share one random, so their
        // order matters.
        Shape Bed(float left, float back, float width, float depth) => Shape.Many((int)(width * depth * 5), _ =>
        {
            var place = land.On(new Vector3(left + random.Between(0, width), 0, back + random.Between(0, depth)));
            return Herbs.Border(random, place).Scaled(1.2f).At(place);
        });
    }

    /// <summary>
    /// A fan from -50 to 70 degrees, wider than the water seen; the ground covers the rest.
    /// </summary>
    private static Piece Lake() => new("Lake")
    {
        { Glaze, Color.Parse("#3D7F96"), Skin(24, 1, (side, row) => OnCircle(side * 5 - 50, row == 0 ? Land.Reach + 3 : 16, LakeLevel)) },
    };
}
