using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Where something that a guest brings into the room appears.</summary>
public static class SpawnPlace
{
    /// <summary>Metres. No honest client comes near it.</summary>
    private const float Reach = 100;

    /// <summary>On the server: false for a place far from the sender, and for what is no rotation.</summary>
    public static bool IsSound(NetworkConnection? sender, Vector3 position, Quaternion rotation) =>
        sender?.Player is { } player
        && Vector3.Distance(player.Transform.Position, position) < Reach
        && MathF.Abs(rotation.Length() - 1) < 0.01f;
}
