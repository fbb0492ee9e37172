/*
 * Pulls frames from the microphone and passes those that may leave to the sender. StartMicrophone
 * picks a device, opens the capture, fixes the voice's sample rate and builds the gate for it.
 * Tick then drains the waiting frames; each goes to the listeners of LocalPcmFrame first, then
 * past suppression, mute and the gate. While a synthetic tone is set, it takes the place of the
 * microphone's frames.
 */
using Kovra.Engine;

/// <summary>The way from the microphone to the server. Only the owner's copy of a voice has one.</summary>
public sealed class LocalVoice(NetworkVoiceChat voice)
{
    private readonly VoiceSender _sender = new(voice);
    private VoiceCapture? _capture;
    private VoiceGate? _gate;
    private SyntheticTone? _tone;
    private bool _hasSpoken;

    public bool HasMicrophone => _capture is { IsDelivering: true };

    /// <summary>The user has set the volume of the microphone to 0.</summary>
    public bool IsTurnedDown => _gate is { Levels.Gain: 0 };

    public int PacketsSent => _sender.PacketsSent;

    public void StartMicrophone()
    {
        // A running capture makes this a no-op, so a change of device has to stop it first.
        if (_capture != null) return;
        var devices = Microphones.Names;
        var preferred = voice.preferredMicrophone;
        if (string.IsNullOrWhiteSpace(preferred)) preferred = ClientSessionManager.MicrophoneDevice;
        if (MicrophoneChoice.ResolveMicrophoneDevice(devices, preferred) is not { } device)
        {
            TellOnce(Log.Warning, "[Voice] No microphone device found.");
            return;
        }
        if (voice.logDevices) MicrophoneChoice.LogMicrophones(devices, device);
        _capture = VoiceCapture.Start(device, voice.microphoneClipLengthSec);
        if (_capture == null)
        {
            TellOnce(Log.Error, $"[Voice] Failed to start microphone at an Opus-supported rate: {device}");
            return;
        }
        World.Current.Service<LastTrouble>().Text = "";
        // Must come before the gate, which is built with the snapped rate that this sets. It also
        // replaces the voice's playback.
        voice.ApplySampleRate(_capture.SampleRate);
        _gate = new VoiceGate(voice, voice.sampleRate);
        // Sets the new gate's levels now, as the event subscribed below brings only later changes.
        FollowSettings();
        ClientSessionManager.SettingsChanged.AddListener(FollowSettings);
        _sender.Clear();
        _sender.EnsureOpusEncoder();
        Log.Info($"[Voice] Microphone started: {device} @ {voice.sampleRate}Hz (frame={voice.frameSize})");
    }

    public void StopMicrophone()
    {
        _capture?.Stop();
        // Null is what lets StartMicrophone run again and what ends the loop in Tick.
        _capture = null;
        ClientSessionManager.SettingsChanged.RemoveListener(FollowSettings);
        _sender.Clear();
    }

    public void SwitchMicrophone(string newDevice)
    {
        // Looked up before anything stops, so an unknown name leaves the running microphone as it
        // was.
        if (MicrophoneChoice.Find(Microphones.Names, newDevice) is not { } device)
        {
            Log.Warning($"[Voice] Requested microphone not found: {newDevice}");
            return;
        }
        voice.preferredMicrophone = device;
        // Read before StopMicrophone clears _capture. A microphone that was stopped starts again
        // only with autoStartMic.
        var wasRunning = _capture != null;
        StopMicrophone();
        if (wasRunning || voice.autoStartMic) StartMicrophone();
    }

    public void SetSyntheticTransmit(bool enabled) => _tone = enabled ? new SyntheticTone() : null;

    public void Tick()
    {
        // What the microphone hears during the tone is read and dropped, or it would be sent afterwards.
        while (_capture is { } capture && capture.NextFrame())
            if (_tone == null) ProcessLocalCaptureFrame(capture.Frame);
        if (_tone != null) ProcessLoadTestSyntheticCapture(_tone);
    }

    /// <summary>The same trouble is not told again in each room, until a microphone has started.</summary>
    private static void TellOnce(Action<string> log, string trouble)
    {
        var last = World.Current.Service<LastTrouble>();
        if (last.Text != trouble) log(trouble);
        last.Text = trouble;
    }

    private void FollowSettings() => _gate?.Levels = MicrophoneLevels.Stored;

    private void ProcessLocalCaptureFrame(float[] frame)
    {
        NetworkVoiceChat.LocalPcmFrame.Invoke(frame, frame.Length, voice.sampleRate);
        // A listener may have stopped or switched the microphone.
        if (NetworkVoiceChat.SuppressNetworkTransmit || frame != _capture?.Frame) return;
        if (voice.HoldsBackFrames)
        {
            // The loopback gets silence of the same length. While a mute is still awaited, isMuted
            // is false, so the lip sync would otherwise move to the held-back voice.
            Array.Clear(frame);
            if (voice.localLoopbackMonitor) voice.EnqueuePlayback(frame);
            return;
        }
        var sends = _gate!.Process(frame);
        // EnqueuePlayback updates the lip sync itself, hence the else. Both run before the gate's
        // verdict is checked, so they also get frames that are not sent.
        if (voice.localLoopbackMonitor) voice.EnqueuePlayback(frame);
        else voice.UpdateLipSyncFromSamples(frame);
        if (!sends) return;
        if (!_hasSpoken) Log.Info("[Voice] Mic capture active — sending voice when you speak.");
        _hasSpoken = true;
        _sender.BufferFrameForPacket(frame);
    }

    private void ProcessLoadTestSyntheticCapture(SyntheticTone tone)
    {
        // At most one frame a tick, handed to the sender without passing the gate. Muting holds it
        // back as it does the voice.
        if (!voice.HoldsBackFrames && tone.NextFrame(Time.UnscaledNow, voice.sampleRate) is { IsEmpty: false } frame)
            _sender.BufferFrameForPacket(frame);
    }

    private sealed class LastTrouble
    {
        public string Text = "";
    }
}
