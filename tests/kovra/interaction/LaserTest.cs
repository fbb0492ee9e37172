/*
 * Checks the laser beam as the pointing person and the onlookers see it: where it ends, when it is
 * on, which positions are refused and how the room's permissions limit it. The beam tests build a
 * TestRoom, let people enter, work the laser through a person's controls and play time with
 * room.Seconds so that the state can reach the other peers. BeamOf then reads the line renderer in
 * a chosen viewer's copy of the pointer's laser, where point 0 is the start and point 1 the end.
 * Jonas and the latecomer step aside first where the end point matters, because a body in the beam
 * could cut it short.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.Tests.Interaction;

public class LaserTest
{
    /// <summary>
    /// Z of the wall's near face, which is where the beam has to end.
    /// </summary>
    private const float Wall = 5;

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void The_beam_ends_on_the_same_spot_for_everybody_also_for_a_latecomer_and_the_second_time(DeviceKind device)
    {
        using var room = new TestRoom(scene: AddWall);
        var mina = room.Enter("Mina", device);
        var jonas = EnterAside(room, "Jonas");
        // The loss and delay apply to Mina's link alone, so agreement below shows that her beam
        // survives a poor connection on its way to the others.
        mina.Link.Set(loss: 0.05, delaySeconds: 0.1);
        mina.SwitchLaserOn();
        room.Seconds(1);
        // Enters after the laser has been on for a second, so this copy has to learn of the
        // running beam from the state it gets on entry.
        var late = EnterAside(room, "Late");

        var own = BeamOf(mina, mina);
        Assert.Equal(Wall, own.Points[1].Z, 0.01f);
        foreach (var viewer in (Person[])[jonas, late])
        {
            Assert.True(BeamOf(mina, viewer).IsActive);
            Near.Equal(own.Points[1], BeamOf(mina, viewer).Points[1], metres: 0.05f);
            // The start is compared more loosely than the end for desktop and phone, 0.4 against
            // 0.05 metres, but more strictly for a headset.
            Near.Equal(own.Points[0], BeamOf(mina, viewer).Points[0], metres: mina.WearsHeadset ? 0.01f : 0.4f);
        }
        jonas.AssertNoAllocations();

        mina.SwitchLaserOff();
        room.Seconds(0.5f);
        Assert.All((Person[])[mina, jonas, late], viewer => Assert.False(BeamOf(mina, viewer).IsActive));

        // A headset's laser is started again by a grip here, the other devices' by the same switch
        // as before.
        if (mina.WearsHeadset) mina.Grip();
        else mina.SwitchLaserOn();
        room.Seconds(1);
        Assert.All((Person[])[mina, jonas, late], viewer => Assert.True(BeamOf(mina, viewer).IsActive));
    }

    [Fact]
    public void The_beam_stops_on_a_note_but_not_in_the_empty_box_of_a_stroke_and_else_reaches_100_metres()
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        mina.TakePen();
        mina.DrawStroke();
        mina.SwitchLaserOn();
        // With no wall in the scene the beam runs its full length. The stroke just drawn must not
        // shorten it, although its bounding box may lie in the way.
        Assert.Equal(100, BeamOf(mina, mina).Points[1].Z, 0.2f);

        var eyes = mina.Do(() => Camera.Main!.Transform.Position);
        // The note is put 3 metres along Z from the eyes. The check below compares with a plain Z
        // of 3, so it relies on the eyes being at about Z 0.
        mina.Find<NetworkNoteSpawner>().CmdSpawnNote("Here", Color.White, eyes + new Vector3(0, 0, 3), Quaternion.Identity);
        room.Seconds(0.3f);
        Assert.Equal(3, BeamOf(mina, mina).Points[1].Z, 0.05f);
    }

    [Fact]
    public void A_headsets_absurd_beam_changes_nothing()
    {
        using var room = new TestRoom();
        var eve = room.EnterHeadset("Eve");
        var laser = eve.Own<Headset_LaserHandler>();
        // The pairs try different extremes: an end near the largest float, whose squared length
        // overflows; a beam of no length far from the room; and two finite ends whose difference,
        // 6e38, overflows to infinity.
        foreach (var (start, end) in ((Vector3, Vector3)[])[(Vector3.One, new(3e38f)), (new(1e6f), new(1e6f)), (new(-3e38f), new(3e38f))])
        {
            eve.Do(() => laser.CmdUpdateLaserPositions(start, end));
            room.Seconds(0.2f);
            // The server's copy must still hold the zero vector, which shows that the command was
            // dropped and not clamped to some nearer point.
            Assert.Equal(default, room.Server.Copy(laser).syncedEndPosition);
        }
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void A_laser_that_is_on_can_be_switched_off_once_the_room_forbids_lasers_but_not_on_again(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => new SceneObject("Rules").Add<KovraRoomSettings>());
        var mina = room.Enter("Mina", device);
        // Jonas need not step aside, since only whether the beam is active is checked and not
        // where it ends.
        var jonas = room.Enter("Jonas");
        mina.SwitchLaserOn();
        Assert.True(BeamOf(mina, jonas).IsActive);
        // The permission is set by hand on the server and on both people, so the test doesn't
        // depend on it being sent between them.
        foreach (var peer in (RoomPeer[])[room.Server, mina, jonas]) peer.Find<KovraRoomSettings>().contentPermissions.allowLaser = false;

        mina.SwitchLaserOff();
        Assert.All((Person[])[mina, jonas], viewer => Assert.False(BeamOf(mina, viewer).IsActive));
        if (mina.WearsHeadset) mina.Grip();
        else mina.SwitchLaserOn();
        room.Seconds(0.5f);
        Assert.All((Person[])[mina, jonas], viewer => Assert.False(BeamOf(mina, viewer).IsActive));
    }

    [Fact]
    public void A_room_without_laser_and_confetti_has_no_buttons_for_them()
    {
        using var room = new TestRoom(scene: () => new SceneObject("Rules").Add<KovraRoomSettings>(rules =>
            rules.contentPermissions = new() { allowLaser = false, allowConfetti = false }));
        foreach (var person in (Person[])[room.Enter("Jonas", DeviceKind.Phone), room.EnterHeadset()])
            Assert.DoesNotContain(person.All<Button>(), button => button.Name is "Laser_Button" or "Confetti_Button");
    }

    private static void AddWall() => new SceneObject("Wall").Add<BoxCollider>(box =>
    {
        // The box is 1 deep and centred half a metre behind Wall, so it spans Z 5 to 6 and its
        // near face lies exactly at Wall.
        box.Size = new Vector3(20, 20, 1);
        box.Center = new Vector3(0, 0, Wall + 0.5f);
    });

    /// <summary>Out of the beam: everybody comes in at the same place.</summary>
    private static Person EnterAside(TestRoom room, string name)
    {
        var person = room.Enter(name);
        person.Hold(0.4f, Key.S);
        return person;
    }

    /// <summary>
    /// The pointer's device decides which component draws the beam, whatever device the viewer has.
    /// </summary>
    private static LineRenderer BeamOf(Person pointer, Person viewer) => pointer.WearsHeadset
        ? viewer.Copy(pointer.Own<Headset_LaserHandler>()).lineRenderer!
        : viewer.Copy(pointer.Own<LaserPointerController>()).lineRenderer!;
}
