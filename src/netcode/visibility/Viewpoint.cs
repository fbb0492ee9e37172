using System.Numerics;

namespace Kovra.Netcode;

/// <summary>From where a client sees the room. What is far away needs fewer updates to look the same.</summary>
/// <param name="Place">Null without a player, who then sees everything as from near by.</param>
/// <param name="IsCrowd">So many move that single ones at the back are not noticed.</param>
internal readonly record struct Viewpoint(Vector3? Place, float NearDistance, bool IsCrowd)
{
    public const int RarestStep = 8;

    private const int Crowd = 120;

    /// <param name="moving">How many have an update to send at this moment.</param>
    public static Viewpoint Of(NetworkConnection connection, float nearDistance, int moving) =>
        Of(connection.Player, nearDistance, moving);

    public static Viewpoint Of(NetworkObject? player, float nearDistance, int moving) =>
        new(nearDistance > 0 ? player?.Transform.Position : null, nearDistance, moving > Crowd);

    /// <summary>Across the room.</summary>
    public bool IsFar(Vector3 place) =>
        Place is { } here && Vector3.DistanceSquared(here, place) > 4 * NearDistance * NearDistance;

    /// <summary>Which updates of something there the client gets: with 1 all, with 4 every fourth.</summary>
    public int StepTo(Vector3 place)
    {
        if (Place is not { } here) return 1;
        var (squared, near) = (Vector3.DistanceSquared(here, place), NearDistance * NearDistance);
        if (squared <= near) return 1;
        if (squared <= 4 * near) return IsCrowd ? 3 : 2;
        return IsCrowd ? RarestStep : 4;
    }
}
