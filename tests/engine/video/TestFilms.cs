using System.Diagnostics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Small videos that ffmpeg makes on the spot, and services that offer them.</summary>
internal static class TestFilms
{
    /// <summary>Six seconds: two red, two green with a tone, two blue.</summary>
    public static byte[] Colours => field ??= Make("mp4",
        "-f lavfi -i color=s=64x36:r=25:d=6,format=gbrp,geq=r=255*lt(T\\,2):g=255*gte(T\\,2)*lt(T\\,4):b=255*gte(T\\,4) "
        + "-f lavfi -i aevalsrc=0.5*between(t\\,2\\,4)*sin(2000*t):d=6 -pix_fmt yuv420p -g 25 -movflags faststart");

    /// <param name="input">Stands for IN among the arguments.</param>
    public static byte[] Make(string ending, string arguments, byte[]? input = null)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-film-");
        try
        {
            if (input != null) File.WriteAllBytes(Path.Combine(folder.FullName, "IN"), input);
            var command = new ProcessStartInfo("ffmpeg", $"-nostdin -v error {arguments} film.{ending}".Split(' '));
            command.WorkingDirectory = folder.FullName;
            using var ffmpeg = Process.Start(command)!;
            ffmpeg.WaitForExit();
            return File.ReadAllBytes(Path.Combine(folder.FullName, $"film.{ending}"));
        }
        finally { folder.Delete(recursive: true); }
    }

    /// <summary>As from a phone that was held upright: the picture lies on its side, and the matrix of its track turns it.</summary>
    public static byte[] TurnedByPlayer(byte[] mp4)
    {
        const int matrixInHeader = 44;
        byte[] quarterTurn = [0, 0, 0, 0, 255, 255, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0], film = [.. mp4];
        quarterTurn.CopyTo(film, film.AsSpan().IndexOf("tkhd"u8) + matrixInHeader);
        return film;
    }

    /// <summary>Without byte ranges, which is the harder case.</summary>
    public static LocalServer Serve(byte[] film) => new((_, reply) => reply.Send(200, film));

    /// <summary>"red", "green", "blue" or "black", at a place that is given in parts of the sides, from the top left.</summary>
    public static string ColourOf(Picture picture, float x = 0.5f, float y = 0.5f) =>
        picture.ColorAt((int)(x * picture.Width), (int)(y * picture.Height)) switch
        {
            { R: > 0.6f } => "red",
            { G: > 0.4f } => "green",
            { B: > 0.6f } => "blue",
            _ => "black",
        };

    /// <summary>Steps frames in which no time passes, so that a busy machine's decoder misses nothing.</summary>
    public static void Await(this World world, Func<bool> isSo, float secondsPerFrame = 0) =>
        Patience.Until(isSo, () => world.Step(secondsPerFrame), "the video has come so far");
}
