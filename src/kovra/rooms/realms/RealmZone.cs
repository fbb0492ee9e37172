using System.Numerics;
using Kovra.Engine;

/// <summary>A part of a room whose people see and hear only each other. Several zones may make up one realm.</summary>
[OnlyOne, OpenToScripts, OpenToPacks]
public sealed class RealmZone : Behaviour
{
    /// <summary>Metres. So near to the surface still counts as inside.</summary>
    private const float Tolerance = 0.01f;

    public int realmId = 1;

    /// <summary>For the log.</summary>
    public string displayName = "Realm";

    /// <summary>A convex trigger. Without one, the mesh collider of this object serves.</summary>
    public MeshCollider? zoneCollider;

    /// <summary>Voices are flat in here, also in a room with 3D voice.</summary>
    public bool force2DVoiceInside = true;

    /// <summary>At least 1, since 0 is all that lies outside the zones.</summary>
    public int RealmId => Math.Max(1, realmId);
    public string DisplayName => displayName;
    public MeshCollider? ZoneCollider => zoneCollider;
    public bool Force2DVoiceInside => force2DVoiceInside;

    /// <summary>Where zones overlap, the one with the smallest value counts.</summary>
    public float OverlapPriority => GetActiveCollider()?.Bounds.Size.LengthSquared() ?? float.MaxValue;

    public static int ResolveRealmIdAtPosition(Vector3 point, IReadOnlyList<RealmZone> zones) => FindSmallestAt(point, zones)?.RealmId ?? 0;

    /// <summary>Among the zones of one realm, if one is given. Of equals the first wins.</summary>
    public static RealmZone? FindSmallestAt(Vector3 point, IReadOnlyList<RealmZone> zones, int? realm = null)
    {
        RealmZone? smallest = null;
        for (var i = 0; i < zones.Count; i++)
        {
            var zone = zones[i];
            if (!zone.Exists() || !zone.IsActive || zone.RealmId != (realm ?? zone.RealmId) || !zone.ContainsWorldPoint(point)) continue;
            if (smallest == null || zone.OverlapPriority < smallest.OverlapPriority) smallest = zone;
        }
        return smallest;
    }

    public MeshCollider? GetActiveCollider() => zoneCollider.OrNone() ?? Find<MeshCollider>();

    public bool ContainsWorldPoint(Vector3 point) =>
        GetActiveCollider() is { Enabled: true } volume
        && Vector3.DistanceSquared(point, volume.ClosestPoint(point)) <= Tolerance * Tolerance;

    protected override void OnCreated() => zoneCollider ??= Find<MeshCollider>();

    protected override void OnTriggerEntered(Collider other)
    {
        if (NoteCrossing(other, "ENTER") is { } player) RealmPlayerReporter.NotifyEnteredZone(player, this);
    }

    protected override void OnTriggerLeft(Collider other)
    {
        if (NoteCrossing(other, "EXIT") is { } player) RealmPlayerReporter.NotifyExitedZone(player, this);
    }

    /// <summary>Null unless it is the own player that crosses.</summary>
    private NetworkBasePlayer? NoteCrossing(Collider other, string way)
    {
        if (!RealmRoomSettings.IsActive || other.SceneObject.FindInParents<NetworkBasePlayer>() is not { IsLocalPlayer: true } player)
            return null;
        RealmDebug.Log($"Collider {way} '{displayName}' id={RealmId} player={player.Name}");
        return player;
    }
}
