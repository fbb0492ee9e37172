using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>How things of a room are deleted; the same for desktops and phones.</summary>
public static class GrabbableDeletion
{
    /// <summary>The layer sets loose things apart from players, seats and screens. A part that a place waits for stays.</summary>
    public static bool IsDeletable([NotNullWhen(true)] NetworkObject? thing) => thing.Exists()
        && thing.SceneObject.Layer == ProjectLayers.NumberOf(ProjectLayers.Grabbable) && thing.Find<XRSnapPlaceable>() == null;

    /// <summary>On the server. The clients hear of the effect first, while the thing's place is known.</summary>
    public static void Destroy(NetworkObject? thing, NetworkConnection? sender, string kind, Action<Vector3, Quaternion> playEffect)
    {
        if (!IsDeletable(thing) || !ThingRequests.MayHandle(thing, sender)) return;
        Log.Info($"[Server] Destroying {kind}: {thing.Name}");
        playEffect(thing.Transform.Position, thing.Transform.WorldRotation);
        NetworkServer.Destroy(thing);
    }

    /// <summary>On a client.</summary>
    public static void PlayEffect(Template? effect, Vector3 position, Quaternion rotation)
    {
        ObjectDestroyVfx.Register(effect);
        ObjectDestroyVfx.Play(position, rotation);
    }
}
