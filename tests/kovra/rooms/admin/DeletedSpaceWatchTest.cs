/*
 * Follows a space, or a meeting found by its code, from inside a room and checks what the guest
 * reads on the HostNotice. The watch asks the backend at intervals, so the test moves the room's
 * time on and counts requests in the log to know that a look has taken place. Nothing may be shown
 * while the backend answers, nor while it fails with 502; only a real deletion by the owner brings
 * the text.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.UI;

namespace Kovra.Tests.Network;

public class DeletedSpaceWatchTest
{
    [Theory]
    [InlineData(TestSession.Mina, 1, null, "This space was deleted. You cannot come back to it.")]
    [InlineData(TestSession.Sara, 5, "246810", "This meeting has moved. Leave, and join it again.")]
    public void A_guest_reads_that_the_space_was_deleted_and_nothing_when_only_the_backend_is_away(
        string owner, int space, string? code, string told)
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(backend: backend.Address, framesPerSecond: 10);
        var jonas = room.Enter("Jonas", token: TestSession.TokenOf(backend, TestSession.Jonas));
        if (code == null) DeletedSpaceWatch.Follow(new UserSpace { id = space, name = "Atrium" });
        else DeletedSpaceWatch.Follow(Finish(KovraApiManager.Instance.GetMeetingByCodeAsync(code)));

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

        var host = new KovraApi(new ApiClient(TestSession.TokenOf(backend, owner)));
        Assert.True(Finish(host.DeleteSpaceAsync(space, CancellationToken.None)).IsSuccess);
        room.Seconds(125);
        room.Await(() => jonas.Find<HostNotice>().words!.Text == told);
        // Only a space leaves words for after the return; for a meeting they stay empty.
        Assert.Equal(code == null ? "Space 'Atrium' deleted." : "", Notice.AfterReturn);

        void UntilNextLook()
        {
            var request = code == null ? "/getSpace" : "/getMeetingByCode";
            // The count is taken before time moves on, so that only a new request ends the wait.
            var count = room.CountLogged(request);
            room.Seconds(120);
            room.Await(() => room.CountLogged(request) > count);
        }

        T Finish<T>(Task<T> task)
        {
            room.Await(() => task.IsCompleted);
            return task.Result;
        }
    }
}
