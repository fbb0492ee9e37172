namespace Kovra.Engine;

/// <summary>
/// Where the processor paints, each surface behind another costs time, and people can pile up hundreds before somebody's eyes. While
/// that takes far too long, the picture gets fewer pixels: it becomes coarser, but does not stop.
/// </summary>
internal sealed class PaintingEffort
{
    /// <summary>Of all cores together, for a frame. Eight do it within a tenth of a second, and a usual room takes a fifth.</summary>
    public const double MostSeconds = 0.7;

    /// <summary>By so much may frames in a row exceed it. In a room that has just come in, other threads work too.</summary>
    private const double SecondsOfPatience = 1.5;

    /// <summary>Each step halves the pixels.</summary>
    private const int MostSteps = 8;

    /// <summary>Before a step back, so that a look aside does not bring the slow frames back at once.</summary>
    private const int CalmFrames = 30;

    private (TimeSpan All, TimeSpan Own) _before;
    private double _last, _excess;
    private int _steps, _calmFrames;

    /// <summary>Of each side of the picture.</summary>
    public float Scale => MathF.Pow(2, -_steps / 2f);

    /// <summary>Once a frame. This thread only places triangles, which takes as long for a small picture.</summary>
    /// <param name="samples">For each pixel. Whoever wants more of them has time for them.</param>
    public void Measure(int samples)
    {
        var (all, own) = (Environment.CpuUsage.TotalTime, ThreadTime.Used);
        Note((all - _before.All - (own - _before.Own)).TotalSeconds / Math.Max(samples, 1));
        _before = (all, own);
    }

    internal void Note(double seconds)
    {
        // A single long frame does not count.
        var lasting = Math.Min(seconds, _last);
        _last = seconds;
        _excess = lasting > MostSeconds ? _excess + lasting - MostSeconds : 0;
        _calmFrames = seconds < MostSeconds / 2 ? _calmFrames + 1 : 0;
        if (_excess > SecondsOfPatience)
            (_steps, _last, _excess) = (Math.Min(_steps + 1 + Math.ILogB(lasting / MostSeconds), MostSteps), 0, 0);
        else if (_steps > 0 && _calmFrames > CalmFrames) (_steps, _calmFrames) = (_steps - 1, 0);
    }
}
