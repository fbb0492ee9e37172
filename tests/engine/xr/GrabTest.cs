/*
 * Lets a simulated user with two hands grab a plank and checks where it goes, who holds it and
 * which events are raised. The constructor makes a plank 1 wide and 0.1 thick with its middle at
 * (0, 1, 1), without gravity, so that it does not fall when let go. The tests chain MoveTo,
 * PointAt, Grip and Stick on a hand and often check at once; Test.Frames is added where something
 * needs more frames to happen. A grip stays closed until Grip(false), and only a fresh closing
 * takes a thing.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Xr;

public sealed class GrabTest : IDisposable
{
    private readonly Wearer _user = new();
    private readonly GrabInteractable _plank;
    private readonly RigidBody _body;

    public GrabTest()
    {
        var plank = Box(new Vector3(0, 1, 1), new Vector3(1, 0.1f, 0.1f)).SceneObject;
        _body = plank.Add<RigidBody>(body => body.UsesGravity = false);
        _plank = plank.Add<GrabInteractable>();
    }

    public void Dispose() => _user.Dispose();

    [Fact]
    public void Two_hands_carry_turn_and_stretch_a_thing_and_it_stays_with_the_one_that_holds_on()
    {
        _plank.SceneObject.Add<GrabScaler>(scaler => scaler.MaximumRatio = 1.5f);
        _user.Left.MoveTo(-0.4f, 1, 1).Grip();
        _user.Right.MoveTo(0.4f, 1, 1).Grip();
        Assert.Equal([_user.Left.Direct, _user.Right.Direct], _plank.Selectors);

        // The hands go from 0.8 apart to 1 apart, hence the scale of 1.25. The plank sits midway
        // between them, and its right side follows the line from left to right hand, now upwards.
        _user.Left.MoveTo(0, 1, 1);
        _user.Right.MoveTo(0, 2, 1);
        Near(new Vector3(0, 1.5f, 1), _plank.Transform.Position);
        Near(Vector3.UnitY, _plank.Transform.Right);
        Near(new Vector3(1.25f), _plank.Transform.LocalScale);
        // 2 apart would give 2.5; MaximumRatio stops it at 1.5.
        _user.Right.MoveTo(0, 3, 1);
        Near(new Vector3(1.5f), _plank.Transform.LocalScale);

        // Letting go with one hand must not make it jump: it keeps its place and from then on its
        // distance to the other hand.
        _user.Left.Grip(false);
        Assert.True(_plank.IsSelected && _body.IsKinematic);
        Near(new Vector3(0, 2, 1), _plank.Transform.Position);
        _user.Right.MoveTo(1, 3, 1);
        Near(new Vector3(1, 2, 1), _plank.Transform.Position);
        _user.Right.Grip(false);
        Assert.False(_plank.IsSelected || _body.IsKinematic);
    }

    [Fact]
    public void At_the_end_of_two_rays_it_grows_where_it_is()
    {
        _plank.SceneObject.Add<GrabScaler>();
        _user.Left.MoveTo(-0.4f, 1, 0).PointAt(_plank.Transform.Position).Grip();
        _user.Right.MoveTo(0.4f, 1, 0).PointAt(_plank.Transform.Position).Grip();
        var place = _plank.Transform.Position;
        _user.Left.MoveTo(-0.6f, 1, 0);
        _user.Right.MoveTo(0.6f, 1, 0);
        Near(new Vector3(1.5f), _plank.Transform.LocalScale);
        Near(place, _plank.Transform.Position);
    }

    [Fact]
    public void What_a_ray_takes_from_afar_comes_to_the_hand_and_is_not_thrown_at_the_user_by_a_short_press()
    {
        _plank.Transform.Position = new Vector3(0, 1, 6);
        _user.Right.MoveTo(0, 1, 0).PointAt(_plank.Transform.Position).Grip();
        _user.Test.Frames(3);
        // Let go after 3 frames, when it has come from afar towards the hand; that motion must not
        // become a throw.
        _user.Right.Grip(false);
        _user.Test.Frames();
        Near(Vector3.Zero, _body.Velocity);

        _user.Right.PointAt(_plank.Transform.Position).Grip();
        _user.Test.Frames(60);
        // Half its length from the hand, and a little more.
        Near(new Vector3(0, 1, 0.75f), _plank.Transform.Position, within: 0.05f);
    }

    [Fact]
    public void The_stick_leaves_a_thing_where_it_is_whose_middle_is_out_of_the_rays_reach()
    {
        // 30 wide around z = 20, so the ray meets its near side at 5 while the middle is far
        // behind.
        var hall = Box(new Vector3(0, 1, 20), new Vector3(30));
        hall.SceneObject.Add<GrabInteractable>();
        // It stands at z = 1, in the way of the ray.
        _plank.SceneObject.Destroy();
        _user.Right.MoveTo(0, 1, 0).PointAt(hall.Transform.Position).Grip().Stick(0, 1);
        _user.Test.Frames(10);
        Near(new Vector3(0, 1, 20), hall.Transform.Position);
    }

    [Theory]
    [InlineData(true, 3)]
    [InlineData(false, 0)]
    public void A_thing_flies_on_with_the_speed_of_the_hand_and_not_of_a_teleport(bool throws, float speed)
    {
        _plank.ThrowsOnRelease = throws;
        _user.Right.MoveTo(0, 1, 1).Grip();
        for (var frame = 1; frame <= 20; frame++)
        {
            if (frame == 15) _user.Teleports.Request(new Vector3(30, 0, 0), heading: 90);
            _user.Right.MoveTo(0, 1, 1 + frame * 0.04f);
        }
        Near(new Vector3(0, 0, 2), _user.Right.Device.Velocity);
        _user.Right.Grip(false);
        _user.Test.Frames();
        // The hand moves 2 a second along its own z, which the turn by 90 degrees makes the
        // world's x; the expected 3 is 1.5 times that. Had the jump of 30 counted as movement, the
        // speed would be far higher.
        Near(new Vector3(speed, 0, 0), _body.Velocity, within: 0.05f);
    }

    [Fact]
    public void A_ray_takes_what_no_wall_hides_and_an_attach_point_brings_it_to_the_hand()
    {
        _plank.AttachPoint = new SceneObject("Handle", _plank.Transform).Transform;
        _plank.AttachPoint.LocalPosition = new Vector3(0.5f, 0, 0);
        // Stands between the hand at z = 0 and the plank at 1; once it is a trigger it no longer
        // hides the plank.
        var wall = Box(new Vector3(0, 1, 0.5f), new Vector3(2, 2, 0.1f));
        _user.Right.MoveTo(0, 1, 0).PointAt(_plank.Transform.Position).Grip();
        Assert.False(_plank.IsHovered);

        wall.IsTrigger = true;
        _user.Test.Frames();
        Assert.True(_plank is { IsHovered: true, IsSelected: false }, "A grip that was closed before takes nothing.");
        _user.Right.Grip(false).Grip();
        Near(new Vector3(0, 1, 0), _plank.AttachPoint.Position);
    }

    [Fact]
    public void Listeners_hear_in_their_order_and_one_may_refuse_the_grab()
    {
        var heard = new List<string>();
        _plank.HoverEntered.AddListener(_ => heard.Add("hover"));
        _plank.SelectEntered.AddListener(_ => heard.Add("first"));
        // Ends the grab from within its own event, so "first" is already written when the
        // cancelled exit follows.
        _plank.SelectEntered.AddListener(happened => happened.Manager.EndSelection(happened.Interactor));
        _plank.SelectExited.AddListener(happened => heard.Add($"cancelled {happened.IsCancelled}"));
        _plank.HoverExited.AddListener(_ => heard.Add("left"));

        // The move to 1.05 keeps the closed hand at the plank: a second "first" would mean that it
        // was taken again.
        _user.Right.MoveTo(0, 1, 1).Grip().MoveTo(0, 1.05f, 1).MoveTo(0, 2, 1);
        Assert.Equal(["hover", "first", "cancelled True", "left"], heard);
        Near(new Vector3(0, 1, 1), _plank.Transform.Position);
        Assert.False(_body.IsKinematic);
    }

    [Theory]
    [InlineData("thing off"), InlineData("thing gone")]
    [InlineData("hand off"), InlineData("hand lost"), InlineData("layers"), InlineData("manager")]
    public void A_hold_is_cancelled_once_when_its_ground_goes(string what)
    {
        var exits = new List<bool>();
        _plank.SelectExited.AddListener(happened => exits.Add(happened.IsCancelled));
        _user.Right.MoveTo(0, 1, 1).Grip();
        switch (what)
        {
            case "thing off": _plank.Enabled = false; break;
            case "thing gone": _plank.SceneObject.DestroyNow(); break;
            case "hand off": _user.Right.Direct.Enabled = false; break;
            case "hand lost": _user.Right.Device.FedIsTracked = false; break;
            case "layers": _plank.Layers = InteractionLayers.MaskOf("Teleport"); break;
            case "manager": _plank.Manager = new SceneObject("Other").Add<InteractionManager>(); break;
        }
        // The grip is still closed, and a second exit would show up in these frames.
        _user.Test.Frames(2);
        Assert.Equal([true], exits);
        Assert.Null(_user.Right.Direct.Hovered);
    }

    [Fact]
    public void A_thing_for_one_hand_goes_over_to_the_second()
    {
        _plank.TakesSeveralHands = false;
        _user.Left.MoveTo(-0.4f, 1, 1).Grip();
        _user.Right.MoveTo(0.4f, 1, 1).Grip();
        // The left hand is still closed but must not take it back.
        Assert.Equal([_user.Right.Direct], _plank.Selectors);
    }

    [Fact]
    public void Carrying_and_pointing_take_no_memory()
    {
        _user.Right.MoveTo(0, 1, 1).Grip();
        _user.Left.Stick(0, 1);
        // Whatever is set up on first use must be done before the counting starts.
        _user.Test.Frames(50);
        Allocations.AssertNone(() => _user.Test.Frames(50));
    }
}
