/*
 * Runs Mina's and Jonas's clients against one atrium and follows a visit from sign-in to
 * departure. Both enter, Jonas walks, each takes a picture of the other, and Jonas leaves. What
 * Mina's client shows is then compared with a second picture taken without him. Last, the logs of
 * the server and both clients are searched for the expected story, for errors and for secrets.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Launcher;

namespace Kovra.Tests;

/// <summary>The main road, with every program in a process of its own. Pictures and logs stay in .build/results/meeting.</summary>
public sealed class MeetingTest
{
    private static readonly string Mina = Visitor.Player(1), Jonas = Visitor.Player(2);

    [Fact]
    public void Two_people_sign_in_meet_in_the_atrium_and_one_leaves_again()
    {
        using var stage = new Rehearsal(Path.Combine("results", "meeting"));
        var (mina, jonas) = (stage.Open(DemoPerson.Mina), stage.Open(DemoPerson.Jonas));
        // Mina has to enter before Jonas: the player names follow the order of entry, and the log
        // is matched for her at 1 in the room and him at 2.
        mina.GoTo(DemoSpace.Atrium);
        jonas.GoTo(DemoSpace.Atrium);
        mina.WaitForAvatar(Jonas, DemoPerson.Jonas.Avatar);
        jonas.WaitForAvatar(Mina, DemoPerson.Mina.Avatar);
        Assert.Equal("Jonas Weber", NameTag(mina, Jonas));
        Assert.Equal("Mina Rahimi", NameTag(jonas, Mina));

        var start = jonas.PlaceOf(Jonas);
        // The tap is repeated while he has not moved far enough, so a slow machine needs more taps
        // instead of failing.
        Patience.Until(() => Vector3.Distance(start, jonas.PlaceOf(Jonas)) > 1,
            () => jonas.Do("tap", new { key = "W", seconds = 0.1 }), "Jonas has walked a metre");
        // He gets a second to come to rest, because the two clients' positions have to agree
        // within 0.05.
        jonas.Wait(1);
        Patience.Until(() => Vector3.Distance(mina.PlaceOf(Jonas), jonas.PlaceOf(Jonas)) < 0.05f, "Mina sees Jonas where he stands");

        mina.LookAt(Mina, Jonas);
        jonas.LookAt(Jonas, Mina);
        mina.Wait(2);
        // Both places are read while Jonas is still there. After he leaves, these objects are gone
        // and could not be looked up for the comparison.
        var (tag, chest) = (OnScreen(mina, $"{Jonas}/NameTag/Plate"), OnScreen(mina, $"{Jonas}/Avatar/Armature/Hips/Spine/Spine1"));
        var together = PictureFile.Load(mina.SavePicture(Path.Combine(stage.Folder, "mina-sees-jonas.png")));
        jonas.SavePicture(Path.Combine(stage.Folder, "jonas-sees-mina.png"));

        jonas.Leave();
        jonas.Do("wait", new { @object = "RoomSession", gone = true, atMost = 0 });
        mina.Do("wait", new { @object = Jonas, gone = true, atMost = 30 });
        var alone = PictureFile.Load(mina.SavePicture(Path.Combine(stage.Folder, "mina-alone.png")));
        Assert.True(Change(together, alone, chest) > 0.1f, "Jonas was not in Mina's picture.");
        Assert.True(Change(together, alone, tag) > 0.1f, "His name tag was not.");
        // The control: 400 pixels to the right of his chest little may differ, or a picture that
        // changed as a whole would pass the two checks above.
        Assert.True(Change(together, alone, chest + new Vector2(400, 0)) < 0.05f, "The picture has changed elsewhere too.");

        var story = stage.Servers.Rooms.OfSpace(DemoSpace.Atrium).Open().LogText;
        // With (?s) the dots also match line breaks, so other log lines may lie between the three
        // events, but their order is fixed.
        Assert.Matches(
            @"(?s)Mina Rahimi came in as an admin\. 1 in the room\..*Jonas Weber came in\. 2 in.*Jonas Weber left\. 1 in", story);
        foreach (var log in (string[])[story, mina.Process.LogText, jonas.Process.LogText])
        {
            Assert.DoesNotMatch(" ERROR (?!NetworkManager destroyed!)", log);
            Assert.DoesNotContain(DemoPerson.Password, log);
            Assert.DoesNotContain(StoredToken(Path.Combine(stage.Folder, "jonas")), log);
        }
    }

    private static string? NameTag(Visitor viewer, string player) =>
        (string?)viewer.Do("read", new { @object = $"{player}/NameTag/Plate/Name", component = "Label", member = "Text" });

    /// <summary>
    /// The y counts from the bottom edge, and Change turns it round: in a picture 720 high, y = 500
    /// gives rows 212 to 227.
    /// </summary>
    private static Vector2 OnScreen(Visitor viewer, string thing)
    {
        var place = viewer.Do("point", new { @object = thing })!;
        return new Vector2((float)place["x"]!, (float)place["y"]!);
    }

    /// <summary>How far the colours around a place lie apart in two pictures: 0 is not at all, 1 from black to white.</summary>
    private static float Change(Picture one, Picture other, Vector2 place) =>
        (from x in Enumerable.Range((int)place.X - 8, 16)
         from y in Enumerable.Range(one.Height - (int)place.Y - 8, 16)
         let a = one.ColorAt(x, y)
         let b = other.ColorAt(x, y)
         select Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B)))).Average();

    /// <summary>
    /// Cuts the token out of the saved user as plain text, up to the next quotation mark. A second
    /// user file, or one without a token in just this spelling, fails the test.
    /// </summary>
    private static string StoredToken(string dataFolder)
    {
        var user = Assert.Single(Directory.GetFiles(Path.Combine(dataFolder, "saves"), "CurrentUser-*.json"));
        return File.ReadAllText(user).Split("\"token\":\"")[1].Split('"')[0];
    }
}
