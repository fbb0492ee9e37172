namespace Kovra.Bench;

/// <summary>How many poses or spoken frames came, and how many did not.</summary>
sealed record Arrivals(long Came, long Missed)
{
    public double MissedShare => Missed / Math.Max(1.0, Came + Missed);
}

/// <summary>What the people of one process noticed, and what they received. Delays are counted by whole milliseconds.</summary>
sealed record CrowdReport(long[] Delays, Arrivals Poses, Arrivals Words, long Bytes)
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

    public static CrowdReport Join(List<CrowdReport> reports) => new(
        [.. Enumerable.Range(0, LongestDelay).Select(delay => reports.Sum(report => report.Delays[delay]))],
        new Arrivals(reports.Sum(static report => report.Poses.Came), reports.Sum(static report => report.Poses.Missed)),
        new Arrivals(reports.Sum(static report => report.Words.Came), reports.Sum(static report => report.Words.Missed)),
        reports.Sum(static report => report.Bytes));

    public void Write() =>
        Console.WriteLine($"{Poses.Came} {Poses.Missed} {Words.Came} {Words.Missed} {Bytes} {string.Join(' ', Delays)}");

    public static CrowdReport Read(string? line)
    {
        if (line == null) throw new InvalidOperationException("A crowd ended without its report, so nothing is known of its people.");
        var numbers = Array.ConvertAll(line.Split(' '), long.Parse);
        return new CrowdReport(numbers[5..], new Arrivals(numbers[0], numbers[1]), new Arrivals(numbers[2], numbers[3]), numbers[4]);
    }
}
