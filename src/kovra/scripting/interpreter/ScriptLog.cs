using Kovra.Engine;

namespace Kovra.Scripting;

/// <summary>The log, for lines that a script can cause as often and as long as it likes.</summary>
public sealed class ScriptLog(Clock clock)
{
    private const int LongestLine = 2000;

    private readonly LogQuota _quota = new("the room's scripts", linesAtOnce: 500, linesPerSecond: 10);

    public void Info(string text) => Write(Log.Info, text);
    public void Warning(string text) => Write(Log.Warning, text);
    public void Error(string text) => Write(Log.Error, text);

    /// <summary>For what the components log that a script calls.</summary>
    internal LogQuota.Scope Limit() => _quota.Apply(clock.UnscaledNow);

    private void Write(Action<string> write, string text)
    {
        using (Limit()) write(text.Length <= LongestLine ? text : $"{text.AsSpan(0, LongestLine)}…");
    }
}
