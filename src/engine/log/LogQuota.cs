namespace Kovra.Engine;

/// <summary>
/// Limits how many lines somebody outside may cause in the log: <c>using (quota.Apply(now)) Handle(message);</c> The code in between
/// logs as it likes, and need not know that it may be run a thousand times a second.
/// </summary>
/// <param name="who">For the one line that says that the quota is used up.</param>
public sealed class LogQuota(string who, int linesAtOnce, double linesPerSecond)
{
    [ThreadStatic] private static LogQuota? _current;

    private readonly TokenBucket _lines = new(linesAtOnce, linesPerSecond);
    private double _appliedAt;
    private bool _wasExceeded;

    /// <summary>Holds on this thread until the result is disposed, in place of any quota that held before.</summary>
    /// <param name="now">Seconds, on any clock.</param>
    public Scope Apply(double now)
    {
        _appliedAt = now;
        if (_lines.LeftAt(now) == _lines.AtOnce) _wasExceeded = false;
        var scope = new Scope(_current);
        _current = this;
        return scope;
    }

    /// <summary>No quota holds until the result is disposed.</summary>
    public static Scope Lift()
    {
        var scope = new Scope(_current);
        _current = null;
        return scope;
    }

    internal static bool AllowsLine() => _current?.TakeLine() ?? true;

    private bool TakeLine()
    {
        if (_lines.TryTake(_appliedAt)) return true;
        if (_wasExceeded) return false;
        _wasExceeded = true;
        using (Lift()) Log.Warning($"Too many lines for {who}; the log leaves out most of them for now.");
        return false;
    }

    public readonly struct Scope(LogQuota? before) : IDisposable
    {
        public void Dispose() => _current = before;
    }
}
