using System.Globalization;
using System.Text;

namespace Kovra.Engine;

public enum LogLevel { Information, Warning, Error }

/// <summary>
/// The program's log, from any thread. Text from outside may hold anything: line breaks and control characters in it
/// are written as visible signs, so that no sender can fake a line or steer a terminal. Nobody who logs waits for a
/// slow disk or terminal.
/// </summary>
public static class Log
{
    private static readonly LogOutput Console = new("console", new ConsoleLines());
    private static LogOutput? _file;
    private static LogOutput? _auditFile;

    static Log()
    {
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Flush();
        AppDomain.CurrentDomain.UnhandledException += (_, failure) =>
        {
            Error($"The program ends, because nobody handled this: {failure.ExceptionObject}");
            Flush();
        };
    }

    /// <summary>Whether lines go to standard error as well.</summary>
    public static bool ToConsole { get; set; } = true;

    /// <summary>Told of every line, on the thread that logs it.</summary>
    public static event Action<LogLevel, string>? Written;

    public static void Info(string text) => Write(LogLevel.Information, text);
    public static void Warning(string text) => Write(LogLevel.Warning, text);
    public static void Error(string text) => Write(LogLevel.Error, text);

    /// <summary>
    /// For what has to be found later, such as who came and went. No <see cref="LogQuota"/> holds it back, and it also goes to
    /// audit.txt, where other lines cannot push it out.
    /// </summary>
    public static void Audit(string text) => Write(LogLevel.Information, text, isAudit: true);

    /// <summary>From now on, every line also goes to log.txt in this folder.</summary>
    public static void KeepIn(string folder)
    {
        _file?.Flush();
        _auditFile?.Flush();
        _file = new LogOutput("file", new LogFile(Path.Combine(folder, "log.txt")));
        _auditFile = new LogOutput("audit file", new LogFile(Path.Combine(folder, "audit.txt")));
    }

    /// <summary>Waits until everything logged so far is written, but never long.</summary>
    public static void Flush()
    {
        _file?.Flush();
        _auditFile?.Flush();
        Console.Flush();
    }

    private static void Write(LogLevel level, string text, bool isAudit = false)
    {
        if (!isAudit && !LogQuota.AllowsLine()) return;
        text = MakeVisible(text);
        var line = LineOf(DateTime.Now, level, text);
        if (ToConsole) Console.Add(line["yyyy-MM-dd ".Length..]);
        _file?.Add(line);
        if (isAudit) _auditFile?.Add(line);
        Written?.Invoke(level, text);
    }

    /// <summary>Alike on every machine: a Persian one would put the year 1405 beside the 2026 of its server.</summary>
    internal static string LineOf(DateTime when, LogLevel level, string text) => string.Create(CultureInfo.InvariantCulture,
        $"{when:yyyy-MM-dd HH:mm:ss.fff} {level switch { LogLevel.Error => "ERROR ", LogLevel.Warning => "warn  ", _ => "" }}{text}");

    /// <summary>One line. Only the trace of a failure has more, and they are indented.</summary>
    public static string MakeVisible(string text)
    {
        var clean = true;
        foreach (var letter in text)
            if (IsControl(letter)) { clean = false; break; }
        if (clean) return text;

        var result = new StringBuilder(text.Length + 8);
        for (var i = 0; i < text.Length; i++)
        {
            var letter = text[i];
            if (letter == '\r' && i + 1 < text.Length && text[i + 1] == '\n') continue;
            if (letter == '\n') result.Append(IsOfTrace(text.AsSpan(i + 1)) ? "\n    " : "\\n");
            else if (letter == '\t') result.Append(letter);
            else if (IsControl(letter)) result.Append($"\\u{(int)letter:x4}");
            else result.Append(letter);
        }
        return result.ToString();
    }

    private static bool IsOfTrace(ReadOnlySpan<char> rest) => rest.TrimStart(' ') is ['a', 't', ' ', ..] or ['-', '-', ..];

    /// <summary>Besides the control characters proper, the signs that reorder text on a screen.</summary>
    public static bool IsControl(char letter) =>
        char.IsControl(letter) || letter is >= '\u202a' and <= '\u202e' or >= '\u2066' and <= '\u2069' or '\u2028' or '\u2029';
}
