namespace Kovra.Engine;

/// <summary>The times of one world. Moved by <see cref="World.Step"/> alone.</summary>
public sealed class Clock
{
    /// <summary>A longer pause than this counts as this long, so that nobody falls through a floor after a stall.</summary>
    public const float LongestFrame = 1f / 3;

    /// <summary>A hair less than a whole step still counts, or sums such as 3 x 0.02 would miss one.</summary>
    private const double Hair = 1e-6;

    private double _now;
    private double _fixedNow;
    private float _delta;
    private bool _inFixedStep;

    /// <summary>Game seconds since the start; inside a fixed step, the time of that step.</summary>
    public double Now => _inFixedStep ? _fixedNow : _now;

    /// <summary>Game seconds since the last frame; inside a fixed step, the length of that step.</summary>
    public float Delta => _inFixedStep ? FixedDelta : _delta;

    /// <summary>Real seconds since the start. Runs on while the time scale is 0.</summary>
    public double UnscaledNow { get; private set; }
    public float UnscaledDelta { get; private set; }

    public float FixedDelta { get; set; } = 0.02f;
    public double FixedNow => _fixedNow;

    /// <summary>Seconds from the last fixed step to this frame. Within a frame of several steps, each is nearer to it.</summary>
    public double SinceFixedStep => _now - _fixedNow;

    /// <summary>Inside a fixed step: how many more this frame has. On a slow machine it has several.</summary>
    public int FixedStepsLeft => (int)((SinceFixedStep + Hair) / FixedDelta);

    /// <summary>How far the frame stands between the last fixed step and the next, 0 to 1.</summary>
    public float FixedFraction => (float)Math.Clamp((_now - _fixedNow) / FixedDelta, 0, 1);

    public long Frame { get; private set; }

    /// <summary>0 stops game time: fixed steps and game-time waits stand still, everything else goes on.</summary>
    public float Scale { get; set => field = float.IsFinite(value) ? Math.Clamp(value, 0, 100) : field; } = 1;

    internal void BeginFrame(float seconds)
    {
        Frame++;
        UnscaledDelta = seconds;
        UnscaledNow += seconds;
        _delta = Math.Min(seconds, LongestFrame) * Scale;
        _now += _delta;
    }

    internal bool BeginFixedStep()
    {
        if (Scale == 0 || FixedStepsLeft == 0) return false;
        _fixedNow += FixedDelta;
        return _inFixedStep = true;
    }

    internal void EndFixedStep() => _inFixedStep = false;
}

/// <summary>The times of the current world, in short.</summary>
public static class Time
{
    public static double Now => World.Current.Clock.Now;
    public static float Delta => World.Current.Clock.Delta;
    public static double UnscaledNow => World.Current.Clock.UnscaledNow;
    public static float UnscaledDelta => World.Current.Clock.UnscaledDelta;
    public static double FixedNow => World.Current.Clock.FixedNow;
    public static float FixedDelta => World.Current.Clock.FixedDelta;
    public static int FixedStepsLeft => World.Current.Clock.FixedStepsLeft;
    public static long Frame => World.Current.Clock.Frame;

    public static float Scale
    {
        get => World.Current.Clock.Scale;
        set => World.Current.Clock.Scale = value;
    }
}
