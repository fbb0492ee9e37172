using System.ComponentModel;
using System.Diagnostics;
using SkiaSharp;

namespace Kovra.ContentTool.Media;

/// <summary>Makes a video that can loop, as long as its tune, with the program ffmpeg.</summary>
internal sealed record Film(int Width, int Height, int PicturesPerSecond, Tune Tune)
{
    private static int _wasMissed;

    /// <summary>Of all that never moves; painted once.</summary>
    public required Action<Brush> PaintBackground { get; init; }

    /// <summary>Is told how far the film has come, 0 to 1.</summary>
    public required Action<Brush, float> PaintMoment { get; init; }

    /// <summary>An empty file stands in for a film that could not be made: documents name it, and a player says what is missing.</summary>
    public static void Save(string file, byte[]? film) => File.WriteAllBytes(file, film ?? []);

    /// <summary>An MP4 file; null on a machine without ffmpeg.</summary>
    public byte[]? Encode()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-film-");
        try
        {
            var (sound, film) = (Path.Combine(folder.FullName, "sound.wav"), Path.Combine(folder.FullName, "film.mp4"));
            Tune.Save(sound);
            using var ffmpeg = Start(sound, film);
            if (ffmpeg == null) return null;
            Feed(ffmpeg.StandardInput.BaseStream);
            ffmpeg.WaitForExit();
            if (ffmpeg.ExitCode == 0) return File.ReadAllBytes(film);
            Console.Error.WriteLine("ffmpeg could not make a sample video, so that one is left out.");
            return null;
        }
        finally { folder.Delete(recursive: true); }
    }

    private Process? Start(string sound, string film)
    {
        // A whole picture each second lets players jump, and with the index in front they can begin before all has arrived.
        string[] arguments =
        [
            "-loglevel", "error", "-f", "rawvideo", "-pixel_format", "bgra", "-video_size", $"{Width}x{Height}",
            "-framerate", $"{PicturesPerSecond}", "-i", "pipe:0", "-i", sound,
            "-c:v", "libx264", "-preset", "veryfast", "-crf", "25", "-g", $"{PicturesPerSecond}", "-pix_fmt", "yuv420p",
            "-colorspace", "smpte170m", "-c:a", "aac", "-b:a", "48k", "-movflags", "+faststart", film,
        ];
        try { return Process.Start(new ProcessStartInfo("ffmpeg", arguments) { RedirectStandardInput = true }); }
        catch (Win32Exception)
        {
            if (Interlocked.Exchange(ref _wasMissed, 1) == 0)
                Console.WriteLine("Without ffmpeg there are no sample videos; once it is installed, the next start makes them.");
            return null;
        }
    }

    private void Feed(Stream pictures)
    {
        using var bitmap = new SKBitmap(Width, Height, SKColorType.Bgra8888, SKAlphaType.Premul);
        using var canvas = new SKCanvas(bitmap);
        var brush = new Brush(canvas);
        PaintBackground(brush);
        var background = bitmap.Bytes;
        var count = Tunes.LoopSeconds * PicturesPerSecond;
        try
        {
            for (var i = 0; i < count; i++)
            {
                background.CopyTo(bitmap.GetPixelSpan());
                PaintMoment(brush, (float)i / count);
                pictures.Write(bitmap.GetPixelSpan());
            }
            pictures.Close();
        }
        catch (IOException) { /* It has given up, and has said why. */ }
    }
}
