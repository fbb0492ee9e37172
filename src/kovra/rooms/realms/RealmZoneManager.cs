/*
 * Answers in which realm a player stands, from a list of the zones in the loaded scenes. The
 * registered instance fills the list when it is enabled, and OnRoomSceneReady fills it again once
 * a downloaded room has loaded. In between, the list is not updated by itself, so a zone added
 * later needs another RefreshZoneList.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Knows the realm zones of a room. A room with realms gets one by itself.</summary>
[Order(-50)]
public sealed class RealmZoneManager : Behaviour
{
    private readonly List<RealmZone> _zones = [];

    public static RealmZoneManager? Instance => SceneSingleton.Get<RealmZoneManager>();

    public IReadOnlyList<RealmZone> Zones => _zones;

    public static int ResolveRealmForPlayer(NetworkObject? identity)
    {
        if (identity == null || !RealmRoomSettings.IsActive) return 0;
        // An empty list counts like a missing manager: each call then searches the scenes afresh,
        // which costs more but finds zones that came after the last refresh.
        var zones = Instance is { _zones.Count: > 0 } manager ? manager._zones : Search.All<RealmZone>();
        return RealmZone.ResolveRealmIdAtPosition(GetPlayerRealmSamplePosition(identity), zones);
    }

    public static Vector3 GetPlayerRealmSamplePosition(NetworkObject? identity) => VoiceZoneManager.GetPlayerZoneSamplePosition(identity);

    public void RefreshZoneList()
    {
        _zones.Clear();
        Search.All(_zones);
        RealmDebug.Log($"Refreshed realm list: {_zones.Count} zone(s).");
    }

    public void OnRoomSceneReady()
    {
        RefreshZoneList();
        RealmDebug.Log($"Room scene ready — {_zones.Count} realm zone(s).");
    }

    protected override void OnCreated()
    {
        if (!SceneSingleton.TryRegister(this)) Log.Warning("[RealmZoneManager] Duplicate instance — keeping the first.");
    }

    protected override void OnEnabled()
    {
        if (Instance == this) RefreshZoneList();
    }
}
