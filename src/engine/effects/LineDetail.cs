using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>
/// Levels of detail for a line, by Douglas and Peucker: for each point, by how much the line would be off without it. Keeping
/// the points above some tolerance gives a line that is nowhere off by more.
/// </summary>
internal sealed class LineDetail
{
    private readonly List<float> _errors = [];
    private readonly Stack<(int First, int Last, float Most)> _open = new();

    public float ErrorWithout(int point) => _errors[point];

    public void Measure(ReadOnlySpan<Vector3> points)
    {
        CollectionsMarshal.SetCount(_errors, points.Length);
        _errors[0] = _errors[^1] = float.PositiveInfinity;
        _open.Push((0, points.Length - 1, float.PositiveInfinity));
        while (_open.TryPop(out var stretch))
        {
            if (stretch.Last - stretch.First < 2) continue;
            // From the middle, or points that are all alike would be split off one by one.
            var (farthest, error) = ((stretch.First + stretch.Last) / 2, 0f);
            for (var i = stretch.First + 1; i < stretch.Last; i++)
                if (DistanceToSegment(points[i], points[stretch.First], points[stretch.Last]) is var distance && distance > error)
                    (farthest, error) = (i, distance);
            _errors[farthest] = error = MathF.Min(error, stretch.Most);
            _open.Push((stretch.First, farthest, error));
            _open.Push((farthest, stretch.Last, error));
        }
    }

    private static float DistanceToSegment(Vector3 point, Vector3 from, Vector3 to)
    {
        var way = to - from;
        var share = Math.Clamp(Vector3.Dot(point - from, way) / MathF.Max(way.LengthSquared(), 1e-12f), 0, 1);
        return Vector3.Distance(point, from + way * share);
    }
}
