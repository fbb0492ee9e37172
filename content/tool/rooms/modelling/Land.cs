using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>Open country, given by its height at each place.</summary>
internal sealed class Land(Func<Vector3, float> height)
{
    /// <summary>Metres. The plainest drawing sees 90 m far, also from the edge of a room.</summary>
    public const float Reach = 60;

    public static Color GrassAt(Vector3 place) =>
        Color.Lerp(Lawn, DryLawn, Scalars.Fraction(0.35f, 0.8f, Noise.Clouds(place.X / 6, place.Z / 6, 2)));

    /// <summary>Rises softly from 0 to 1 between two distances.</summary>
    public static float Rise(float from, float to, float distance) => Scalars.SmoothStep(Scalars.Fraction(from, to, distance));

    public Vector3 On(Vector3 place) => place with { Y = height(place) };

    /// <summary>The ground as a web of rings, from the outermost to the middle.</summary>
    public Shape Ground(int sides, int rings, Func<float, int, Vector3> placeAt) =>
        Skin(sides, rings - 1, (side, ring) => On(placeAt(360f * side / sides, ring))).MappedFromAbove();

    /// <summary>Woods in slices, so that those behind the viewer are not drawn.</summary>
    public IEnumerable<Piece> Woods(float nearest, Func<Vector3, bool> grows)
    {
        const int slices = 6;
        var random = new Random(8);
        for (var slice = 0; slice < slices; slice++)
        {
            var places = Enumerable.Range(0, 70)
                .Select(_ => On(OnCircle((slice + random.NextSingle()) * 360 / slices, random.Between(nearest, Reach - 3))))
                .Where(place => grows(place) && Noise.Bumps(place.X / 9, place.Z / 9) > 0.45f).ToArray();
            var trees = places.Select(place => Trees.Distant(random).Scaled(random.Between(2.8f, 5)).At(place));
            if (places.Length > 0) yield return new Piece($"Wood {slice + 1}") { { Matt, Shape.Join(trees) } };
        }
    }
}
