/*
 * Checks that a person whose line was lost comes back to the same talking circle or seat, and that
 * only a restart of the server brings up a notice. The tests put somebody in place, cut the line
 * with LoseLine or through the link, and compare what the person, the others and the server see
 * afterwards. Each world has its own copy of an object, so a seat is looked up once for each side.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Network;

/// <summary>Where somebody stands after the line was lost in the Atrium.</summary>
public class ReturnToPlaceTest
{
    private static readonly Vector3 InCircle = new(5, 0.05f, 2);

    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void Who_loses_the_line_in_a_talking_circle_is_back_in_it_and_the_room_hears_nothing(DeviceKind device)
    {
        using var room = new TestRoom(room: "Atrium");
        var mina = room.Enter("Mina", device, settings: usual => usual with { Microphones = "Desk=440" });
        var jonas = room.Enter("Jonas");
        var ears = new Ears(room, jonas);
        // Twice, because a return must also leave everything ready for the next one.
        for (var time = 0; time < 2; time++)
        {
            mina.Player.ApplyTeleport(InCircle, applyYaw: true, 120);
            room.Seconds(0.5f);
            mina.LoseLine();
            // Jonas stands outside the circle, so not a sound of Mina may reach him while she
            // returns to it.
            Assert.Equal(0, ears.Listen(2).Left, 0.001f);
            Near.Equal(InCircle, mina.SeenBy(jonas).Transform.Position, 0.1f);
            Assert.Equal(120, mina.Player.Transform.Angles.Y, 2f);
        }
        mina.Manager.Disconnect();
        mina.Manager.StartClient();
        room.Await(() => mina.IsIn);
        Assert.True(Vector3.Distance(InCircle, mina.Position) > 3, "Whoever rejoins by the tablet's button begins at the entrance.");
    }

    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Headset)]
    public void Who_loses_the_line_on_a_seat_sits_there_again_unless_somebody_else_does(DeviceKind device)
    {
        using var room = new TestRoom(room: "Atrium");
        var (mina, jonas) = (room.Enter("Mina", device), room.Enter("Jonas"));
        var seat = mina.Find<NetworkSitsManager>().sits[0];
        var (jonasSeat, shared) = (jonas.Copy(seat), room.Server.Copy(seat));
        mina.Do(seat.Sit);
        room.Seconds(0.6f);
        mina.LoseLine();
        room.Seconds(1);
        Assert.Equal(mina.OnServer.NetworkObject, shared.ownerIdentity);
        Assert.Equal(seat, mina.Player.networkSit);

        // Full loss cuts the line until the server has dropped Mina, which frees the seat for
        // Jonas.
        mina.Link.Set(loss: 1);
        room.Until(() => !room.Server.Sees(mina));
        jonas.Do(jonasSeat.Sit);
        room.Seconds(0.6f);
        mina.Link.Set();
        room.Await(() => mina.IsIn);
        room.Seconds(1);
        Assert.Equal(jonas.OnServer.NetworkObject, shared.ownerIdentity);
        // Mina must neither share the taken seat nor have sunk through the floor.
        Assert.True(mina.Player.networkSit == null && mina.Player.Transform.Position.Y > -0.1f);
    }

    [Fact]
    public void Who_is_back_on_a_server_that_had_to_start_anew_is_told_why_things_are_gone_and_nobody_else_is()
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        // The clocks of the guests go on while the server sleeps.
        mina.LoseLine(() => mina.Step(60));
        room.Seconds(10);
        // A line that was merely lost brings no notice; only the restart below does.
        Assert.False(IsTold());

        room.Server.Manager.StopServer();
        room.Until(() => !mina.IsIn);
        room.Server.Manager.StartServer();
        room.Until(() => mina.IsIn);
        room.Seconds(0.1f);
        Assert.True(IsTold());

        bool IsTold() => mina.Find<RoomNotice>().words!.Text.StartsWith("This room started anew");
    }
}
