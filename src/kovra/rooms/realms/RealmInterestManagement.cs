/*
 * Decides which connections observe a networked thing, by comparing its realm with that of the
 * connection's player. Spawning, leaving and changing realm keep a member set per realm up to date
 * and mark realms as dirty. LateTick then rebuilds the observers of the members of those realms,
 * which calls back into the rule here. Things without a realm are in no set, and neither they nor
 * those forced open are confined.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// On the server: each client gets the players and things of its own realm, and all that belongs to none. After a change only
/// the two realms that it touches are looked at again, once in a frame.
/// </summary>
public sealed class RealmInterestManagement : InterestManagement
{
    /// <summary>
    /// Realm 0 has a set too, for members outside the zones. Things that are forced open are also
    /// listed.
    /// </summary>
    private readonly Dictionary<int, HashSet<NetworkObject>> _members = [];
    private readonly HashSet<int> _dirtyRealms = [];

    /// <summary>The one that the server follows, if any.</summary>
    public static RealmInterestManagement? Active =>
        NetworkManager.singleton?.Find<RealmInterestManagement>() is { IsActive: true } rules ? rules : null;

    public override bool CanObserve(NetworkObject thing, NetworkConnection connection) =>
        RealmThatConfines(thing) is not { } realm || RealmVisibility.ShouldObserve(realm, RealmVisibility.GetObserverRealmId(connection));

    // What is open to all also stays with a client whose player is still to come: nothing would bring it back afterwards.
    public override void FindObservers(NetworkObject thing, ICollection<NetworkConnection> observers)
    {
        var realm = RealmThatConfines(thing);
        foreach (var connection in NetworkServer.Connections)
        {
            // Without a player a connection would count as realm 0 and receive what is there. Only
            // the local one is let through like that.
            var hasPlace = connection.Player != null || connection.IsLocal;
            if (realm == null || hasPlace && RealmVisibility.ShouldObserve(realm.Value, RealmVisibility.GetObserverRealmId(connection)))
                observers.Add(connection);
        }
    }

    public override void OnSpawned(NetworkObject thing)
    {
        if (RealmVisibility.TryGetRealmInfo(thing, out var realm, out _)) Enter(realm, thing);
    }

    public override void OnGone(NetworkObject thing)
    {
        // Marked only if the thing was really listed, so a repeated call causes no further
        // rebuild.
        if (RealmVisibility.TryGetRealmInfo(thing, out var realm, out _) && Leave(realm, thing)) _dirtyRealms.Add(realm);
    }

    public override void SetHostVisibility(NetworkObject thing, bool visible) => HiddenFromHost.Set(thing.SceneObject, hidden: !visible);

    public void OnRealmChanged(NetworkObject? identity, int oldRealm, int newRealm)
    {
        if (identity == null || !NetworkServer.RunsFor(typeof(RealmInterestManagement))) return;
        Leave(oldRealm, identity);
        // If a player goes from realm 1 to 2, the things in both must gain or lose an observer.
        // The player's own observers are rebuilt at once, the other members of 1 and 2 in
        // LateTick.
        _dirtyRealms.Add(oldRealm);
        Enter(newRealm, identity);
        Rebuild(identity);
    }

    public void ForceRebuildAll()
    {
        if (!NetworkServer.RunsFor(typeof(RealmInterestManagement))) return;
        foreach (var thing in NetworkServer.Spawned.Values.Where(RealmVisibility.HasRealmMembership).ToArray()) Rebuild(thing);
    }

    public void RebuildRealmObservers(int realmId)
    {
        if (!_members.TryGetValue(realmId, out var members)) return;
        // Drops what the server no longer runs, before anything is rebuilt for it.
        members.RemoveWhere(static thing => !thing.IsServer);
        // Works on a copy, so the set may change during a rebuild without breaking the loop.
        foreach (var thing in members.ToArray()) Rebuild(thing);
        if (members.Count == 0) _members.Remove(realmId);
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        // Sets from an earlier time enabled may be out of date, so they are filled again from what
        // is spawned now.
        _members.Clear();
        if (!NetworkServer.Active) return;
        foreach (var thing in NetworkServer.Spawned.Values) OnSpawned(thing);
        ForceRebuildAll();
    }

    protected override void LateTick()
    {
        if (_dirtyRealms.Count == 0) return;
        var realms = _dirtyRealms.ToArray();
        // Emptied before the rebuilds, so a realm marked during them is kept for the next frame.
        _dirtyRealms.Clear();
        foreach (var realm in realms) RebuildRealmObservers(realm);
    }

    /// <summary>Null for what everybody gets.</summary>
    private static int? RealmThatConfines(NetworkObject thing) =>
        RealmRoomSettings.IsActive && RealmVisibility.TryGetRealmInfo(thing, out var realm, out var isOpen) && !isOpen ? realm : null;

    private void Rebuild(NetworkObject thing)
    {
        NetworkServer.RebuildObservers(thing);
        // On a host, client and server share the object, so a thing the host does not observe is
        // hidden, not removed.
        if (NetworkClient.Active && NetworkServer.LocalConnection is { } host) SetHostVisibility(thing, thing.IsObservedBy(host));
    }

    private void Enter(int realm, NetworkObject thing)
    {
        if (!_members.TryGetValue(realm, out var members)) _members[realm] = members = [];
        members.Add(thing);
        _dirtyRealms.Add(realm);
    }

    private bool Leave(int realm, NetworkObject thing) => _members.TryGetValue(realm, out var members) && members.Remove(thing);
}
