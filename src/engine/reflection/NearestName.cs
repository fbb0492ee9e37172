namespace Kovra.Engine;

/// <summary>Guesses what somebody meant by a name that does not exist.</summary>
public static class NearestName
{
    /// <summary>" Did you mean "BoxCollider"?" or, when nothing comes close, nothing.</summary>
    public static string Hint(string wrong, IEnumerable<string> right)
    {
        var mostChanges = Math.Max(1, wrong.Length / 3);
        var (nearest, fewest) = ("", mostChanges + 1);
        foreach (var name in right)
        {
            if (Math.Abs(name.Length - wrong.Length) > fewest) continue;
            var changes = Changes(wrong, name);
            if (changes < fewest || changes == fewest && string.CompareOrdinal(name, nearest) < 0) (nearest, fewest) = (name, changes);
        }
        return nearest.Length == 0 ? "" : $" Did you mean \"{nearest}\"?";
    }

    /// <summary>Letters to add, drop, replace or swap with their neighbour; letter case counts for nothing.</summary>
    private static int Changes(string from, string to)
    {
        var (beforeLast, last, row) = (new int[to.Length + 1], new int[to.Length + 1], new int[to.Length + 1]);
        for (var j = 0; j <= to.Length; j++) last[j] = j;
        for (var i = 1; i <= from.Length; i++)
        {
            row[0] = i;
            for (var j = 1; j <= to.Length; j++)
            {
                var same = Same(from[i - 1], to[j - 1]);
                row[j] = Math.Min(Math.Min(last[j], row[j - 1]) + 1, last[j - 1] + (same ? 0 : 1));
                if (i > 1 && j > 1 && Same(from[i - 1], to[j - 2]) && Same(from[i - 2], to[j - 1]))
                    row[j] = Math.Min(row[j], beforeLast[j - 2] + 1);
            }
            (beforeLast, last, row) = (last, row, beforeLast);
        }
        return last[to.Length];

        static bool Same(char one, char other) => char.ToLowerInvariant(one) == char.ToLowerInvariant(other);
    }
}
