/*
 * Runs a block of samples through seven stages in a fixed order: rumble, warmth, presence,
 * compression, softness, gate and gain. Each stage gets its strength from the talker, rewrites the
 * samples in place and answers whether it was on; if one was, the result is limited to -1 to 1 at
 * the end. The filter and envelope states live on between calls, so the blocks have to be one
 * channel, in order of time.
 */
using Kovra.Engine;

namespace Kovra.Npc.Realtime;

/// <summary>
/// Shapes the reply voice as the character's settings say at this moment. It belongs to the audio thread, works in place and
/// allocates nothing. A stage that is off changes neither the samples nor its own state.
/// </summary>
public sealed class VoiceCharacterFilter(RealtimeNpcTalker npc)
{
    private const float Least = 0.001f, WarmthHz = 250, PresenceHz = 3000, CompressorThreshold = 0.22f;
    private const float AttackSeconds = 0.005f, ReleaseSeconds = 0.08f;

    private float _hpLpState, _warmLpState, _presLpState, _compEnv, _softLpState, _gateEnv;
    /// <summary>
    /// Starts open, so that the voice need not fade in from silence first.
    /// </summary>
    private float _gateGain = 1;

    public void ApplyVoiceCharacter(Span<float> data)
    {
        // Not ||: every stage has to run.
        var isChanged = RemoveRumble(data, Math.Min(npc.rumbleHighPassHz, 200))
            | AddWarmth(data, Math.Min(npc.warmth, 1))
            | AddPresence(data, Math.Min(npc.presence, 1))
            | Compress(data, Math.Min(npc.compression, 1))
            | Soften(data, Math.Min(npc.voiceSoftness, 1))
            | Gate(data, npc.noiseGate)
            | Amplify(data, npc.playbackGain);
        if (!isChanged) return;
        foreach (ref var sample in data) sample = Math.Clamp(sample, -1, 1);
    }

    /// <summary>How far a one-pole low-pass with this corner moves towards each sample.</summary>
    private static float LowPassRate(float hertz) => 1 - MathF.Exp(-MathF.Tau * hertz / Sound.Rate);

    /// <summary>
    /// Moves the state by the fraction rate of its distance to the target: from 0 towards 1 at 0.25
    /// it goes to 0.25, then to 0.4375.
    /// </summary>
    private static float Follow(ref float state, float target, float rate)
    {
        state += rate * (target - state);
        // In the silence between replies it would sink to denormal numbers, which are many times slower.
        if (Math.Abs(state) < 1e-20f) state = 0;
        return state;
    }

    /// <summary>
    /// A high-pass, made by subtracting the low-passed signal. A corner of 1 Hz or less switches it
    /// off.
    /// </summary>
    private bool RemoveRumble(Span<float> data, float hertz)
    {
        if (hertz <= 1) return false;
        var rate = LowPassRate(hertz);
        foreach (ref var sample in data) sample -= Follow(ref _hpLpState, sample, rate);
        return true;
    }

    private bool AddWarmth(Span<float> data, float amount)
    {
        if (amount <= Least) return false;
        var rate = LowPassRate(WarmthHz);
        foreach (ref var sample in data) sample += 1.4f * amount * Follow(ref _warmLpState, sample, rate);
        return true;
    }

    private bool AddPresence(Span<float> data, float amount)
    {
        if (amount <= Least) return false;
        var rate = LowPassRate(PresenceHz);
        // What the low-pass leaves over is the treble. At full amount 1.2 times that is added, so
        // high tones come out up to 2.2 times as strong.
        foreach (ref var sample in data) sample += 1.2f * amount * (sample - Follow(ref _presLpState, sample, rate));
        return true;
    }

    private bool Compress(Span<float> data, float amount)
    {
        if (amount <= Least) return false;
        var attack = 1 - MathF.Exp(-1 / (AttackSeconds * Sound.Rate));
        var release = 1 - MathF.Exp(-1 / (ReleaseSeconds * Sound.Rate));
        foreach (ref var sample in data)
        {
            var level = Math.Abs(sample);
            var envelope = Follow(ref _compEnv, level, level > _compEnv ? attack : release);
            // At full amount an envelope of 0.44, twice the threshold, scales by 0.5 to the power
            // 0.7, about 0.62; with the make-up gain of 1.9 that follows, the sample ends at about
            // 1.17 times.
            if (envelope > CompressorThreshold) sample *= MathF.Pow(CompressorThreshold / envelope, 0.7f * amount);
            sample *= 1 + 0.9f * amount;
        }
        return true;
    }

    private bool Soften(Span<float> data, float amount)
    {
        if (amount <= Least) return false;
        // At full softness the rate is 0.08, which dulls strongly; at small amounts it nears 1 and
        // the sample passes almost unchanged.
        foreach (ref var sample in data) sample = Follow(ref _softLpState, sample, 1 - 0.92f * amount);
        return true;
    }

    private bool Gate(Span<float> data, float threshold)
    {
        if (threshold <= 0.0001f) return false;
        foreach (ref var sample in data)
        {
            var level = Math.Abs(sample);
            // The envelope rises a hundred times faster than it falls, and the gain opens five
            // times faster than it closes. So the start of a word is let through quickly and a
            // short dip does not chop the voice.
            var target = Follow(ref _gateEnv, level, level > _gateEnv ? 0.3f : 0.003f) >= threshold ? 1 : 0;
            sample *= Follow(ref _gateGain, target, target > _gateGain ? 0.05f : 0.01f);
        }
        return true;
    }

    private static bool Amplify(Span<float> data, float gain)
    {
        if (Math.Abs(gain - 1) <= Least) return false;
        foreach (ref var sample in data) sample *= gain;
        return true;
    }
}
