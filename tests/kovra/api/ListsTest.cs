/*
 * Checks how KovraApiManager turns the backend's answers into spaces, meetings, files and times,
 * and what is left when an answer is incomplete or fails. Tests on spaces start from the
 * overlapping lists of OfferSpaces and then replace single answers, which works because a later
 * Say for an endpoint overrides the earlier one. In the list results an empty list means that
 * there is nothing, while null means that loading failed.
 */
using Kovra.API;
using Kovra.API.Models;

namespace Kovra.Tests.Api;

public sealed class ListsTest : SignedInClient
{
    private static KovraApiManager Api => KovraApiManager.Instance;

    /// <summary>
    /// The backend offers 1 2 as mine, 2 3 3 as the team's and 3 4 as public. The team list is
    /// joined with the public one, freed of repeats and of my own spaces, which gives 3 4. When
    /// getSpace fails, 2 is no longer known as mine and stays in it.
    /// </summary>
    [Theory]
    [InlineData(null, "1 2", "3 4", "3 4")]
    [InlineData("getSpace", "", "2 3 4", "3 4")]
    [InlineData("getTeamMembersSpaces", "1 2", "3 4", "3 4")]
    [InlineData("getPublicSpaces", "1 2", "3", "")]
    public void Each_space_is_listed_once_and_a_list_that_fails_costs_only_itself(string? failing, string mine, string team, string open)
    {
        OfferSpaces();
        if (failing != null)
        {
            Backend.Say(failing, "", 500);
            World.ExpectError("Status: 500");
            World.ExpectError("[KovraApiManager] Failed to load");
        }
        var all = "";
        Api.OnSpacesLoaded.AddListener(spaces => all = Ids(spaces));
        var catalog = Await(Api.LoadAllSpacesAsync());

        Assert.Equal((mine, team, open), (Ids(catalog.mySpaces), Ids(catalog.teamMemberSpaces), Ids(catalog.publicSpaces)));
        // The event carries my spaces followed by the team's. Trim removes the leading blank when
        // mine is empty.
        Assert.Equal($"{mine} {team}".Trim(), all);
        // The answers hold only id and isLocked, so active and IsUiActive have to be true without
        // being sent.
        Assert.All(catalog.publicSpaces, space => Assert.True(space is { active: true, is_locked: true, IsUiActive: true }));
    }

    [Fact]
    public void The_three_lists_of_spaces_are_asked_for_at_once()
    {
        OfferSpaces();
        string[] endpoints = ["getSpace", "getTeamMembersSpaces", "getPublicSpaces"];
        foreach (var endpoint in endpoints) Backend.Hold(endpoint);
        var loading = Api.LoadAllSpacesAsync();
        // Nothing is answered while the gates are shut. If one list waited for another, the third
        // request would never come.
        World.Until(() => Backend.Requests.Count == 3);
        foreach (var endpoint in endpoints) Backend.Release(endpoint);
        Assert.True(Await(loading).HasAny);
    }

    [Fact]
    public void The_spaces_of_others_are_missing_only_when_both_of_their_lists_fail()
    {
        World.ExpectError("Status: 500");
        World.ExpectError("[KovraApiManager] Failed to load");
        OfferSpaces();
        Assert.Equal("2 3 4", Ids(Await(Api.LoadTeamMemberSpacesAsync())!));
        // An empty body with status 200 counts as a success without spaces, so one failed list
        // beside it still gives an empty list and not null.
        Backend.Say("getTeamMembersSpaces", "", 500).Say("getPublicSpaces", "");
        Assert.Empty(Await(Api.LoadTeamMemberSpacesAsync())!);
        Backend.Say("getPublicSpaces", "", 500);
        Assert.Null(Await(Api.LoadTeamMemberSpacesAsync()));
    }

    /// <summary>
    /// Both ids, 5 and 6, are passed in either case, and useSpace alone decides which is sent. A
    /// missing description goes out as an empty text and missing users as an empty list.
    /// </summary>
    [Theory]
    [InlineData(true, "\"useSpace\":true,\"spaceId\":5")]
    [InlineData(false, "\"useSpace\":false,\"assetBundle\":6")]
    public void A_new_meeting_names_its_space_or_its_room_never_both(bool useSpace, string place)
    {
        Backend.Say("addMeeting", """{"meeting":{"code":"123456"}}""");
        (bool, string, string?)? told = null;
        Api.CreateMeeting("Plan", null, "soon", useSpace, 5, 6, null, null, (ok, message, meeting) => told = (ok, message, meeting?.code));
        World.Until(() => told != null);

        Assert.Equal($$"""{"name":"Plan","description":"","dateTime":"soon",{{place}},"userIds":[]}""", Backend.Requests[0].Text);
        Assert.Equal((true, "Meeting created successfully.", "123456"), told);
    }

    /// <summary>
    /// 10:20:30 at +03:30 is 06:50:30 in UTC. A blank datetime falls back to date and time, read as
    /// UTC with the half second dropped. A date alone gives null.
    /// </summary>
    [Theory]
    [InlineData("""{"datetime":"2024-05-01T10:20:30+03:30"}""", "2024-05-01T06:50:30Z")]
    [InlineData("""{"date":"2024-05-01","time":"10:20:30.5","datetime":" "}""", "2024-05-01T10:20:30Z")]
    [InlineData("""{"date":"2024-05-01"}""", null)]
    public void The_time_of_the_backend_is_told_in_UTC(string answer, string? time)
    {
        Backend.Say("getServerDatetime", answer);
        Assert.Equal(time, Await(Api.GetServerDateTimeIsoAsync()));
    }

    [Theory]
    [InlineData(200, "{}", 0)]
    [InlineData(204, "", 0)]
    [InlineData(500, "", null)]
    public void A_list_of_files_is_empty_when_there_are_none_and_missing_when_it_failed(int status, string body, int? count)
    {
        Backend.Say("userFiles", body, status);
        if (count == null)
        {
            World.ExpectError("Status: 500");
            World.ExpectError("[KovraApiManager] Failed to load user files");
        }
        // For a failed load the ?. makes the count null, which tells it apart from the 0 of an
        // empty list.
        Assert.Equal(count, Await(Api.LoadUserFilesAsync())?.Count);
    }

    [Fact]
    public void What_cannot_be_right_is_not_asked()
    {
        Assert.Equal((false, "Invalid space id."), Await(Api.DeleteSpaceAsync(0)));
        Assert.Null(Await(Api.GetMeetingByCodeAsync("")));
        Assert.Null(Await(Api.FetchAvatarUrlEntryAsync(0)));
        // Proves that the wrong arguments were turned down before a request was sent.
        Assert.Empty(Backend.Requests);
    }

    [Fact]
    public void A_meeting_takes_from_its_space_what_it_lacks()
    {
        var space = new UserSpace
        {
            port = "7000",
            server = new() { ip = "10.0.0.1" },
            assetBundleRoomId = new() { path = "rooms/garden" },
        };
        // The empty port and the blank path count as missing, just as the server that is not set.
        var meeting = new Meeting { port = "", asset_bundle_data = new() { path = " " }, space_data = space };
        Assert.Equal(("rooms/garden", "7000", space.server),
            (meeting.GetResolvedSceneAddress(), meeting.GetResolvedPort(), meeting.GetResolvedServer()));

        // With no space to fall back on, the blank path comes back as it is, but the empty port
        // becomes null.
        meeting.space_data = null;
        Assert.Equal((" ", null), (meeting.GetResolvedSceneAddress(), meeting.GetResolvedPort()));
    }

    private static string Ids(List<UserSpace> spaces) => string.Join(' ', spaces.Select(space => space.id));

    /// <summary>
    /// The lists hold nulls, a repeat (3) and overlaps (2 and 3), and each endpoint wraps its list
    /// in a different way.
    /// </summary>
    private void OfferSpaces() => Backend
        .Say("getSpace", """{"data":{"spaces":[{"id":1},null,{"id":2}]}}""")
        .Say("getTeamMembersSpaces", """{"teamMemberSpaces":[{"id":2},{"id":3},null,{"id":3}]}""")
        .Say("getPublicSpaces", """{"spaces":[null,{"id":3,"isLocked":true},{"id":4,"isLocked":true}]}""");
}
