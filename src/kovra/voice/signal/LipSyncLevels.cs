/*
 * Turns blocks of voice samples into four smoothed levels that move a mouth.
 * UpdateLipSyncFromSamples measures a block and moves each level towards its measure, by a step
 * that grows with the duration of the block. DecayWhenIdle lowers the levels once more than 0.06
 * seconds have passed since the last block with samples, so both methods need times from the same
 * clock.
 */
using Kovra.Engine;

/// <summary>How loud a voice is, and its low, middle and high shares: each from 0 to 1, and smoothed.</summary>
public sealed class LipSyncLevels
{
    public const float LipSyncGain = 14;

    /// <summary>Per second.</summary>
    public const float LipSyncAttack = 55, LipSyncRelease = 38, LipSyncIdleDecay = 22;

    private const double IdleSeconds = 0.06;

    public float Level, Low, Mid, High;

    private double _lastBlockTime;

    public void UpdateLipSyncFromSamples(ReadOnlySpan<float> block, int sampleRate, double now)
    {
        if (block.IsEmpty) return;
        _lastBlockTime = now;
        var target = AnalyzeVoiceBands(block);
        // At 48000 samples per second a block of 480 lasts 0.01 seconds, which gives a step of
        // 0.55 upwards or 0.38 downwards.
        var seconds = (float)block.Length / sampleRate;
        Level = FollowEnvelope(Level, target.Level, seconds);
        Low = FollowEnvelope(Low, target.Low, seconds);
        Mid = FollowEnvelope(Mid, target.Mid, seconds);
        High = FollowEnvelope(High, target.High, seconds);
    }

    /// <summary>Closes the mouth when blocks have stopped coming.</summary>
    public void DecayWhenIdle(double now, float frameSeconds)
    {
        if (now - _lastBlockTime <= IdleSeconds) return;
        var step = LipSyncIdleDecay * frameSeconds;
        Level = Scalars.Towards(Level, 0, step);
        Low = Scalars.Towards(Low, 0, step);
        Mid = Scalars.Towards(Mid, 0, step);
        High = Scalars.Towards(High, 0, step);
    }

    public void Clear() => Level = Low = Mid = High = 0;

    // A one-pole low-pass and the first differences stand in for a spectrum: good enough for a mouth, and one pass.
    private static (float Level, float Low, float Mid, float High) AnalyzeVoiceBands(ReadOnlySpan<float> block)
    {
        double squares = 0, lowSquares = 0, differenceSquares = 0;
        // Starting from the first sample makes the first difference zero. That is why the mean
        // below divides by one less than the length, and by 1 for a single sample.
        float lowPassed = 0, previous = block[0];
        foreach (var sample in block)
        {
            lowPassed += 0.08f * (sample - lowPassed);
            squares += sample * sample;
            lowSquares += lowPassed * lowPassed;
            differenceSquares += (sample - previous) * (sample - previous);
            previous = sample;
        }
        var all = Math.Sqrt(squares / block.Length);
        var low = Math.Sqrt(lowSquares / block.Length);
        var high = Math.Sqrt(differenceSquares / Math.Max(block.Length - 1, 1));
        // The middle is what remains of the whole after parts of low and high are taken off. With
        // all 0.05, low 0.02 and high 0.02 it is 1.35 * 0.036, or 0.0486, which the gain makes
        // 0.68. A negative remainder becomes 0.
        return (Scaled(all), Scaled(1.15 * low), Scaled(1.35 * (all - 0.45 * low - 0.25 * high)), Scaled(2.4 * high));

        static float Scaled(double rms) => (float)Math.Clamp(rms * LipSyncGain, 0, 1);
    }

    private static float FollowEnvelope(float current, float target, float seconds) =>
        Scalars.Towards(current, target, seconds * (target > current ? LipSyncAttack : LipSyncRelease));
}
