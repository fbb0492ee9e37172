using System.Text.RegularExpressions;

namespace Kovra.Engine;

/// <summary>
/// A thing may come as "Chair_LOD0", "Chair_LOD1" and so on, of which only one should ever be seen: tools that know nothing of
/// levels lay them over each other.
/// </summary>
internal static partial class LevelsOfDetail
{
    /// <summary>Of objects side by side: whether each is the finest level of its thing, or no level at all.</summary>
    public static bool[] Shown(IReadOnlyList<string> names)
    {
        var levels = names.Select(name => Level().Match(name)).ToArray();
        var finest = levels.Where(level => level.Success).GroupBy(ThingOf).ToDictionary(thing => thing.Key, thing => thing.Min(NumberOf));
        return [.. levels.Select(level => !level.Success || NumberOf(level) == finest[ThingOf(level)])];

        static string ThingOf(Match level) => level.Groups[1].Value;
        static int NumberOf(Match level) => int.Parse(level.Groups[2].ValueSpan);
    }

    /// <summary>Two clods of earth, "Clod1" and "Clod2", are no levels.</summary>
    [GeneratedRegex(@"^(.*?)(?:LOD|Lod|(?<![A-Za-z])lod)[_\-. ]?([0-9]{1,2})$")]
    private static partial Regex Level();
}
