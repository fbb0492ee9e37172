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

    /// <summary>The scale that the server takes from the owner, or null for one that it refuses.</summary>
    public static Vector3? TakeScale(NetworkTransform transform, Vector3 scale)
    {
        for (var axis = 0; axis < 3; axis++)
        {
            // What the room's author set may be flat or mirrored.
            var known = transform.KnownScale[axis];
            // A rounding changes nothing, or thousands of them would add up to any size.
            if (MathF.Abs(scale[axis] - known) <= MathF.Abs(known) * Rounding) scale[axis] = known;
            else if (!transform.OwnerMayScale || scale[axis] < SmallestScale || scale[axis] > transform.MaxScale) return null;
        }
        return scale;
    }
}
