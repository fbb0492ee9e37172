/*
 * Parses texts such as "Show, Speed > 0.1" into comparisons of parameters with numbers, one for
 * each part between commas. A string converts implicitly through TryParse and throws if it does
 * not fit. The animator reads All to look up the parameters named there.
 */
using System.Globalization;
using System.Text.RegularExpressions;

namespace Kovra.Engine;

/// <summary>What has to be true of an animator's parameters. Without any condition, all is well.</summary>
public readonly partial struct AnimatorConditions
{
    internal readonly record struct Condition(NameHash Parameter, string Sign, double Value)
    {
        public bool Holds(double value) => Sign switch
        {
            "=" => value == Value,
            "!=" => value != Value,
            ">" => value > Value,
            ">=" => value >= Value,
            "<" => value < Value,
            _ => value <= Value,
        };
    }

    /// <summary>
    /// Null in a default value, which then has no conditions.
    /// </summary>
    private readonly Condition[]? _all;

    private AnimatorConditions(Condition[] all) => _all = all;

    internal ReadOnlySpan<Condition> All => _all;

    public static bool TryParse(string text, out AnimatorConditions conditions)
    {
        var parts = text.Split(',');
        var all = new Condition[parts.Length];
        // Shares the array that is filled below, so after false it is incomplete and must not be
        // used.
        conditions = new AnimatorConditions(all);
        for (var i = 0; i < parts.Length; i++)
        {
            // Empty text is refused too, because each part needs a name.
            if (Pattern.Match(parts[i]) is not { Success: true } match) return false;
            var name = match.Groups["name"].Value;
            // Switches are stored as 1 or 0: "Show" becomes Show != 0, and "not Show" becomes Show
            // = 0.
            if (!match.Groups["sign"].Success) all[i] = new Condition(name, match.Groups["not"].Success ? "=" : "!=", 0);
            else if (match.Groups["not"].Success) return false;
            else all[i] = new Condition(name, match.Groups["sign"].Value,
                double.Parse(match.Groups["value"].Value, CultureInfo.InvariantCulture));
        }
        return true;
    }

    public static implicit operator AnimatorConditions(string text) =>
        TryParse(text, out var conditions)
            ? conditions
            : throw new FormatException($"\"{text}\" is no condition. Write \"Show\", \"not IsRight\" or \"Speed > 0.1\".");

    public override string ToString() =>
        string.Join(", ", (_all ?? []).Select(condition => $"{condition.Parameter} {condition.Sign} {condition.Value}"));

    [GeneratedRegex(@"^\s*(?<not>not\s+)?(?<name>\w+)\s*((?<sign>=|!=|>=|<=|>|<)\s*(?<value>-?\d+(\.\d+)?))?\s*$")]
    private static partial Regex Pattern { get; }
}
