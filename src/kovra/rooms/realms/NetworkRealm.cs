using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Keeps a networked thing within one realm. Things without it are seen from all realms.</summary>
[OnlyOne, OpenToScripts, OpenToPacks]
public sealed partial class NetworkRealm : NetworkComponent
{
    /// <summary>Everybody gets the thing all the same.</summary>
    public bool forceShown;

    /// <summary>0 is all that lies outside the zones.</summary>
    [Synced(Hook = nameof(OnRealmIdChanged))] public partial int realmId { get; set; }

    public int RealmId => realmId;

    public void ServerSetRealm(int id)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkRealm))) return;
        var (before, now) = (realmId, Math.Max(0, id));
        if (now == before) return;
        realmId = now;
        RealmVisibility.NotifyRealmChanged(NetworkObject, before, now);
    }

    private void OnRealmIdChanged(int before, int now) => RealmDebug.Log($"[NetworkRealm] {Name} realm {before} → {now}");
}
