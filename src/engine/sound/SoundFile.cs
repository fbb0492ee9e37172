using System.ComponentModel;
using System.Diagnostics;

namespace Kovra.Engine;

/// <summary>Makes clips from sound files of any common kind. What is compressed is unpacked by the program ffmpeg.</summary>
public static class SoundFile
{
    private static readonly TimeSpan Patience = TimeSpan.FromSeconds(60);

    // Some 11 minutes of stereo. What is longer should be streamed instead of held in memory.
    private const int MostBytes = 256 * 1024 * 1024;

    /// <summary>A file that cannot be used ends as an <see cref="InvalidDataException"/> that says why. Any thread may call.</summary>
    public static SoundClip Decode(string name, byte[] file) => WavFile.Read(name, WavFile.LooksLikeWav(file) ? file : Unpack(file));

    private static byte[] Unpack(byte[] file)
    {
        using var ffmpeg = Start();
        using var limit = new Timer(_ => End(ffmpeg), null, Patience, Timeout.InfiniteTimeSpan);
        var feeding = Task.Run(() =>
        {
            try
            {
                ffmpeg.StandardInput.BaseStream.Write(file);
                ffmpeg.StandardInput.Close();
            }
            catch (IOException) { /* It has read enough, or given up and says why. */ }
        });
        var complaints = ffmpeg.StandardError.ReadToEndAsync();
        var unpacked = new MemoryStream();
        var piece = new byte[65536];
        for (int size; (size = ffmpeg.StandardOutput.BaseStream.Read(piece)) > 0;)
        {
            unpacked.Write(piece, 0, size);
            if (unpacked.Length <= MostBytes) continue;
            End(ffmpeg);
            throw new InvalidDataException($"Unpacked it is larger than {MostBytes >> 20} MB.");
        }
        ffmpeg.WaitForExit();
        feeding.Wait();
        if (ffmpeg.ExitCode == 0 && unpacked.Length > 0) return unpacked.ToArray();
        var reason = complaints.Result.Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries)
            .LastOrDefault() ?? "ffmpeg gave up";
        throw new InvalidDataException($"It is no sound file that can be unpacked: {reason}.");
    }

    private static Process Start()
    {
        // The file may name others, as playlists do; nothing but the pipe may be opened.
        string[] arguments = ["-nostdin", "-hide_banner", "-loglevel", "error", "-protocol_whitelist", "cache,pipe", "-i", "cache:pipe:0",
            "-vn", "-af", "aformat=channel_layouts=mono|stereo", "-c:a", "pcm_f32le", "-f", "wav", "pipe:1"];
        try
        {
            return Process.Start(new ProcessStartInfo("ffmpeg", arguments)
            {
                RedirectStandardInput = true,
                RedirectStandardOutput = true,
                RedirectStandardError = true,
                CreateNoWindow = true,
            })!;
        }
        catch (Win32Exception)
        {
            throw new InvalidDataException(
                "It is compressed, and the program ffmpeg that unpacks it is not installed. WAV files work without it.");
        }
    }

    private static void End(Process process)
    {
        try { process.Kill(); }
        catch (InvalidOperationException) { /* It ended by itself meanwhile. */ }
    }
}

internal sealed class SoundLoader : AssetLoader<SoundClip>
{
    public override IReadOnlyList<string> Endings => [".wav", ".ogg", ".opus", ".mp3", ".flac", ".m4a"];
    protected override SoundClip Load(AssetFile file) => SoundFile.Decode("", file.ReadBytes());
}
