namespace Kovra.Engine;

/// <summary>
/// Something that sound sources can play: samples in memory, or a stream that is made while it plays. Samples run
/// from -1 to 1; those of several channels alternate.
/// </summary>
public sealed class SoundClip : Asset
{
    /// <summary>Plays the given samples themselves, not a copy of them.</summary>
    public SoundClip(string name, float[] samples, int channels, int rate)
        : this(name, samples.Length / Math.Max(channels, 1), channels, rate, samples) { }

    private SoundClip(string name, int frames, int channels, int rate, float[]? samples)
    {
        if (channels is < 1 or > 8)
            throw new ArgumentOutOfRangeException(nameof(channels), channels, $"The sound {name} needs 1 to 8 channels.");
        if (rate is < 1000 or > 384_000)
            throw new ArgumentOutOfRangeException(nameof(rate), rate, $"The sound {name} needs 1,000 to 384,000 frames a second.");
        Name = name;
        Frames = frames;
        Channels = channels;
        Rate = rate;
        Samples = samples;
    }

    /// <summary>
    /// A clip without samples of its own. While a source plays it, <paramref name="fill"/> is called on the sound thread
    /// for some 20 ms at a time and has to write every element, also when the source is muted or far away. It must not
    /// allocate, wait or log. It may be called once more while the clip is being destroyed.
    /// </summary>
    /// <param name="frames">After so many frames the clip starts anew, or ends when the source does not loop.</param>
    public static SoundClip Streamed(string name, int frames, int channels, int rate, Action<float[]> fill) =>
        new(name, frames, channels, rate, null) { Fill = fill };

    public int Frames { get; }
    public int Channels { get; }

    /// <summary>Frames a second.</summary>
    public int Rate { get; }
    public float Seconds => (float)Frames / Rate;

    /// <summary>False, and nothing read, when the clip has not as many samples from there on.</summary>
    public bool Read(Span<float> samples, int atFrame = 0)
    {
        if (Samples is not { } own || atFrame < 0 || (long)atFrame * Channels + samples.Length > own.Length) return false;
        own.AsSpan(atFrame * Channels, samples.Length).CopyTo(samples);
        return true;
    }

    // Read by the sound thread, which keeps what it took from here until it has finished its block.
    internal float[]? Samples { get; private set; }
    internal Action<float[]>? Fill { get; private set; }

    protected override void Release()
    {
        Samples = null;
        Fill = null;
    }
}
