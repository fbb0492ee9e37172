/*
 * Collects the samples of one held-key question and turns them into a WAV for transcription.
 * BeginCapture opens the source and empties the buffer. Samples then reach AppendSamples, through
 * Pull from an own microphone or by callback from the voice chat. FinishCapture stops the capture
 * and either encodes the take or refuses it with an outcome and a status. ReturnToRoom has to
 * follow, as FinishCapture leaves the room muted.
 */
using System.Runtime.InteropServices;
using Kovra.Engine;
using static System.FormattableString;

namespace Kovra.Npc.GapGpt;

/// <summary>Records one question, and makes a WAV file of it unless it is too short or silent.</summary>
internal sealed class QuestionRecorder
{
    private const float MinHoldSeconds = 0.45f, MinPeak = 0.008f;
    private const int UploadRate = 16_000;

    private readonly GapGptVoiceNpc _npc;
    private readonly CharacterMicrophone _microphone;
    /// <summary>
    /// Samples after gain, all at _captureRate; a change of rate converts what is already here.
    /// </summary>
    private readonly List<float> _capture = [];
    private int _captureRate;
    private double _recordStartedAt;

    public QuestionRecorder(GapGptVoiceNpc npc)
    {
        _npc = npc;
        _microphone = new CharacterMicrophone(AppendSamples);
    }

    public bool IsRecording => _microphone.IsCapturing;
    /// <summary>
    /// Runs on after the capture has stopped, which lets FinishCapture still read the length of the
    /// hold.
    /// </summary>
    public double Seconds => Time.UnscaledNow - _recordStartedAt;
    public string MicMode => _microphone.IsShared ? "room shared" : "solo";

    /// <summary>Smoothed.</summary>
    public float LastMicRms { get; private set; }
    public float PeakMicRms { get; private set; }

    /// <summary>
    /// Cheap enough for each tick, as it returns unless the room has come or gone. Entering a room
    /// mid-question keeps IsCapturing set, so the voice chat's frames continue the same buffer.
    /// </summary>
    public void ResolveMicMode(bool silent)
    {
        var isInRoom = CharacterMicrophone.IsInRoom;
        if (isInRoom == _microphone.IsShared) return;
        if (isInRoom) _microphone.UseRoom();
        else _microphone.LeaveRoom();
        if (isInRoom && !silent) _npc.SetStatus("Mic: room NetworkVoiceChat (shared)");
    }

    public void BeginCapture()
    {
        ResolveMicMode(silent: false);
        var seconds = Math.Max(2, _npc.maxRecordSeconds);
        // StartOwn answers null on success, so this branch is taken only on failure. The
        // configured rate is tried before the three fixed ones.
        if (!_microphone.IsShared
            && _microphone.StartOwn(_npc.microphoneDevice, seconds, _npc.recordSampleRate, 48_000, 44_100, 16_000) is { } trouble)
        {
            Refuse(TalkState.NoMicrophone, trouble);
            return;
        }
        _capture.Clear();
        _capture.EnsureCapacity(128_000);
        LastMicRms = PeakMicRms = 0;
        _recordStartedAt = Time.UnscaledNow;
        _microphone.BeginQuestion();
        _npc.SetStatus(_microphone.IsShared
            ? TalkingCharacter.ListeningInRoom
            : Invariant($"Listening… ({_microphone.DeviceName} @{_microphone.Rate}Hz gain={_npc.micGain:F1})"));
    }

    public void Pull() => _microphone.Pull();

    /// <summary>Null for a recording that is not worth sending; the status then says why. The room still hears nothing.</summary>
    public byte[]? FinishCapture()
    {
        // Cleared directly and not through EndQuestion, which would let the room hear a user who
        // still holds the key after the time limit.
        _microphone.IsCapturing = false;
        _microphone.StopOwn();
        float[] samples = [.. _capture];
        var rate = Math.Max(8000, _microphone.Rate);
        // PeakMicRms is the loudest single block, so one short word in a long silence is not
        // averaged away.
        var level = Math.Max(PeakMicRms, SoundSamples.ComputeRms(samples));
        var peak = SoundSamples.ComputePeak(samples);
        var frames = _microphone.SharedFrames;
        var isShared = _microphone.IsShared;

        if (Seconds < MinHoldSeconds) return Refuse(TalkState.TooShort, TalkingCharacter.TooShort);
        // A hold that was long enough but brought no samples points to the microphone, hence the
        // different outcome.
        if (samples is []) return Refuse(TalkState.NoMicrophone, TalkingCharacter.TooShort);
        // A quarter of a second: 12,000 samples at 48,000 Hz.
        if (samples.Length < rate / 4) return Refuse(TalkState.TooShort, TalkingCharacter.TooShort);
        if (level < TalkingCharacter.MinRms && peak < MinPeak)
            return Refuse(TalkState.NotHeard,
                Invariant($"No voice (rms={level:F4}, peak={peak:F4}, frames={frames}, samples={samples.Length}, shared={isShared}). ")
                + "Speak while holding; raise Mic Gain if quiet.");

        Log.Info(GapGptVoiceClient.LogPrefix + Invariant($"Capture ok: rms={level:F4} peak={peak:F4} ")
            + $"frames={frames} samples={samples.Length} rate={rate} shared={isShared}");
        samples = Downsample(samples, rate, UploadRate);
        _npc.SetStatus(Invariant($"Transcribing… (level={level:F3}, samples={samples.Length})"));
        // Downsample never raises a rate, so the header needs the smaller one: 48,000 becomes
        // 16,000, but 8,000 stays 8,000.
        return GapGptVoiceClient.BuildWav(samples, Math.Min(rate, UploadRate));
    }

    /// <summary>The key was let go: from now on the room hears the user again.</summary>
    public void ReturnToRoom() => _microphone.EndQuestion();

    public void Stop() => _microphone.Stop();

    private static float[] Downsample(float[] src, int srcRate, int dstRate) =>
        srcRate > dstRate ? Resampler.Convert(src, srcRate, dstRate) : src;

    /// <summary>The user may choose another microphone in the middle of a question.</summary>
    private void ChangeRate(int rate)
    {
        // Keeps the buffer at one rate: a second heard at 48,000 Hz shrinks to about 16,000
        // samples when the source turns to 16,000.
        var heard = _capture.ToArray();
        _capture.Clear();
        if (heard.Length > 0) _capture.AddRange(Resampler.Convert(heard, _captureRate, rate));
        _captureRate = rate;
    }

    private byte[]? Refuse(TalkState outcome, string status)
    {
        _npc.Outcome = outcome;
        _npc.SetStatus(status);
        return null;
    }

    private void AppendSamples(ReadOnlySpan<float> heard, int rate)
    {
        if (rate != _captureRate) ChangeRate(rate);
        var start = _capture.Count;
        // Cuts the block at the time limit. With 12 seconds at 48,000 Hz the buffer takes 576,000
        // samples, so after 575,000 a block of 2,048 gives only 1,000. The long keeps the product
        // from overflowing.
        var count = (int)Math.Min(heard.Length, (long)rate * _npc.maxRecordSeconds - start);
        if (count <= 0) return;
        foreach (var sample in heard[..count]) _capture.Add(Math.Clamp(sample * _npc.micGain, -1, 1));
        // Taken after the adding, which may move the list's storage, and measures only the new
        // block, with gain.
        var level = SoundSamples.ComputeRms(CollectionsMarshal.AsSpan(_capture)[start..]);
        LastMicRms += (level - LastMicRms) * TalkingCharacter.LevelSmoothing;
        PeakMicRms = Math.Max(PeakMicRms, level);
    }
}
