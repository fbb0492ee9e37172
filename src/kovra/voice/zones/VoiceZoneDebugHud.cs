/*
 * Shows the state of voice zones on screen and writes it to the log, all of it only while
 * VoiceZoneDebug is enabled. Tick writes a short status at intervals and the full dump when the
 * key goes down, while ShowDebugPanel draws a shorter list on the screen. DumpLines and PanelLines
 * each gather their text anew from the live scene, and the code here changes no zone and no voice.
 * DumpFullStatusSoon lets a room loader ask for a dump a second later.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>For whoever builds a room with talking circles: once on, it shows who is in which, and F9 writes more to the log.</summary>
[OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class VoiceZoneDebugHud : Behaviour, IDebugPanel
{
    private const float Margin = 10, Width = 520, MostHeight = 600, LineHeight = 32;

    public bool showOnScreenHud = true;
    public Key dumpKey = Key.F9;
    public float statusInterval = 2;

    /// <summary>
    /// Starts at 0, so the first status is due as soon as the diagnosis is switched on.
    /// </summary>
    private double _nextStatus;

    /// <summary>
    /// Reads and sets the switch of VoiceZoneDebug itself, so the panel and the log go on and off
    /// together.
    /// </summary>
    public bool isOn { get => VoiceZoneDebug.Enabled; set => VoiceZoneDebug.SetEnabled(value); }

    public static VoiceZoneDebugHud? Instance => SceneSingleton.Get<VoiceZoneDebugHud>();

    public void DumpPeriodicStatus()
    {
        if (!NetworkClient.Active) return;
        var player = NetworkClient.LocalPlayer;
        var listener = NetworkVoiceChat.Local;
        // The predicted zone is worked out here from the position, while the other two are read
        // from the voice. A difference between them shows that a report is still under way, locked
        // or held back at a border.
        VoiceZoneDebug.Log($"Status: predicted={VoiceZoneDebug.DescribeZone(VoiceZoneManager.ResolveZoneForPlayer(player))} "
            + $"synced={listener?.VoiceZoneId ?? 0} stack={listener?.EffectiveZoneId ?? 0} "
            + $"pos={VoiceZoneManager.GetPlayerZoneSamplePosition(player)} root={player?.Transform.Position}");
    }

    public void DumpFullStatus()
    {
        foreach (var line in DumpLines()) VoiceZoneDebug.Log(line);
    }

    /// <summary>A second later, when the players of a fresh room have arrived.</summary>
    public void DumpFullStatusSoon()
    {
        if (IsActive) StartRoutine(Steps());

        IEnumerator<Wait> Steps()
        {
            yield return Wait.Seconds(1);
            DumpFullStatus();
        }
    }

    void IDebugPanel.ShowDebugPanel(DebugPanel panel)
    {
        if (!VoiceZoneDebug.Enabled || !showOnScreenHud || FirstPersonPlayer.HasOwnTabletOut) return;
        // Room for (600 - 20) / 32, rounded down to 18 lines, which makes a box 596 high. Take
        // stops asking after that, so later lines are not even built. The list is needed because
        // the lines are first counted and then drawn.
        var lines = PanelLines().Take((int)((MostHeight - 2 * Margin) / LineHeight)).ToList();
        var height = lines.Count * LineHeight + 2 * Margin;
        panel.Box(Margin, Margin, Width, height);
        // Starts one margin inside the box, at 20, and is 500 wide, which leaves a margin of 10 on
        // the right too.
        using var area = panel.Area(2 * Margin, 2 * Margin, Width - 2 * Margin, height);
        foreach (var line in lines) panel.Label(line);
    }

    /// <summary>
    /// Lets Instance find this object.
    /// </summary>
    protected override void OnCreated() => SceneSingleton.Register(this);

    protected override void Tick()
    {
        if (!VoiceZoneDebug.Enabled) return;
        if (Input.WentDown(dumpKey)) DumpFullStatus();
        if (Time.UnscaledNow < _nextStatus) return;
        // Counted from now and not from the time that was due, so a long pause is followed by one
        // status, not by several at once.
        _nextStatus = Time.UnscaledNow + statusInterval;
        DumpPeriodicStatus();
    }

    private static IEnumerable<string> DumpLines()
    {
        yield return "======== FULL VOICE ZONE DUMP ========";
        yield return VoiceRoomAudioSettings.Instance is { } room
            ? $"VoiceRoomAudioSettings: spatial={room.enableSpatialVoice} zones={room.enableVoiceZones}"
            : "VoiceRoomAudioSettings: MISSING";
        var zones = Search.All<VoiceZone>();
        yield return $"VoiceZone count={zones.Count}";
        foreach (var zone in zones)
            yield return $"  Zone id={zone.ZoneId} name='{zone.DisplayName}' center={zone.Transform.Position} "
                + $"radius={zone.Radius:F2}m scaleXZ={zone.LossyXZScale:F4}";
        // Inactive voices are listed as well, unlike on the panel, so that a switched-off one can
        // be found.
        var voices = Search.All<NetworkVoiceChat>(alsoInactive: true);
        var listener = NetworkVoiceChat.Local;
        yield return $"NetworkVoiceChat count={voices.Count}";
        foreach (var voice in voices)
        {
            // A dash where the question does not arise: for one's own voice, or without a local
            // listener.
            var hear = voice.IsLocalPlayer || listener == null ? "-" : VoiceZoneDebug.DescribeHear(listener, voice);
            yield return $"  [{(voice.IsLocalPlayer ? "LOCAL" : "REMOTE")}] {voice.SpeakerName} "
                + $"zoneId={voice.VoiceZoneId} effective={voice.EffectiveZoneId} "
                + $"playbackOk={voice.PlaybackAllowedForLocalListener} hear={hear} pos={voice.Transform.Position}";
        }
        yield return "======== END DUMP ========";
    }

    private static IEnumerable<string> PanelLines()
    {
        yield return "=== Voice zones (F9 = full dump) ===";
        yield return VoiceRoomAudioSettings.Instance is { } room
            ? $"Room: spatial={room.enableSpatialVoice} zones={room.enableVoiceZones} maxDist={room.SpatialMaxDistance}"
            : "NO VoiceRoomAudioSettings!";
        // Three lines come before the zones, so 15 are left for zones and people together. In a
        // room with many zones the people are cut off first.
        var zones = Search.All<VoiceZone>();
        yield return $"Zones in scene: {zones.Count}";
        foreach (var zone in zones)
            yield return $"  • id={zone.ZoneId} r={zone.Radius:F1}m scaleXZ={zone.LossyXZScale:F4} "
                + $"'{zone.DisplayName}' @ {zone.Transform.Position}";
        if (NetworkClient.Active)
        {
            var you = NetworkVoiceChat.Local;
            yield return $"YOU: {VoiceZoneDebug.DescribeZone(you?.EffectiveZoneId ?? 0)}  playback={you?.PlaybackAllowedForLocalListener}";
            foreach (var voice in Search.All<NetworkVoiceChat>().Where(voice => !voice.IsLocalPlayer))
                yield return $"  {voice.SpeakerName}: zone={voice.VoiceZoneId} → {VoiceZoneDebug.DescribeHear(you, voice)}";
        }
        else yield return "Not connected.";
        if (NetworkServer.Active) yield return "(Server active — check console for server zone assigns)";
    }
}
