using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>The main loop: runs a world in real time, at its frame rate, until somebody asks it to end.</summary>
public sealed partial class MainLoop
{
    private readonly World _world;
    private readonly Stopwatch _watch = new();
    private TimeSpan _begun;
    private bool _ending;

    internal MainLoop(World world) => _world = world;

    /// <summary>Wished frames a second. 0 or less sets no pace here: then the screen's own rhythm does.</summary>
    public int FrameRate { get; set; } = 60;

    public int ExitCode { get; private set; }

    /// <summary>Around each frame, for the window: to take what the user did, and to show what was drawn.</summary>
    internal event Action? FrameBegins, FrameEnds;

    /// <summary>The frame that runs is the last one. The first exit code that is not 0 stays.</summary>
    public void Quit(int exitCode = 0)
    {
        _ending = true;
        if (ExitCode == 0) ExitCode = exitCode;
    }

    /// <summary>Comes back after <see cref="Quit"/>.</summary>
    public void Run()
    {
        // Unless a program asks, Windows wakes sleepers only every 16 ms, and frames would come in pairs.
        if (OperatingSystem.IsWindows()) _ = SetTimerPeriod(milliseconds: 1);
        _watch.Start();
        var due = TimeSpan.Zero;
        while (!_ending)
        {
            FrameBegins?.Invoke();
            RunFrame();
            if (FrameRate <= 0) continue;

            // Counted from the moment the frame was due, so that late wake-ups do not add up. What is lost stays lost.
            due += TimeSpan.FromSeconds(1.0 / FrameRate);
            var rest = due - _watch.Elapsed;
            if (rest > TimeSpan.Zero) Thread.Sleep(rest);
            else due = _watch.Elapsed;
        }
    }

    /// <summary>A frame without new input, also for whoever is kept waiting by the system while the input is taken.</summary>
    internal void RunFrame()
    {
        var now = _watch.Elapsed;
        _world.Step((float)(now - _begun).TotalSeconds);
        FrameEnds?.Invoke();
        _begun = now;
    }

    [LibraryImport("winmm", EntryPoint = "timeBeginPeriod")]
    private static partial uint SetTimerPeriod(uint milliseconds);
}
