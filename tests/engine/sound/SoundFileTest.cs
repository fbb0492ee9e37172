/*
 * Checks how sound files become clips: WAV data of several sample kinds, a compressed file,
 * loading by name through Resources, and the messages for files that cannot be read. The WAV files
 * are built in memory by Wav, which lets a test choose kind, bits, samples and even a wrong size,
 * while the compressed one needs ffmpeg on the machine.
 */
using System.Buffers.Binary;
using System.Diagnostics;
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

public sealed class SoundFileTest
{
    /// <summary>
    /// The rows hold the same three values. Eight bits are unsigned around 0x80, so C0 is (192 -
    /// 128) / 128 = 0.5; the wider ones are little-endian, so 0040 is 0x4000 / 0x8000 = 0.5. The
    /// stated size is far larger than the file, and still just the three samples present may be
    /// read.
    /// </summary>
    [Theory]
    [InlineData(1, 8, "00 80 C0")]
    [InlineData(1, 16, "0080 0000 0040")]
    [InlineData(1, 24, "000080 000000 000040")]
    [InlineData(1, 32, "00000080 00000000 00000040")]
    [InlineData(3, 32, "000080BF 00000000 0000003F")]
    public void Samples_of_every_kind_are_read(int kind, int bits, string samples)
    {
        var clip = SoundFile.Decode("Bell", Wav(kind, bits, Convert.FromHexString(samples.Replace(" ", "")), statedSize: uint.MaxValue));
        Assert.Equal([-1, 0, 0.5f], clip.Samples!);
        Assert.Equal((3, 1, 22_050), (clip.Frames, clip.Channels, clip.Rate));
    }

    [Fact]
    public void A_compressed_file_is_unpacked()
    {
        // The extension tells ffmpeg the format.
        var path = Path.ChangeExtension(Path.GetTempFileName(), ".ogg");
        string[] arguments = ["-loglevel", "error", "-f", "lavfi", "-i", "sine=440:duration=1:sample_rate=44100", path];
        using (var ffmpeg = Process.Start("ffmpeg", arguments))
            ffmpeg.WaitForExit();
        var clip = SoundFile.Decode("Tone", File.ReadAllBytes(path));
        File.Delete(path);
        Assert.Equal((1, 44_100), (clip.Channels, clip.Rate));
        Assert.Equal(1, clip.Seconds, 0.05f);
        // The sine source of ffmpeg has a peak of only an eighth.
        Assert.InRange(clip.Samples!.Max(), 0.1f, 0.2f);
    }

    [Fact]
    public void Sounds_are_resources_found_by_name()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-sounds").FullName;
        File.WriteAllBytes(Path.Combine(folder, "bell.wav"), Wav(1, 16, new byte[200]));
        using var resources = new Resources(new FolderSource(folder));
        // 200 bytes of 16 bits in one channel are 100 frames, and the name loses its extension.
        Assert.Equal(("bell", 100), (resources.Load<SoundClip>("bell")!.Name, resources.Load<SoundClip>("bell")!.Frames));
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void A_broken_file_says_what_is_wrong()
    {
        // 30 bytes end within the format fields, before the data chunk begins at 36.
        Assert.Contains("no samples", Assert.Throws<InvalidDataException>(() => SoundFile.Decode("Cut", Wav(1, 16, [])[..30])).Message);
        Assert.Contains("unknown kind (85, 16 bits)",
            Assert.Throws<InvalidDataException>(() => SoundFile.Decode("Odd", Wav(85, 16, [1, 2]))).Message);
        Assert.Contains("no sound file",
            Assert.Throws<InvalidDataException>(() => SoundFile.Decode("Letter", "Dear Mina, ..."u8.ToArray())).Message);
    }

    /// <summary>
    /// Writes a header of 44 bytes for one channel at 22,050 hertz. The total size stays blank and
    /// the bytes per second and per frame stay zero, so reading must not depend on them.
    /// </summary>
    private static byte[] Wav(int kind, int bits, byte[] samples, uint? statedSize = null)
    {
        var file = new byte[44 + samples.Length];
        "RIFF    WAVEfmt "u8.CopyTo(file);
        BinaryPrimitives.WriteInt32LittleEndian(file.AsSpan(16), 16);
        BinaryPrimitives.WriteInt16LittleEndian(file.AsSpan(20), (short)kind);
        BinaryPrimitives.WriteInt16LittleEndian(file.AsSpan(22), 1);
        BinaryPrimitives.WriteInt32LittleEndian(file.AsSpan(24), 22_050);
        BinaryPrimitives.WriteInt16LittleEndian(file.AsSpan(34), (short)bits);
        "data"u8.CopyTo(file.AsSpan(36));
        BinaryPrimitives.WriteUInt32LittleEndian(file.AsSpan(40), statedSize ?? (uint)samples.Length);
        samples.CopyTo(file, 44);
        return file;
    }
}
