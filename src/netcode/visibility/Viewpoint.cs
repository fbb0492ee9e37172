using System.Numerics;

namespace Kovra.Netcode;

/// <summary>From where a client sees the room. What is far away needs fewer updates to look the same.</summary>
/// <param name="Place">Null without a player, who then sees everything as from near by.</param>
/// <param name="IsCrowd">So many move, or so little fits on the line, that those at the back are told of less often still.</param>
internal readonly record struct Viewpoint(Vector3? Place, float NearDistance, bool IsCrowd)
{
    private const int Crowd = 120;

    /// <summary>So many ticks in a row this client did not get before this one, since its line was full.</summary>
    public int TicksMissed { get; init; }

    /// <param name="moving">How many others move at this moment.</param>
    public static Viewpoint Of(NetworkObject? player, float nearDistance, int moving = 0) =>
        new(nearDistance > 0 ? player?.Transform.Position : null, nearDistance, IsCrowdOf(moving));

    public static bool IsCrowdOf(int moving) => moving > Crowd;

    public bool IsNear(Vector3 place) => Place is not { } here || Vector3.DistanceSquared(here, place) <= NearDistance * NearDistance;

    /// <summary>Across the room.</summary>
    public bool IsFar(Vector3 place) =>
        Place is { } here && Vector3.DistanceSquared(here, place) > 4 * NearDistance * NearDistance;
}
