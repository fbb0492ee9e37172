using System.Collections.Concurrent;

namespace Kovra.Backend;

/// <summary>
/// Knows which meetings go on. Nobody plans an end; but whoever is in a meeting asks for it by its code every two minutes.
/// </summary>
public sealed class Attendance
{
    private static readonly TimeSpan UsualLength = TimeSpan.FromHours(1), LongestBreak = TimeSpan.FromMinutes(15);

    private readonly ConcurrentDictionary<string, DateTime> _lastAskedFor = [];

    /// <summary>Call it for codes that are right: strangers could send any number of others.</summary>
    public void Note(string code) => _lastAskedFor[code] = DateTime.UtcNow;

    /// <summary>Also when the meeting has been cancelled meanwhile.</summary>
    public bool IsSomebodyIn(string code) => _lastAskedFor.TryGetValue(code, out var time) && DateTime.UtcNow < time + LongestBreak;

    public bool IsOver(Meeting meeting) => DateTime.UtcNow >= meeting.StartsAt + UsualLength && !IsSomebodyIn(meeting.Code);
}
