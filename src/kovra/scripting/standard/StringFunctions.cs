/*
 * Puts functions into the script's string table that charge their work to its budget or check the
 * length of what they make. AddTo installs them, and wraps four of the interpreter's own so that
 * they get their first argument as text. Find, Match, MatchAll and Replace get their compiled
 * pattern from PatternOf, which keeps it for later calls, and run it through a PatternSearch that
 * is given the budget. Places are counted from 1 in Lua and from 0 here, so each function converts
 * them on the way in and out.
 */
using System.Text;
using Lua;

namespace Kovra.Scripting;

/// <summary>The functions of "string" that can take long or make much, and those that must take fractions and numbers.</summary>
internal sealed class StringFunctions(Interpreter script)
{
    private const int MostKeptPatterns = 64;

    private readonly Dictionary<string, Pattern> _patterns = [];

    public void AddTo(LuaTable library)
    {
        Add("sub", call => call.Return(Part(call.Bytes(0), call.Integer(1), call.Integer(2, absent: -1))));
        Add("byte", Bytes);
        Add("rep", Repeat);
        Add("format", call => StringFormat.Format(script, call));
        Add("find", Find);
        Add("match", Match);
        Add("gmatch", MatchAll);
        Add("gsub", Replace);
        foreach (var name in (string[])["len", "lower", "upper", "reverse"])
        {
            // Read before Add overwrites the entry, so the library must already hold the
            // interpreter's functions when AddTo is called.
            var function = library[name].Read<LuaFunction>();
            Add(name, call =>
            {
                var text = call.Bytes(0);
                // The text replaces the argument in its stack slot, because the interpreter's
                // function reads its arguments from there.
                call.State.Stack[call.FrameBase] = text;
                return call.PassTo(function);
            });
        }

        void Add(string name, Func<ScriptCall, int> body) => library[name] = HostFunction.Make(name, body);
    }

    /// <summary>Places count from 1, or backwards from -1 at the end.</summary>
    private static long FromStart(string text, int place) => place < 0 ? text.Length + (long)place + 1 : place;

    /// <summary>
    /// Both ends are cut to the text, and an empty or reversed range gives "". For "hello" from -3
    /// to -1, the places become 3 and 5, start is 2 and end 5, which gives "llo".
    /// </summary>
    private static string Part(string text, int first, int last)
    {
        var start = Math.Max(FromStart(text, first), 1) - 1;
        var end = Math.Min(FromStart(text, last), text.Length);
        return start < end ? text[(int)start..(int)end] : "";
    }

    private static int Bytes(ScriptCall call)
    {
        var first = call.Integer(1, absent: 1);
        // Without a third argument the range ends where it begins, so a single byte is returned; a
        // range outside the text returns no values.
        var part = Part(call.Bytes(0), first, call.Integer(2, absent: first));
        var results = call.GetReturnBuffer(part.Length);
        for (var i = 0; i < part.Length; i++) results[i] = (double)part[i];
        return part.Length;
    }

    private static int Repeat(ScriptCall call)
    {
        var between = call.HasArgument(2) ? call.Bytes(2) : "";
        var unit = call.Bytes(0) + between;
        var count = call.Integer(1);
        if (count <= 0 || unit.Length == 0) return call.Return("");
        // Calculated as long and checked before the int multiplication below, which could overflow
        // otherwise. The last separator is not part of the result: "ab" three times with "," is 3
        // * 3 - 1 = 8 characters.
        ScriptBudget.CheckLength((long)unit.Length * count - between.Length);
        return call.Return(string.Create(unit.Length * count - between.Length, unit, static (text, unit) =>
        {
            // With a count of 1 and a separator the result is shorter than the unit, hence the
            // smaller of the two.
            var filled = Math.Min(unit.Length, text.Length);
            unit.AsSpan(0, filled).CopyTo(text);
            // Each pass copies what is already there, so the filled part doubles: with a unit of 3
            // and a length of 8 it copies 3 and then the last 2.
            for (; filled < text.Length; filled *= 2) text[..Math.Min(filled, text.Length - filled)].CopyTo(text[filled..]);
        }));
    }

    private int Find(ScriptCall call)
    {
        var subject = call.Bytes(0);
        var sought = call.Bytes(1);
        var from = SearchStart(call, subject);
        if (call.Value(3).ToBoolean())
        {
            var at = FindPlain(subject, sought, from);
            // The end needs no + 1: the place after the last character, counted from 0, is the
            // last character's place counted from 1.
            return at >= 0 ? call.Return(at + 1, at + sought.Length) : call.Return(LuaValue.Nil);
        }

        var pattern = PatternOf(sought);
        var search = new PatternSearch(pattern, subject, script.Budget);
        if (!search.Find(from)) return call.Return(LuaValue.Nil);
        // Sized by the captures of the pattern, so one without captures returns the two positions
        // alone.
        var results = call.GetReturnBuffer(2 + pattern.Captures);
        results[0] = search.Start + 1;
        results[1] = search.End;
        for (var i = 0; i < pattern.Captures; i++) results[2 + i] = search.Value(i);
        return results.Length;
    }

    private int FindPlain(string subject, string sought, int from)
    {
        for (var at = from; at <= subject.Length - sought.Length; at++)
        {
            var same = subject.AsSpan(at).CommonPrefixLength(sought);
            if (same == sought.Length) return at;
            // A near miss costs more than a plain one: 160 equal characters before the difference
            // cost 11 steps, none cost 1.
            script.Budget.Spend(1 + same / 16);
        }
        return -1;
    }

    private int Match(ScriptCall call)
    {
        var subject = call.Bytes(0);
        var search = new PatternSearch(PatternOf(call.Bytes(1)), subject, script.Budget);
        return search.Find(SearchStart(call, subject)) ? ReturnValues(call, search) : call.Return(LuaValue.Nil);
    }

    private int MatchAll(ScriptCall call)
    {
        var subject = call.Bytes(0);
        var pattern = call.Bytes(1);
        if (pattern.StartsWith('^')) pattern = $"%{pattern}"; // No anchor here: it would end the loop at once.
        // The closure keeps this between the calls of the iterator, so each loop over gmatch has
        // its own progress.
        var from = 0;
        return call.Return(HostFunction.Holding([subject, pattern], "gmatch", next =>
        {
            var search = new PatternSearch(PatternOf(pattern), subject, script.Budget);
            if (!search.Find(from)) return next.Return(LuaValue.Nil);
            // An empty match ends where it starts. Without the step of at least one character the
            // next call would find it again, and the loop would not end.
            from = Math.Max(search.End, search.Start + 1);
            return ReturnValues(next, search);
        }));
    }

    private int Replace(ScriptCall call)
    {
        var subject = call.Bytes(0);
        var pattern = PatternOf(call.Bytes(1));
        // Tables and functions stay as they are for LookUp; anything else is read as text and
        // becomes the template for AppendFilledIn.
        var replacement = call.Value(2) is { Type: LuaValueType.Table or LuaValueType.Function } given ? given : call.Bytes(2);
        // An anchored pattern may match at the beginning only, so it gets one replacement at most,
        // even if the script asks for more.
        var most = Math.Min(call.Integer(3, absent: int.MaxValue), pattern.IsAnchored ? 1 : int.MaxValue);
        var search = new PatternSearch(pattern, subject, script.Budget);
        var result = new StringBuilder();
        var copied = 0;
        var count = 0;
        // After an empty match the search moves on by one character, but copied stays behind, so
        // the next round or the end copies the character passed over. Replacing "" by "-" in "abc"
        // thus gives "-a-b-c-".
        for (var from = 0; count < most && search.Find(from); from = Math.Max(search.End, search.Start + 1))
        {
            result.Append(subject, copied, search.Start - copied);
            if (replacement.Type == LuaValueType.String) AppendFilledIn(result, replacement.Read<string>(), search);
            else result.Append(LookUp(call, replacement, search));
            // Counts the rest of the subject too, which is the length the result would have if
            // this were the last match.
            ScriptBudget.CheckLength(result.Length + subject.Length - search.End);
            copied = search.End;
            count++;
        }
        return call.Return(count == 0 ? subject : result.Append(subject, copied, subject.Length - copied).ToString(), count);
    }

    private void AppendFilledIn(StringBuilder result, string template, PatternSearch search)
    {
        for (var i = 0; i < template.Length; i++)
        {
            script.Budget.Spend();
            ScriptBudget.CheckLength(result.Length);
            if (template[i] != '%')
            {
                result.Append(template[i]);
                continue;
            }
            // A "%" at the end of the template reads as the default character '\0' and so falls
            // through to the last error.
            result.Append(template.ElementAtOrDefault(++i) switch
            {
                '%' => "%",
                '0' => search.Matched,
                >= '1' and <= '9' and var digit when digit - '1' < search.ValueCount => LuaText.Display(search.Value(digit - '1')),
                >= '1' and <= '9' => throw new FormatException("invalid capture index"),
                _ => throw new FormatException("invalid use of '%' in replacement string"),
            });
        }
    }

    /// <summary>
    /// A table is asked with the first value only, while a function gets all of them. Nil or false
    /// keeps the matched text, strings and numbers replace it, and other types are an error.
    /// </summary>
    private string LookUp(ScriptCall call, LuaValue tableOrFunction, PatternSearch search)
    {
        var value = tableOrFunction.Type == LuaValueType.Table
            ? HostFunction.ResultOf(call.State.MainThread.GetTableAsync(tableOrFunction, search.Value(0)))
            : script.CallNested(tableOrFunction, [.. Enumerable.Range(0, search.ValueCount).Select(search.Value)]);
        return !value.ToBoolean() ? search.Matched
            : value.Type is LuaValueType.String or LuaValueType.Number ? LuaText.Display(value)
            : throw new FormatException($"invalid replacement value (a {value.TypeToString()})");
    }

    /// <summary>
    /// Counted from 0, and raised to 0 if it lies before the text. It is not cut at the end: it may
    /// lie past the subject, where FindPlain finds nothing.
    /// </summary>
    private static int SearchStart(ScriptCall call, string subject) => (int)Math.Max(FromStart(subject, call.Integer(2, absent: 1)) - 1, 0);

    private static int ReturnValues(ScriptCall call, PatternSearch search)
    {
        var results = call.GetReturnBuffer(search.ValueCount);
        for (var i = 0; i < results.Length; i++) results[i] = search.Value(i);
        return results.Length;
    }

    private Pattern PatternOf(string text)
    {
        if (_patterns.TryGetValue(text, out var known)) return known;
        // A full store is emptied as a whole, so a script that makes ever new patterns cannot let
        // it grow, and those still in use are compiled again.
        if (_patterns.Count == MostKeptPatterns) _patterns.Clear();
        return _patterns[text] = new Pattern(text);
    }
}
