/*
 * Works out from the player's position which voice zone counts, and sends it to the server when it
 * differs from the last report and BorderCrossing takes it for a real step. Enter and Exit keep a
 * separate list of touched triggers, which has no part in that report.
 */
using Kovra.Engine;

/// <summary>Tells the server in which voice zone the person at this client stands.</summary>
public sealed class VoiceZoneReporter(NetworkVoiceChat voice)
{
    private const double SecondsPerReport = 0.15;
    /// <summary>
    /// No zone resolves to -1, so after a reset the next result differs, even when it is 0.
    /// </summary>
    private const int NothingReported = -1;

    private readonly List<int> _enteredZoneIds = [];
    private readonly BorderCrossing _border = new();
    private int _lastReported = NothingReported;
    private double _nextReport;

    public int? LastEnteredZoneId => _enteredZoneIds.Count > 0 ? _enteredZoneIds[^1] : null;

    public void TryReportVoiceZoneFromPosition()
    {
        if (Time.UnscaledNow < _nextReport || VoiceRoomAudioSettings.Instance is not { enableVoiceZones: true }) return;
        _nextReport = Time.UnscaledNow + SecondsPerReport;
        if (voice.PlayerRoot is not { NetworkObject: { } identity } player) return;
        // The server ignores reports while it has locked the zone, so one is owed when the lock ends.
        if (player.VoiceZoneLocked)
        {
            _lastReported = NothingReported;
            return;
        }
        var zoneId = VoiceZoneManager.ResolveZoneForPlayer(identity);
        // A refused crossing leaves _lastReported alone, so the next round tries again. TryCross
        // remembers what it lets through, so it is asked only about a change.
        if (zoneId == _lastReported || !_border.TryCross(identity, _lastReported, zoneId)) return;
        _lastReported = zoneId;
        VoiceZoneDebug.Log($"Client report zone → {zoneId} ({VoiceZoneDebug.DescribeZone(zoneId)})");
        player.CmdSetVoiceZone(zoneId);
    }

    public void TakeAsReported(int zoneId) => _lastReported = zoneId;

    public void Enter(VoiceZone zone)
    {
        _enteredZoneIds.Add(zone.ZoneId);
        VoiceZoneDebug.Log($"TRIGGER IN  '{zone.DisplayName}' id={zone.ZoneId} (server assigns zone from body position)");
        if (voice.debugLogs) Log.Info($"[Voice] Entered zone '{zone.DisplayName}' (id={zone.ZoneId})");
    }

    public void Exit(VoiceZone zone)
    {
        // Removes one entry, the latest: after entering 1, 2 and 1, leaving 1 makes 2 the last
        // again.
        if (_enteredZoneIds.LastIndexOf(zone.ZoneId) is >= 0 and var index) _enteredZoneIds.RemoveAt(index);
        VoiceZoneDebug.Log($"TRIGGER OUT '{zone.DisplayName}' id={zone.ZoneId} (server assigns zone from body position)");
        if (voice.debugLogs) Log.Info($"[Voice] Exited zone '{zone.DisplayName}' (id={zone.ZoneId})");
    }
}
