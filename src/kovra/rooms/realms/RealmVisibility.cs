using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Who sees and hears whom across realms.</summary>
public static class RealmVisibility
{
    /// <summary>The one rule: the same realm, where all that is 0 or less counts as one.</summary>
    public static bool ShouldObserve(int objectRealm, int observerRealm) => Math.Max(0, objectRealm) == Math.Max(0, observerRealm);

    /// <summary>False for a thing that belongs to no realm, and so is seen from all.</summary>
    public static bool TryGetRealmInfo(NetworkObject? identity, out int realmId, out bool forceShown)
    {
        var member = identity?.Find<NetworkRealm>();
        var realm = member?.RealmId ?? identity?.Find<NetworkBasePlayer>()?.RealmId ?? identity?.Find<IRoomTvRealm>()?.TvRealmId;
        realmId = realm ?? 0;
        forceShown = member is { forceShown: true };
        return realm != null;
    }

    public static bool HasRealmMembership(NetworkObject? identity) => TryGetRealmInfo(identity, out _, out _);

    public static int GetObserverRealmId(NetworkConnection? connection) =>
        TryGetRealmInfo(connection?.Player, out var realm, out _) ? realm : 0;

    /// <summary>On a client.</summary>
    public static bool CanLocalPlayerHear(NetworkBasePlayer? speaker)
    {
        if (!RealmRoomSettings.IsActive || speaker == null) return true;
        if (NetworkClient.LocalPlayer is not { } local) return false;
        return local.Find<NetworkBasePlayer>() is not { } listener || ShouldObserve(speaker.RealmId, listener.RealmId);
    }

    /// <summary>On the server, for what it relays by other ways than client calls.</summary>
    public static bool CanShareData(NetworkBasePlayer? speaker, NetworkConnection? listener) =>
        !RealmRoomSettings.IsActive || speaker != null && ShouldObserve(speaker.RealmId, GetObserverRealmId(listener));

    public static void NotifyRealmChanged(NetworkObject? identity, int oldRealm, int newRealm)
    {
        if (NetworkServer.RunsFor(typeof(RealmVisibility))) RealmInterestManagement.Active?.OnRealmChanged(identity, oldRealm, newRealm);
    }

    /// <summary>A host cannot drop its copy of a player in another realm, since that is the server's too. It hides it.</summary>
    public static void ApplyHostRealmVisibility(NetworkBasePlayer? remote)
    {
        if (!RealmRoomSettings.IsActive || !NetworkServer.Active || !NetworkClient.Active || remote is not { IsLocalPlayer: false }) return;
        HiddenFromHost.Set(remote.SceneObject, hidden: !CanLocalPlayerHear(remote));
    }

    public static void RefreshHostRealmVisibilityForAllRemotes()
    {
        if (!RealmRoomSettings.IsActive || !NetworkServer.Active || NetworkClient.LocalPlayer == null) return;
        foreach (var player in Search.All<NetworkBasePlayer>()) ApplyHostRealmVisibility(player);
    }

    public static void ApplyClientRealmVisibility(NetworkBasePlayer? remote) => ApplyHostRealmVisibility(remote);

    public static void RefreshClientRealmVisibilityForAllRemotes() => RefreshHostRealmVisibilityForAllRemotes();
}
