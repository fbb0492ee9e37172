using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>
/// On the server: limits how much of one kind a guest, and all guests together, may have in the room. What is deleted makes room again.
/// The room's limit also holds against somebody with many accounts. A class that shares one may have more, but leaves room for others.
/// </summary>
internal sealed class SpawnQuota(float perGuest, float perRoom)
{
    private readonly List<(SceneObject Thing, NetworkGuest? Guest, float Cost)> _inRoom = [];

    public float PerGuest { get; set; } = perGuest;
    public float PerRoom { get; set; } = perRoom;

    public bool HasRoomFor(NetworkConnection? sender, float cost = 1)
    {
        _inRoom.RemoveAll(static entry => !entry.Thing.Exists() || entry.Thing.IsBeingDestroyed);
        var (ofGuest, ofAll) = (cost, cost);
        foreach (var entry in _inRoom)
        {
            ofAll += entry.Cost;
            if (entry.Guest == sender?.Guest) ofGuest += entry.Cost;
        }
        return ofGuest <= MostFor(sender) && ofAll <= PerRoom;
    }

    private float MostFor(NetworkConnection? sender)
    {
        var connections = NetworkServer.Connections.Count(other => other.Guest == sender?.Guest);
        var most = (float)GuestBudget.Grow(PerGuest, Math.Max(1, connections));
        return Math.Max(PerGuest, Math.Min(most, PerRoom * AccountLimits.ShareForAll));
    }

    public void Add(SceneObject thing, NetworkConnection? sender, float cost = 1) => _inRoom.Add((thing, sender?.Guest, cost));
}
