using System.Diagnostics;

namespace Kovra.Bench;

/// <summary>How many poses or spoken frames came, and how many did not.</summary>
sealed record Arrivals(long Came, long Missed)
{
    public double MissedShare => Missed / Math.Max(1.0, Came + Missed);
}

/// <summary>What the people of one process noticed. Delays are counted by whole milliseconds.</summary>
sealed record CrowdReport(int Process, long[] Delays, Arrivals Poses, Arrivals Words)
{
    public const int LongestDelay = 2000;

    /// <summary>The delay that this share of all that came stayed below.</summary>
    public double Delay(double share)
    {
        var left = Delays.Sum() * share;
        var delay = 0;
        while (delay < LongestDelay - 1 && (left -= Delays[delay]) > 0) delay++;
        return delay;
    }

    public static CrowdReport Join(List<CrowdReport> reports) => new(0,
        [.. Enumerable.Range(0, LongestDelay).Select(delay => reports.Sum(report => report.Delays[delay]))],
        Join(reports.Select(static report => report.Poses)), Join(reports.Select(static report => report.Words)));

    public void Write() => Console.WriteLine($"{Poses.Came} {Poses.Missed} {Words.Came} {Words.Missed} {string.Join(' ', Delays)}");

    public static CrowdReport Read(Process crowd)
    {
        var numbers = crowd.StandardOutput.ReadToEnd().Split(' ', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries).Select(long.Parse).ToArray();
        if (numbers.Length < 4 + LongestDelay) numbers = new long[4 + LongestDelay];
        return new CrowdReport(crowd.Id, numbers[4..], new Arrivals(numbers[0], numbers[1]), new Arrivals(numbers[2], numbers[3]));
    }

    private static Arrivals Join(IEnumerable<Arrivals> parts) => parts.Aggregate(new Arrivals(0, 0), static (all, part) => new Arrivals(all.Came + part.Came, all.Missed + part.Missed));
}
