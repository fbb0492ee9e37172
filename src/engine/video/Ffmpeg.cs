using System.ComponentModel;
using System.Diagnostics;

namespace Kovra.Engine;

/// <summary>
/// One run of ffmpeg or ffprobe on a stranger's file. It cannot outlive this program, even a killed one: it reads from our
/// relay and writes into our pipe, and ends when either breaks.
/// </summary>
internal sealed class Ffmpeg : IDisposable
{
    /// <summary>No playlists and no concat lists, which name other files and services; no pictures that fill the memory.</summary>
    public const string Guards =
        "-v error -protocol_whitelist http,tcp -format_whitelist mov,matroska,ogg,avi -max_pixels 35000000 -max_streams 64";

    private static readonly TimeSpan LongestSilence = TimeSpan.FromSeconds(30);

    private readonly Process _process;
    private readonly Stream _output;
    private readonly Timer _watchdog;
    private readonly CancellationTokenRegistration _cancelling;
    private volatile string _complaint = "";

    /// <param name="arguments">Separated by spaces. Nothing from outside may stand in them.</param>
    public Ffmpeg(string program, string arguments, CancellationToken cancellation)
    {
        var command = new ProcessStartInfo(program, arguments.Split(' '))
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
            CreateNoWindow = true,
        };
        command.Environment.Remove("http_proxy"); // The relay is on this machine.
        try { _process = Process.Start(command)!; }
        catch (Win32Exception failure) { throw new VideoException(VideoErrors.NoFfmpeg, $"{program}: {failure.NativeErrorCode}."); }

        _output = _process.StandardOutput.BaseStream;
        _process.StandardInput.Close();
        _process.ErrorDataReceived += (_, line) => _complaint = _complaint == "" ? line.Data ?? "" : _complaint;
        _process.BeginErrorReadLine();
        _watchdog = new Timer(_ => Kill());
        _cancelling = cancellation.Register(Kill);
    }

    /// <summary>Fills the buffer, or as much of it as there is output left. A program that stays silent for long is ended.</summary>
    public int Read(Span<byte> buffer)
    {
        _watchdog.Change(LongestSilence, Timeout.InfiniteTimeSpan);
        var count = _output.ReadAtLeast(buffer, buffer.Length, throwOnEndOfStream: false);
        _watchdog.Change(Timeout.Infinite, Timeout.Infinite);
        return count;
    }

    /// <summary>Ends it, and gives the first thing that it complained of.</summary>
    public string End()
    {
        Kill();
        _process.WaitForExit();
        return _complaint;
    }

    public void Dispose()
    {
        _cancelling.Dispose();
        _watchdog.Dispose();
        End();
        _output.Dispose();
        _process.Dispose();
    }

    private void Kill()
    {
        try { _process.Kill(); }
        catch (Exception failure) when (failure is InvalidOperationException or Win32Exception) { /* It has ended meanwhile. */ }
    }
}
