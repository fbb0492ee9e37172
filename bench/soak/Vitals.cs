using System.Text.Json.Nodes;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>What one process holds at a moment at which it has nothing to do.</summary>
/// <param name="Managed">MB on the managed heap.</param>
/// <param name="Total">MB in RAM.</param>
/// <param name="Objects">In the scene tree.</param>
internal sealed record Vitals(double Managed, double Total, double Objects, double Threads, double Handles, double Children)
{
    public const string Head = "               managed MB      total MB       objects       threads       handles      children";

    /// <summary>The first two measurements are of a process that still gets to know its rooms.</summary>
    private const int WarmUp = 2, FewestToJudge = 6;

    private const double Megabyte = 1e6;

    public static Vitals Of(Child process)
    {
        var memory = JsonNode.Parse(process.Ask("""{"do": "memory"}"""))!["value"]!;
        var folder = $"/proc/{process.Id}";
        var tasks = Directory.GetDirectories($"{folder}/task");
        return new Vitals(
            (long)memory["managed"]! / Megabyte,
            process.Memory / Megabyte,
            (int)memory["objects"]!,
            tasks.Length,
            Directory.GetFiles($"{folder}/fd").Length,
            tasks.Sum(CountChildren));
    }

    /// <summary>The least of the first and of the last third, since some of it comes and goes.</summary>
    public static (Vitals Early, Vitals Late) Compare(List<Vitals> samples)
    {
        var settled = samples[Math.Min(WarmUp, samples.Count - 1)..];
        var third = (settled.Count + 2) / 3;
        return (Least(settled[..third]), Least(settled[^third..]));
    }

    /// <summary>What has grown by more than chance, in words; none for a process that was measured too few times.</summary>
    /// <param name="gifts">Objects that its guests may have left there.</param>
    public static IEnumerable<string> FindGrowth(List<Vitals> samples, int gifts)
    {
        if (samples.Count < FewestToJudge) yield break;
        var (early, late) = Compare(samples);
        if (late.Managed > 1.1 * early.Managed + 5) yield return $"its managed heap grows from {early.Managed:F0} to {late.Managed:F0} MB";
        if (late.Total > 1.15 * early.Total + 20) yield return $"it grows from {early.Total:F0} to {late.Total:F0} MB";
        if (late.Objects > 1.1 * early.Objects + 20 + gifts) yield return $"its scene grows from {early.Objects} to {late.Objects} objects";
        if (late.Threads > early.Threads + 8) yield return $"its threads grow from {early.Threads} to {late.Threads}";
        if (late.Handles > early.Handles + 10) yield return $"its handles grow from {early.Handles} to {late.Handles}";
        if (late.Children > early.Children + 1) yield return $"its children grow from {early.Children} to {late.Children}";
    }

    /// <summary>A line below <see cref="Head"/>.</summary>
    public static string Describe(List<Vitals> samples)
    {
        var (early, late) = Compare(samples);
        return string.Concat(early.Numbers.Zip(late.Numbers, (from, to) => $"{$"{from:F0} > {to:F0}",14}"));
    }

    private static int CountChildren(string task)
    {
        try { return File.ReadAllText($"{task}/children").Split(' ', StringSplitOptions.RemoveEmptyEntries).Length; }
        catch (IOException) { return 0; } // The thread has just ended.
    }

    private double[] Numbers => [Managed, Total, Objects, Threads, Handles, Children];

    private static Vitals Least(List<Vitals> samples) => new(
        samples.Min(one => one.Managed), samples.Min(one => one.Total), samples.Min(one => one.Objects),
        samples.Min(one => one.Threads), samples.Min(one => one.Handles), samples.Min(one => one.Children));
}
