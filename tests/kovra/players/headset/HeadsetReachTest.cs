/*
 * Checks that a hand or its ray can get at what the wearer needs when something is in the way: a
 * table, a held box, the floor or a hanging note. Each test sets up the obstacle, moves the hand
 * or head of a wearer, and then asks for the effect of the press or measures distances, partly in
 * another person's world. One test uses mouse and keys in place of hands.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Network;
using Kovra.Tests.Interaction;
using Kovra.UI;

namespace Kovra.Tests.Players;

public class HeadsetReachTest
{
    [Theory]
    [InlineData(0.75f)]
    [InlineData(0.95f)]
    public void Who_types_at_a_table_with_the_hand_in_the_lap_hits_every_row_of_keys_and_sees_them_all(float tableHeight)
    {
        using var room = new TestRoom(scene: () => AddTable(tableHeight));
        var sara = room.EnterHeadset();
        sara.MoveHead(new Vector3(0, 1.2f, 0));
        var note = sara.Do(() => new SceneObject("Note").Add<TextField>());
        // Selecting the text field brings up the keyboard, which needs the following frames before
        // its keys can be found.
        sara.Do(() => EventSystem.Current!.Selected = note.SceneObject);
        room.Frames(3);
        // The hand is 0.2 below the table top and in front of its edge, which begins at z = 0.35,
        // so the table is between hand and keys.
        sara.MoveHand(new Vector3(0.15f, tableHeight - 0.2f, 0.25f));
        // One key from each row is enough, since the rows differ in height and distance. The space
        // bar below adds the last row.
        foreach (var sign in "1qaz")
        {
            var key = sara.Find<Button>($"Key {sign}");
            sara.RayClick(key);
            var way = key.Transform.Position - sara.Eyes.Position;
            // The ray ends at the key, so a hit means that something solid lies between the eyes
            // and the key.
            Assert.False(sara.Do(() => Physics.RayCast(new Ray(sara.Eyes.Position, way), out _, way.Length())), $"{sign} is hidden.");
        }
        sara.RayClick(sara.Find<Button>("Key Space"));
        Assert.Equal("1qaz ", note.Text);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_hand_presses_the_tablet_past_the_solid_thing_that_it_holds(bool isBeforeEyes)
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var sara = room.EnterHeadset();
        sara.Player.ApplyTeleport(new Vector3(0, 0, -3), applyYaw: false, 0);
        // The box is taken either by a hand that touches it or by the ray from afar.
        if (isBeforeEyes) sara.MoveHand(sara.Box().Position);
        else sara.PointAt(sara.Box().Position);
        sara.Grip();
        room.Seconds(1);
        if (isBeforeEyes) sara.MoveHand(sara.Eyes.Position + new Vector3(0.05f, -0.1f, 0.45f));
        sara.PressButton(HandSide.Left);
        var mute = sara.Own<VoiceMuteButton>();
        // Guards the setup: the press below means something only if the hand is on the near side
        // of the tablet.
        Assert.True(FromEyes(sara.Hand()) < FromEyes(sara.Player.tablet!), "A hand behind the tablet points away from its buttons.");
        sara.PointAt(mute.Transform.Position);
        room.Seconds(0.5f);
        sara.RayClick(mute);
        room.Until(() => sara.Own<NetworkVoiceChat>().IsMuted, mostSeconds: 2);
        // The grip must still be closed, or the press might have worked only because the box was
        // dropped.
        Assert.True(sara.Headset.Right.Grip.IsHeld);

        float FromEyes(Transform part) => Vector3.Distance(sara.Eyes.Position, part.Position);
    }

    [Fact]
    public void Somebody_at_a_desk_presses_the_card_with_a_thing_in_the_hand()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var sara = room.EnterHeadset();
        sara.Player.ApplyTeleport(new Vector3(0, 0, -3), applyYaw: true, 0);
        room.Seconds(1);
        sara.Input.FeedMouse(sara.Do(() => Camera.Main!.ToScreen(sara.Box().Position).AsVector2()), Vector2.One);
        room.Frames(3);
        sara.Tap(Key.G);
        room.Seconds(1);
        // The box has come to the hand but keeps some distance from it, as its centre is measured.
        Assert.InRange(Vector3.Distance(sara.Hand().Position, sara.Box().Position), 0.2f, 0.5f);
        sara.Click(sara.Find<Button>("Laser_Button"));
        room.Seconds(0.5f);
        Assert.True(sara.Own<Headset_LaserHandler>().isToolActive);
    }

    [Fact]
    public void A_thing_taken_with_the_ray_comes_to_the_hand_and_sweeps_through_no_floor()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var (sara, jonas) = (room.EnterHeadset(), room.Enter("Jonas"));
        sara.Player.ApplyTeleport(new Vector3(0, 0, -3), applyYaw: false, 0);
        jonas.Player.ApplyTeleport(new Vector3(3, 0, 0), applyYaw: false, 0);
        sara.PointAt(sara.Box().Position);
        sara.Grip();
        room.Seconds(1);
        // Jonas's box is measured, not Sara's, so the motion must also have reached the others.
        Assert.InRange(Vector3.Distance(sara.Hand().Position, jonas.Box().Position), 0.2f, 0.5f);

        // Pushing the stick for about a second sends the box out to 3.5 metres, and pulling it as
        // long brings it back to 0.4.
        foreach (var (stick, metres) in ((float, float)[])[(1, 3.5f), (-1, 0.4f)])
        {
            sara.Headset.Right.FedStick = new Vector2(0, stick);
            room.Seconds(1.05f);
            sara.Headset.Right.FedStick = default;
            room.Seconds(0.5f);
            Assert.Equal(metres, Vector3.Distance(sara.Hand().Position, jonas.Box().Position), 0.2f);
        }

        sara.PointAt(sara.Hand().Position - Vector3.UnitY);
        room.Seconds(0.5f);
        // The hand has swung down with the box. A centre below 0.3 would mean that the box was
        // dragged into the floor.
        Assert.InRange(jonas.Box().Position.Y, 0.3f, sara.Hand().Position.Y);
    }

    [Fact]
    public void A_notice_is_seen_before_a_note_that_hangs_in_its_way()
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        var sign = sara.Own<VoiceIndicator>().Transform;
        sara.MoveHead(new Vector3(0, 1.6f, 0));
        var far = Vector3.Distance(sara.Eyes.Position, sign.Position);
        // The note hangs at 70 percent of the way to the sign. A sign within 60 percent is
        // therefore in front of it, and the lower bound of 0.4 keeps it from coming too close to
        // the eyes.
        var place = Vector3.Lerp(sara.Eyes.Position, sign.Position, 0.7f);
        sara.Find<NetworkNoteSpawner>().CmdSpawnNote("In the way", Color.White, place, Quaternion.Identity);
        room.Seconds(0.5f);
        Assert.InRange(Vector3.Distance(sara.Eyes.Position, sign.Position), 0.4f, 0.6f * far);
        // Locking the room causes a new notice, which has to stay in front of the note as well.
        room.Enter("Host", admin: true).Find<NetworkAdminManager>().RequestToggleLock();
        room.Seconds(1);
        Assert.InRange(Vector3.Distance(sara.Eyes.Position, sign.Position), 0.4f, 0.6f * far);
        sara.PressButton();
        room.Seconds(0.3f);
        // After the button the sign is back at its full distance, although nothing here has
        // removed the note.
        Assert.Equal(far, Vector3.Distance(sara.Eyes.Position, sign.Position), 0.01f);
    }

    private static void AddTable(float height)
    {
        var table = new SceneObject("Table");
        // The top is 0.04 thick and its centre 0.02 below the given height, so the surface lies
        // exactly at that height: for 0.75 it spans 0.71 to 0.75.
        table.Transform.Position = new Vector3(0, height - 0.02f, 0.85f);
        table.Add<BoxCollider>(top => top.Size = new Vector3(2, 0.04f, 1));
    }
}
