/*
 * Drops a player who holds a box far outside the room, once for each kind of device, and checks
 * that the server, she herself and a second player all see her back at the entrance with the box
 * close by.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Interaction;

namespace Kovra.Tests.Players;

public class FallRescueTest
{
    private const float BeyondTheFloor = 150;

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void Whoever_falls_out_of_the_room_is_back_at_the_entrance_with_what_they_hold(DeviceKind device)
    {
        using var room = new TestRoom(() => Things.AddBox());
        var (mina, jonas) = (Holder.Enter(room, device), room.Enter("Jonas"));
        mina.Take();
        // A room's script may have hidden her for a while.
        room.Server.Do(() => mina.Person.OnServer.SceneObject.ActiveSelf = false);
        room.Server.Do(() => mina.Person.OnServer.SceneObject.ActiveSelf = true);
        room.Server.Do(() => mina.Person.OnServer.ServerTeleportTo(0, 0.05f, BeyondTheFloor, false, 0));
        // The fall has to be seen first: she starts at a height of 0.05, so the wait for more than
        // -1 would otherwise end before she had fallen at all.
        room.Until(() => mina.Person.Position.Y < -3);
        room.Until(() => mina.Person.Position.Y > -1);
        room.Seconds(1);
        foreach (var peer in (RoomPeer[])[room.Server, mina.Person, jonas])
        {
            var place = mina.Person.SeenBy(peer).Transform.Position;
            Near.Equal(default, place, 0.1f);
            Near.Equal(place, peer.Box().Position, 3);
        }
    }
}
