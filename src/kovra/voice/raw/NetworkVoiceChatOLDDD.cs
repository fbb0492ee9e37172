/*
 * Carries a player's voice from the microphone to the other clients as filtered, amplified chunks.
 * On the owner, Tick reads a full chunk, drops it when it is quiet and otherwise sends it by
 * command; the server limits the rate and relays it to clients other than the owner. There it
 * becomes a clip in a queue, which Tick plays one by one. Mute and speaking are synced values, set
 * by commands, and their hooks raise the events. Recording and clips are released when the client
 * stops and again on destruction.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// A simpler voice, for a player template that carries it in place of <see cref="NetworkVoiceChat"/>. It sends raw samples
/// and plays each chunk as a clip of its own. Hearing rules, zones, faces and name tags know nothing of it.
/// </summary>
public sealed partial class NetworkVoiceChatOLDDD : NetworkComponent
{
    public const float SPEAKING_TIMEOUT = 0.2f;

    private const float RecordingSeconds = 2, SecondsToWake = 1, SecondsBetweenClips = 0.02f;

    public int sampleRate = 16000;
    public int chunkSize = 4096;
    public float lowFreq = 300;
    public float highFreq = 3400;
    public float noiseThreshold = 0.01f;
    public float gain = 2;
    public int maxQueueSize = 10;

    /// <summary>
    /// Owns its clips until PlayNextClip hands one to the source. Code that takes one out in any
    /// other way has to destroy it.
    /// </summary>
    private readonly Queue<SoundClip> _queue = new();
    private string? _device;
    private Recording? _recording;
    private RecordingReader? _reader;
    private float[] _chunk = [];
    private BandpassFilterOld? _filter;
    private (float Low, float High) _band;
    private double _lastLoud;
    private TokenBucket? _relayLimit;
    private SoundSource? _source;
    private double _nextClip;

    [Synced(Hook = nameof(OnMuteChanged))] private partial bool _isMuted { get; set; }
    [Synced(Hook = nameof(OnSpeakingChanged))] private partial bool _isSpeaking { get; set; }

    [NotInScenes] public bool IsMuted => _isMuted;
    [NotInScenes] public bool IsSpeaking => _isSpeaking;
    public SceneEvent<bool> OnMuteStateChanged { get; } = new();
    public SceneEvent<bool> OnSpeakingStateChanged { get; } = new();

    [Command] public partial void CmdTransmitAudioChunk(float[]? audioData);
    [ClientCall(ExceptOwner = true, Skippable = true)] public partial void RpcReceiveAudioChunk(float[]? audioData);
    [Command] public partial void CmdSetMute(bool muted);
    [Command] public partial void CmdSetSpeaking(bool speaking);

    public string? GetCurrentMicrophone() => _device;

    /// <summary>An empty name means the first device.</summary>
    public void SwitchMicrophone(string? deviceName)
    {
        if (!IsLocalPlayer)
        {
            Log.Warning("SwitchMicrophone called on non-local player!");
            return;
        }
        Log.Info($"Switching microphone from '{_device}' to '{deviceName}'");
        if (_recording != null) Log.Info($"Stopped recording on: {_device}");
        // The old recording ends before the new name is checked, so an unknown name leaves nothing
        // recording.
        StopRecording();
        if (string.IsNullOrEmpty(deviceName))
        {
            if (FirstDevice(orElse: "No microphone devices available!") is not { } first) return;
            deviceName = first;
            Log.Info($"Using default microphone: {deviceName}");
        }
        if (Microphones.Names.Contains(deviceName)) StartRecording(deviceName, "✓ Successfully switched to microphone: ");
        else Log.Error($"Microphone device '{deviceName}' not found!");
    }

    protected override void OnStarted()
    {
        _source = SceneObject.Add<SoundSource>();
        _source.RollOff = RollOff.Linear;
        // Ahead of the 32 that VoicePlayback gives to somebody who is speaking.
        _source.Priority = 0;
        if (!IsLocalPlayer) _source.DopplerLevel = 0.5f;
    }

    protected override void OnStartLocalPlayer() => InitializeMicrophone();

    protected override void Tick()
    {
        PlayNextClip();
        if (!IsLocalPlayer) return;
        // Stands before the check of the reader, so that the speaking mark also falls once
        // recording has stopped.
        if (_isSpeaking && Time.Now - _lastLoud > SPEAKING_TIMEOUT) CmdSetSpeaking(false);
        if (_reader == null) return;
        // What was said while muted is passed over, or unmuting would send it.
        if (_isMuted) _reader.Skip();
        else ProcessMicrophoneInput(_reader);
    }

    protected override void OnStopClient() => Release();

    protected override void OnDestroyed() => Release();

    // ---- speaking ----

    private void InitializeMicrophone()
    {
        if (FirstDevice(orElse: "No microphone detected!") is { } device) StartRecording(device, "Microphone initialized: ");
    }

    /// <summary>
    /// Returns null when there is no microphone, and then also switches this component off.
    /// </summary>
    private string? FirstDevice(string orElse)
    {
        if (Microphones.Names is [var first, ..]) return first;
        Log.Error(orElse);
        Enabled = false;
        return null;
    }

    private void StartRecording(string device, string success)
    {
        _device = device;
        // The chunk gets its length here, so a change of chunkSize reaches the microphone side
        // only with the next recording.
        _chunk = new float[chunkSize];
        _recording = Microphones.Start(device, RecordingSeconds, sampleRate);
        _reader = _recording == null ? null : new RecordingReader(_recording);
        // The routine only reports whether samples arrive; the reader is in use without waiting
        // for it.
        StartRoutine(AwaitFirstSamples(_recording));

        // Samples come in at the start of a frame, so blocking here would wait in vain.
        IEnumerator<Wait> AwaitFirstSamples(Recording? recording)
        {
            var deadline = Time.UnscaledNow + SecondsToWake;
            while (recording is { Position: 0 } && Time.UnscaledNow < deadline) yield return Wait.Frame;
            // After another switch during the wait, this routine ends without reporting on a
            // recording that is no longer used. A recording that could not be started is null on
            // both sides, so it skips the wait and is reported as failed.
            if (recording != _recording) yield break;
            if (recording is { Position: > 0 }) Log.Info(success + device);
            else Log.Error($"Microphone '{device}' failed to initialize!");
        }
    }

    private void StopRecording()
    {
        _recording?.Stop();
        _recording = null;
        _reader = null;
    }

    private void ProcessMicrophoneInput(RecordingReader reader)
    {
        // Takes at most one chunk a frame, and only a full one: 4096 samples at 16000 Hz are 0.256
        // seconds of speech.
        if (reader.Available < _chunk.Length) return;
        reader.Read(_chunk);
        if (ProcessAudioChunk(_chunk)) CmdTransmitAudioChunk(_chunk);
    }

    private bool ProcessAudioChunk(float[] chunk)
    {
        // Compared with the band that was asked for: one that the filter had to narrow would reset it with every chunk.
        if (_filter == null) _filter = new BandpassFilterOld(sampleRate, lowFreq, highFreq);
        else if (_band != (lowFreq, highFreq)) _filter.SetFrequencies(lowFreq, highFreq);
        _band = (lowFreq, highFreq);
        _filter.Process(chunk);
        // Measured after the filter and before the gain, so noise outside the band counts for
        // little, and raising the gain does not make silence pass as speech.
        if (SoundSamples.ComputePeak(chunk) < noiseThreshold) return false;
        if (!_isSpeaking) CmdSetSpeaking(true);
        _lastLoud = Time.Now;
        // With a gain of 2, 0.3 becomes 0.6, and 0.7 is cut to 1.
        foreach (ref var sample in chunk.AsSpan()) sample = Math.Clamp(sample * gain, -1, 1);
        return true;
    }

    private void RunCmdTransmitAudioChunk(float[]? audioData)
    {
        // With the default values this is 4.7 chunks a second and a burst of 9.4. It is worked out
        // at the first chunk and stays so, even if sampleRate or chunkSize change later.
        _relayLimit ??= VoiceRelayLimit.Of(packetsPerSecond: 1.2 * sampleRate / chunkSize);
        // The length of a null array compares as false, so null is not relayed. A chunk that is
        // too long fails before the bucket is asked and uses up no token.
        if (audioData?.Length <= chunkSize && _relayLimit.TryTake(Time.UnscaledNow)) RpcReceiveAudioChunk(audioData);
    }

    private void RunCmdSetMute(bool muted) => _isMuted = muted;

    private void RunCmdSetSpeaking(bool speaking) => _isSpeaking = speaking;

    private void OnMuteChanged(bool before, bool now)
    {
        OnMuteStateChanged.Invoke(now);
        // Ends the speaking mark without waiting for the timeout. The hook also runs for other
        // players' objects, and only the owner is to send the command.
        if (now && IsLocalPlayer) CmdSetSpeaking(false);
    }

    private void OnSpeakingChanged(bool before, bool now) => OnSpeakingStateChanged.Invoke(now);

    // ---- listening ----

    private void RunRpcReceiveAudioChunk(float[]? audioData)
    {
        if (audioData is { Length: > 0 }) CreateAndEnqueueClip(audioData);
    }

    private void CreateAndEnqueueClip(float[] samples)
    {
        // Keeps the delay bounded: at 10 waiting clips the oldest go until 5 are left, and the new
        // one makes 6.
        if (_queue.Count >= maxQueueSize)
        {
            Log.Warning("Voice queue overflow! Clearing old clips.");
            while (_queue.Count > maxQueueSize / 2) _queue.Dequeue().Destroy();
        }
        try { _queue.Enqueue(new SoundClip($"Voice_{Time.Frame}", samples, 1, sampleRate)); }
        catch (ArgumentException failure) { Log.Error($"Failed to create audio clip: {failure.Message}"); }
    }

    // By the clock and not in a routine, which would end when the player is hidden and leave the queue stuck.
    private void PlayNextClip()
    {
        if (_source == null || Time.Now < _nextClip) return;
        // The clip that has just been played is in no queue any more, so it is freed here.
        _source.Clip?.Destroy();
        _source.Clip = _queue.TryDequeue(out var clip) ? clip : null;
        if (clip == null) return;
        _source.Play();
        // A clip of 0.256 seconds holds the next one back for 0.276. When the queue was empty the
        // time is left in the past, so a new chunk plays at the next Tick.
        _nextClip = Time.Now + clip.Seconds + SecondsBetweenClips;
    }

    /// <summary>
    /// May run twice: the second call finds no recording, an empty queue and no clip. The playing
    /// clip has left the queue and needs its own Destroy.
    /// </summary>
    private void Release()
    {
        StopRecording();
        while (_queue.TryDequeue(out var clip)) clip.Destroy();
        _source?.Clip?.Destroy();
        _source?.Clip = null;
    }
}
