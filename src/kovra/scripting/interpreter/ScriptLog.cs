using Kovra.Engine;

namespace Kovra.Scripting;

/// <summary>The log, for lines that a script can cause as often and as long as it likes.</summary>
/// <param name="findPlace">The line of the script that runs now, if one does.</param>
public sealed class ScriptLog(Clock clock, Func<string?> findPlace)
{
    private const int LongestLine = 2000;

    private readonly LogQuota _quota = new("the room's scripts", linesAtOnce: 500, linesPerSecond: 10);

    public void Info(string text) => Write(Log.Info, text);

    /// <summary>This and <see cref="Error"/> are for mistakes, and name the place in the script.</summary>
    public void Warning(string text) => Write(Log.Warning, text, findPlace());
    public void Error(string text) => Write(Log.Error, text, findPlace());

    /// <summary>For what the components log that a script calls.</summary>
    internal LogQuota.Scope Limit() => _quota.Apply(clock.UnscaledNow);

    internal void Write(Action<string> write, string text, string? place = null)
    {
        if (text.Length > LongestLine) text = $"{text.AsSpan(0, LongestLine)}…";
        using (Limit()) write(place == null ? text : $"{text} ({place})");
    }
}
