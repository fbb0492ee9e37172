namespace Kovra.Engine;

/// <summary>Finds what somebody probably meant, for messages about a misspelt name.</summary>
public static class Spelling
{
    /// <summary>The nearest of the names, or null when none is near enough to be meant.</summary>
    public static string? Nearest(string wrong, IEnumerable<string> names)
    {
        var nearest = (Name: (string?)null, Distance: Math.Max(2, wrong.Length / 3) + 1);
        foreach (var name in names)
        {
            var distance = Distance(wrong, name);
            if (distance < nearest.Distance) nearest = (name, distance);
        }
        return nearest.Name;
    }

    /// <summary>" Did you mean X?", or nothing when no name is near; made to be put behind a sentence.</summary>
    public static string Suggest(string wrong, IEnumerable<string> names) =>
        Nearest(wrong, names) is { } nearest ? $" Did you mean {nearest}?" : "";

    /// <summary>Letters to add, drop, change or swap with their neighbour. Letter case does not count.</summary>
    private static int Distance(string one, string other)
    {
        var (twoBefore, before, now) = (new int[other.Length + 1], new int[other.Length + 1], new int[other.Length + 1]);
        for (var j = 0; j <= other.Length; j++) before[j] = j;
        for (var i = 1; i <= one.Length; i++)
        {
            now[0] = i;
            for (var j = 1; j <= other.Length; j++)
            {
                var same = Same(i, j);
                now[j] = Math.Min(Math.Min(now[j - 1], before[j]) + 1, before[j - 1] + (same ? 0 : 1));
                if (i > 1 && j > 1 && !same && Same(i, j - 1) && Same(i - 1, j)) now[j] = Math.Min(now[j], twoBefore[j - 2] + 1);
            }
            (twoBefore, before, now) = (before, now, twoBefore);
        }
        return before[other.Length];

        bool Same(int i, int j) => char.ToLowerInvariant(one[i - 1]) == char.ToLowerInvariant(other[j - 1]);
    }
}
