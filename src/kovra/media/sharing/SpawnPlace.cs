using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Where something that a guest brings into the room appears.</summary>
public static class SpawnPlace
{
    /// <summary>Metres. No honest client comes near it.</summary>
    private const float Reach = 100;

    /// <summary>On a client: at the spawn point; without one, level ahead of the own player and unturned.</summary>
    public static (Vector3 Position, Quaternion Rotation) Find(Transform? spawnPoint, float distance, Vector3 offset)
    {
        if (spawnPoint.Exists()) return (spawnPoint.Position, spawnPoint.WorldRotation);
        var player = NetworkClient.LocalPlayer?.Transform;
        var ahead = player == null ? default : player.Position + player.Forward.Level().Normalized() * distance;
        return (ahead + offset, Quaternion.Identity);
    }

    /// <summary>On the server: false for a place far from the sender, and for what is no rotation.</summary>
    public static bool IsSound(NetworkConnection? sender, Vector3 position, Quaternion rotation) =>
        sender?.Player is { } player
        && Vector3.Distance(player.Transform.Position, position) < Reach
        && MathF.Abs(rotation.Length() - 1) < 0.01f;
}
