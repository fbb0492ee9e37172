using System.Globalization;

/// <summary>Says when something begins, as people say it: in the user's language, calendar and time zone.</summary>
public static class DayAndHour
{
    private static CultureInfo Culture => Texts.ReadRightToLeft ? CultureInfo.GetCultureInfo("fa-IR") : CultureInfo.InvariantCulture;

    public static string Of(DateTimeOffset moment) => Of(moment.ToLocalTime(), DateTimeOffset.Now);

    /// <summary>Both in the time zone of the reader.</summary>
    public static string Of(DateTimeOffset moment, DateTimeOffset now)
    {
        var hour = Texts.InOwnDigits(moment.ToString("HH:mm", CultureInfo.InvariantCulture));
        return (moment.Date - now.Date).Days switch
        {
            0 => Texts.Of("today at {0}", hour),
            1 => Texts.Of("tomorrow at {0}", hour),
            _ => Texts.Of("on {0} at {1}", Texts.InOwnDigits(DayOf(moment, now)), hour),
        };
    }

    /// <summary>Short, and to the second: that tells photos apart which were taken in a row.</summary>
    public static string Exactly(DateTimeOffset moment) =>
        Texts.InOwnDigits(moment.ToLocalTime().ToString("d MMM HH:mm:ss", Culture));

    private static string DayOf(DateTimeOffset moment, DateTimeOffset now)
    {
        var (culture, format) = (Culture, Texts.ReadRightToLeft ? "dddd d MMMM" : "dddd, d MMMM");
        var isThisYear = culture.Calendar.GetYear(moment.DateTime) == culture.Calendar.GetYear(now.DateTime);
        return moment.ToString(isThisYear ? format : $"{format} yyyy", culture);
    }
}
