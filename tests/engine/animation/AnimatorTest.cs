/*
 * Drives an Animator on a Puppet through parameters and reads the result back as the current state
 * and the reach of the arm. Waving builds the same three-state machine for the tests, which set
 * parameters or call Play and then let time pass with Frames or Advance. A frame lasts 0.02
 * seconds, so 50 frames play a one-second clip. Parameters act only when the animator next
 * advances, so a frame has to pass before the state is checked.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Animation;

public sealed class AnimatorTest : IDisposable
{
    private readonly TestWorld _test = new();
    private readonly Puppet _puppet = new();
    public void Dispose() => _test.Dispose();

    /// <summary>Rests at 0; "Wave" goes to 10 and back to rest by itself; "Walk" while the speed is above 0.1.</summary>
    private Animator Waving() => _puppet.Body.Add<Animator>(animator =>
    {
        animator.Parameters.AddRange([new() { Name = "Wave" }, new() { Name = "Speed", Kind = ParameterKind.Float }]);
        animator.States.AddRange(
        [
            new()
            {
                Name = "Rest",
                Clip = Puppet.Reaching("Rest", 0, 0),
                Loop = true,
                Ways = { new() { To = "Walk", When = "Speed > 0.1", Fade = 0.2f } },
            },
            new() { Name = "Waving", Clip = Puppet.Reaching("Waving", 0, 10), Ways = { new() { To = "Rest", AtEnd = true } } },
            new()
            {
                Name = "Walk",
                Clip = Puppet.Reaching("Walk", 5, 5),
                Loop = true,
                Ways = { new() { To = "Rest", When = "Speed <= 0.1" } },
            },
        ]);
        // Belongs to no single state, so "Wave" can interrupt "Walk" as well as "Rest".
        animator.FromAnywhere.Add(new() { To = "Waving", When = "Wave" });
    });

    [Fact]
    public void Triggers_and_numbers_lead_from_state_to_state()
    {
        var animator = Waving();
        _test.Frames();
        Assert.Equal("Rest", animator.StateOf()!.Name);

        animator.SetTrigger("Wave");
        _test.Frames();
        // Taking the way has used up the trigger; were it still set, it would lead into "Waving"
        // again.
        Assert.Equal(("Waving", 1, false), (animator.StateOf()!.Name, animator.StateOf()!.Length, animator.GetBool("Wave")));
        _test.Frames(25);
        // The frame that took the trigger showed the clip at 0, so 25 more frames reach 0.5
        // seconds and half of 10.
        Assert.Equal((5, 0.5f), (MathF.Round(_puppet.Reach, 3), MathF.Round(animator.PlaceInState(), 3)));
        _test.Frames(25);
        Assert.Equal(("Rest", 0), (animator.StateOf()!.Name, _puppet.Reach));

        animator.SetFloat("Speed", 0.2f);
        // The first frame starts the fade at weight 0 and five more cover 0.1 of its 0.2 seconds:
        // half way from 0 to 5 is 2.5.
        _test.Frames(6);
        Assert.Equal(("Walk", true, 2.5f), (animator.StateOf()!.Name, animator.IsFading(), MathF.Round(_puppet.Reach, 3)));
        _test.Frames(5);
        Assert.Equal((5, false), (_puppet.Reach, animator.IsFading()));
    }

    [Fact]
    public void It_can_be_put_anywhere_at_once_and_back_to_the_beginning()
    {
        var animator = Waving();
        _test.Frames();
        _puppet.Body.Transform.Position = Vector3.UnitY;
        // At speed 0 frames add no time, so the pose at 0.3 has to hold through the five frames
        // below.
        animator.Speed = 0;
        Assert.True(animator.Play(new NameHash("Waving").Value, 0.3f));
        // Play only chooses the state; advancing by 0 puts its pose on the arm without moving
        // time.
        animator.Advance(0);
        Assert.Equal(3, _puppet.Reach, 3);
        _test.Frames(5);
        Assert.Equal(3, _puppet.Reach, 3);

        animator.SetFloat("Speed", 1);
        animator.SetTrigger("Wave");
        // Clears the parameters and returns to "Rest", but leaves alone the body's own position,
        // which no clip moves.
        animator.Rebind();
        Assert.Equal((0, false), (animator.GetFloat("Speed"), animator.GetBool("Wave")));
        animator.Advance(0);
        Assert.Equal(("Rest", 0, Vector3.UnitY), (animator.StateOf()!.Name, _puppet.Reach, _puppet.Body.Transform.Position));
        Assert.False(animator.Play(12345));
    }

    [Fact]
    public void Layers_play_side_by_side_and_a_state_can_follow_a_number()
    {
        var hand = new SceneObject("Hand", _puppet.Body.Transform).Transform;
        var animator = Waving();
        animator.Parameters.Add(new() { Name = "Grip", Kind = ParameterKind.Float });
        // "Grip" is a share of the clip and not seconds: 0.25 of 2 seconds is 0.5 seconds, where
        // the scale has gone from 1 to 0.75.
        var fist = new AnimationClip("Fist", new AnimationTrack("Hand", Moves.Scale, [0, 2], [Vector4.One, Vector4.Zero]));
        animator.States.Add(new() { Name = "Fist", Layer = 1, Follows = "Grip", Clip = fist });
        animator.SetFloat("Grip", 0.25f);
        animator.SetTrigger("Wave");
        _test.Frames(26);
        Assert.Equal((5, 0.75f), (MathF.Round(_puppet.Reach, 3), hand.LocalScale.X));
    }

    [Fact]
    public void A_misspelt_name_is_told_once_with_the_right_one()
    {
        var told = new List<string>();
        void Listen(LogLevel level, string text) => told.Add(text);
        Log.Written += Listen;
        var animator = Waving();
        for (var i = 0; i < 3; i++) animator.SetFloat("Sped", i);
        // A bare number has no spelling to compare, and Assert.Single shows that it adds no
        // message.
        animator.SetFloat(12345, 1);
        Log.Written -= Listen;
        Assert.Equal("Body (Animator) has no parameter \"Sped\". Did you mean \"Speed\"?", Assert.Single(told));
    }

    /// <summary>
    /// The numbers are written out because string.GetHashCode differs from one process to the next
    /// and could not be stored or compared.
    /// </summary>
    [Theory]
    [InlineData("", -2128831035)]
    [InlineData("a", -468965076)]
    [InlineData("foobar", -1080231576)]
    public void Names_have_the_same_number_everywhere(string name, int number) => Assert.Equal(number, new NameHash(name).Value);
}
