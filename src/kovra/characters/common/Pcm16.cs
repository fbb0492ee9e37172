using System.Buffers.Binary;

namespace Kovra.Npc;

/// <summary>Samples as the speech services want them: signed, 16 bits, little-endian.</summary>
public static class Pcm16
{
    /// <summary>Of all speech that comes from the services, unless they say otherwise.</summary>
    public const int SpeechRate = 24_000;

    public static float Read(ReadOnlySpan<byte> bytes) => BinaryPrimitives.ReadInt16LittleEndian(bytes) / 32768f;

    /// <summary>An odd last byte is left out.</summary>
    public static float[] Decode(ReadOnlySpan<byte> bytes)
    {
        var samples = new float[bytes.Length / 2];
        for (var i = 0; i < samples.Length; i++) samples[i] = Read(bytes[(2 * i)..]);
        return samples;
    }

    public static void Encode(ReadOnlySpan<float> samples, Span<byte> bytes)
    {
        for (var i = 0; i < samples.Length; i++)
            BinaryPrimitives.WriteInt16LittleEndian(bytes[(2 * i)..], (short)MathF.Round(Math.Clamp(samples[i], -1, 1) * 32767));
    }

    public static float ComputePeak(ReadOnlySpan<float> samples)
    {
        var peak = 0f;
        foreach (var sample in samples) peak = Math.Max(peak, Math.Abs(sample));
        return peak;
    }
}
