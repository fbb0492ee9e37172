/*
 * Checks how a sticky note behaves at a wall while it is held and after it is let go. With desktop
 * and phone, the ViewHolder tests push the note against the wall, where it turns flat, and compare
 * its rotation before, at and after the wall. The headset test moves a hand instead and expects
 * the note to stay out of the wall but keep the turn it was given. The final pose is read from the
 * server or compared between peers, so it has to hold beyond the holder's own view.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

public class SheetTest
{
    [Theory]
    [InlineData(DeviceKind.Desktop, 0, 90), InlineData(DeviceKind.Desktop, 40, 90), InlineData(DeviceKind.Phone, 20, 90)]
    [InlineData(DeviceKind.Phone, 270, 270)]
    public void A_note_lies_flat_on_the_wall_that_it_is_pushed_to_and_has_its_rotation_back_before_it(
        DeviceKind kind, float heading, float headingOnWall)
    {
        var askew = Rotation.FromAngles(0, heading, 30);
        using var room = new TestRoom(scene: () =>
        {
            AddNote();
            Search.ByName("Box")!.Transform.WorldRotation = askew;
            Things.AddWall(new Vector3(1.9f, 1.6f, 0), new Vector3(0.2f, 6, 20));
        });
        var mina = (ViewHolder)Holder.Enter(room, kind);
        var jonas = room.Enter("Jonas");
        mina.Take();
        mina.Look(10, 50, frames: 20);
        room.Frames(2);
        // On a desktop the held note turns along with the camera, so the view is applied on top of
        // its first rotation. On a phone it keeps that rotation.
        var view = kind == DeviceKind.Phone ? Quaternion.Identity : mina.Person.Do(() => Camera.Main!.Transform.WorldRotation);
        AssertTurned(view * askew);

        mina.Push(3);
        AssertHangs();
        // Pulling the note off the wall must restore the rotation it had before, so the flat one
        // may not overwrite it while the note is held.
        mina.Push(-2.5f);
        AssertTurned(view * askew);

        mina.Push(3);
        mina.LetGo();
        room.Seconds(1);
        Assert.False(mina.IsHolding);
        AssertHangs();
        Things.AssertSameForAll(mina.Person, room.Server, jonas, room.Enter("Late"));

        void AssertHangs()
        {
            // Only the heading changes at the wall; the roll of 30 degrees is kept.
            AssertTurned(Rotation.FromAngles(0, headingOnWall, 30));
            // The wall is centred at 1.9 and 0.2 thick, so its face is at 1.8 and the note's
            // centre hangs 1 to 5 centimetres before it.
            Assert.InRange(mina.Box.Position.X, 1.75f, 1.79f);
        }

        void AssertTurned(Quaternion wanted) => Assert.InRange(Rotation.Angle(wanted, mina.Box.WorldRotation), 0, 2);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone)]
    public void What_a_ring_has_turned_at_a_wall_stays_turned_while_the_view_moves_on_and_after_the_drop(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () =>
        {
            AddNote();
            Things.AddWall(new Vector3(0, 1.6f, 3.1f), new Vector3(20, 6, 0.2f));
        });
        var mina = (ViewHolder)Holder.Enter(room, kind);
        mina.Take();
        mina.Look(0, 20, frames: 5);
        mina.Push(3);
        var flat = mina.Box.WorldRotation;
        mina.Turn();
        var turned = mina.Box.WorldRotation;
        Assert.InRange(Rotation.Angle(flat, turned), 10, 90);
        // The wall's face is at Z 3. The turned note must still reach close to it without
        // entering.
        Assert.InRange(mina.Box.Find<Collider>()!.Bounds.Max.Z, 2.9f, 3);

        mina.Look(0, -30, frames: 10);
        mina.LetGo();
        room.Seconds(1);
        // Compares with the rotation after the ring's turn, so neither the later look to the side
        // nor the drop may lay the note back as it was.
        Assert.InRange(Rotation.Angle(turned, room.Server.Box().WorldRotation), 0, 1);
    }

    [Fact]
    public void A_headset_cannot_leave_a_note_in_a_wall_and_turns_it_as_it_likes()
    {
        using var room = new TestRoom(scene: () =>
        {
            AddNote();
            Things.AddWall(new Vector3(0, 1.6f, 2.6f), new Vector3(20, 6, 0.2f));
        });
        var sara = (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset);
        sara.Take();
        sara.Turn();
        sara.Move(sara.Right, new Vector3(0, 0, 0.6f), seconds: 1);
        sara.LetGo();
        room.Seconds(1);
        var seen = room.Server.Box();
        // The wall's face is at Z 2.5, which no part of the note may pass after the drop.
        Assert.InRange(seen.Find<Collider>()!.Bounds.Max.Z, 2.3f, 2.5f);
        // The turn of 30 to 50 degrees is still there, so the wall has not laid the note flat as
        // it does for the other devices.
        Assert.InRange(Rotation.Angle(Quaternion.Identity, seen.WorldRotation), 30, 50);
    }

    /// <summary>
    /// The note is named "Box" because that is the name the scene set-up searches for.
    /// </summary>
    private static void AddNote() => Things.Add("StickyNote", "Box", Things.Start);
}
