using System.Numerics;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>Paved paths and round squares in a lawn.</summary>
/// <param name="ways">Each is a bow from its first point to its last, drawn towards those between.</param>
internal sealed class Walks(float width, Vector3[][] ways, (Vector3 Middle, float Radius)[] squares)
{
    private const int Steps = 24, Corners = 40;

    private (Vector3 Middle, float Radius)[]? _spots;

    /// <summary>Circles that together cover all that is paved.</summary>
    private (Vector3 Middle, float Radius)[] Spots => _spots ??= [.. ways.SelectMany(way => SpotsAlong(way)), .. squares];

    public Piece Pave()
    {
        // All have the same picture at the same place, so it does not show where they overlap.
        var paths = ways.Select(way => Skin(1, Steps, (side, step) =>
        {
            var ahead = Vector3.Normalize(Along(way, (step + 0.1f) / Steps) - Along(way, (step - 0.1f) / Steps));
            return Along(way, (float)step / Steps) + new Vector3(ahead.Z, 0, -ahead.X) * (0.5f - side) * width;
        }));
        var discs = squares.Select(square => Disc(square.Radius, Corners).At(square.Middle));
        return new Piece("Paths") { { Paving, Sand, Shape.Join(paths.Concat(discs)).At(0, 0.015f, 0).MappedFromAbove() } };
    }

    /// <summary>Metres to the nearest edge; less than 0 on the pavement.</summary>
    public float DistanceTo(Vector3 place) => Spots.Min(spot => Vector3.Distance(place, spot.Middle) - spot.Radius);

    private IEnumerable<(Vector3 Middle, float Radius)> SpotsAlong(Vector3[] way) =>
        Enumerable.Range(0, 60).Select(step => (Along(way, step / 59f), width / 2));

    private static Vector3 Along(Vector3[] way, float share) =>
        way.Length == 1 ? way[0] : Along([.. way.Zip(way.Skip(1), (from, to) => Vector3.Lerp(from, to, share))], share);
}
