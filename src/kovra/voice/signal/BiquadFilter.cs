/// <summary>A second-order section in direct form I.</summary>
public abstract class BiquadFilter
{
    private float _a0, _a1, _a2, _b1, _b2;
    /// <summary>
    /// The last two inputs and outputs, the newer one first. They must survive between chunks, or
    /// each seam would click.
    /// </summary>
    private float _x1, _x2, _y1, _y2;

    public float Process(float x)
    {
        var y = _a0 * x + _a1 * _x1 + _a2 * _x2 - _b1 * _y1 - _b2 * _y2;
        // The older value is moved before the newer one is overwritten; the other way round both
        // would hold x.
        _x2 = _x1;
        _x1 = x;
        _y2 = _y1;
        _y1 = y;
        return y;
    }

    /// <summary>High-pass, low-pass and band-pass share their poles, and differ in the three feed-forward values.</summary>
    protected void SetCoefficients(float a0, float a1, float a2, float cosine, float alpha)
    {
        // Dividing by this brings the factor of the current output to 1, which is why Process has
        // no term for it.
        var norm = 1 + alpha;
        _a0 = a0 / norm;
        _a1 = a1 / norm;
        _a2 = a2 / norm;
        _b1 = -2 * cosine / norm;
        _b2 = (1 - alpha) / norm;
    }

    protected void ClearHistory() => _x1 = _x2 = _y1 = _y2 = 0;

    protected static (float Cosine, float Alpha) Butterworth(int sampleRate, float cutoff)
    {
        // The cap, 7200 Hz at a rate of 16000, stays below half the rate, where the sine and with
        // it alpha would reach zero.
        var (sine, cosine) = MathF.SinCos(MathF.Tau * Math.Min(cutoff, 0.45f * sampleRate) / sampleRate);
        return (cosine, sine / MathF.Sqrt(2));
    }
}

public sealed class HighPassFilter : BiquadFilter
{
    private const float LowestCutoff = 10;

    public HighPassFilter(int sampleRate, float cutoff) => Update(sampleRate, cutoff);

    /// <summary>
    /// Keeps the history, so the cutoff can be changed while sound runs through.
    /// </summary>
    public void Update(int sampleRate, float cutoff)
    {
        var (cosine, alpha) = Butterworth(sampleRate, Math.Max(cutoff, LowestCutoff));
        // The three feed-forward values add up to zero, which removes a constant offset.
        SetCoefficients((1 + cosine) / 2, -(1 + cosine), (1 + cosine) / 2, cosine, alpha);
    }
}

public sealed class LowPassFilter : BiquadFilter
{
    private const float LowestCutoff = 50;

    public LowPassFilter(int sampleRate, float cutoff) => Update(sampleRate, cutoff);

    public void Update(int sampleRate, float cutoff)
    {
        var (cosine, alpha) = Butterworth(sampleRate, Math.Max(cutoff, LowestCutoff));
        // They add up to 2 - 2 * cosine, as the feedback side does, so the lowest tones keep their
        // level.
        SetCoefficients((1 - cosine) / 2, 1 - cosine, (1 - cosine) / 2, cosine, alpha);
    }
}
