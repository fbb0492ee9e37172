/*
 * Covers the notice for a guest who comes long before a meeting begins, and the wording of the day
 * in it. The first test follows a meeting that starts some minutes from now and reads the plate;
 * the second gives DayAndHour a fixed now.
 */
using System.Globalization;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.UI;

namespace Kovra.Tests.Network;

public class EarlyGuestTest
{
    [Theory]
    [InlineData(60 * 24, "Begins tomorrow at ")]
    [InlineData(10, "")]
    [InlineData(-30, "")]
    public void A_guest_who_comes_a_day_early_reads_when_the_meeting_begins(int minutes, string told)
    {
        using var room = new TestRoom();
        var jonas = room.Enter("Jonas");
        jonas.Do(() =>
        {
            var start = DateTime.UtcNow.AddMinutes(minutes).ToString("yyyy-MM-dd'T'HH:mm:ss'Z'", CultureInfo.InvariantCulture);
            WayBackWatch.Follow(new Meeting { name = "Review", date_time = start });
            new SceneObject("Arrival").Add<EarlyGuestNotice>();
        });
        room.Seconds(3);
        // Every text starts with an empty one, so for those rows it is the hidden plate below that
        // decides.
        Assert.StartsWith(told, jonas.Find<HostNotice>().words!.Text);
        Assert.Equal(told != "", jonas.Find<HostNotice>().plate!.ActiveSelf);
    }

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
        var now = new DateTimeOffset(2026, 12, 28, 23, 50, 0, TimeSpan.FromHours(3.5));
        // Days past 31 run on into January: 35 is seven days after the 28th, the 4th. The 29th is
        // only 18 hours off and yet "tomorrow", since dates are compared and not hours.
        var evening = new DateTimeOffset(2026, 12, now.Day, 18, 5, 0, now.Offset);
        Assert.Equal(text, DayAndHour.Of(evening.AddDays(day - now.Day), now));
    }
}
