/*
 * Takes a clip of made speech through mixing to one channel, optional cleaning, resampling to the
 * output rate and edge fades. The cleaning stages overwrite the samples they are given, so the
 * clip builder works on an array read from the source. Each filter starts from silence at each
 * call: pass a whole sentence, not successive blocks of it.
 */
using Kovra.Engine;

namespace Kovra.Npc.GapGpt;

/// <summary>Prepares made speech for playback, so that one sentence joins the next without a click.</summary>
public static class GapGptTtsAudioCleaner
{
    private const float GateAttackHz = 80, GateReleaseHz = 12, Ceiling = 0.98f, MostGain = 4;

    /// <summary>A new clip of one channel at the rate of the output, faded at both ends. The source stays as it is.</summary>
    public static SoundClip BuildSmoothPlaybackClip(SoundClip source, string clipName, bool runCleanup, float highPassHz, float lowPassHz,
        float noiseGate, float softClip, bool normalize, float normalizeTarget, int fadeSamples)
    {
        ArgumentNullException.ThrowIfNull(source);
        var data = new float[source.Frames * source.Channels];
        source.Read(data);
        var mono = ToMono(data, source.Frames, source.Channels);
        // Cleaned at the source's rate, before resampling. The last 0 leaves the fades to the end,
        // else the edges would be faded twice.
        if (runCleanup) CleanInPlace(mono, source.Rate, highPassHz, lowPassHz, noiseGate, softClip, normalize, normalizeTarget, 0);
        var samples = ResampleLinear(mono, source.Rate, Sound.Rate);
        // Without a given length, a fade lasts 2 ms, such as 96 samples at 48,000 Hz, but at least
        // 64 samples.
        ApplyEdgeFades(samples, fadeSamples > 0 ? fadeSamples : Math.Max(64, Sound.Rate / 500));
        return new SoundClip(clipName, samples, 1, Sound.Rate);
    }

    /// <summary>High-pass, low-pass, noise gate, soft clipper, peak normalisation and fades, in this order.</summary>
    public static void CleanInPlace(Span<float> samples, int sampleRate, float highPassHz, float lowPassHz, float noiseGate,
        float softClip, bool normalize, float normalizeTarget, int fadeSamples)
    {
        if (sampleRate <= 0) return;
        // Keeps the cutoffs below half the sample rate: at 24,000 Hz, no higher than 10,800. A
        // cutoff of 1 or less skips its filter.
        highPassHz = Math.Min(highPassHz, 0.45f * sampleRate);
        lowPassHz = Math.Min(lowPassHz, 0.45f * sampleRate);
        if (highPassHz > 1) HighPass(samples, Pole(highPassHz));
        if (lowPassHz > 1) LowPass(samples, Pole(lowPassHz));
        if (noiseGate >= 0.001f) Gate(samples, Math.Min(noiseGate, 0.05f), Pole(GateAttackHz), Pole(GateReleaseHz));
        // Runs whatever value is given, as 0 becomes a knee of 0.2. It precedes normalising, so
        // that the peak is measured on the bent samples.
        SoftClip(samples, Math.Clamp(softClip, 0.2f, 1));
        if (normalize) Normalize(samples, Math.Clamp(normalizeTarget, 0.2f, Ceiling));
        ApplyEdgeFades(samples, fadeSamples);

        // The share of its state that a filter keeps per sample: 80 Hz at 24,000 gives about
        // 0.979. Lower frequencies come closer to 1 and react more slowly.
        float Pole(float hertz) => MathF.Exp(-MathF.Tau * hertz / sampleRate);
    }

    public static void ApplyEdgeFades(Span<float> samples, int fadeSamples)
    {
        // At most half the length, so that the two fades never overlap. A count of 0 or less
        // changes nothing.
        var count = Math.Min(fadeSamples, samples.Length / 2);
        for (var i = 0; i < count; i++)
        {
            // Starts at 0, so the outermost samples become silent: a count of 4 gives 0, 0.25, 0.5
            // and 0.75.
            var gain = (float)i / count;
            samples[i] *= gain;
            samples[^(i + 1)] *= gain;
        }
    }

    /// <summary>The array itself when there is nothing to do.</summary>
    public static float[] ResampleLinear(float[]? src, int srcRate, int dstRate)
    {
        // An unknown rate is taken for the services' usual one.
        if (srcRate <= 0) srcRate = TalkingCharacter.SpeechRate;
        return src is { Length: > 0 } && dstRate > 0 && dstRate != srcRate ? Resampler.Convert(src, srcRate, dstRate) : src ?? [];
    }

    /// <summary>The array itself when it has only one channel.</summary>
    public static float[] ToMono(float[] data, int frames, int channels)
    {
        if (channels < 2) return data;
        var mono = new float[frames];
        for (var i = 0; i < frames; i++)
        {
            foreach (var sample in data.AsSpan(i * channels, channels)) mono[i] += sample;
            mono[i] /= channels;
        }
        return mono;
    }

    /// <summary>
    /// Passes on changes and lets a constant offset die away, as only the difference from the last
    /// input is added.
    /// </summary>
    private static void HighPass(Span<float> samples, float pole)
    {
        float lastIn = 0, lastOut = 0;
        foreach (ref var sample in samples)
        {
            lastOut = pole * (lastOut + sample - lastIn);
            lastIn = sample;
            sample = lastOut;
        }
    }

    private static void LowPass(Span<float> samples, float pole)
    {
        var state = 0f;
        foreach (ref var sample in samples) sample = state += (1 - pole) * (sample - state);
    }

    /// <summary>
    /// The envelope rises quickly and falls slowly, so that word endings are not chopped off. Below
    /// the threshold the gain is squared: an envelope at half of it leaves a quarter of the sample.
    /// </summary>
    private static void Gate(Span<float> samples, float threshold, float attack, float release)
    {
        var envelope = 0f;
        foreach (ref var sample in samples)
        {
            var level = Math.Abs(sample);
            envelope += (level - envelope) * (1 - (level > envelope ? attack : release));
            var open = envelope / threshold;
            if (open < 1) sample *= open * open;
        }
    }

    private static void SoftClip(Span<float> samples, float knee)
    {
        foreach (ref var sample in samples)
        {
            var over = Math.Abs(sample) - knee;
            if (over <= 0) continue;
            // Joins the straight part at the knee without a corner, then flattens towards 1. With
            // a knee of 0.8, a sample of 1.2 becomes about 0.97. The small minimum avoids dividing
            // by zero at a knee of 1.
            var bent = knee + (1 - knee) * (1 - MathF.Exp(-over / Math.Max(1 - knee, 0.0001f)));
            sample = MathF.CopySign(Math.Min(bent, Ceiling), sample);
        }
    }

    private static void Normalize(Span<float> samples, float target)
    {
        var peak = SoundSamples.ComputePeak(samples);
        // Near silence has no useful peak, and a peak of zero would divide by zero.
        if (peak <= 0.0001f) return;
        // Limited so that quiet noise is not blown up: a peak of 0.1 with a target of 0.9 only
        // reaches 0.4.
        var gain = Math.Min(target / peak, MostGain);
        foreach (ref var sample in samples) sample *= gain;
    }
}
