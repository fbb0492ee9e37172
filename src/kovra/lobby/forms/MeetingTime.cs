using System.Globalization;
using System.Text.RegularExpressions;

/// <summary>Reads when a meeting begins: a date, and maybe a time and its zone.</summary>
public static partial class MeetingTime
{
    private const DateTimeStyles InUtc = DateTimeStyles.AssumeUniversal | DateTimeStyles.AdjustToUniversal;

    private static readonly PersianCalendar Persian = new();

    /// <summary>Somebody has typed what the empty field suggests.</summary>
    public static bool IsNow(string text)
    {
        const string Now = "Now";
        return text.Equals(Now, StringComparison.OrdinalIgnoreCase) || text == Texts.Of(Now);
    }

    /// <summary>A time without a zone is one of UTC, wherever the device is.</summary>
    public static bool TryRead(string? text, out DateTime time)
    {
        time = default;
        if (Parts().Match(Digits.ToLatin(text ?? "")) is not { Success: true } parts) return false;
        var (year, month, day) = (Number("year"), Number("month"), Number("day"));
        // No meeting of the Middle Ages is planned here: these are years of the Persian calendar.
        if (year is >= 1300 and < 1500 && !TryConvert(ref year, ref month, ref day)) return false;
        return DateTime.TryParse($"{year:D4}-{month:D2}-{day:D2}{parts.Groups["rest"]}", CultureInfo.InvariantCulture, InUtc, out time);

        int Number(string part) => int.Parse(parts.Groups[part].ValueSpan, CultureInfo.InvariantCulture);
    }

    private static bool TryConvert(ref int year, ref int month, ref int day)
    {
        if (month is < 1 or > 12 || day < 1 || day > Persian.GetDaysInMonth(year, month)) return false;
        (year, month, day) = Persian.ToDateTime(year, month, day, 0, 0, 0, 0);
        return true;
    }

    private const string Date = @"(?<year>\d{4})[-/](?<month>\d{1,2})[-/](?<day>\d{1,2})";
    private const string Clock = @"[T ]\d{1,2}:\d{2}(:\d{2}(\.\d+)?)?", Zone = @"\s?(Z|[+-]\d{2}:?\d{2})";

    [GeneratedRegex($@"^\s*{Date}(?<rest>({Clock}({Zone})?)?)\s*$")]
    private static partial Regex Parts();
}
