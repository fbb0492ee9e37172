using System.Diagnostics;

namespace Kovra.Bench;

/// <summary>What the people of one process noticed. Delays are counted by whole milliseconds.</summary>
sealed record CrowdReport(int Process, long[] Delays, long Heard, long Missed)
{
    public const int LongestDelay = 2000;

    public double MissedShare => Missed / Math.Max(1.0, Heard + Missed);

    /// <summary>The delay that this share of all messages stayed below.</summary>
    public double Delay(double share)
    {
        var left = Delays.Sum() * share;
        var delay = 0;
        while (delay < LongestDelay - 1 && (left -= Delays[delay]) > 0) delay++;
        return delay;
    }

    public static CrowdReport Join(List<CrowdReport> reports) => new(0,
        [.. Enumerable.Range(0, LongestDelay).Select(delay => reports.Sum(report => report.Delays[delay]))],
        reports.Sum(report => report.Heard), reports.Sum(report => report.Missed));

    public void Write() => Console.WriteLine($"{Heard} {Missed} {string.Join(' ', Delays)}");

    public static CrowdReport Read(Process crowd)
    {
        var numbers = crowd.StandardOutput.ReadToEnd().Split(' ', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries).Select(long.Parse).ToArray();
        return numbers.Length < 2 + LongestDelay ? new CrowdReport(crowd.Id, new long[LongestDelay], 0, 0) : new CrowdReport(crowd.Id, numbers[2..], numbers[0], numbers[1]);
    }
}
