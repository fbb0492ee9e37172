using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

public class SheetTest
{
    [Theory]
    [InlineData(DeviceKind.Desktop, false), InlineData(DeviceKind.Phone, false)]
    [InlineData(DeviceKind.Desktop, true), InlineData(DeviceKind.Phone, true)]
    public void A_note_faces_who_carries_it_and_lies_upright_on_the_wall_that_it_is_pushed_to(DeviceKind kind, bool layOnTable)
    {
        using var room = new TestRoom(scene: () =>
        {
            AddNote();
            if (layOnTable) Search.ByName("Box")!.Transform.WorldRotation = Rotation.FromAngles(90, 30, 0);
            Things.AddWall(new Vector3(1.9f, 1.6f, 0), new Vector3(0.2f, 6, 20));
        });
        var mina = (ViewHolder)Holder.Enter(room, kind);
        var jonas = room.Enter("Jonas");
        mina.Take();
        mina.Look(10, 50, frames: 20);
        room.Frames(2);
        var eyes = mina.Person.Do(() => Camera.Main!.Transform);
        Assert.InRange(Rotation.Angle(eyes.WorldRotation, mina.Box.WorldRotation), 0, 2);

        mina.Push(3);
        mina.LetGo();
        room.Seconds(1);
        Assert.False(mina.IsHolding);
        Near.Equal(Vector3.UnitX, mina.Box.Forward, 0.01f);
        Near.Equal(Vector3.UnitY, mina.Box.Up, 0.01f);
        Assert.InRange(mina.Box.Position.X, 1.75f, 1.79f);
        Things.AssertSameForAll(mina.Person, room.Server, jonas, room.Enter("Late"));

        mina.Take();
        mina.Push(-0.5f);
        Assert.InRange(mina.Box.Position.X, 0, 1.6f);
    }

    [Fact]
    public void On_a_wall_a_note_keeps_its_turn_and_lies_before_a_frame_and_before_another_note()
    {
        using var room = new TestRoom(scene: () =>
        {
            AddNote();
            AddNote("Second", 1);
            Things.AddWall(new Vector3(0, 1.6f, 3.1f), new Vector3(20, 6, 0.2f));
            Things.AddWall(new Vector3(0.55f, 1.6f, 3), new Vector3(1, 1, 0.1f)); // A frame that begins beside the dot.
        });
        var mina = (ViewHolder)Holder.Enter(room, DeviceKind.Desktop);
        mina.Take();
        mina.Person.Tap(Config.rotateKey);
        mina.Box.WorldRotation = Rotation.FromAngles(0, 0, 90);
        room.Frames(2);
        mina.Person.Tap(Config.rotateKey);
        mina.Push(3);
        mina.LetGo();
        Near.Equal(-Vector3.UnitX, mina.Box.Up, 0.01f);
        Assert.InRange(mina.Box.Position.Z, 2.9f, 2.94f);

        var first = mina.Box.Position;
        mina.Thing = "Second";
        mina.Take();
        mina.AimAt(first);
        mina.Push(3);
        Assert.InRange(mina.Box.Position.Z, 2.85f, first.Z - 0.02f);
    }

    [Fact]
    public void A_note_does_not_turn_with_a_post_that_is_narrower()
    {
        using var room = new TestRoom(scene: () =>
        {
            AddNote();
            var post = new SceneObject("Post").Add<BoxCollider>(post => post.Size = new Vector3(0.1f, 6, 0.1f));
            post.Transform.SetPose(new Vector3(0, 0, 3), Rotation.FromAngles(0, 30, 0));
        });
        var mina = (ViewHolder)Holder.Enter(room, DeviceKind.Desktop);
        mina.Take();
        mina.Push(3);
        Near.Equal(Vector3.UnitZ, mina.Box.Forward, 0.01f);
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
        Assert.InRange(seen.Find<Collider>()!.Bounds.Max.Z, 2.3f, 2.5f);
        Assert.InRange(Rotation.Angle(Quaternion.Identity, seen.WorldRotation), 30, 50);
    }

    private static void AddNote(string name = "Box", float x = 0) => Things.Add("StickyNote", name, Things.Start with { X = x });
}
