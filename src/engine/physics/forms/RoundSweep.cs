using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

/// <summary>
/// A ball or capsule on its way to the faces of a mesh. Being a line with a radius, its distance from a face has a
/// formula; that makes people on fine ground many times cheaper than the library's search for any two shapes.
/// </summary>
internal readonly struct RoundSweep
{
    private const float Touching = 1e-4f;

    private readonly Vector3 _from, _to, _way;
    private readonly float _radius;

    private RoundSweep(in Placed moving, Vector3 halfLine, float radius, Vector3 way)
    {
        halfLine = Vector3.Transform(halfLine, moving.Rotation);
        (_from, _to) = (moving.Position - halfLine, moving.Position + halfLine);
        (_radius, _way) = (radius, way);
    }

    /// <summary>Null for shapes that are not round.</summary>
    public static RoundSweep? Of(in Placed moving, Vector3 way) => moving.Shape switch
    {
        SphereShape ball => new RoundSweep(moving, default, ball.Radius, way),
        CapsuleShape capsule => new RoundSweep(moving, new Vector3(0, capsule.Length / 2, 0), capsule.Radius, way),
        _ => null,
    };

    /// <summary>See <see cref="Form.Sweep"/>.</summary>
    public bool Meets(in Triangle face, bool overlapStops, ref Impact first)
    {
        var share = 0f;
        for (var look = 0; look < 32; look++)
        {
            var moved = _way * share;
            var (onLine, onFace) = face.Closest(_from + moved, _to + moved);
            var away = onLine - onFace;
            var distance = away.Length();
            var normal = distance > 1e-6f ? away / distance : face.Normal;
            var approach = -Vector3.Dot(_way, normal);
            var gap = distance - _radius;
            if (gap < Touching)
            {
                var overlaps = look == 0 && gap < 0;
                // Rounding must not hold back what goes along a surface that it has sunk into.
                if (overlaps && !overlapStops || approach <= 1e-4f * _way.Length()) return false;
                first = new Impact { Share = share, Point = onFace, Normal = normal };
                return true;
            }
            // The face is no nearer than this, so the next look is never too late.
            if (approach <= 0) return false;
            share += gap / approach;
            if (share >= first.Share) return false;
        }
        return false;
    }
}
