using System.Numerics;

namespace Kovra.Netcode;

/// <summary>From where a client sees the room. What is far away needs fewer updates to look the same.</summary>
/// <param name="Place">Null without a player, who then sees everything as from near by.</param>
/// <param name="IsCrowd">So many move that single ones at the back are not noticed.</param>
internal readonly record struct Viewpoint(Vector3? Place, float NearDistance, bool IsCrowd)
{
    private const int Crowd = 120;

    /// <param name="moving">How many others move at this moment.</param>
    public static Viewpoint Of(NetworkObject? player, float nearDistance, int moving = 0) =>
        new(nearDistance > 0 ? player?.Transform.Position : null, nearDistance, IsCrowdOf(moving));

    public static bool IsCrowdOf(int moving) => moving > Crowd;

    /// <summary>Across the room.</summary>
    public bool IsFar(Vector3 place) =>
        Place is { } here && Vector3.DistanceSquared(here, place) > 4 * NearDistance * NearDistance;
}
