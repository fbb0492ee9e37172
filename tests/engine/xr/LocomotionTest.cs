/*
 * Tests how the sticks and gravity move the play area: teleport by arc, turning in steps, smooth
 * walking and falling. Each test builds its obstacles around a fresh Wearer, poses a hand, pushes
 * the stick and then checks where the feet are. A teleport takes two calls: Stick(0, 1) aims and
 * Stick(0, 0) lets go, and whatever a test wants to change or read during the aim stands between
 * them.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Xr;

public sealed class LocomotionTest : IDisposable
{
    private readonly Wearer _user = new();

    public void Dispose() => _user.Dispose();

    [Fact]
    public void A_teleport_puts_the_feet_where_the_arc_ended_when_the_stick_comes_back()
    {
        Floor().SceneObject.Add<TeleportArea>();
        var arrivals = 0;
        _user.Teleports.LocomotionEnded.AddListener(_ => arrivals++);
        // The head is half a metre beside the rig's origin, so the final check holds only if the
        // feet, and not the rig, arrive at the point.
        Headset.Current.Head.FedPose = new TrackedPose(new Vector3(0.5f, 1.6f, 0));
        _user.Right.MoveTo(0, 1, 0).PointAt(new Vector3(0, 1, 5)).Stick(0, 1);
        // Read before the stick comes back, while the arc is still aiming; no arrival may have
        // been counted by then.
        var end = _user.Right.Arc.Hit!.Value.Point;
        Assert.InRange(end.Z, 3, 8);
        Assert.Equal(0, arrivals);

        _user.Right.Stick(0, 0);
        _user.Test.Frames();
        Near(end, _user.Area.Feet);
        Assert.Equal(1, arrivals);
    }

    [Theory]
    [InlineData("wall"), InlineData("hidden fence"), InlineData("provider"), InlineData("stick"), InlineData("ray")]
    public void Nobody_teleports_onto_a_wall_nor_through_one_nor_when_it_is_switched_off_while_aiming(string what)
    {
        Floor().SceneObject.Add<TeleportArea>();
        if (what == "hidden fence") Box(new Vector3(0, 1, 2), new Vector3(4, 4, 0.2f)).SceneObject.Layer = Layers.IgnoredByRays;
        // The wall is a teleport area itself, so it must be refused for its upright face and not
        // for want of a target.
        if (what == "wall") Box(new Vector3(0, 1, 2), new Vector3(4, 4, 0.2f)).SceneObject.Add<TeleportArea>();
        _user.Right.MoveTo(0, 1, 0).PointAt(new Vector3(0, 1, 5)).Stick(0, 1);
        // These switches come after the push and before the release, so the aim has already begun
        // when one of them goes off. In the wall and fence cases all three stay on.
        _user.Teleports.Enabled = what != "provider";
        _user.Right.Mode.Enabled = what != "stick";
        _user.Right.Arc.Enabled = what != "ray";
        _user.Right.Stick(0, 0);
        _user.Test.Frames(2);
        Near(default, _user.Area.Feet);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void What_one_hand_carries_does_not_stop_the_arc_of_the_other_but_a_lever_does(bool isCarried)
    {
        Floor().SceneObject.Add<TeleportArea>();
        // The can fills 0.85 to 1.15 m ahead at the height of the right hand, right in the way of
        // its arc. Being kinematic, it does not fall before the left hand takes it.
        var can = Box(new Vector3(0, 1, 1), new Vector3(0.3f));
        can.SceneObject.Add<RigidBody>().IsKinematic = true;
        if (isCarried) can.SceneObject.Add<GrabInteractable>();
        else can.SceneObject.Add<Interactable>();
        _user.Left.MoveTo(0, 1, 1).Grip();
        Assert.NotNull(_user.Left.Direct.Selected);

        _user.Right.MoveTo(0, 1, 0).PointAt(new Vector3(0, 1, 5)).Stick(0, 1).Stick(0, 0);
        _user.Test.Frames();
        Assert.Equal(isCarried, _user.Area.Feet.Z > 3);
    }

    [Theory]
    [InlineData(SnapVolumeInteraction.Collide, 3, 180)]
    [InlineData(SnapVolumeInteraction.Ignore, 0, 0)]
    public void A_snap_volume_bends_the_arc_to_its_anchor(SnapVolumeInteraction snaps, float ahead, float heading)
    {
        var anchor = new SceneObject("Anchor").Add<TeleportAnchor>(spot => spot.TurnsUser = true);
        anchor.Transform.SetPose(new Vector3(0, 0, 3), Rotation.FromAngles(0, 180, 0));
        // There is no floor, so the volume is all that the arc can meet. The hand aims at x = 0.3,
        // within the volume's half metre to each side; landing at x = 0 proves that the anchor
        // decides, not the point that was hit.
        var volume = Box(new Vector3(0, 1, 3), new Vector3(1, 2, 1), trigger: true).SceneObject.Add<SnapVolume>();
        volume.Transform.SetParent(anchor.Transform);
        (volume.Interactable, _user.Right.Arc.SnapVolumes) = (anchor, snaps);

        _user.Right.MoveTo(0.3f, 1, 0).PointAt(new Vector3(0.3f, 1, 5)).Stick(0, 1).Stick(0, 0);
        _user.Test.Frames();
        Near(new Vector3(0, 0, ahead), _user.Area.Feet);
        Assert.Equal(0, Rotation.Difference(heading, _user.Area.Heading), 0.1f);
    }

    [Fact]
    public void One_push_turns_one_step_on_the_spot_and_a_walk_follows_the_eyes_up_to_a_wall()
    {
        Floor();
        Box(new Vector3(3.5f, 1, 0), new Vector3(1, 2, 20));
        _user.Area.SceneObject.Add<CharacterController>(body => (body.Center, body.Radius) = (Vector3.UnitY, 0.25f));
        Headset.Current.Head.FedPose = new TrackedPose(new Vector3(0, 1.6f, 1));
        // The second call only holds the stick, so it adds no turn; after the release the next
        // push does. Two steps make 90 degrees, 45 each. The head is 1 m ahead of the rig's
        // origin, and the feet must stay below it.
        _user.Right.Stick(1, 0).Stick(1, 0).Stick(0, 0).Stick(1, 0);
        Assert.Equal(90, _user.Area.Heading, 0.1f);
        Near(new Vector3(0, 0, 1), _user.Area.Feet);

        _user.Left.Mode.SmoothMotion = true;
        _user.Left.Stick(0, 1);
        _user.Test.Seconds(3);
        // The wall is 1 m thick around x = 3.5, so its face is at 3.0; less the body's radius of
        // 0.25 that leaves 2.75.
        Near(new Vector3(2.75f, 0, 1), _user.Area.Feet, within: 0.1f);
    }

    [Fact]
    public void Gravity_brings_the_user_down_unless_it_is_switched_off()
    {
        Floor();
        _user.Area.PlaceFeet(new Vector3(0, 2, 0));
        _user.Area.SceneObject.Add<CharacterController>(body => body.Center = Vector3.UnitY);
        var gravity = _user.Area.SceneObject.Add<GravityProvider>(provider => provider.UsesGravity = false);
        _user.Test.Seconds(1);
        // Compared without tolerance: with gravity off, the feet may not sink at all.
        Assert.Equal(2, _user.Area.Feet.Y);
        gravity.UsesGravity = true;
        _user.Test.Seconds(1);
        Near(default, _user.Area.Feet, within: 0.1f);
    }
}
