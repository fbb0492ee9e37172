/*
 * Builds the result of string.format in one pass over the matches of a single regular expression.
 * Format copies the plain text between the matches and hands each directive, with the next
 * argument, to Write, which chooses the conversion by its letter. Directive reads flags, width and
 * precision out of the match and does the padding. Each match is charged to the script's budget,
 * and the length is checked as the result grows.
 */
using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;
using Lua;

namespace Kovra.Scripting;

/// <summary>string.format.</summary>
internal static partial class StringFormat
{
    public static int Format(Interpreter script, ScriptCall call)
    {
        var format = call.Bytes(0);
        var result = new StringBuilder();
        var copied = 0;
        // Argument 0 is the format itself. "%%" uses up no argument, since argument++ runs only
        // for the other directives.
        var argument = 1;
        for (var match = Directives().Match(format); match.Success; match = match.NextMatch())
        {
            script.Budget.Spend(64);
            result.Append(format, copied, match.Index - copied);
            result.Append(match.Value == "%%" ? "%" : Write(new Directive(match), script, call, argument++));
            ScriptBudget.CheckLength(result.Length);
            copied = match.Index + match.Length;
        }
        return call.Return(result.Append(format, copied, format.Length - copied).ToString());
    }

    /// <summary>
    /// The letter may be missing, so a lone "%" at the end still matches and ends in the error of
    /// Write instead of passing as plain text. Width and precision take two digits at most: in
    /// "%123d" the width is 12 and the letter "3", which is refused.
    /// </summary>
    [GeneratedRegex(@"%(?<flags>[-+ #0]{0,5})(?<width>[0-9]{0,2})(?<precision>\.[0-9]{0,2})?(?<letter>.?)", RegexOptions.Singleline)]
    private static partial Regex Directives();

    private static string Write(Directive directive, Interpreter script, ScriptCall call, int argument)
    {
        var precision = directive.Precision;
        switch (directive.Letter)
        {
            case "s":
                var text = StandardLibrary.TextOf(script, call.GetArgument(argument));
                // Without a precision the comparison with null is false and the text stays whole;
                // "%.2s" makes "ab" of "abc".
                return directive.Pad(precision < text.Length ? text[..precision.Value] : text);
            case "q":
                return Quoted(call.Bytes(argument));
            case "c":
                return directive.Pad(((char)(byte)call.Integer(argument)).ToString());
            case "d" or "i" or "u":
                return directive.PadNumber(((long)call.Number(argument)).ToString($"D{precision}", CultureInfo.InvariantCulture));
            case "o":
                return directive.PadNumber(Convert.ToString((long)call.Number(argument), 8));
            case "x" or "X":
                // Negative numbers come out in two's complement, without a sign: -1 gives sixteen
                // times "f". PadNumber makes the capitals for "X".
                return directive.PadNumber(((long)call.Number(argument)).ToString($"x{precision}"), directive.Has('#') ? "0x" : "");
            case "f":
                return directive.PadNumber(NumberText.Fixed(call.Number(argument), precision ?? 6));
            case "e" or "E":
                return directive.PadNumber(NumberText.Scientific(call.Number(argument), precision ?? 6));
            case "g" or "G":
                return directive.PadNumber(NumberText.General(call.Number(argument), precision ?? 6));
            default:
                throw new FormatException($"invalid option '%{directive.Letter}' to 'format'");
        }
    }

    private static string Quoted(string text)
    {
        var quoted = new StringBuilder("\"");
        for (var i = 0; i < text.Length; i++)
        {
            var letter = text[i];
            var digitFollows = i + 1 < text.Length && char.IsAsciiDigit(text[i + 1]);
            // A control character before a digit needs all three places: byte 1 followed by "2" is
            // written \0012, as \12 would be read back as byte 12.
            if (letter is '"' or '\\' or '\n') quoted.Append('\\').Append(letter);
            else if (letter is < ' ' or '\x7f') quoted.Append('\\').Append(((int)letter).ToString(digitFollows ? "000" : "0"));
            else quoted.Append(letter);
        }
        return quoted.Append('"').ToString();
    }

    private readonly struct Directive(Match match)
    {
        public string Letter => match.Groups["letter"].Value;

        /// <summary>
        /// The leading 0 lets a bare point parse: "%.f" has precision 0, while "%f" has none and
        /// gets the caller's default.
        /// </summary>
        public int? Precision => match.Groups["precision"] is { Success: true, Value: var text } ? int.Parse($"0{text[1..]}") : null;

        private int Width => int.Parse($"0{match.Groups["width"].Value}");

        public bool Has(char flag) => match.Groups["flags"].ValueSpan.Contains(flag);

        public string Pad(string text) => Has('-') ? text.PadRight(Width) : text.PadLeft(Width);

        public string PadNumber(string number, string prefix = "")
        {
            var front = (number[0] == '-' ? "-" : Has('+') ? "+" : Has(' ') ? " " : "") + prefix;
            var digits = number.TrimStart('-');
            // Zeros go between the sign or prefix and the digits, so the front counts towards the
            // width: "%+05d" makes "+0042" of 42. The flag "-" overrules "0".
            if (Has('0') && !Has('-')) digits = digits.PadLeft(Math.Max(0, Width - front.Length), '0');
            return Pad(char.IsUpper(Letter[0]) ? (front + digits).ToUpperInvariant() : front + digits);
        }
    }
}
