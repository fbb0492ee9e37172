using Kovra.Engine;
using Kovra.Netcode;

/// <summary>On the server: puts a thing that was made while the room runs into a realm.</summary>
public static class RealmNetworkSpawn
{
    public static void AssignRealmFromPlayer(SceneObject? spawned, NetworkConnection? owner)
    {
        if (!NetworkServer.RunsFor(typeof(RealmNetworkSpawn))) return;
        if (owner?.Player?.Find<NetworkBasePlayer>() is { } player) AssignRealm(spawned, player.RealmId);
    }

    public static void AssignRealm(SceneObject? spawned, int realmId)
    {
        if (!NetworkServer.RunsFor(typeof(RealmNetworkSpawn)) || realmId <= 0 || !spawned.Exists()) return;
        if (spawned.Find<NetworkRealm>() is { } realm) realm.ServerSetRealm(realmId);
        else Log.Warning($"[Realm] {spawned.Name} has no NetworkRealm — add it to the template for realm-scoped sync.");
    }
}
