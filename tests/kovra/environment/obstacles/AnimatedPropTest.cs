using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Rides;

public class AnimatedPropTest
{
    private static readonly Vector3 Place = new(3, 0, 5);

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_prop_stays_where_the_scene_has_put_it_wherever_its_clip_was_recorded(bool isDecoration)
    {
        using var room = new TestRoom(() =>
        {
            var prop = AddAnimated("Prop", Place);
            if (isDecoration) prop.Add<Rnd_Animation>(one => one.useRandomStartDelay = false);
            else AnimatorSpawnAnchor.Ensure(prop);
        });
        var prop = room.EnterDesktop().Find<Animator>("Prop").Transform;
        var farthest = 0f;
        for (var frame = 0; frame < 150; frame++)
        {
            room.Frames();
            Assert.InRange(prop.Position.X - Place.X, -0.01f, 1.01f);
            farthest = Math.Max(farthest, prop.Position.X - Place.X);
        }
        Assert.True(farthest > 0.9f);
    }

    [Fact]
    public void Animators_rest_far_from_the_user_and_wake_when_they_come_near()
    {
        using var room = new TestRoom(() =>
        {
            AddAnimated("Bar", Place).Add<RotationScript>();
            AddAnimated("Prop", Place).Add<Rnd_Animation>();
        });
        var mina = room.EnterDesktop();
        mina.Do(() => MobileQualityManager.Apply(MobileQualityManager.Tier.Best));
        // On from 32 m, off from 50 m; between the two it stays as it was.
        foreach (var (metres, isOn) in ((float, bool)[])[(5, true), (40, true), (60, false), (40, false), (30, true)])
        {
            mina.Put(Place + Vector3.UnitX * metres);
            Assert.Equal(isOn, mina.Find<Animator>("Bar").Enabled);
            Assert.True(mina.Find<Animator>("Prop").Enabled);
        }

        // As a script would.
        mina.Find<Animator>("Bar").Enabled = false;
        room.Seconds(1);
        Assert.False(mina.Find<Animator>("Bar").Enabled);
    }

    /// <summary>Its clip begins three metres to the side, and goes on by another one.</summary>
    private static SceneObject AddAnimated(string name, Vector3 place)
    {
        var prop = new SceneObject(name);
        prop.Transform.Position = place;
        prop.Add<Animator>(animator => animator.States.Add(new()
        {
            Name = "Walk",
            Clip = new AnimationClip("Walk", new AnimationTrack("", Moves.Position, [0, 2], [new(3, 0, 0, 0), new(4, 0, 0, 0)])),
        }));
        return prop;
    }
}
