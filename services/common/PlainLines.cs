using System.Text;
using Microsoft.Extensions.Logging.Abstractions;
using Microsoft.Extensions.Logging.Console;

namespace Kovra.Services;

/// <summary>
/// Writes each entry of the log as one line of plain text. Names and messages in it come from anybody, and whoever reads codes here
/// must see no false ones: signs that steer a terminal, begin a line or reorder text are written out.
/// </summary>
internal sealed class PlainLines() : ConsoleFormatter(nameof(PlainLines))
{
    /// <summary>Characters, so that no long name pushes the other lines away.</summary>
    private const int Longest = 4000;

    public override void Write<TState>(in LogEntry<TState> entry, IExternalScopeProvider? scopes, TextWriter output)
    {
        var line = new StringBuilder($"{entry.LogLevel}: {entry.Category}: ");
        foreach (var letter in $"{entry.Formatter(entry.State, entry.Exception)} {entry.Exception}".Trim())
        {
            if (line.Length >= Longest) break;
            var isPlain = !char.IsControl(letter) && letter is not (>= '\u2028' and <= '\u202e' or >= '\u2066' and <= '\u2069');
            line.Append(isPlain ? letter : letter == '\n' ? "\\n" : $"\\u{(int)letter:x4}");
        }
        output.WriteLine(line);
    }
}
