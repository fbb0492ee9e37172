/*
 * Appends float samples as 16-bit PCM behind a header that at first claims the greatest size,
 * because the length is known only at the end, when Dispose goes back and writes the real one.
 */
namespace Kovra.Engine;

/// <summary>Writes 16-bit samples as they come. The file is readable at any time, and complete once disposed.</summary>
public sealed class WavWriter : IDisposable
{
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
        // Grows but never shrinks, so its tail may hold older samples; the count passed to the
        // file leaves them out.
        if (_bytes.Length < 2 * samples.Length) _bytes = new byte[2 * samples.Length];
        SoundSamples.WritePcm16(samples, _bytes);
        _file.Write(_bytes, 0, 2 * samples.Length);
    }

    public void Dispose()
    {
        using var file = _file;
        // On a second call the stream is closed and has no length to ask for.
        if (!file.CanWrite) return;
        var size = (uint)Math.Min(file.Length - WavFile.HeaderBytes, uint.MaxValue);
        file.Position = 0;
        WriteHeader(size);
    }

    private void WriteHeader(uint size)
    {
        Span<byte> header = stackalloc byte[WavFile.HeaderBytes];
        WavFile.WriteHeader(header, size, _channels, _rate);
        _file.Write(header);
    }
}
