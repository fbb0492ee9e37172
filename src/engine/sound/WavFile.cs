/*
 * Reads WAV files into clips and writes 16-bit ones. Read walks through the chunks, remembers the
 * format and, at the first samples, has them checked, cut to whole frames and converted to floats.
 * Write puts the header and the samples into one array, while WriteHeader also serves a length
 * that is not known yet, which Read accepts in turn. Content that cannot be understood ends in an
 * InvalidDataException.
 */
using System.Buffers.Binary;

namespace Kovra.Engine;

/// <summary>The plain kind of sound files: uncompressed samples behind a short header.</summary>
public static class WavFile
{
    /// <summary>The kinds of samples that are understood: whole numbers, and floating-point ones.</summary>
    public const int Pcm = 1, Floats = 3;

    /// <summary>Of a file that holds nothing but its format and its samples.</summary>
    public const int HeaderBytes = 44;

    private const int Extended = 0xFFFE;

    /// <summary>
    /// Bytes 4 to 7 hold a length, which is not looked at.
    /// </summary>
    public static bool LooksLikeWav(ReadOnlySpan<byte> file) =>
        file.Length >= 12 && file[..4].SequenceEqual("RIFF"u8) && file[8..12].SequenceEqual("WAVE"u8);

    public static SoundClip Read(string name, ReadOnlySpan<byte> file)
    {
        if (!LooksLikeWav(file)) throw new InvalidDataException("It is not a WAV file.");
        var format = ReadOnlySpan<byte>.Empty;
        // Starts behind the 12 bytes checked above. Each chunk has four letters and a size, so
        // fewer than 8 remaining bytes end the search.
        for (var at = 12; at + 8 <= file.Length;)
        {
            var size = BinaryPrimitives.ReadUInt32LittleEndian(file[(at + 4)..]);
            // Whoever wrote it in one go could not know the length; then the samples reach to the end.
            var body = file.Slice(at + 8, (int)Math.Min(size, (uint)(file.Length - at - 8)));
            // The format has to come before the samples; otherwise it is still empty when they are
            // reached, and the file is refused.
            if (file.Slice(at, 4).SequenceEqual("fmt "u8)) format = body;
            else if (file.Slice(at, 4).SequenceEqual("data"u8)) return ReadSamples(name, format, body);
            // Chunks start at even places: a body of 5 bytes moves on by 8 + 5 + 1 = 14.
            at += 8 + body.Length + (body.Length & 1);
        }
        throw new InvalidDataException("It holds no samples.");
    }

    /// <summary>Samples that do not fill their last bytes are left out.</summary>
    public static float[] ReadSamples(ReadOnlySpan<byte> data, int kind, int bits)
    {
        if ((kind, bits) is (Pcm, 16)) return SoundSamples.ReadPcm16(data);
        // Seven bytes of 24-bit samples give two. The lower limit of 1 avoids a division by zero
        // below 8 bits; such kinds are then refused at the first sample.
        var samples = new float[data.Length / Math.Max(bits / 8, 1)];
        // Whole numbers are divided by half their range. 8-bit ones are unsigned around 128, so 0
        // becomes -1 and 128 becomes 0. Of 24 bits the last byte carries the sign: FF FF FF is -1
        // before the division. Floating-point samples are not clamped.
        for (var i = 0; i < samples.Length; i++)
            samples[i] = (kind, bits) switch
            {
                (Pcm, 8) => (data[i] - 128) / 128f,
                (Pcm, 24) => (data[3 * i] | data[3 * i + 1] << 8 | (sbyte)data[3 * i + 2] << 16) / 8388608f,
                (Pcm, 32) => BinaryPrimitives.ReadInt32LittleEndian(data[(4 * i)..]) / 2147483648f,
                (Floats, 32) => BinaryPrimitives.ReadSingleLittleEndian(data[(4 * i)..]),
                (Floats, 64) => (float)BinaryPrimitives.ReadDoubleLittleEndian(data[(8 * i)..]),
                _ => throw new InvalidDataException($"Its samples are of an unknown kind ({kind}, {bits} bits)."),
            };
        return samples;
    }

    /// <summary>A whole file of 16-bit samples.</summary>
    public static byte[] Write(ReadOnlySpan<float> samples, int channels, int rate)
    {
        // Samples of all channels count: two stereo frames are 4 samples and make 44 + 8 = 52
        // bytes.
        var file = new byte[HeaderBytes + 2 * samples.Length];
        WriteHeader(file, (uint)(2 * samples.Length), channels, rate);
        SoundSamples.WritePcm16(samples, file.AsSpan(HeaderBytes));
        return file;
    }

    /// <param name="size">Of the samples in bytes; all bits set while nobody knows it.</param>
    internal static void WriteHeader(Span<byte> header, uint size, int channels, int rate)
    {
        "RIFF"u8.CopyTo(header);
        // This length leaves out the first 8 bytes, so 8 bytes of samples give 44. A size with all
        // bits set is kept as it is, since the sum would overflow.
        BinaryPrimitives.WriteUInt32LittleEndian(header[4..], size > uint.MaxValue - HeaderBytes ? size : size + HeaderBytes - 8);
        "WAVEfmt "u8.CopyTo(header[8..]);
        BinaryPrimitives.WriteInt32LittleEndian(header[16..], 16);
        BinaryPrimitives.WriteInt16LittleEndian(header[20..], Pcm);
        BinaryPrimitives.WriteInt16LittleEndian(header[22..], (short)channels);
        BinaryPrimitives.WriteInt32LittleEndian(header[24..], rate);
        // Bytes a second, and below it bytes a frame: stereo at 48000 gives 192000 and 4.
        BinaryPrimitives.WriteInt32LittleEndian(header[28..], rate * channels * 2);
        BinaryPrimitives.WriteInt16LittleEndian(header[32..], (short)(channels * 2));
        BinaryPrimitives.WriteInt16LittleEndian(header[34..], 16);
        "data"u8.CopyTo(header[36..]);
        BinaryPrimitives.WriteUInt32LittleEndian(header[40..], size);
    }

    private static SoundClip ReadSamples(string name, ReadOnlySpan<byte> format, ReadOnlySpan<byte> data)
    {
        if (format.Length < 16) throw new InvalidDataException("It does not say how its samples are written.");
        int kind = BinaryPrimitives.ReadUInt16LittleEndian(format);
        int channels = BinaryPrimitives.ReadUInt16LittleEndian(format[2..]);
        var rate = BinaryPrimitives.ReadInt32LittleEndian(format[4..]);
        var bits = BinaryPrimitives.ReadUInt16LittleEndian(format[14..]);
        // An extended format names its real kind at byte 24. If it is too short for that, the kind
        // stays one that ReadSamples does not know.
        if (kind == Extended && format.Length >= 26) kind = BinaryPrimitives.ReadUInt16LittleEndian(format[24..]);
        if (channels is < 1 or > 8 || rate is < 1000 or > 384_000)
            throw new InvalidDataException($"It has {channels} channels and {rate} frames a second.");

        // Cutting to whole frames keeps the channels together: of 10 bytes in 16-bit stereo, 8 are
        // used. The check of the channels above keeps the divisor from being zero.
        var frameBytes = Math.Max(bits / 8, 1) * channels;
        var samples = ReadSamples(data[..(data.Length / frameBytes * frameBytes)], kind, bits);
        return new SoundClip(name, samples, channels, rate);
    }
}
