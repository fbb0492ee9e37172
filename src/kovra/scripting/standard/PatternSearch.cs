/*
 * Runs the items of a Pattern over a string. Find tries one start after another, and Match passes
 * the items in order; at a repeated item it hands over to MatchLongestFirst or MatchShortestFirst,
 * which call Match again for the rest of the pattern with each possible length. Captures are
 * written on the way, so Start, End, Matched and Value have meaning only after Find has returned
 * true, and the next Find overwrites them.
 */
using Lua;
using static Kovra.Scripting.Pattern;

namespace Kovra.Scripting;

/// <summary>Looks for a pattern in one string by backtracking. That can take for ever, so every step is paid from the budget.</summary>
internal sealed class PatternSearch(Pattern pattern, string subject, ScriptBudget budget)
{
    private const int NoMatch = -1;
    /// <summary>
    /// Depth grows by one for each repeated item passed, not with the length of the subject, so
    /// this bounds the stack.
    /// </summary>
    private const int DeepestChoice = 200;

    /// <summary>A position capture has no end.</summary>
    private readonly (int Start, int End)[] _captures = new (int, int)[pattern.Captures];

    public int Start { get; private set; }
    public int End { get; private set; }

    /// <summary>Without captures the whole match counts as the only one.</summary>
    public int ValueCount => Math.Max(1, _captures.Length);

    public string Matched => subject[Start..End];

    /// <summary>Finds the first match that begins here or later.</summary>
    public bool Find(int from)
    {
        // Includes the place behind the last letter, where an empty match can still fit.
        for (Start = from; Start <= subject.Length; Start++)
        {
            End = Match(0, Start, depth: 0);
            if (End != NoMatch) return true;
            // An anchored pattern may match at `from` alone, which need not be the start of the
            // string.
            if (pattern.IsAnchored) break;
        }
        return false;
    }

    public LuaValue Value(int index)
    {
        if (_captures.Length == 0) return Matched;
        var (start, end) = _captures[index];
        budget.Spend(Math.Max(0, end - start) / 64);
        // Only a position capture still has no end after a match. It yields a number, counted from
        // 1 as Lua does.
        return end == NoMatch ? start + 1 : subject[start..end];
    }

    /// <summary>Where the match ends when the items from this one on fit at this place.</summary>
    private int Match(int index, int at, int depth)
    {
        if (depth > DeepestChoice) throw new FormatException("pattern too complex");
        budget.Spend();
        for (; index < pattern.Items.Length && at != NoMatch; index++)
        {
            ref readonly var item = ref pattern.Items[index];
            // The nested calls match the rest of the pattern as well, so their result is final for
            // this one.
            if (item.Kind is Kind.Optional or Kind.Most or Kind.MostButOne) return MatchLongestFirst(index, at, depth);
            if (item.Kind is Kind.Fewest) return MatchShortestFirst(index, at, depth);
            at = Pass(item, at);
            budget.Spend();
        }
        return at;
    }

    private int MatchLongestFirst(int index, int at, int depth)
    {
        ref readonly var item = ref pattern.Items[index];
        // If no letter fits a "+", next stays at `at`, below least, and the loop of tries does not
        // run.
        var least = item.Kind == Kind.MostButOne ? at + 1 : at;
        var limit = item.Kind == Kind.Optional ? at + 1 : int.MaxValue;
        var next = at;
        while (next < limit && Fits(item, next)) next++;
        budget.Spend(next - at);
        // Gives back one letter at a time. For "a*ab" on "aaab" it takes three, fails at 3, tries
        // 2, and ends at 4.
        for (; next >= least; next--)
            if (Match(index + 1, next, depth + 1) is not NoMatch and var end) return end;
        return NoMatch;
    }

    private int MatchShortestFirst(int index, int at, int depth)
    {
        do
        {
            if (Match(index + 1, at, depth + 1) is not NoMatch and var end) return end;
        }
        while (Fits(pattern.Items[index], at++));
        return NoMatch;
    }

    /// <summary>The place after an item that leaves no choice.</summary>
    private int Pass(in Item item, int at)
    {
        switch (item.Kind)
        {
            case Kind.Open or Kind.Position:
                // Open leaves the end unset until its Close is passed; Pattern has made sure that
                // there is one.
                _captures[item.Capture] = (at, NoMatch);
                return at;
            case Kind.Close:
                return _captures[item.Capture].End = at;
            case Kind.SameAsCapture:
                var (start, end) = _captures[item.Capture];
                // A position capture has no text to compare with, so the match fails.
                if (end == NoMatch) return NoMatch;
                budget.Spend(end - start);
                return subject.AsSpan(at).StartsWith(subject.AsSpan(start..end)) ? at + end - start : NoMatch;
            case Kind.Balanced:
                return PassBalanced(item, at);
            case Kind.Frontier:
                return !item.Set.Contains(LetterAt(at - 1)) && item.Set.Contains(LetterAt(at)) ? at : NoMatch;
            case Kind.End:
                return at == subject.Length ? at : NoMatch;
            default:
                return Fits(item, at) ? at + 1 : NoMatch;
        }
    }

    private int PassBalanced(in Item item, int at)
    {
        if (at == subject.Length || subject[at] != item.Opener) return NoMatch;
        for (var open = 1; ++at < subject.Length; budget.Spend())
        {
            // The closer is tested first, so with the same letter for both the next one closes.
            // For "%b()" on "(a(b)c)d" the count goes 1, 2, 1, 0 and the result is 7.
            open += subject[at] == item.Closer ? -1 : subject[at] == item.Opener ? 1 : 0;
            if (open == 0) return at + 1;
        }
        return NoMatch;
    }

    private bool Fits(in Item item, int at) => at < subject.Length && item.Set.Contains(subject[at]);

    /// <summary>
    /// Outside the string a zero byte is assumed, so a frontier can lie at either end. The cast
    /// makes -1 a huge number, and one comparison covers both ends.
    /// </summary>
    private char LetterAt(int at) => (uint)at < subject.Length ? subject[at] : '\0';
}
