/*
 * Checks the lines a HostNotice shows a person about who is in the room and who comes or goes.
 * Each test moves people in and out of a TestRoom and then calls Read, which plays 18 seconds of
 * the room and returns the lines seen meanwhile. Since reading takes up time in the room, each
 * call goes on where the last one stopped, and the order of the steps decides what an expected
 * list holds.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.UI;

namespace Kovra.Tests.Network;

/// <summary>What people read of those who come and go.</summary>
public class AttendanceTest
{
    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void Who_comes_late_reads_who_is_there_and_then_who_comes_and_goes_but_nothing_of_lost_lines(DeviceKind device)
    {
        using var room = new TestRoom(framesPerSecond: 20);
        var (tom, aylin) = (room.Enter("Tom"), room.Enter("Aylin"));
        var sara = room.Enter("Sara", device);
        Assert.Equal(["Tom and Aylin are here."], Read(room, sara));

        // Ben comes with two devices but is named once, and when his phone leaves below, his first
        // device is still in, so nothing is said.
        room.Enter("Ben");
        var benOnPhone = room.Enter("Ben", DeviceKind.Phone);
        Assert.Equal(["Ben is here."], Read(room, sara));

        // Each line stays lost until the server no longer sees the person, so the silence holds
        // even for those it really dropped, the reader included.
        foreach (var person in (Person[])[aylin, sara])
            person.LoseLine(() => room.Until(() => !room.Server.Sees(person)));
        benOnPhone.Leave();
        Assert.Equal([], Read(room, sara));
        room.Enter("Sara", DeviceKind.Phone).Leave();
        Assert.Equal([], Read(room, sara));

        tom.Leave();
        Assert.Equal(["Tom has left."], Read(room, sara));
        room.Enter("Tom");
        Assert.Equal(["Tom is here."], Read(room, sara));
    }

    [Fact]
    public void A_crowd_is_told_of_once_and_each_line_gathers_what_happened_during_the_last()
    {
        using var room = new TestRoom(framesPerSecond: 10);
        var sara = room.Enter("Sara");
        room.Enter("Tom");
        // Tom's line comes up in these two seconds, so the three guests have to wait and are
        // gathered in the next one. The count leaves out the reader: Tom and three guests make 4.
        room.Seconds(2);
        EnterGuests(3);
        Assert.Equal(["Tom is here.", "4 people are here."], Read(room, sara));

        EnterGuests(9);
        // The result is dropped; the call only lets the lines about the nine guests run out before
        // the next steps.
        Read(room, sara);
        var late = room.Enter("Late");
        Assert.Equal(["14 people are here."], Read(room, late));
        late.Leave();
        Assert.Equal([], Read(room, sara));

        void EnterGuests(int count)
        {
            // The count is part of the name, so that the groups of three and of nine share no
            // name.
            for (var i = 0; i < count; i++) room.Enter($"Guest {count}.{i}");
        }
    }

    [Fact]
    public void Nobody_has_left_who_only_steps_into_a_private_circle()
    {
        using var room = new TestRoom(scene: RealmsTest.AddRealms, framesPerSecond: 20);
        var (tom, sara) = (room.Enter("Tom"), room.Enter("Sara"));
        Assert.Equal(["Tom is here."], Read(room, sara));
        foreach (var place in (Vector3[])[RealmsTest.First, RealmsTest.Outside])
        {
            RealmsTest.Go(room, tom, place);
            // Shows that Tom really vanished for Sara and came back, without which the silence
            // below would prove nothing.
            Assert.Equal(place == RealmsTest.Outside, sara.Sees(tom));
            Assert.Equal([], Read(room, sara));
        }
    }

    [Theory]
    [InlineData(InterfaceLanguage.English, "سارا", false), InlineData(InterfaceLanguage.Persian, "Tom", true)]
    public void A_line_that_begins_with_a_foreign_name_reads_in_the_direction_of_its_reader(
        InterfaceLanguage language, string name, bool fromTheRight)
    {
        using var room = new TestRoom(framesPerSecond: 20);
        room.Enter(name);
        var sara = room.Enter("Sara", settings: usual => usual with { Language = language });
        Assert.StartsWith(name, Read(room, sara).Single());
        // The direction follows the language of the reader and not the first letters: an English
        // line stays left to right even when it begins with a Persian name.
        Assert.Equal(fromTheRight, sara.Do(() => sara.Own<HostNotice>().words!.Shaped.IsRightToLeft));
    }

    /// <summary>All lines that stand there for a while, until no more can be under way.</summary>
    private static List<string> Read(TestRoom room, Person person)
    {
        List<string> lines = [];
        for (var seconds = 0; seconds < 18; seconds++)
        {
            var line = person.Own<HostNotice>() is { plate.ActiveSelf: true } notice ? notice.words!.Text : null;
            // A line that stands for several seconds is seen by several samples but added once.
            // The same text twice in a row therefore also counts once.
            if (line != null && line != lines.LastOrDefault()) lines.Add(line);
            room.Seconds(1);
        }
        return lines;
    }
}
