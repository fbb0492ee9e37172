using System.Buffers.Binary;

namespace Kovra.Engine;

/// <summary>Reads the plain kind of sound files: uncompressed samples behind a short header.</summary>
public static class WavFile
{
    private const int Pcm = 1, Floats = 3, Extended = 0xFFFE;

    public static bool LooksLikeWav(ReadOnlySpan<byte> file) =>
        file.Length >= 12 && file[..4].SequenceEqual("RIFF"u8) && file[8..12].SequenceEqual("WAVE"u8);

    public static SoundClip Read(string name, ReadOnlySpan<byte> file)
    {
        if (!LooksLikeWav(file)) throw new InvalidDataException("It is not a WAV file.");
        var format = ReadOnlySpan<byte>.Empty;
        for (var at = 12; at + 8 <= file.Length;)
        {
            var size = BinaryPrimitives.ReadUInt32LittleEndian(file[(at + 4)..]);
            // Whoever wrote it in one go could not know the length; then the samples reach to the end.
            var body = file.Slice(at + 8, (int)Math.Min(size, (uint)(file.Length - at - 8)));
            if (file.Slice(at, 4).SequenceEqual("fmt "u8)) format = body;
            else if (file.Slice(at, 4).SequenceEqual("data"u8)) return ReadSamples(name, format, body);
            at += 8 + body.Length + (body.Length & 1);
        }
        throw new InvalidDataException("It holds no samples.");
    }

    private static SoundClip ReadSamples(string name, ReadOnlySpan<byte> format, ReadOnlySpan<byte> data)
    {
        if (format.Length < 16) throw new InvalidDataException("It does not say how its samples are written.");
        int kind = BinaryPrimitives.ReadUInt16LittleEndian(format);
        int channels = BinaryPrimitives.ReadUInt16LittleEndian(format[2..]);
        var rate = BinaryPrimitives.ReadInt32LittleEndian(format[4..]);
        var bits = BinaryPrimitives.ReadUInt16LittleEndian(format[14..]);
        if (kind == Extended && format.Length >= 26) kind = BinaryPrimitives.ReadUInt16LittleEndian(format[24..]);
        if (channels is < 1 or > 8 || rate is < 1000 or > 384_000)
            throw new InvalidDataException($"It has {channels} channels and {rate} frames a second.");

        var samples = new float[data.Length / Math.Max(bits / 8, 1) / channels * channels];
        for (var i = 0; i < samples.Length; i++)
            samples[i] = (kind, bits) switch
            {
                (Pcm, 8) => (data[i] - 128) / 128f,
                (Pcm, 16) => BinaryPrimitives.ReadInt16LittleEndian(data[(2 * i)..]) / 32768f,
                (Pcm, 24) => (data[3 * i] | data[3 * i + 1] << 8 | (sbyte)data[3 * i + 2] << 16) / 8388608f,
                (Pcm, 32) => BinaryPrimitives.ReadInt32LittleEndian(data[(4 * i)..]) / 2147483648f,
                (Floats, 32) => BinaryPrimitives.ReadSingleLittleEndian(data[(4 * i)..]),
                (Floats, 64) => (float)BinaryPrimitives.ReadDoubleLittleEndian(data[(8 * i)..]),
                _ => throw new InvalidDataException($"Its samples are of an unknown kind ({kind}, {bits} bits)."),
            };
        return new SoundClip(name, samples, channels, rate);
    }
}

/// <summary>Writes 16-bit samples as they come. The file is readable at any time, and complete once disposed.</summary>
public sealed class WavWriter : IDisposable
{
    private const int HeaderSize = 44;
    private readonly FileStream _file;
    private readonly int _channels, _rate;
    private byte[] _bytes = [];

    public WavWriter(string path, int channels, int rate)
    {
        _file = new FileStream(path, FileMode.Create, FileAccess.Write, FileShare.Read);
        _channels = channels;
        _rate = rate;
        WriteHeader(uint.MaxValue);
    }

    public void Write(ReadOnlySpan<float> samples)
    {
        if (_bytes.Length < 2 * samples.Length) _bytes = new byte[2 * samples.Length];
        for (var i = 0; i < samples.Length; i++)
            BinaryPrimitives.WriteInt16LittleEndian(
                _bytes.AsSpan(2 * i), (short)MathF.Round(Math.Clamp(samples[i], -1, 1) * short.MaxValue));
        _file.Write(_bytes, 0, 2 * samples.Length);
    }

    public void Dispose()
    {
        if (!_file.CanWrite) return;
        var size = (uint)Math.Min(_file.Length - HeaderSize, uint.MaxValue);
        _file.Position = 0;
        WriteHeader(size);
        _file.Dispose();
    }

    private void WriteHeader(uint size)
    {
        Span<byte> header = stackalloc byte[HeaderSize];
        "RIFF"u8.CopyTo(header);
        BinaryPrimitives.WriteUInt32LittleEndian(header[4..], size > uint.MaxValue - HeaderSize ? size : size + HeaderSize - 8);
        "WAVEfmt "u8.CopyTo(header[8..]);
        BinaryPrimitives.WriteInt32LittleEndian(header[16..], 16);
        BinaryPrimitives.WriteInt16LittleEndian(header[20..], 1);
        BinaryPrimitives.WriteInt16LittleEndian(header[22..], (short)_channels);
        BinaryPrimitives.WriteInt32LittleEndian(header[24..], _rate);
        BinaryPrimitives.WriteInt32LittleEndian(header[28..], _rate * _channels * 2);
        BinaryPrimitives.WriteInt16LittleEndian(header[32..], (short)(_channels * 2));
        BinaryPrimitives.WriteInt16LittleEndian(header[34..], 16);
        "data"u8.CopyTo(header[36..]);
        BinaryPrimitives.WriteUInt32LittleEndian(header[40..], size);
        _file.Write(header);
    }
}
