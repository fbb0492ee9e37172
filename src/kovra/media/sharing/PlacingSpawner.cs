using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>A spawner of things that appear before whoever brings them. A room may say where; else the tablet does.</summary>
public abstract class PlacingSpawner : BoundedComponent
{
    /// <summary>Metres ahead.</summary>
    [OpenToPacks] public float? spawnDistance;

    /// <summary>From the feet of the person, along the axes of the room.</summary>
    [OpenToPacks] public Vector3? spawnOffset;

    /// <summary>For code that names no spawn point, in a room that does not say either.</summary>
    private protected virtual (float Distance, Vector3 Offset) UsualPlace => (2, new Vector3(0, 1.5f, 0));

    /// <summary>On a client: at the spawn point; without one, level ahead of the own player and unturned.</summary>
    private protected (Vector3 Position, Quaternion Rotation) FindPlace(Transform? spawnPoint)
    {
        if (spawnPoint.Exists()) return (spawnPoint.Position, spawnPoint.WorldRotation);
        var (distance, offset) = (spawnDistance ?? UsualPlace.Distance, spawnOffset ?? UsualPlace.Offset);
        var player = NetworkClient.LocalPlayer?.Transform;
        var ahead = player == null ? default : player.Position + player.Forward.Level().Normalized() * distance;
        return (ahead + offset, Quaternion.Identity);
    }
}
