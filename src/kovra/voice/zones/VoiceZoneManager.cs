using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Knows in which voice zone a player stands.</summary>
[Order(-50)]
public sealed class VoiceZoneManager : Behaviour
{
    /// <summary>The point that counts for zones, realms and distances: the head in a headset, else the middle of the body.</summary>
    public static Vector3 GetPlayerZoneSamplePosition(NetworkObject? identity)
    {
        if (identity == null) return Vector3.Zero;
        if (identity.Find<IHeadsetBody>() is { } headset)
        {
            if (headset.CameraAnchor is { } anchor) return anchor.Position;
            if (headset.Head is { SceneObject.Active: true } head) return head.Position;
            return headset.RigRoot.Position + VoiceSpace.MouthHeight * Vector3.UnitY;
        }
        // A sync that names no target moves the root, which stands on the floor.
        if (identity.Find<NetworkTransform>()?.Target is { } target && target != identity.Transform) return target.Position;
        var centre = identity.Find<CharacterController>()?.Center ?? identity.Find<CapsuleCollider>()?.Center ?? Vector3.Zero;
        return identity.Transform.ToWorldPoint(centre);
    }

    public static int ResolveZoneForPlayer(NetworkObject? identity)
    {
        if (identity == null) return 0;
        var zones = World.Current.Service<List<VoiceZone>>();
        Search.All(zones);
        var zoneId = VoiceZone.ResolveZoneIdAtPosition(GetPlayerZoneSamplePosition(identity), zones);
        zones.Clear();
        return zoneId;
    }

    public void OnRoomSceneReady() => VoiceZoneDebug.Log($"Room scene ready — {Search.All<VoiceZone>().Count} voice zone(s).");

    protected override void OnEnabled() =>
        VoiceZoneDebug.Log($"VoiceZoneManager enabled. Found {Search.All<VoiceZone>().Count} zone(s).");
}
