/*
 * Filters samples in place so that mainly the band between two frequencies is left. SetFrequencies
 * turns the band into coefficients for the base class, whose Process for a single sample does the
 * work and carries its history from one chunk to the next.
 */
using Kovra.Engine;

/// <summary>The band-pass of <see cref="NetworkVoiceChatOLDDD"/>.</summary>
public sealed class BandpassFilterOld : BiquadFilter
{
    private readonly int _sampleRate;

    public BandpassFilterOld(int sampleRate, float low, float high)
    {
        _sampleRate = sampleRate;
        SetFrequencies(low, high);
    }

    /// <summary>The band in use, in hertz.</summary>
    public float LowFreq { get; private set; }
    public float HighFreq { get; private set; }

    public void SetFrequencies(float low, float high)
    {
        if (low <= 0) low = 50;
        if (high >= _sampleRate / 2f) high = _sampleRate / 2f - 100;
        // A refused band leaves the frequencies, coefficients and history as they were.
        if (low >= high)
        {
            Log.Warning("BandpassFilter: lowFreq must be less than highFreq");
            return;
        }
        LowFreq = low;
        HighFreq = high;
        // An angle per sample: 300 to 3400 Hz at 16000 Hz gives a centre of 0.726, a width of
        // 1.217 and an alpha of 0.557.
        var centre = MathF.PI * (low + high) / _sampleRate;
        var width = MathF.Tau * (high - low) / _sampleRate;
        var alpha = MathF.Sin(centre) * width / (2 * centre);
        SetCoefficients(alpha, 0, -alpha, MathF.Cos(centre), alpha);
        ClearHistory();
    }

    public void Process(Span<float> samples)
    {
        foreach (ref var sample in samples) sample = Process(sample);
    }
}
