using System.Runtime.InteropServices;

namespace Kovra.StandIns;

/// <summary>16-bit samples of one channel.</summary>
public sealed record Audio(short[] Samples, int Rate)
{
    /// <summary>Of all that the services speak, and of what the realtime service hears.</summary>
    public const int SpeechRate = 24_000;

    private const double QuietestVoice = 0.01;

    public byte[] Pcm => MemoryMarshal.AsBytes(Samples.AsSpan()).ToArray();
    public double Seconds => (double)Samples.Length / Rate;

    /// <summary>Some twentieth of a second is louder than the noise of a room.</summary>
    public bool HasVoice =>
        Samples.Chunk(Rate / 20).Any(block => Math.Sqrt(block.Average(sample => (double)sample * sample)) > QuietestVoice * short.MaxValue);

    public static Audio FromPcm(ReadOnlySpan<byte> pcm, int rate) => new(MemoryMarshal.Cast<byte, short>(pcm).ToArray(), rate);

    /// <summary>Takes all behind the header, whatever size it claims: a program that writes to a pipe cannot know it.</summary>
    public static Audio FromWav(ReadOnlySpan<byte> file)
    {
        var data = file.IndexOf("data"u8);
        if (data < 36 || data + 8 > file.Length || !file.StartsWith("RIFF"u8)) throw new InvalidDataException("This is no WAV file.");
        var rate = BitConverter.ToInt32(file[24..]);
        if (file[20] != 1 || file[22] != 1 || file[34] != 16 || rate is < 8000 or > 48_000)
            throw new InvalidDataException("Only one channel of 16-bit PCM at 8 to 48 kHz is understood.");
        return FromPcm(file[(data + 8)..], rate);
    }

    /// <param name="endless">With all bits set in the sizes, as services do that stream the file.</param>
    public byte[] ToWav(bool endless)
    {
        var size = 2 * Samples.Length;
        // Two 16-bit values share a word: PCM with one channel, and 2 bytes a frame with 16 bits.
        int[] format = [16, 0x0001_0001, Rate, 2 * Rate, 0x0010_0002];
        return
        [
            .. "RIFF"u8, .. BitConverter.GetBytes(endless ? -1 : 36 + size), .. "WAVE"u8,
            .. "fmt "u8, .. format.SelectMany(BitConverter.GetBytes),
            .. "data"u8, .. BitConverter.GetBytes(endless ? -1 : size), .. Pcm,
        ];
    }

    public Audio Resampled(int rate)
    {
        if (rate == Rate) return this;
        var result = new short[(long)Samples.Length * rate / Rate];
        for (var i = 0; i < result.Length; i++)
        {
            var place = (double)i * Rate / rate;
            var before = (int)place;
            result[i] = (short)double.Lerp(Samples[before], Samples[Math.Min(before + 1, Samples.Length - 1)], place - before);
        }
        return new Audio(result, rate);
    }
}
