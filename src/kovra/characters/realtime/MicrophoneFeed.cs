using Kovra.Engine;
using static System.FormattableString;

namespace Kovra.Npc.Realtime;

/// <summary>Sends the user's voice to the service in chunks of 100 ms: while the key is held, or all the time.</summary>
internal sealed class MicrophoneFeed
{
    private const int TargetRate = OpenAIRealtimeSession.SampleRate;
    private const int MicClipSeconds = 8, SendChunkSamples = 2400, FewestSamples = 6000;

    /// <summary>
    /// Samples that wait for the service at most. A slow line takes seconds to connect, and a question must not lose its beginning
    /// meanwhile.
    /// </summary>
    private const int CaptureRingCapacity = 48_000, LongestQuestion = 60 * TargetRate;

    private readonly RealtimeNpcTalker _npc;
    private readonly CharacterMicrophone _microphone;
    private readonly FloatRingBuffer _captureRing = new(LongestQuestion);
    private readonly float[] _resampled = new float[SendChunkSamples];
    private readonly float[] _sendFloatBuffer = new float[SendChunkSamples];
    private readonly byte[] _pcmScratch = new byte[2 * SendChunkSamples];

    /// <summary>Where the next sample for the service lies in what the microphone brings next.</summary>
    private double _resamplePhase;
    private double _pttHoldStartedAt, _heldSeconds;
    private int _pttSamplesSent;

    /// <summary>The highest level of this hold. The last one would not do: people fall silent before they let go.</summary>
    private float _peakMicRms;

    public MicrophoneFeed(RealtimeNpcTalker npc)
    {
        _npc = npc;
        _microphone = new CharacterMicrophone(FeedMonoSamples);
    }

    /// <summary>Between the press of the key and its release.</summary>
    public bool IsAsking { get; private set; }

    /// <summary>The key was let go, and the service does not have all of the question yet.</summary>
    public bool IsQuestionWaiting { get; private set; }

    /// <summary>Smoothed.</summary>
    public float LastMicRms { get; private set; }

    /// <summary>Unless a question that was asked before the service was ready has done so.</summary>
    public void StartMicrophone()
    {
        if (_microphone.HasSource) return;
        if (CharacterMicrophone.IsInRoom)
        {
            _microphone.UseRoom();
            _npc.SetStatus("Mic: using room NetworkVoiceChat (shared)");
            return;
        }
        var trouble = _microphone.StartOwn(_npc.microphoneDevice, MicClipSeconds, TargetRate, 48_000, 44_100, 16_000);
        _npc.SetStatus(trouble ?? Invariant($"Mic: {_microphone.DeviceName} @ {_microphone.Rate}Hz ch=1 gain={_npc.micGain:F1}"));
    }

    public void StopMicrophone()
    {
        _microphone.Stop();
        DropQuestion();
    }

    /// <param name="session">Null while there is none that is ready.</param>
    /// <param name="isServed">There is one, or will be in a moment.</param>
    public void Tick(OpenAIRealtimeSession? session, bool isServed)
    {
        // There is no way back to the own microphone before the next connect.
        if (session != null && CharacterMicrophone.IsInRoom) _microphone.UseRoom();
        // A question that nobody listens to any more must not keep the user mute in the room.
        if (!isServed && (_microphone.IsCapturing || IsQuestionWaiting)) _npc.Outcome = TalkState.Failed;
        if (!isServed || IsAsking && !_npc.usePushToTalk) DropQuestion();
        else if (_npc.usePushToTalk) HandlePushToTalkTurn(session);
        else if (session != null) HandleOpenEar(session);
    }

    private void HandleOpenEar(OpenAIRealtimeSession session)
    {
        var isUserMuted = CharacterMicrophone.IsUserMuted;
        if (isUserMuted && _microphone.IsCapturing) SendPause(session);
        _microphone.IsCapturing = !(_npc.muteWhileNpcSpeaks && _npc.IsNpcSpeaking) && !isUserMuted;
        _microphone.Pull();
        if (_microphone.IsCapturing) FlushSendChunks(session, SendChunkSamples);
    }

    /// <summary>
    /// The service answers once it has heard a pause. On a phone the microphone is open only while a finger rests on its button, so
    /// no question would ever be answered.
    /// </summary>
    private void SendPause(OpenAIRealtimeSession session)
    {
        for (var i = 0; i < TargetRate; i++) _captureRing.Write(0);
        FlushSendChunks(session, SendChunkSamples);
    }

    private void HandlePushToTalkTurn(OpenAIRealtimeSession? session)
    {
        if (_npc.IsPushToTalkHeld && !IsAsking) Press(session);
        _microphone.IsCapturing = IsAsking;
        _microphone.Pull();
        if (IsAsking && !_npc.IsPushToTalkHeld) Release();
        // What is said until then waits in the ring.
        if (session == null) return;
        if (IsAsking) FlushSendChunks(session, SendChunkSamples);
        else if (IsQuestionWaiting) Complete(session);
    }

    private void Press(OpenAIRealtimeSession? session)
    {
        StartMicrophone();
        IsAsking = true;
        IsQuestionWaiting = false;
        LastMicRms = _peakMicRms = 0;
        _pttSamplesSent = 0;
        _pttHoldStartedAt = Time.UnscaledNow;
        ClearCaptureRing();
        _microphone.BeginQuestion();
        _ = session?.CancelResponseAsync();
        _ = session?.ClearInputBufferAsync();
        _npc.Outcome = TalkState.Ready;
        _npc.SetStatus(_microphone.IsShared ? TalkingCharacter.ListeningInRoom : "Listening (solo mic)… (hold, then release)");
    }

    private void Release()
    {
        IsAsking = false;
        IsQuestionWaiting = true;
        _heldSeconds = Time.UnscaledNow - _pttHoldStartedAt;
        _microphone.EndQuestion();
    }

    private void Complete(OpenAIRealtimeSession session)
    {
        IsQuestionWaiting = false;
        FlushSendChunks(session, smallestChunk: 1);
        var wasHeldLongEnough = _heldSeconds >= _npc.minPushToTalkSeconds;
        var hasVoice = _peakMicRms >= TalkingCharacter.MinRms;
        if (wasHeldLongEnough && _pttSamplesSent >= FewestSamples && hasVoice)
        {
            _npc.SetStatus(Invariant($"Sending speech… (level={_peakMicRms:F3}, samples={_pttSamplesSent})"));
            _ = session.CommitInputAndRespondAsync();
            return;
        }
        _ = session.ClearInputBufferAsync();
        if (hasVoice || !wasHeldLongEnough) _npc.Outcome = TalkState.TooShort;
        else _npc.Outcome = _pttSamplesSent == 0 ? TalkState.NoMicrophone : TalkState.NotHeard;
        _npc.SetStatus(hasVoice
            ? TalkingCharacter.TooShort
            : Invariant($"No voice (level={_peakMicRms:F3}, frames={_microphone.SharedFrames}, shared={_microphone.IsShared})"));
    }

    private void DropQuestion()
    {
        IsAsking = IsQuestionWaiting = false;
        _microphone.EndQuestion();
        ClearCaptureRing();
    }

    private void ClearCaptureRing()
    {
        _captureRing.Clear();
        _resamplePhase = 0;
    }

    private void FeedMonoSamples(ReadOnlySpan<float> mono, int sourceRate)
    {
        while (Resampler.Read(mono, ref _resamplePhase, (double)sourceRate / TargetRate, _resampled) is > 0 and var count)
            Keep(_resampled.AsSpan(0, count));
        _resamplePhase -= mono.Length;
    }

    private void Keep(Span<float> samples)
    {
        foreach (ref var sample in samples) sample = Math.Clamp(_npc.micGain * sample, -1, 1);
        _captureRing.Write(samples);
        if (!_npc.usePushToTalk) _captureRing.Skip(_captureRing.Count - CaptureRingCapacity);
        LastMicRms += (SoundSamples.ComputeRms(samples) - LastMicRms) * TalkingCharacter.LevelSmoothing;
        _peakMicRms = Math.Max(_peakMicRms, LastMicRms);
    }

    private void FlushSendChunks(OpenAIRealtimeSession session, int smallestChunk)
    {
        while (_captureRing.Count >= smallestChunk)
        {
            var chunk = _sendFloatBuffer.AsSpan(0, _captureRing.Read(_sendFloatBuffer));
            SoundSamples.WritePcm16(chunk, _pcmScratch);
            _ = session.SendPcm16Base64Async(Convert.ToBase64String(_pcmScratch, 0, 2 * chunk.Length));
            _pttSamplesSent += chunk.Length;
        }
    }
}
