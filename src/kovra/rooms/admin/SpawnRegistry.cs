/*
 * Remembers by network id the pose that things had when they were captured, and builds from it the
 * list of poses for a reset. Capture has to run before a reset, or only poses kept by the things
 * themselves can be found. StartPosesOf asks TryGetSpawnTransform for the given things first, then
 * adds the snapping pieces not yet listed.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static Kovra.UI.NetworkAdminManager;

namespace Kovra.UI;

/// <summary>Knows, on the server, where a reset puts each thing.</summary>
internal sealed class SpawnRegistry
{
    private readonly Dictionary<uint, (Vector3 Position, Quaternion Rotation)> _poses = [];

    public void Capture(List<NetworkObject> things, bool replaceAll)
    {
        if (replaceAll) _poses.Clear();
        var before = _poses.Count;
        // The first pose recorded for an id stays, so a later capture without replaceAll does not
        // overwrite it with where the thing has moved since. Id 0 is skipped.
        foreach (var thing in things)
            if (thing.NetworkId != 0) _poses.TryAdd(thing.NetworkId, (thing.Transform.Position, thing.Transform.WorldRotation));
        Log.Info($"[NetworkAdminManager] Spawn registry: added {_poses.Count - before}, total {_poses.Count}.");
    }

    /// <summary>What the thing has recorded itself counts first.</summary>
    public bool TryGetSpawnTransform(NetworkObject identity, out Vector3 position, out Quaternion rotation)
    {
        if (identity.Find<GrabbableSpawnSnapshot>()?.TryGetSpawnTransform(out position, out rotation) == true) return true;
        // For an unknown id the pose is all zeros, and so is the rotation, which is not the
        // identity: use it only on true.
        var isKnown = _poses.TryGetValue(identity.NetworkId, out var pose);
        (position, rotation) = pose;
        return isKnown;
    }

    /// <summary>Of these things, and of all pieces that snap, whichever layer they are on.</summary>
    public List<ObjectResetData> StartPosesOf(List<NetworkObject> things)
    {
        var poses = new List<ObjectResetData>();
        foreach (var thing in things.Where(IsSpawned))
        {
            if (TryGetSpawnTransform(thing, out var position, out var rotation)) poses.Add(new(thing.NetworkId, position, rotation));
            else Log.Warning($"[NetworkAdminManager] No spawn snapshot for netId {thing.NetworkId} ({thing.Name}).");
        }
        // Holds only ids that got a pose, so a snapping piece that failed above gets a second try
        // through its own start pose. Adding to it below also keeps two pieces on one network
        // object from being listed twice.
        var done = poses.Select(pose => pose.netId).ToHashSet();
        foreach (var piece in Search.All<XRSnapPlaceable>(alsoInactive: true))
        {
            if (piece.NetworkObject is not { } thing || !IsSpawned(thing) || !done.Add(thing.NetworkId)) continue;
            if (piece.TryGetStartPose(out var position, out var rotation) || TryGetSpawnTransform(thing, out position, out rotation))
                poses.Add(new(thing.NetworkId, position, rotation));
            else Log.Warning($"[NetworkAdminManager] No start pose for snap placeable '{piece.Name}'.");
        }
        return poses;
    }

    private static bool IsSpawned(NetworkObject thing) => NetworkServer.Spawned.ContainsKey(thing.NetworkId);
}
