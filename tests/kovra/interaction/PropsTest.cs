/*
 * Checks small scene props that work without a room: knob, dimmer, animation player, marker and
 * destroy effect. They run in a TestWorld set to a headset, whose clock moves only when a test
 * plays seconds or frames. The knob tests build a rig and a knob with AddKnob and then feed poses,
 * grip or keys to the right hand; Sweep carries that hand round the knob and leaves it gripping.
 * AddDoor is internal, so other tests in the assembly can use the same small state machine.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

/// <summary>What every client has for itself: knobs, animation players, markers and the destroy effect.</summary>
public sealed class PropsTest : IDisposable
{
    private readonly TestWorld _test = new(usual => usual with { Device = DeviceKind.Headset });

    /// <summary>
    /// The knob turns three times as far as the hand: 10 degrees give 30. A sweep of 50 would give
    /// 150 but stops at the limit of 90, RightOnly ignores a turn to the left, and a notch of 45
    /// rounds 30 up to 45.
    /// </summary>
    [Theory]
    [InlineData(10, XRZelkaKnob.RotationDirection.Both, 0, 30)]
    [InlineData(-10, XRZelkaKnob.RotationDirection.Both, 0, -30)]
    [InlineData(-10, XRZelkaKnob.RotationDirection.RightOnly, 0, 0)]
    [InlineData(50, XRZelkaKnob.RotationDirection.Both, 0, 90)]
    [InlineData(10, XRZelkaKnob.RotationDirection.Both, 45, 45)]
    public void A_knob_follows_a_hand_that_circles_it(float sweep, XRZelkaKnob.RotationDirection direction, float notch, float angle)
    {
        // The value 0.5 is the middle of the range, where the angle is 0, so the knob can turn
        // either way.
        var knob = AddKnob(value: 0.5f);
        knob.m_RotationDirection = direction;
        knob.m_AngleIncrement = notch;
        Sweep(sweep);
        Assert.Equal(angle, knob.ValueToRotation(), 0.1f);
        Near.Faces(0, angle, knob.Transform);
    }

    [Fact]
    public void A_knob_stays_in_the_hand_of_who_plays_a_headset_at_a_desk()
    {
        var knob = AddKnob(value: 0.5f);
        var hand = Headset.Current.Right;
        hand.FedPose = new TrackedPose(knob.Transform.Position, Quaternion.Identity);
        _test.Frames(2);
        Input.State.FeedKey(Key.G, true);
        // The key is let go at once, so the knob is still selected half a second later only if the
        // press toggles the grip and needn't be held.
        Input.State.FeedKey(Key.G, false);
        _test.Seconds(0.5f);
        Assert.True(knob.IsSelected);
    }

    [Fact]
    public void A_knob_tells_of_each_limit_once_and_a_reset_takes_it_out_of_the_hand()
    {
        var knob = AddKnob(value: 0.25f);
        var told = new List<string>();
        knob.onValueBelowThreshold.AddListener(() => told.Add("low"));
        knob.onReachedMax.AddListener(() => told.Add("max"));
        // From 0.25 a sweep of 60 degrees goes well past the upper end. The hand then rests there
        // for 1.5 seconds, yet "max" may be told only once.
        Sweep(60);
        Assert.Equal(["low", "max"], told);

        // Sweep has left the hand gripping, so the reset has to end the selection itself, or the
        // hand could turn the knob away from 0.25 again. Being back at a low value is told anew,
        // as events are not suppressed.
        knob.ResetToInitialState(suppressEvents: false);
        _test.Seconds(1);
        Assert.Equal(["low", "max", "low"], told);
        Assert.Equal((0.25f, false), (knob.Value, knob.IsSelected));
    }

    [Fact]
    public void A_dimmer_follows_its_level_whoever_sets_it()
    {
        var lamp = new SceneObject("Lamp").Add<Light>(light => light.Intensity = 4);
        var dimmer = lamp.SceneObject.Add<Dimmer>(dimmer => (dimmer.light, dimmer.level) = (lamp, 0.5f));
        Assert.Equal(2, lamp.Intensity);
        // The level scales the lamp's first intensity of 4, so 0.25 gives 1. Scaling the current 2
        // would give 0.5.
        dimmer.level = 0.25f;
        Assert.Equal((1, true), (lamp.Intensity, lamp.Enabled));
        dimmer.Dim(0);
        Assert.False(lamp.Enabled);
    }

    [Fact]
    public void An_animation_player_takes_no_trigger_until_its_animation_is_over_or_reset()
    {
        var animator = AddDoor(new SceneObject("Door"));
        var player = animator.SceneObject.Add<AnimationPlayer>();
        player.SwitchAnimation("Open");
        _test.Seconds(0.8f);
        // At 0.8 seconds the one-second clip is still running, so "Close" must be refused. At 1.2
        // the state is still "Opening", which shows that the trigger was not kept for later
        // either, and the lock is gone.
        player.SwitchAnimation("Close");
        _test.Seconds(0.4f);
        Assert.Equal(("Opening", false), (animator.StateOf()!.Name, player.isLocked));

        player.SwitchAnimation("Open");
        player.ResetToIdle();
        _test.Seconds(0.1f);
        Assert.Equal(("Closed", false), (animator.StateOf()!.Name, player.isLocked));
    }

    [Fact]
    public void A_marker_bobs_above_its_point_while_it_is_shown()
    {
        var marker = new SceneObject("Marker").Transform;
        var highlighter = new SceneObject("Guide").Add<Highlighter>(guide => guide.highlight = marker);
        _test.Seconds(0.1f);
        Assert.False(marker.SceneObject.Active);
        highlighter.Show(1, 2, 3);
        // Subtracts the 0.1 seconds already played, so the world has run for π/4 seconds when the
        // height is read: 0.65 above the point's 2.
        _test.Seconds(MathF.PI / 4 - 0.1f);
        Assert.True(marker.SceneObject.Active);
        Near.Equal(new Vector3(1, 2.65f, 3), marker.Position);
    }

    /// <summary>
    /// The effect lasts for its duration plus the longest lifetime of a particle: 1 + 2.5 = 3.5 and
    /// 5 + 2.5 = 7.5. It is looked for 0.1 seconds before that time and again 0.1 after it.
    /// </summary>
    [Theory]
    [InlineData(1, 3.5f)]
    [InlineData(5, 7.5f)]
    public void The_destroy_effect_lives_as_long_as_its_longest_particles(float duration, float seconds)
    {
        var plan = new ObjectPlan("Puff");
        // The particles sit on a child, so the lifetime has to be found below the root of the
        // effect.
        new ObjectPlan("Sparks", plan).Add<ParticleSystem>()
            .Set(nameof(ParticleSystem.Duration), duration)
            .Set(nameof(ParticleSystem.Lifetime), new Between(1, 2.5f));
        ObjectDestroyVfx.Register(new Template(plan));
        // Registering null must not remove the template just registered, or Play would have
        // nothing to show.
        ObjectDestroyVfx.Register(null);
        ObjectDestroyVfx.Play(default, Quaternion.Identity);
        _test.Seconds(seconds - 0.1f);
        Assert.NotNull(Search.ByName("Puff"));
        _test.Seconds(0.2f);
        Assert.Null(Search.ByName("Puff"));
    }

    public void Dispose() => _test.Dispose();

    /// <summary>"Open" leads from "Closed" to "Opening", which takes a second, and "Close" back.</summary>
    internal static Animator AddDoor(SceneObject door) => door.Add<Animator>(animator =>
    {
        var clip = new AnimationClip("Opening") { Length = 1 };
        animator.Parameters.Add(new() { Name = "Open", Kind = ParameterKind.Trigger });
        animator.Parameters.Add(new() { Name = "Close", Kind = ParameterKind.Trigger });
        animator.States.Add(new() { Name = "Closed", Ways = { new() { To = "Opening", When = "Open" } } });
        // This state is given no name of its own and goes by that of its clip, which is how
        // "Opening" above finds it.
        animator.States.Add(new() { Clip = clip, Ways = { new() { To = "Closed", When = "Close" } } });
    });

    private static XRZelkaKnob AddKnob(float value)
    {
        Resources.Shipped.Load<Template>("Headset Rig")!.Instantiate();
        return new SceneObject("Knob").Add<SphereCollider>().SceneObject.Add<XRZelkaKnob>(knob => knob.m_Value = value);
    }

    private void Sweep(float degrees)
    {
        var hand = Headset.Current.Right;
        hand.FedPose = new TrackedPose(Vector3.UnitZ / 10);
        _test.Seconds(0.1f);
        hand.FedGrip = 1;
        _test.Seconds(0.1f);
        // Ten steps lead to the full angle. The bound is 1.05 because adding 0.1f ten times ends
        // slightly above 1, and a bound of 1 would lose the last step.
        for (var share = 0.1f; share < 1.05f; share += 0.1f)
        {
            hand.FedPose = new TrackedPose(Vector3.Transform(Vector3.UnitZ / 10, Rotation.FromAngles(0, degrees * share, 0)));
            _test.Seconds(0.02f);
        }
        _test.Seconds(1.5f);
    }
}
