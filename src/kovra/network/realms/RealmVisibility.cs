using Kovra.Netcode;

/// <summary>Who sees whom across realms. While no room has realms everybody sees everybody, and there is nothing to do.</summary>
public static class RealmVisibility
{
    public static bool CanLocalPlayerHear(NetworkBasePlayer? speaker) => true;

    public static void NotifyRealmChanged(NetworkObject? identity, int oldRealm, int newRealm) { }

    public static void ApplyHostRealmVisibility(NetworkBasePlayer remote) { }

    public static void RefreshHostRealmVisibilityForAllRemotes() { }
}
