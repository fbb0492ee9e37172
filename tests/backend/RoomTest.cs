/*
 * Checks spaces and meetings: who sees them, who may change them, and what the answers hold. One
 * backend serves the whole class, so tests that create something do it as new guests, and the demo
 * people's own spaces stay as they were. Lists are mostly reduced to their names, in order, by
 * Names before they are compared. Many steps build on the one before, such as a code that must be
 * read from the answer that created the meeting.
 */
using System.Text.Json.Nodes;

namespace Kovra.Tests;

public sealed class RoomTest(SharedBackend shared) : IClassFixture<SharedBackend>
{
    [Fact]
    public void Own_team_and_public_spaces_come_in_lists_of_their_own()
    {
        var mina = shared.Mina;
        string[] own = ["Mina's atrium", "Quiet garden", "Dome cinema", "Evening fair", "Generator course"];
        // Comparing the full list in order works because no test here adds a space to this account
        // or deletes one from it.
        Assert.Equal(own, Names(mina.Get("getSpace")["data"]!["spaces"]!));
        Assert.Equal(["Design review", "Archive", "باغ سارا"], Names(mina.Get("getTeamMembersSpaces")["data"]!["teamMemberSpaces"]!));
        Assert.Equal(["Kovra plaza"], Names(mina.Get("getPublicSpaces")["data"]!["publicSpaces"]!));
        // A guest belongs to no team and gets an empty list, not an error.
        Assert.Empty(Names(shared.Guest().Get("getTeamMembersSpaces")["data"]!["teamMemberSpaces"]!));
    }

    [Fact]
    public void A_space_tells_where_its_room_and_its_server_are()
    {
        // The first space in the list is the atrium. Its port is text while user_id is a number,
        // and the casts would fail if either changed its type.
        var space = shared.Mina.Get("getSpace")["data"]!["spaces"]![0]!;
        Assert.Equal("127.0.0.1", (string)space["server"]!["ip"]!);
        Assert.Equal("7777", (string)space["port"]!);
        Assert.Equal("rooms/atrium", (string)space["assetBundleRoomId"]!["path"]!);
        Assert.Equal(1, (int)space["user_id"]!);

        // The picture is fetched without a token. Bytes 1 to 3 of every PNG file spell "PNG"; the
        // byte before them is not valid UTF-8 and decodes to one replacement character, so the
        // range 1..4 still fits.
        var picture = shared.Stranger.Get((string)space["assetBundleRoomId"]!["img"]!);
        Assert.Equal((200, "PNG"), (picture.Status, picture.Text[1..4]));
    }

    [Theory]
    [InlineData("getInfo")]
    [InlineData("getTeamMembersSpaces")]
    [InlineData("getUserMeetings")]
    [InlineData("getMeetingsAndSpaces")]
    [InlineData("getAssetBundleRooms")]
    [InlineData("getAvatarUrls")]
    [InlineData("userFiles")]
    [InlineData("getLatestDownloads")]
    public void No_answer_holds_a_null(string endpoint)
    {
        // One of them in place of a number makes the whole list unreadable for the program.
        foreach (var caller in (Caller[])[shared.Mina, shared.Guest()])
        {
            // A demo account has lists with entries in them and a new guest has mostly empty ones,
            // so both shapes of an answer are checked.
            var answer = caller.Get(endpoint);
            Assert.Equal(200, answer.Status);
            // Nulls returns paths and not a count, so a failure names the places.
            Assert.Empty(Nulls(JsonNode.Parse(answer.Body), ""));
        }
    }

    [Fact]
    public void Only_its_owner_deletes_a_space()
    {
        var guest = shared.Guest();
        var made = guest.PostJson("addSpace",
            new { name = "Workshop", description = "", capacity = 5, assetBundleRoomId = 2, serverId = 1 })["data"]!["space"]!;

        // Somebody else's space gives 404, as if it did not exist, and the list read afterwards
        // proves that the attempt changed nothing.
        Assert.Equal(404, shared.Guest().Delete($"deleteSpace/{made["id"]}").Status);
        Assert.Equal(["Workshop"], Names(guest.Get("getSpace")["data"]!["spaces"]!));
        Assert.Equal(200, guest.Delete($"deleteSpace/{made["id"]}").Status);
        Assert.Empty(Names(guest.Get("getSpace")["data"]!["spaces"]!));
    }

    [Fact]
    public void The_code_of_a_meeting_opens_it_for_others()
    {
        var host = shared.Guest();
        // The 2 in userIds is Jonas, whose list is therefore expected to show the meeting below.
        var made = host.PostJson("addMeeting", new
        {
            name = "Kick-off",
            description = "",
            dateTime = "2030-06-28T14:30:00+03:30",
            useSpace = false,
            assetBundle = 1,
            serverId = 1,
            userIds = new[] { 2 }
        })["data"]!["meeting"]!;
        var code = (string)made["code"]!;
        Assert.Matches("^[0-9]{6}$", code);

        var found = shared.Guest().Get($"getMeetingByCode/{code}")["data"]!["meeting"]!;
        // Times come back in UTC: 14:30 at +03:30 is 11:00.
        Assert.Equal("2030-06-28T11:00:00Z", (string)found["dateTime"]!);
        Assert.Equal("rooms/atrium", (string)found["assetBundleData"]!["path"]!);
        Assert.Equal((string)made["port"]!, (string)found["port"]!);
        // Contains, not a comparison of the whole list, because other tests may invite or look up
        // meetings for demo people on the same backend.
        Assert.Contains("Kick-off", Names(shared.Jonas.Get("getUserMeetings")["data"]!["meetings"]!));

        // An edit replaces the invitations, so the empty userIds takes the meeting out of Jonas's
        // list. The code stays valid, and a date without a time is accepted.
        Assert.Equal(200, host.PostJson("editMeeting", new
        {
            meetingId = (int)made["id"]!,
            name = "Kick-off!",
            dateTime = "2030-06-29",
            useSpace = false,
            assetBundle = 2,
            userIds = Array.Empty<int>()
        }).Status);
        Assert.Equal("Kick-off!", (string)shared.Mina.Get($"getMeetingByCode/{code}")["data"]!["meeting"]!["name"]!);
        Assert.DoesNotContain("Kick-off!", Names(shared.Jonas.Get("getUserMeetings")["data"]!["meetings"]!));

        // Having been invited gives no right to delete. Once the host has deleted the meeting, its
        // code leads nowhere.
        Assert.Equal(404, shared.Jonas.Delete($"deleteMeeting/{made["id"]}").Status);
        Assert.Equal(200, host.Delete($"deleteMeeting/{made["id"]}").Status);
        Assert.Equal(404, shared.Mina.Get($"getMeetingByCode/{code}").Status);
    }

    [Fact]
    public void The_list_of_meetings_begins_with_those_of_today_and_keeps_the_past_ones_for_whoever_falls_out()
    {
        var host = shared.Guest();
        // Planned out of order, so that the list has to sort them. The meeting that began 9 hours
        // ago still counts as current and comes before the next one, while the one from 7 days ago
        // goes to the end; the border lies somewhere between the two.
        Plan("Last week", DateTime.UtcNow.AddDays(-7));
        Plan("Next one", DateTime.UtcNow.AddHours(1));
        Plan("Long one", DateTime.UtcNow.AddHours(-9));
        Assert.Equal(["Long one", "Next one", "Last week"], Names(host.Get("getUserMeetings")["data"]!["meetings"]!));

        // The parameters name and dateTime also become the keys of the JSON, so renaming them
        // would change the request.
        void Plan(string name, DateTime dateTime) => Assert.Equal(200, host.PostJson("addMeeting",
            new { name, dateTime, useSpace = false, assetBundle = 1, userIds = Array.Empty<int>() }).Status);
    }

    [Fact]
    public void Whoever_joins_by_code_has_the_meeting_in_their_list_until_its_host_cancels_it()
    {
        var (host, guest) = (shared.Guest(), shared.Guest());
        var made = host.PostJson("addMeeting",
            new { name = "Ours", dateTime = "2030-06-28", useSpace = false, assetBundle = 1, userIds = Array.Empty<int>() });
        var meeting = made["data"]!["meeting"]!;
        // Looking up a code has a side effect: it puts the meeting in the list of whoever asks.
        // The second lookup must not add it again, which the single entry below proves.
        for (var time = 0; time < 2; time++) Assert.Equal(200, guest.Get($"getMeetingByCode/{meeting["code"]}").Status);
        Assert.Equal(["Ours"], Names(guest.Get("getUserMeetings")["data"]!["meetings"]!));

        // A guest who joined by code cannot cancel the meeting, and when the host does, it leaves
        // the guest's list too.
        Assert.Equal(404, guest.Delete($"deleteMeeting/{meeting["id"]}").Status);
        Assert.Equal(200, host.Delete($"deleteMeeting/{meeting["id"]}").Status);
        Assert.Empty(Names(guest.Get("getUserMeetings")["data"]!["meetings"]!));
    }

    [Fact]
    public void Whoever_invites_somebody_or_knows_a_code_learns_names_alone()
    {
        // The two invited are demo people, so their names and ids are known in advance.
        var meeting = shared.Guest().PostJson("addMeeting", new
        {
            name = "Who are you?",
            dateTime = "2030-06-28T14:30:00Z",
            useSpace = false,
            assetBundle = 1,
            userIds = new[] { 1, 3 }
        })["data"]!["meeting"]!;
        // The exact text is compared, so any further field about a person, such as a number or an
        // address, would make the test fail. Inside this method the constant hides the helper
        // method of the same name.
        const string Names = """[{"id":1,"username":"Mina Rahimi"},{"id":3,"username":"سارا کریمی"}]""";
        Assert.Equal(Names, Written(meeting));
        Assert.Equal(Names, Written(shared.Guest().Get($"getMeetingByCode/{meeting["code"]}")["data"]!["meeting"]!));

        static string Written(JsonNode meeting) => meeting["invitedUsers"]!.ToJsonString(
            new() { Encoder = System.Text.Encodings.Web.JavaScriptEncoder.UnsafeRelaxedJsonEscaping });
    }

    [Fact]
    public void A_code_leads_to_the_same_room_after_its_space_is_deleted()
    {
        var host = shared.Guest();
        var made = host.PostJson("addSpace", new { name = "Home", capacity = 5, assetBundleRoomId = 2, serverId = 1 });
        var space = (int)made["data"]!["space"]!["id"]!;
        var code = (string)host.PostJson("addMeeting", new
        {
            name = "Moving out",
            dateTime = "2030-06-28T14:30:00Z",
            useSpace = true,
            spaceId = space,
            userIds = Array.Empty<int>()
        })["data"]!["meeting"]!["code"]!;

        // The port is chosen by the backend and not known beforehand, so the place is read before
        // the deletion and compared afterwards. Tuples compare by value, which covers port,
        // capacity and room in one assertion.
        var before = Find();
        Assert.Equal(404, shared.Mina.Delete($"deleteSpace/{space}").Status);
        Assert.Equal(200, host.Delete($"deleteSpace/{space}").Status);
        Assert.Equal(before, Find());
        // The space has left its owner's lists and cannot be deleted twice, yet the meeting goes
        // on showing where it takes place.
        Assert.Empty(Names(host.Get("getSpace")["data"]!["spaces"]!));
        Assert.Equal(["Moving out"], Names(host.Get("getMeetingsAndSpaces")["data"]!));
        Assert.Equal(404, host.Delete($"deleteSpace/{space}").Status);

        (string Port, int Capacity, string Room) Find()
        {
            var place = shared.Mina.Get($"getMeetingByCode/{code}")["data"]!["meeting"]!["spaceData"]!;
            return ((string)place["port"]!, (int)place["capacity"]!, (string)place["assetBundleRoomId"]!["path"]!);
        }
    }

    [Fact]
    public void A_meeting_in_a_space_takes_its_room_and_port_from_there()
    {
        // This meeting is part of the demo data. Its own port is empty and assetBundle is left out
        // altogether, not sent as null, so a reader must turn to spaceData when useSpace is true.
        var meeting = shared.Mina.Get("getMeetingByCode/246810")["data"]!["meeting"]!;
        Assert.True((bool)meeting["useSpace"]!);
        Assert.Equal("", (string)meeting["port"]!);
        Assert.False(meeting.AsObject().ContainsKey("assetBundle"));
        Assert.Equal(("7781", "rooms/garden"),
            ((string)meeting["spaceData"]!["port"]!, (string)meeting["spaceData"]!["assetBundleRoomId"]!["path"]!));
    }

    /// <summary>
    /// Rows with field names are readable wishes that break a rule, and the errors must name
    /// exactly these fields in this order; the third row shows that they are reported together.
    /// Rows with null cannot be read as a wish at all, so the status and a message are all that is
    /// checked.
    /// </summary>
    [Theory]
    [InlineData("""{"name":"M","dateTime":"2030-01-01","useSpace":false,"assetBundle":3,"userIds":[]}""", "assetBundle")] // Locked.
    [InlineData("""{"name":"M","dateTime":"2030-01-01","useSpace":true,"spaceId":3,"userIds":[]}""", "spaceId")] // Somebody else's.
    [InlineData("""{"name":" ","dateTime":"soon","useSpace":false,"assetBundle":1,"userIds":[99999]}""", "name, dateTime, userIds")]
    [InlineData("""{"name":"M","dateTime":"2030-01-01","useSpace":false,"assetBundle":1,"userIds":[],"space":1}""", null)] // No such key.
    [InlineData("""{"name":"M","dateTime":"2030-01-01","useSpace":false,"assetBundle":"1","userIds":[]}""", null)] // Text for a number.
    [InlineData("""{"name":"M" """, null)]
    public void A_wrong_wish_for_a_meeting_is_refused(string wish, string? fields)
    {
        // A new guest owns no space, which makes spaceId 3 somebody else's whatever other tests
        // do.
        var answer = shared.Guest().PostText("addMeeting", wish);
        Assert.Equal(400, answer.Status);
        Assert.NotEqual("", (string)answer["message"]!);
        if (fields != null) Assert.Equal(fields, string.Join(", ", answer["data"]!["errors"]!.AsObject().Select(entry => entry.Key)));
    }

    [Fact]
    public void Nobody_fills_the_lists_of_others()
    {
        var (guest, victim) = (shared.Guest(), shared.Guest());
        int[] invited = [(int)victim.Get("getInfo")["data"]!["user"]!["id"]!];
        // Both texts are too long, and one answer reports both.
        var errors = Plan(guest, new string('n', 201), "2030-01-01", new string('d', 2001))["data"]!["errors"]!.AsObject();
        Assert.Equal(["name", "description"], errors.Select(static entry => entry.Key));

        Assert.Equal(400, Plan(guest, "Past", "2020-01-01").Status);
        // Meetings 0 to 99 are accepted and the 101st, at index 100, is refused. The two refused
        // attempts before did not count, or the hundredth would have failed too.
        var meetings = Enumerable.Range(0, 101).Select(i => Plan(guest, $"{i}", "2030-01-01")).ToList();
        Assert.Equal((200, 400), (meetings[99].Status, meetings[100].Status));
        // The victim's list stops at 100 entries, and being invited that often uses up nothing of
        // the victim's own allowance.
        Assert.Equal(100, victim.Get("getUserMeetings")["data"]!["meetings"]!.AsArray().Count);
        Assert.Equal(200, Plan(victim, "Mine", "2030-01-01").Status);
        // A host who has reached the limit can still edit, since that adds no meeting.
        Assert.Equal(200, guest.PostJson("editMeeting", new
        {
            meetingId = (int)meetings[0]["data"]!["meeting"]!["id"]!,
            name = "Later",
            dateTime = "2031-01-01",
            useSpace = false,
            assetBundle = 1,
            userIds = invited
        }).Status);

        Reply Plan(Caller host, string name, string dateTime, string description = "") => host.PostJson("addMeeting",
            new { name, description, dateTime, useSpace = false, assetBundle = 1, userIds = invited });
    }

    [Fact]
    public void The_overview_shows_meetings_between_two_days_and_all_spaces()
    {
        var guest = shared.Guest();
        // The day is written after a fixed 0, which works for one digit.
        foreach (var day in (int[])[1, 2, 3])
            guest.PostJson("addMeeting", new
            {
                name = $"Day {day}",
                dateTime = $"2031-05-0{day}T10:00:00Z",
                useSpace = false,
                assetBundle = 1,
                userIds = Array.Empty<int>()
            });
        guest.PostJson("addSpace", new { name = "Home", capacity = 5, assetBundleRoomId = 1, serverId = 1 });

        // Meetings come first, by date, and the space follows them.
        Assert.Equal(["Day 1", "Day 2", "Day 3", "Home"], Names(guest.Get("getMeetingsAndSpaces")["data"]!));
        // The end day counts as a whole: the meeting on 3 May at 10:00 is included. A space has no
        // date, so the range does not affect it.
        Assert.Equal(["Day 2", "Day 3", "Home"], Names(guest.Get("getMeetingsAndSpaces?startDate=2031-05-02&endDate=2031-05-03")["data"]!));
        var ports = guest.Get("getMeetingsAndSpaces")["data"]!.AsArray().Select(row => (int)row!["port"]!); // Numbers in this list alone.
        Assert.Equal(4, ports.Distinct().Count()); // All in the same room, but nobody meets the people of another.
    }

    /// <summary>
    /// Keeps the order of the list, so comparing the result checks sorting as well as content.
    /// </summary>
    private static string[] Names(JsonNode list) => [.. list.AsArray().Select(entry => (string)entry!["name"]!)];

    /// <summary>
    /// Walks the whole tree and gives the path of each null, which JsonNode represents as a C#
    /// null. For {"a":[1,null]} the result is ".a[1]"; numbers, texts and booleans end the walk
    /// with nothing.
    /// </summary>
    private static IEnumerable<string> Nulls(JsonNode? node, string path) => node switch
    {
        null => [path],
        JsonObject members => members.SelectMany(member => Nulls(member.Value, $"{path}.{member.Key}")),
        JsonArray elements => elements.SelectMany((element, i) => Nulls(element, $"{path}[{i}]")),
        _ => [],
    };
}
