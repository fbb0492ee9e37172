using System.Numerics;

namespace Kovra.Netcode;

/// <summary>What the server believes of a client's exact pose. A packed one has no scale, and cannot name an absurd place.</summary>
internal static class PoseLimits
{
    // Metres from the origin. Out there a float steps by a centimetre.
    private const float Farthest = 100_000;
    private const float SmallestScale = 0.001f;

    // A thing that a hand takes gets another parent, so its scale is computed anew, and 1 becomes 0.99999994.
    private const float Rounding = 0.00001f;

    public static bool AllowsPlace(Vector3 place) => Vector3.LessThanOrEqualAll(Vector3.Abs(place), new Vector3(Farthest));

    public static bool AllowsScale(NetworkTransform transform, Vector3 scale)
    {
        for (var axis = 0; axis < 3; axis++)
        {
            // What the room's author set may be flat or mirrored.
            var known = transform.KnownScale[axis];
            if (MathF.Abs(scale[axis] - known) <= MathF.Abs(known) * Rounding) continue;
            if (!transform.OwnerMayScale || scale[axis] < SmallestScale || scale[axis] > transform.MaxScale) return false;
        }
        return true;
    }
}
