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
    private readonly VideoRelay _relay;
    private readonly Stream _output;
    private readonly Timer _watchdog;
    private readonly CancellationTokenRegistration _cancelling;
    private volatile string _complaint = "";

    // For the watchdog, which also guards them: somebody waits for output, and how much had been fetched when it last looked.
    private bool _isAwaited;
    private long _bytesFetched;

    /// <param name="arguments">Separated by spaces. Nothing from outside may stand in them.</param>
    /// <param name="relay">What it reads from.</param>
    public Ffmpeg(string program, string arguments, VideoRelay relay, CancellationToken cancellation)
    {
        _relay = relay;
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
        _watchdog = new Timer(_ => EndIfStuck());
        _cancelling = cancellation.Register(Kill);
    }

    /// <summary>
    /// Fills the buffer, or as much of it as there is output left. A program that stays silent for long is ended, unless it still
    /// gets to read: many recordings have to be read from the beginning to find a place in them.
    /// </summary>
    public int Read(Span<byte> buffer)
    {
        Watch(true);
        var count = _output.ReadAtLeast(buffer, buffer.Length, throwOnEndOfStream: false);
        Watch(false);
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
        lock (_watchdog) _isAwaited = false;
        _watchdog.Dispose();
        End();
        _output.Dispose();
        _process.Dispose();
    }

    private void Watch(bool isAwaited)
    {
        lock (_watchdog)
        {
            _isAwaited = isAwaited;
            _bytesFetched = _relay.BytesFetched;
            _watchdog.Change(isAwaited ? LongestSilence : Timeout.InfiniteTimeSpan, Timeout.InfiniteTimeSpan);
        }
    }

    private void EndIfStuck()
    {
        lock (_watchdog)
        {
            if (!_isAwaited) return;
            if (_relay.BytesFetched == _bytesFetched) Kill();
            else Watch(true);
        }
    }

    private void Kill()
    {
        try { _process.Kill(); }
        catch (Exception failure) when (failure is InvalidOperationException or Win32Exception) { /* It has ended meanwhile. */ }
    }
}
