using Kovra.Engine;
using Kovra.Netcode;

/// <summary>On the own player: tells the server when it has stepped into another realm.</summary>
public sealed class RealmPlayerReporter : Behaviour
{
    public const float ReportIntervalSeconds = 0.15f;

    private const float SecondsUntilRepeated = 1;

    private readonly BorderCrossing _border = new();
    private NetworkBasePlayer? _player;
    private int? _lastReportedRealm;
    private double _nextReportTime;
    private double _repeatTime;
    private int _realmOnServer;

    public static void ForceReport(NetworkBasePlayer? player)
    {
        if (IsReporting(player)) player!.Find<RealmPlayerReporter>()?.TryReportRealm();
    }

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
        if (_player?.NetworkObject is not { } identity) return;
        var realm = RealmZoneManager.ResolveRealmForPlayer(identity);
        if (realm == _lastReportedRealm || !_border.TryCross(identity, _lastReportedRealm, realm)) return;
        (_lastReportedRealm, _repeatTime) = (realm, Time.Now + SecondsUntilRepeated);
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
        // It also passes over those who have hopped to and fro too often.
        if (_player.RealmLocked || _player.RealmId != _lastReportedRealm && Time.Now >= _repeatTime) _lastReportedRealm = null;
        if (_player.RealmLocked || Time.Now < _nextReportTime) return;
        _nextReportTime = Time.Now + ReportIntervalSeconds;
        TryReportRealm();
    }

    private static bool IsReporting(NetworkBasePlayer? player) =>
        player is { IsLocalPlayer: true } && NetworkClient.Active && RealmRoomSettings.IsActive;
}
