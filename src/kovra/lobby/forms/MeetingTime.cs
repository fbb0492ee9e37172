using System.Globalization;
using System.Text.RegularExpressions;

/// <summary>Reads when a meeting begins, in all the ways of writing a date that the invariant culture knows.</summary>
public static partial class MeetingTime
{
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
        const DateTimeStyles InUtc = DateTimeStyles.AssumeUniversal | DateTimeStyles.AdjustToUniversal;
        text = PersianDay().Replace(Digits.ToLatin(text ?? ""), ToGregorian);
        return DateTime.TryParse(text, CultureInfo.InvariantCulture, InUtc, out time);
    }

    private static string ToGregorian(Match date)
    {
        var (year, month, day) = (Number(1), Number(2), Number(3));
        if (month is < 1 or > 12 || day < 1 || day > Persian.GetDaysInMonth(year, month)) return "no such day";
        return Persian.ToDateTime(year, month, day, 0, 0, 0, 0).ToString("yyyy-MM-dd", CultureInfo.InvariantCulture);

        int Number(int group) => int.Parse(date.Groups[group].ValueSpan, CultureInfo.InvariantCulture);
    }

    // No meeting of the Middle Ages is planned here: these are years of the Persian calendar.
    [GeneratedRegex(@"(?<!\d)(1[34]\d\d)[-/](\d{1,2})[-/](\d{1,2})(?!\d)")]
    private static partial Regex PersianDay();
}
