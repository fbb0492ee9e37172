/*
 * Checks that a guest is told when the way back into a space or meeting is gone or has changed,
 * and is told nothing while the backend is merely failing. The constructor puts Jonas into a room
 * joined to a local backend, and WayBackWatch then asks that backend again and again. The tests
 * change things there as another user and let the room's time run until the text on the HostNotice
 * follows. Requests are counted in the log to tell that looks have taken place.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.UI;

namespace Kovra.Tests.Network;

public sealed class WayBackWatchTest : IDisposable
{
    private readonly LocalBackend _backend = new();
    private readonly TestRoom _room;
    private readonly Person _jonas;

    public WayBackWatchTest()
    {
        _room = new TestRoom(backend: _backend.Address, framesPerSecond: 10);
        _jonas = _room.Enter("Jonas", token: TestSession.TokenOf(_backend, TestSession.Jonas));
    }

    private string Told => _jonas.Find<HostNotice>().words!.Text;

    public void Dispose()
    {
        _room.Dispose();
        _backend.Dispose();
    }

    [Theory]
    [InlineData(null, "If you leave, you cannot come back to this space.")]
    [InlineData("123456", "The code of this meeting no longer works.")]
    public void A_guest_reads_that_the_way_back_is_gone_and_nothing_when_only_the_backend_is_away(string? code, string told)
    {
        // Without a code the space itself is followed. The meeting is looked up before the trouble
        // begins, as its id is needed later to delete it.
        var meeting = code == null ? null : Find(code);
        if (meeting == null) WayBackWatch.Follow(new UserSpace { id = 1, name = "Atrium" });
        else WayBackWatch.Follow(meeting);

        var request = code == null ? "/getSpace" : "/getMeetingByCode";
        UntilNextLooks(request);
        Assert.Equal("", Told);
        _room.ExpectError("Status: 502");
        _room.ExpectError("Failed to ");
        _backend.Trouble(new { path = "/api/v1", status = 502, times = 0 });
        UntilNextLooks(request);
        Assert.Equal("", Told);
        _backend.EndTrouble();

        // Looking up a deleted meeting is answered with 410, which is logged as an error; the row
        // with the space announces none.
        if (meeting != null) _room.ExpectError("Status: 410");
        var mina = As(TestSession.Mina);
        Assert.True(Finish(meeting == null ? mina.DeleteSpaceAsync(1, default) : mina.DeleteMeetingAsync(meeting.id, default)).IsSuccess);
        Until(() => Told == told);
        // Only the lost space leaves a message for after the return.
        Assert.Equal(meeting == null ? "The space 'Atrium' is no longer in your list." : "", Notice.AfterReturn);
    }

    [Fact]
    public void A_guest_of_a_meeting_reads_that_it_has_moved_but_it_stays_where_it_is_when_its_space_is_deleted()
    {
        var meeting = Find("246810");
        WayBackWatch.Follow(meeting);
        var sara = As(TestSession.Sara);
        Assert.True(Finish(sara.DeleteSpaceAsync(meeting.space_data!.id, default)).IsSuccess);
        // The looks go by the code of the meeting, which outlives its space, so after two of them
        // there is still nothing to tell.
        UntilNextLooks("/getMeetingByCode");
        Assert.Equal("", Told);

        var elsewhere = new EditMeetingRequest
        {
            meeting_id = meeting.id,
            name = "Elsewhere",
            date_time = "2030-06-28",
            asset_bundle = 1,
            user_ids = [],
        };
        // Moving the meeting to another space, by contrast, is noticed although its code still
        // works.
        Assert.True(Finish(sara.EditMeetingAsync(elsewhere, default)).IsSuccess);
        Until(() => Told == "This meeting has moved. Leave, and join it again.");
    }

    private KovraApi As(string number) => new(new ApiClient(TestSession.TokenOf(_backend, number)));
    private Meeting Find(string code) => Finish(KovraApiManager.Instance.GetMeetingByCodeAsync(code))!;

    /// <summary>Two of them, so that the first has ended.</summary>
    private void UntilNextLooks(string request)
    {
        for (var look = 0; look < 2; look++)
        {
            // Counted anew for each look, so that one request cannot stand for both.
            var count = _room.CountLogged(request);
            Until(() => _room.CountLogged(request) > count);
        }
    }

    // Each look begins two minutes after the backend has answered the last, and that takes its own time.
    private void Until(Func<bool> condition) => Patience.Until(condition, () => _room.Seconds(5), "the next look");

    /// <summary>
    /// The room has to keep running while the task is under way; asking for Result at once would
    /// block the thread, and no frame would pass.
    /// </summary>
    private T Finish<T>(Task<T> task)
    {
        _room.Await(() => task.IsCompleted);
        return task.Result;
    }
}
