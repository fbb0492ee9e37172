using Kovra.API;
using Kovra.API.Models;
using Kovra.UI;

namespace Kovra.Tests.Network;

public class WayBackWatchTest
{
    [Theory]
    [InlineData(TestSession.Mina, 1, null, "If you leave, you cannot come back to this space.")]
    [InlineData(TestSession.Sara, 5, "246810", "This meeting has moved. Leave, and join it again.")]
    [InlineData(TestSession.Mina, null, "123456", "The code of this meeting no longer works.")]
    public void A_guest_reads_that_the_way_back_is_gone_and_nothing_when_only_the_backend_is_away(
        string owner, int? deletedSpace, string? code, string told)
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(backend: backend.Address, framesPerSecond: 10);
        var jonas = room.Enter("Jonas", token: TestSession.TokenOf(backend, TestSession.Jonas));
        if (code == null) WayBackWatch.Follow(new UserSpace { id = 1, name = "Atrium" });
        else WayBackWatch.Follow(Finish(KovraApiManager.Instance.GetMeetingByCodeAsync(code)));

        UntilNextLook();
        UntilNextLook(); // So the one before has ended.
        Assert.Equal("", jonas.Find<HostNotice>().words!.Text);
        room.ExpectError("Status: 502");
        room.ExpectError("Failed to ");
        backend.Trouble(new { path = "/api/v1", status = 502, times = 0 });
        UntilNextLook();
        UntilNextLook();
        Assert.Equal("", jonas.Find<HostNotice>().words!.Text);
        backend.EndTrouble();

        if (deletedSpace == null) room.ExpectError("Status: 410");
        var host = new KovraApi(new ApiClient(TestSession.TokenOf(backend, owner)));
        var deletion = deletedSpace is { } space ? host.DeleteSpaceAsync(space, CancellationToken.None)
            : host.DeleteMeetingAsync(Finish(KovraApiManager.Instance.GetMeetingByCodeAsync(code))!.id, CancellationToken.None);
        Assert.True(Finish(deletion).IsSuccess);
        Until(() => jonas.Find<HostNotice>().words!.Text == told);
        Assert.Equal(code == null ? "The space 'Atrium' is no longer in your list." : "", Notice.AfterReturn);

        void UntilNextLook()
        {
            var request = code == null ? "/getSpace" : "/getMeetingByCode";
            var count = room.CountLogged(request);
            Until(() => room.CountLogged(request) > count);
        }

        // Each look begins two minutes after the backend has answered the last, and that takes its own time.
        void Until(Func<bool> condition) => Patience.Until(condition, () => room.Seconds(5), "the next look");

        T Finish<T>(Task<T> task)
        {
            room.Await(() => task.IsCompleted);
            return task.Result;
        }
    }
}
