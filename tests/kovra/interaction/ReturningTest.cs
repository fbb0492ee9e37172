/*
 * Checks that a box with SnapToPosition returns to Things.Start after it was carried off or
 * knocked away. The first test handles it through a Holder for each kind of device, the others
 * push the server's body directly. They read the position at chosen times, first while the box
 * should still lie where it fell and later when it should be home. Two of them run two rounds,
 * since a return must leave the box ready for the next one.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

public class ReturningTest
{
    [Theory, MemberData(nameof(HoldingTest.Kinds), MemberType = typeof(HoldingTest))]
    public void It_comes_home_in_its_first_size_each_time_but_never_out_of_a_hand(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () => Things.AddBox().Add<SnapToPosition>());
        var mina = Holder.Enter(room, kind);
        mina.Take();
        mina.LetGo();
        room.Seconds(0.3f);
        // Asks for a return just before the box is taken again, so the first round also shows that
        // a hand stops a return already asked for.
        mina.Person.Find<SnapToPosition>().CmdStartReturn();
        for (var round = 0; round < 2; round++)
        {
            mina.Take();
            mina.Carry();
            mina.Enlarge();
            room.Seconds(2.5f);
            // After 2.5 seconds in the hand the box must still be where Carry led, at an X of
            // about 1.
            Assert.InRange(room.Server.Box().Position.X, 0.9f, 1.1f);

            mina.LetGo();
            room.Seconds(1.5f);
            // 1.5 seconds after the release the box still lies on the floor. The return is due
            // within the 2 seconds that follow the latecomer's entry.
            Assert.InRange(mina.Box.Position.Y, 0, 0.3f);
            var late = room.Enter("Late");
            room.Seconds(2);
            Near.Equal(Things.Start, late.Box().Position);
            Assert.Equal(Vector3.One, late.Box().LocalScale);
            Things.AssertSameForAll(room.Server, mina.Person, late);
        }
    }

    [Fact]
    public void What_is_knocked_from_its_place_comes_home_and_can_be_knocked_again()
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Returning").Find<SnapToPosition>()!.delayBeforeReturn = 2);
        var mina = room.Enter();
        // The delay is 2 seconds, so the box is still down 1.5 seconds after the push and home by
        // 4.5.
        for (var round = 0; round < 2; round++)
        {
            room.Server.Box().Find<RigidBody>()!.Velocity = Vector3.UnitX * 3;
            room.Seconds(1.5f);
            Assert.InRange(mina.Box().Position.Y, 0, 0.3f);
            room.Seconds(3);
            Near.Equal(Things.Start, mina.Box().Position);
        }
    }

    [Fact]
    public void What_was_switched_off_while_it_waited_comes_home_once_it_is_back()
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Returning").Find<SnapToPosition>()!.delayBeforeReturn = 2);
        room.Enter();
        var box = room.Server.Box();
        box.Find<RigidBody>()!.Velocity = Vector3.UnitX * 3;
        room.Seconds(1);
        // Switches the box off one second after the push, while it waits, and on again half a
        // second later. The return must survive this break, or the box would stay where it fell.
        foreach (var isOn in new[] { false, true })
        {
            room.Server.Do(() => { box.SceneObject.ActiveSelf = isOn; });
            room.Seconds(0.5f);
        }
        room.Seconds(4);
        Near.Equal(Things.Start, box.Position);
    }
}
