/*
 * Holds the three corners of a face and answers what sweeps and overlap tests ask of it: which way
 * it looks, which of its points is nearest to a point or a line, and which corner lies farthest in
 * a direction. The nearest pair for a line is the shortest of several candidates, from its ends,
 * the edges and the crossing with the plane. The order of the corners decides which side is the
 * front.
 */
using System.Numerics;
using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>One face of a mesh, as a convex shape of its own.</summary>
internal readonly struct Triangle(Vector3 a, Vector3 b, Vector3 c) : ISupportMappable
{
    public Vector3 A { get; } = a;
    public Vector3 B { get; } = b;
    public Vector3 C { get; } = c;

    /// <summary>Along the normal, but of any length.</summary>
    public Vector3 Away => Vector3.Cross(B - A, C - A);

    /// <summary>
    /// Corners in one line give NaN, as there is no length to divide by.
    /// </summary>
    public Vector3 Normal => Vector3.Normalize(Away);

    /// <summary>
    /// Tests corners and edges in turn by the signs of dot products; what none of them claims lies
    /// over the inside. With A (0,0,0), B (1,0,0), C (0,1,0) and the point (0.25, 0.25, 1), all
    /// three beside values are positive (0.25, 0.25, 0.5), so the result is (0.25, 0.25, 0).
    /// </summary>
    public Vector3 ClosestPoint(Vector3 point)
    {
        var (ab, ac, ap) = (B - A, C - A, point - A);
        float d1 = Vector3.Dot(ab, ap), d2 = Vector3.Dot(ac, ap);
        if (d1 <= 0 && d2 <= 0) return A;
        var bp = point - B;
        float d3 = Vector3.Dot(ab, bp), d4 = Vector3.Dot(ac, bp);
        if (d3 >= 0 && d4 <= d3) return B;
        var besideAB = d1 * d4 - d3 * d2;
        if (besideAB <= 0 && d1 >= 0 && d3 <= 0) return A + ab * (d1 / (d1 - d3));
        var cp = point - C;
        float d5 = Vector3.Dot(ab, cp), d6 = Vector3.Dot(ac, cp);
        if (d6 >= 0 && d5 <= d6) return C;
        var besideAC = d5 * d2 - d1 * d6;
        if (besideAC <= 0 && d2 >= 0 && d6 <= 0) return A + ac * (d2 / (d2 - d6));
        var besideBC = d3 * d6 - d5 * d4;
        if (besideBC <= 0 && d4 >= d3 && d5 >= d6) return B + (C - B) * ((d4 - d3) / (d4 - d3 + d5 - d6));
        var share = 1 / (besideBC + besideAC + besideAB);
        return A + ab * (besideAC * share) + ac * (besideAB * share);
    }

    /// <summary>The nearest two points of a line from one point to another and of the face.</summary>
    public (Vector3 OnLine, Vector3 OnFace) Closest(Vector3 from, Vector3 to)
    {
        var nearest = (OnLine: from, OnFace: ClosestPoint(from));
        // A ball's line has no length, and TryEdge divides by its square.
        if (from == to) return nearest;
        var shortest = Vector3.DistanceSquared(nearest.OnLine, nearest.OnFace);
        Try(to, ClosestPoint(to));
        TryEdge(A, B);
        TryEdge(B, C);
        TryEdge(C, A);
        // A line through the middle of the face is far from all its edges.
        var (normal, way) = (Vector3.Cross(B - A, C - A), to - from);
        var (above, steepness) = (Vector3.Dot(A - from, normal), Vector3.Dot(way, normal));
        // Holds only if the crossing lies between the ends, and never for a steepness of 0, by
        // which the next step divides.
        if (MathF.Abs(above) < MathF.Abs(steepness) && above * steepness >= 0)
        {
            var crossing = from + way * (above / steepness);
            Try(crossing, ClosestPoint(crossing));
        }
        return nearest;

        void Try(Vector3 onLine, Vector3 onFace)
        {
            var distance = Vector3.DistanceSquared(onLine, onFace);
            if (distance < shortest) (nearest, shortest) = ((onLine, onFace), distance);
        }

        void TryEdge(Vector3 start, Vector3 end)
        {
            var (line, edge, between) = (to - from, end - start, from - start);
            float a = line.LengthSquared(), e = edge.LengthSquared(), b = Vector3.Dot(line, edge);
            float c = Vector3.Dot(line, between), f = Vector3.Dot(edge, between);
            var apart = a * e - b * b;
            // For nearly parallel lines apart is close to 0, so the search starts at the line's
            // beginning instead.
            var onLine = apart > 1e-9f * a * e ? Math.Clamp((b * f - c * e) / apart, 0, 1) : 0;
            var onEdge = Math.Clamp((b * onLine + f) / e, 0, 1);
            // Clamping may have moved the point on the edge, so its partner on the line is worked
            // out again.
            onLine = Math.Clamp((b * onEdge - c) / a, 0, 1);
            Try(from + line * onLine, start + edge * onEdge);
        }
    }

    void ISupportMappable.SupportMap(in JVector direction, out JVector result)
    {
        Vector3 towards = direction;
        float a = Vector3.Dot(A, towards), b = Vector3.Dot(B, towards), c = Vector3.Dot(C, towards);
        // On a tie the earlier corner wins; either is equally far.
        result = a >= b && a >= c ? A : b >= c ? B : C;
    }

    void ISupportMappable.GetCenter(out JVector point) => point = (A + B + C) / 3;
}
