/*
 * Checks how a day and hour are worded relative to now, in English and in Persian.
 */
namespace Kovra.Tests;

public class DayAndHourTest
{
    [Theory]
    [InlineData("en", 28, "today at 18:05")]
    [InlineData("en", 29, "tomorrow at 18:05")]
    [InlineData("en", 31, "on Thursday, 31 December at 18:05")]
    [InlineData("en", 35, "on Monday, 4 January 2027 at 18:05")]
    [InlineData("fa", 29, "فردا ساعت ۱۸:۰۵")]
    [InlineData("fa", 31, "پنجشنبه ۱۰ دی ساعت ۱۸:۰۵")]
    public void A_day_is_called_as_people_call_it(string language, int day, string text)
    {
        using var world = new TestWorld();
        LocalizationManager.Load(language);
        // Ten minutes before midnight: 18:05 on the 29th is only 18 hours and 15 minutes away, yet
        // has to be called tomorrow.
        var now = new DateTimeOffset(2026, 12, 28, 23, 50, 0, TimeSpan.FromHours(3.5));
        var evening = new DateTimeOffset(2026, 12, now.Day, 18, 5, 0, now.Offset);
        // Day 35 is no date but 28 + 7, which AddDays carries over into 4 January 2027.
        Assert.Equal(text, DayAndHour.Of(evening.AddDays(day - now.Day), now));
    }
}
