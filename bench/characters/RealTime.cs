/*
 * Keeps a world and its sound running at the pace of the clock while a benchmark waits for
 * something. The caller's thread steps the world inside Until, and a second thread mixes blocks of
 * sound from construction to Dispose. The two meet in FirstSound: the caller sets it to 0, and the
 * sound thread stores the time of the next block that can be heard.
 */
using System.Diagnostics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>Steps a world by the clock, and takes its sound on another thread as a device would.</summary>
internal sealed class RealTime : IDisposable
{
    private const double FrameSeconds = 1.0 / 60, BlockSeconds = (double)Sound.BlockFrames / Sound.Rate;

    private readonly World _world;
    /// <summary>
    /// Field initializers run before the constructor's body, so the mixer is there when the thread
    /// starts.
    /// </summary>
    private readonly Mixer _mixer = Sound.MixByHand();
    private readonly Thread _sound;
    private volatile bool _isOver;

    public RealTime(World world)
    {
        _world = world;
        _sound = new Thread(Mix);
        _sound.Start();
    }

    /// <summary>The timestamp of the first block that was not silent since this was set to 0.</summary>
    public long FirstSound { get; set; }

    /// <summary>In milliseconds.</summary>
    public double LongestFrame { get; set; }

    public long SoundGarbage { get; private set; }

    /// <summary>
    /// Ends when the task is over, in whatever way, and does not look at its outcome.
    /// </summary>
    public void Await(Task task) => Until(() => task.IsCompleted);

    public void Until(Func<bool> condition)
    {
        var waited = Stopwatch.StartNew();
        // Starting one frame in the past makes the first step 1/60 s long instead of zero. After a
        // slow frame the sleep shrinks to nothing and the next step covers the time that really
        // passed.
        for (var last = -FrameSeconds; !condition(); SleepUntil(waited, last + FrameSeconds))
        {
            var now = waited.Elapsed.TotalSeconds;
            // The limit counts from the start of this call, not from that of the object.
            if (now > 60) throw new TimeoutException("The character does not answer.");
            _world.Step((float)(now - last));
            last = now;
            // Counts the step alone, without the sleep after it.
            LongestFrame = Math.Max(LongestFrame, 1000 * (waited.Elapsed.TotalSeconds - now));
        }
    }

    public void Dispose()
    {
        // The flag has to come before Join, or the thread would never end.
        _isOver = true;
        _sound.Join();
    }

    private static void SleepUntil(Stopwatch clock, double seconds) =>
        Thread.Sleep(TimeSpan.FromSeconds(Math.Max(0, seconds - clock.Elapsed.TotalSeconds)));

    private void Mix()
    {
        var block = new float[2 * Sound.BlockFrames];
        var clock = Stopwatch.StartNew();
        // Each block is due at a multiple of its length since the start, so one late block does
        // not delay the rest.
        for (var blocks = 1; !_isOver; SleepUntil(clock, blocks++ * BlockSeconds))
        {
            var before = GC.GetAllocatedBytesForCurrentThread();
            _mixer.Mix(block);
            SoundGarbage += GC.GetAllocatedBytesForCurrentThread() - before;
            if (FirstSound == 0 && block.AsSpan().ContainsAnyExcept(0)) FirstSound = Stopwatch.GetTimestamp();
        }
    }
}
