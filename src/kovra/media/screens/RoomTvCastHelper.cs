/*
 * Answers from one cached list of the spawned TVs which of them a player may use, by realm and by
 * permission. The lists live in a State of the current world. InvalidateCache only marks them as
 * old, and the next question that goes through RefreshCacheIfNeeded searches the scene again, so
 * it must be called whenever TVs come, go or are spawned. The client side picks TVs for the local
 * player and offers the cast buttons; the server side checks a connection and resets what is
 * shown.
 */
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

/// <summary>Which TVs somebody casts to, who may work one, and who sees what it shows.</summary>
public static class RoomTvCastHelper
{
    /// <summary>On a client: the answer of <see cref="LocalUserCanCastVideo"/> or <see cref="LocalUserCanCastPdf"/> may be new.</summary>
    public static SceneEvent CastAvailabilityChanged => OfWorld.CastAvailabilityChanged;

    /// <summary>
    /// Kept per world, so TVs and listeners of one world do not mix with those of another.
    /// </summary>
    private static State OfWorld => World.Current.Service<State>();

    public static void InvalidateCache() => OfWorld.IsDirty = true;

    // ---- on a client ----

    public static int GetLocalPlayerRealmId() => NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>()?.RealmId ?? 0;

    /// <summary>
    /// A TV without a realm is open to everyone, and without active realms so is each TV. Otherwise
    /// a player in realm 2 sees TV 2 but not TV 3.
    /// </summary>
    public static bool LocalPlayerCanViewTv(int tvRealmId) =>
        tvRealmId <= 0 || !RealmRoomSettings.IsActive || tvRealmId == GetLocalPlayerRealmId();

    public static void RefreshLocalTvVisibility()
    {
        var tvs = RefreshCacheIfNeeded();
        // Between two refreshes a cached TV may have been destroyed, so each is checked before
        // use.
        foreach (var video in tvs.Videos) video.OrNone()?.RefreshRealmVisibility();
        foreach (var pdf in tvs.Pdfs) pdf.OrNone()?.RefreshRealmVisibility();
        CastAvailabilityChanged.Invoke();
    }

    /// <summary>Within a realm its own TVs; outside all realms, every one.</summary>
    public static IReadOnlyList<NetworkVideoController> GetVideoControllersForRealm(int playerRealmId) =>
        Targets(RefreshCacheIfNeeded().Videos, playerRealmId);

    public static IReadOnlyList<NetworkPdfController> GetPdfControllersForRealm(int playerRealmId) =>
        Targets(RefreshCacheIfNeeded().Pdfs, playerRealmId);

    public static IReadOnlyList<NetworkVideoController> GetVideoControllersForLocalPlayer() =>
        GetVideoControllersForRealm(GetLocalPlayerRealmId());

    public static IReadOnlyList<NetworkPdfController> GetPdfControllersForLocalPlayer() =>
        GetPdfControllersForRealm(GetLocalPlayerRealmId());

    public static bool HasVideoTvForLocalPlayer() => GetVideoControllersForLocalPlayer().Count > 0;
    public static bool HasPdfTvForLocalPlayer() => GetPdfControllersForLocalPlayer().Count > 0;

    public static bool LocalUserCanCastVideo() => RoomPermissionHelper.LocalUserCanControlTv() && HasVideoTvForLocalPlayer();
    public static bool LocalUserCanCastPdf() => RoomPermissionHelper.LocalUserCanControlTv() && HasPdfTvForLocalPlayer();

    /// <summary>Also when whoever put it on has left the room: somebody has to be able to take it off.</summary>
    public static bool LocalUserCanClearVideo()
    {
        if (!RoomPermissionHelper.LocalUserCanControlTv()) return false;
        var realm = GetLocalPlayerRealmId();
        // A player outside all realms may clear any TV that has a video; one inside counts only
        // those of the own realm.
        foreach (var tv in RefreshCacheIfNeeded().Videos)
            if (tv.Exists() && (realm <= 0 || tv.TvRealmId == realm) && !string.IsNullOrEmpty(tv.videoUrl)) return true;
        return false;
    }

    public static NetworkVideoController? GetPrimaryVideoControllerForLocalPlayer() => GetVideoControllersForLocalPlayer().FirstOrDefault();
    public static NetworkPdfController? GetPrimaryPdfControllerForLocalPlayer() => GetPdfControllersForLocalPlayer().FirstOrDefault();

    public static void ApplyCastButtonState(Button? button, bool forVideo = true) =>
        button?.Interactable = forVideo ? LocalUserCanCastVideo() : LocalUserCanCastPdf();

    /// <summary>
    /// The match is exact: for realm 2, a TV of realm 0 is left out although everyone can see it.
    /// </summary>
    public static List<T> FilterByRealm<T>(IEnumerable<T?> items, int realmId) where T : Component, IRoomTvRealm =>
        [.. items.OfType<T>().Where(tv => tv.Exists() && tv.TvRealmId == realmId)];

    // ---- on the server ----

    public static int GetConnectionRealmId(NetworkConnection? connection) => RealmVisibility.GetObserverRealmId(connection);

    public static bool ConnectionCanControlTv(NetworkConnection? connection, int tvRealmId)
    {
        if (!RoomPermissionHelper.ServerConnectionCanControlTv(connection)) return false;
        // Without active realms, or without a connection, the permission above decides alone.
        if (!RealmRoomSettings.IsActive || connection == null) return true;
        var realm = GetConnectionRealmId(connection);
        // Someone outside all realms may work every TV; someone in realm 2 only those of realm 2,
        // not one of realm 0.
        return realm <= 0 || realm == tvRealmId;
    }

    public static void ResetAllPresentationOnServer()
    {
        var tvs = RefreshCacheIfNeeded();
        foreach (var video in tvs.Videos) video.OrNone()?.ServerReset();
        foreach (var pdf in tvs.Pdfs) pdf.OrNone()?.ServerReset();
    }

    private static State RefreshCacheIfNeeded()
    {
        var tvs = OfWorld;
        if (!tvs.IsDirty) return tvs;
        // Puts in new arrays instead of changing the old ones, so a list that a caller still walks
        // through stays as it was.
        tvs.Videos = [.. Search.All<NetworkVideoController>().Where(IsSpawned)];
        tvs.Pdfs = [.. Search.All<NetworkPdfController>().Where(IsSpawned)];
        tvs.IsDirty = false;
        return tvs;
    }

    /// <summary>The server keeps the TVs of other realms from a client, and would not hear its commands for them.</summary>
    private static bool IsSpawned(NetworkComponent tv) => tv.IsClient || tv.IsServer;

    /// <summary>
    /// Outside all realms this hands out the cached array itself, which may hold TVs destroyed
    /// since the last search.
    /// </summary>
    private static IReadOnlyList<T> Targets<T>(T[] tvs, int playerRealmId) where T : Component, IRoomTvRealm =>
        playerRealmId > 0 ? FilterByRealm(tvs, playerRealmId) : tvs;

    private sealed class State
    {
        /// <summary>
        /// A refresh replaces only the lists, so listeners stay subscribed.
        /// </summary>
        public readonly SceneEvent CastAvailabilityChanged = new();
        public NetworkVideoController[] Videos = [];
        public NetworkPdfController[] Pdfs = [];
        /// <summary>
        /// Starts as true, so that the first question searches the scene.
        /// </summary>
        public bool IsDirty = true;
    }
}
