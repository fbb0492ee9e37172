using System.Buffers.Binary;

namespace Kovra.Engine;

/// <summary>Conversions and measures of samples, which run from -1 to 1 here and are signed 16-bit numbers in files and codecs.</summary>
public static class SoundSamples
{
    public static short FloatToPcm16(float value) => (short)MathF.Round(Math.Clamp(value, -1, 1) * short.MaxValue);

    public static float Pcm16ToFloat(short value) => value / 32768f;

    /// <summary>Little-endian, as in a WAV file.</summary>
    public static void WritePcm16(ReadOnlySpan<float> samples, Span<byte> bytes)
    {
        for (var i = 0; i < samples.Length; i++) BinaryPrimitives.WriteInt16LittleEndian(bytes[(2 * i)..], FloatToPcm16(samples[i]));
    }

    /// <summary>An odd last byte is left out.</summary>
    public static float[] ReadPcm16(ReadOnlySpan<byte> bytes)
    {
        var samples = new float[bytes.Length / 2];
        for (var i = 0; i < samples.Length; i++) samples[i] = Pcm16ToFloat(BinaryPrimitives.ReadInt16LittleEndian(bytes[(2 * i)..]));
        return samples;
    }

    /// <summary>The level: the root of the mean square.</summary>
    public static float ComputeRms(ReadOnlySpan<float> samples)
    {
        var sum = 0.0;
        foreach (var sample in samples) sum += (double)sample * sample;
        return samples.IsEmpty ? 0 : (float)Math.Sqrt(sum / samples.Length);
    }

    public static float ComputePeak(ReadOnlySpan<float> samples)
    {
        var peak = 0f;
        foreach (var sample in samples) peak = Math.Max(peak, Math.Abs(sample));
        return peak;
    }
}
