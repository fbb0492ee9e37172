/*
 * Watches the local player's realm and sends it to the server when it differs from the last one
 * reported. Tick looks at most once per interval, while entering or leaving a zone looks at once
 * through ForceReport; both end in TryReportRealm. Both ways stay closed unless the client is
 * active and the room has realms.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>On the own player: tells the server when it has stepped into another realm.</summary>
public sealed class RealmPlayerReporter : Behaviour
{
    public const float ReportIntervalSeconds = 0.15f;

    private NetworkBasePlayer? _player;
    /// <summary>
    /// Null makes the next look report whatever it finds, as after a lock.
    /// </summary>
    private int? _lastReportedRealm;
    private double _nextReportTime;
    /// <summary>
    /// The player's RealmId as last seen. If 2 was reported and the server then chooses 3, Tick
    /// takes over 3, so a player still standing in 2 is reported again.
    /// </summary>
    private int _realmOnServer;

    public static void ForceReport(NetworkBasePlayer? player)
    {
        if (IsReporting(player)) player!.Find<RealmPlayerReporter>()?.TryReportRealm();
    }

    /// <summary>
    /// The zone only feeds the debug log; the realm is resolved afresh from the player.
    /// </summary>
    public static void NotifyEnteredZone(NetworkBasePlayer player, RealmZone zone)
    {
        RealmDebug.Log($"TRIGGER IN '{zone.DisplayName}' id={zone.RealmId}");
        ForceReport(player);
    }

    public static void NotifyExitedZone(NetworkBasePlayer player, RealmZone zone)
    {
        RealmDebug.Log($"TRIGGER OUT '{zone.DisplayName}' id={zone.RealmId}");
        ForceReport(player);
    }

    public void TryReportRealm()
    {
        if (_player == null) return;
        var realm = RealmZoneManager.ResolveRealmForPlayer(_player.NetworkObject);
        if (realm == _lastReportedRealm) return;
        _lastReportedRealm = realm;
        RealmDebug.Log($"Client report realm → {realm} ({RealmDebug.DescribeRealm(realm)})");
        _player.CmdSetRealm(realm);
    }

    protected override void OnCreated()
    {
        _player = Find<NetworkBasePlayer>();
        _realmOnServer = _player?.RealmId ?? 0;
    }

    protected override void OnEnabled() => _nextReportTime = 0;

    protected override void Tick()
    {
        if (!IsReporting(_player)) return;
        // The server may have chosen a realm by itself, and it has passed over all that was reported during a lock.
        if (_player!.RealmId != _realmOnServer) _lastReportedRealm = _realmOnServer = _player.RealmId;
        if (_player.RealmLocked) _lastReportedRealm = null;
        else if (Time.Now >= _nextReportTime)
        {
            _nextReportTime = Time.Now + ReportIntervalSeconds;
            TryReportRealm();
        }
    }

    private static bool IsReporting(NetworkBasePlayer? player) =>
        player is { IsLocalPlayer: true } && NetworkClient.Active && RealmRoomSettings.IsActive;
}
