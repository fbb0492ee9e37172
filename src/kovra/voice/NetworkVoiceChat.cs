using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The voice of one person. The owner's copy records and sends it, the server's copy relays it, and every other copy plays it
/// if its listener may hear it. Each copy makes only the parts that it needs, so the server holds no buffers and no codecs.
/// </summary>
[Requires(typeof(SoundSource))]
public sealed partial class NetworkVoiceChat : NetworkComponent
{
    private const double SecondsForMuteEcho = 5;

    private readonly LipSyncLevels _lipSync = new();
    private readonly TokenBucket _relayLimit = VoiceRelayLimit.Of(packetsPerSecond: 60);
    private LocalVoice? _local;
    private VoiceZoneReporter? _zones;
    private VoiceReceiver? _receiver;
    private VoicePlayback? _playback;
    private double _muteAwaitedUntil;

    [Synced(Hook = nameof(OnMutedChanged))] private partial bool isMuted { get; set; }

    /// <summary>Every raw frame of the microphone, also while muted or suppressed. Another thread needs it handed over.</summary>
    public static VoiceFrameEvent LocalPcmFrame => OfWorld.LocalPcmFrame;

    /// <summary>Keeps the microphone from the room, while the user speaks to a character.</summary>
    public static ref bool SuppressNetworkTransmit => ref OfWorld.SuppressNetworkTransmit;

    /// <summary>That of the person at this client. Asked for with every packet, so it avoids the search where it can.</summary>
    public static NetworkVoiceChat? Local =>
        NetworkClient.LocalPlayer.OrNone()?.Find<NetworkBasePlayer>()?.networkVoiceChat ?? ResolveFrom(NetworkClient.LocalPlayer);

    [NotInScenes] public bool IsMuted => isMuted;
    public SceneEvent<bool> OnMuteStateChanged { get; } = new();

    [NotInScenes] public float LipSyncLevel { get => _lipSync.Level; set => _lipSync.Level = value; }
    [NotInScenes] public float LipSyncLowBand { get => _lipSync.Low; set => _lipSync.Low = value; }
    [NotInScenes] public float LipSyncMidBand { get => _lipSync.Mid; set => _lipSync.Mid = value; }
    [NotInScenes] public float LipSyncHighBand { get => _lipSync.High; set => _lipSync.High = value; }
    [NotInScenes] public bool IsSpeaking => LipSyncLevel > CameraFollow.SpeakingThreshold;

    /// <summary>Null for a voice that is no person's, such as a bot's.</summary>
    [NotInScenes] public NetworkBasePlayer? PlayerRoot => field ??= SceneObject.FindInParents<NetworkBasePlayer>(alsoInactive: true);
    [NotInScenes] public int VoiceZoneId => PlayerRoot?.VoiceZoneId ?? 0;

    /// <summary>For diagnosis: on the owner's copy, the zone whose trigger was entered last.</summary>
    [NotInScenes] public int EffectiveZoneId => _zones?.LastEnteredZoneId ?? VoiceZoneId;

    /// <summary>Whether the last packet was played.</summary>
    [NotInScenes] public bool PlaybackAllowedForLocalListener { get; private set; } = true;
    [NotInScenes] public bool HasMicrophone => _local is { HasMicrophone: true };
    [NotInScenes] public bool IsTurnedDown => _local is { IsTurnedDown: true };
    [NotInScenes] public int PacketsSent => _local?.PacketsSent ?? 0;
    [NotInScenes] public int PacketsReceived => _receiver?.PacketsReceived ?? 0;
    [NotInScenes] public int Underruns => _playback?.Buffer.Underruns ?? 0;

    /// <summary>For the log, where the name of this object would be the same for everybody.</summary>
    internal string SpeakerName => NetworkObject?.Name ?? Name;
    internal bool HoldsBackFrames => isMuted || Time.UnscaledNow < _muteAwaitedUntil;

    private static State OfWorld => World.Current.Service<State>();

    public static NetworkVoiceChat? ResolveFrom(NetworkObject? identity) => ResolveFrom(identity.OrNone()?.SceneObject);

    public static NetworkVoiceChat? ResolveFrom(SceneObject? thing) => thing?.FindInChildren<NetworkVoiceChat>(alsoInactive: true);

    /// <summary>For a face or a name tag, which hangs beside the voice or below it.</summary>
    public static NetworkVoiceChat? ResolveFor(Component part) =>
        part.SceneObject.FindInParents<NetworkVoiceChat>(alsoInactive: true)
        ?? ResolveFrom(part.SceneObject.FindInParents<NetworkObject>(alsoInactive: true));

    // ---- speaking ----

    [Command] public partial void CmdSetMute(bool muted);
    [Command] public partial void CmdSendVoiceOpus(ReadOnlySpan<byte> payload);

    public void StartMicrophone() => _local?.StartMicrophone();

    public void StopMicrophone() => _local?.StopMicrophone();

    /// <summary>Somebody may have plugged one in since. True if it works now.</summary>
    public bool TryMicrophoneAgain()
    {
        StopMicrophone();
        StartMicrophone();
        return HasMicrophone;
    }

    public void SwitchMicrophone(string? newDevice)
    {
        if (!string.IsNullOrWhiteSpace(newDevice)) _local?.SwitchMicrophone(newDevice);
    }

    public static void SetLocalLoadTestSyntheticTransmit(bool enabled) => Local?.SetLoadTestSyntheticTransmit(enabled);

    public void SetLoadTestSyntheticTransmit(bool enabled) => _local?.SetSyntheticTransmit(enabled);

    internal void ApplySampleRate(int rateHz)
    {
        sampleRate = VoiceOpusCodec.SnapSampleRate(rateHz);
        ConfigureAudioSource();
    }

    private void RunCmdSetMute(bool muted) => isMuted = muted;

    private void OnMutedChanged(bool before, bool now)
    {
        _muteAwaitedUntil = 0;
        OnMuteStateChanged.Invoke(now);
        if (debugLogs) Log.Info($"[Voice] Mute changed: {now} on {SpeakerName}");
    }

    private void RunCmdSendVoiceOpus(ReadOnlySpan<byte> payload)
    {
        // An honest client sends nothing while muted. From a changed one, the room would hear somebody whom no tag and no list shows.
        if (isMuted) return;
        var fits = payload.Length >= VoicePacket.PacketHeaderBytes && payload.Length <= maxNetworkMessageBytes;
        if (fits && _relayLimit.TryTake(Time.UnscaledNow)) RpcReceiveVoiceOpus(payload);
    }

    // ---- listening ----

    [ClientCall(ExceptOwner = true, Skippable = true)] public partial void RpcReceiveVoiceOpus(ReadOnlySpan<byte> payload);

    /// <summary>
    /// Plays one packet as this voice, whichever way it came. Whether it is heard, and from where, is decided anew with each, so
    /// nobody has to tell a voice that somebody has moved or that the room has changed.
    /// </summary>
    public void ClientProcessVoicePacket(ReadOnlySpan<byte> payload)
    {
        if (_receiver == null || !VoicePacket.HasKnownHeader(payload) || IsLocalPlayer && !localLoopbackMonitor) return;
        RefreshPlaybackPermissionForLocalListener();
        if (PlaybackAllowedForLocalListener)
        {
            RefreshAudioSpatialSettings();
            EnqueuePlayback(_receiver.Decode(payload));
        }
        else if (logDevices) Log.Warning($"[Voice] Blocked from {SpeakerName} (zone/realm filter).");
    }

    public static bool CanLocalPlayerHearSpeaker(NetworkVoiceChat? speaker) => VoiceAudibility.CanHear(speaker);

    public static void RefreshAllSpatialSettingsInScene()
    {
        foreach (var voice in Search.All<NetworkVoiceChat>(alsoInactive: true)) voice.RefreshAudioSpatialSettings();
    }

    public void RefreshAudioSpatialSettings()
    {
        if (Find<SoundSource>() is { } source) VoiceSpace.ApplyTo(source, this);
    }

    public void RefreshPlaybackPermissionForLocalListener()
    {
        var isAllowed = IsLocalPlayer || CanLocalPlayerHearSpeaker(this);
        if (isAllowed == PlaybackAllowedForLocalListener) return;
        PlaybackAllowedForLocalListener = isAllowed;
        if (!isAllowed) StopPlaybackBuffer();
        VoiceZoneDebug.LogPlayback(this);
    }

    public void EnsureRemotePlaybackReady()
    {
        if (IsLocalPlayer || Find<SoundSource>() is not { } source) return;
        source.Enabled = true;
        source.Mute = false;
        if (!source.IsPlaying) source.Play();
    }

    /// <summary>Drops what is queued.</summary>
    public void StopPlaybackBuffer() => _playback?.Buffer.Clear();

    internal void EnqueuePlayback(ReadOnlySpan<float> samples)
    {
        if (samples.IsEmpty) return;
        UpdateLipSyncFromSamples(samples);
        _playback?.Buffer.Write(samples);
    }

    internal void UpdateLipSyncFromSamples(ReadOnlySpan<float> samples)
    {
        if (!isMuted) _lipSync.UpdateLipSyncFromSamples(samples, sampleRate, Time.Now);
    }

    private void RunRpcReceiveVoiceOpus(ReadOnlySpan<byte> payload) => ClientProcessVoicePacket(payload);

    private void ConfigureAudioSource()
    {
        _playback?.Dispose();
        _playback = new VoicePlayback(this, Find<SoundSource>()!);
    }

    // ---- zones ----

    public void NotifyEnteredZone(VoiceZone zone) => _zones?.Enter(zone);

    public void NotifyExitedZone(VoiceZone zone) => _zones?.Exit(zone);

    public void NotifyVoiceZoneChanged(int oldValue, int newValue)
    {
        _zones?.TakeAsReported(newValue);
        VoiceZoneDebug.Log($"SYNC zone {oldValue} → {newValue} on {SpeakerName} (local={IsLocalPlayer})");
        if (debugLogs) Log.Info($"[Voice] Zone id {oldValue} -> {newValue} on {SpeakerName}");
    }

    // ---- life cycle ----

    protected override void OnCreated() => ClampSettings();

    protected override void OnStartClient()
    {
        _receiver = new VoiceReceiver(this);
        VoiceSpace.AlignVoiceTransformForSpatialAudio(this);
        ConfigureAudioSource();
        EnsureRemotePlaybackReady();
    }

    protected override void OnStartLocalPlayer()
    {
        if (debugLogs) Log.Info($"[Voice] OnStartLocalPlayer: {SpeakerName}");
        _local = new LocalVoice(this);
        _zones = new VoiceZoneReporter(this);
        if (OfWorld.MutedIn is { } room && room == NetworkManager.singleton) MuteAgain();
        if (autoStartMic) StartMicrophone();
    }

    protected override void OnStopLocalPlayer()
    {
        if (debugLogs) Log.Info($"[Voice] OnStopLocalPlayer: {SpeakerName}");
        StopMicrophone();
        _local = null;
        _zones = null;
    }

    // A pooled player comes back as somebody else, and must bring nothing of this voice along.
    protected override void OnStopClient()
    {
        _playback?.Dispose();
        _playback = null;
        _receiver = null;
        PlaybackAllowedForLocalListener = true;
        _lipSync.Clear();
    }

    protected override void Tick()
    {
        if (_playback == null) return;
        _lipSync.DecayWhenIdle(Time.Now, Time.Delta);
        _playback.Tick(IsSpeaking);
        if (_local == null) return;
        // Not before the server has muted this player again: the line may break once more, and the next one has to be muted, too.
        if (_muteAwaitedUntil == 0) OfWorld.MutedIn = isMuted ? NetworkManager.singleton : null;
        _zones?.TryReportVoiceZoneFromPosition();
        _local.Tick();
    }

    protected override void LateTick()
    {
        if (_playback != null) VoiceSpace.FollowSpeaker(this);
    }

    protected override void OnDisabled() => StopMicrophone();

    protected override void OnDestroyed() => _playback?.Dispose();

    // A reconnect and another scene bring a new player, which is not muted. Whoever had muted must not be overheard for that.
    private void MuteAgain()
    {
        _muteAwaitedUntil = Time.UnscaledNow + SecondsForMuteEcho;
        CmdSetMute(true);
    }

    private sealed class State
    {
        public readonly VoiceFrameEvent LocalPcmFrame = new();
        public bool SuppressNetworkTransmit;

        /// <summary>The room's manager lasts as long as the visit, through reconnects and changes of the scene.</summary>
        public NetworkManager? MutedIn;
    }
}
