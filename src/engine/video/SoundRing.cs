namespace Kovra.Engine;

/// <summary>The last seconds of decoded stereo sound. One thread writes, the sound thread reads; neither waits for the other.</summary>
internal sealed class SoundRing
{
    public const int Channels = 2;
    public const int Seconds = 4;

    private readonly float[] _samples = new float[Seconds * Sound.Rate * Channels];
    private long _written;

    /// <summary>Frames, since the beginning.</summary>
    public long Written => Volatile.Read(ref _written) / Channels;

    public void Write(ReadOnlySpan<float> samples)
    {
        var at = (int)(_written % _samples.Length);
        var first = Math.Min(samples.Length, _samples.Length - at);
        samples[..first].CopyTo(_samples.AsSpan(at));
        samples[first..].CopyTo(_samples);
        Volatile.Write(ref _written, _written + samples.Length);
    }

    /// <summary>What is not there yet, or no longer, is silence.</summary>
    public void Read(long frame, Span<float> samples)
    {
        var written = Volatile.Read(ref _written);
        var oldest = Math.Max(0, written - _samples.Length);
        for (var i = 0; i < samples.Length; i++)
        {
            var at = frame * Channels + i;
            samples[i] = at >= oldest && at < written ? _samples[at % _samples.Length] : 0;
        }
    }
}
