/*
 * Checks that animated props keep to their place in the scene, rest when the user is far away and
 * obey a script that disables them. AddAnimated gives each prop the same looping clip, and the
 * tests add the component whose behaviour they are after. Movement is judged by comparing
 * positions some frames apart, so a check also moves the room on in time.
 */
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
            // The clip runs from x = 3 to x = 4, so the prop may be 0 to 1 m from its place. Were
            // the clip added to the place as it is, the first frame would already be 3 m off.
            Assert.InRange(prop.Position.X - Place.X, -0.01f, 1.01f);
            farthest = Math.Max(farthest, prop.Position.X - Place.X);
        }
        // Without this a prop that never moved would pass as well.
        Assert.True(farthest > 0.9f);
    }

    [Fact]
    public void Animators_rest_far_from_the_user_and_wake_when_they_come_near()
    {
        using var room = new TestRoom(() =>
        {
            AddAnimated("Bar", Place).Add<RotationScript>();
            AddAnimated("Prop", Place).Add<Rnd_Animation>(prop => prop.useRandomStartDelay = false);
        });
        var mina = room.EnterDesktop();
        mina.Do(() => MobileQualityManager.Apply(MobileQualityManager.Tier.Best));
        // On from 32 m, off from 50 m; between the two it stays as it was.
        foreach (var (metres, isOn) in ((float, bool)[])[(5, true), (40, true), (60, false), (40, false), (30, true)])
        {
            // The order of the distances matters: 40 m comes once after 5, where the bar is still
            // on, and once after 60, where it is still off.
            mina.Put(Place + Vector3.UnitX * metres);
            Assert.Equal(isOn, IsMoving(room, mina.Find<Animator>("Bar")));
            // The decoration stands at the same place and keeps moving even at 60 m.
            Assert.True(IsMoving(room, mina.Find<Animator>("Prop")));
        }
    }

    [Theory]
    [InlineData("Hammer", 5)]
    [InlineData("Bar", 5)]
    [InlineData("Bar", 60)]
    [InlineData("Prop", 5)]
    public void A_script_stops_whatever_moves_for_those_near_by_for_those_far_away_and_for_latecomers(string name, float metres)
    {
        using var room = new TestRoom(() =>
        {
            var thing = AddAnimated(name, Place);
            if (name == "Hammer") AnimatorSpawnAnchor.Ensure(thing);
            else if (name == "Bar") thing.Add<RotationScript>(script => script.rotationSpeed = 0);
            else thing.Add<Rnd_Animation>();
        });
        var jonas = room.EnterDesktop("Jonas");
        jonas.Put(Place + Vector3.UnitX * metres);
        room.Seconds(2);
        // Mina enters after two seconds of animation, so she is the latecomer, while Jonas has
        // been there from the start.
        var mina = room.EnterDesktop();
        foreach (var person in (Person[])[jonas, mina])
        {
            var thing = person.Find<Animator>(name);
            thing.Enabled = false;
            room.Frames();
            var place = thing.Transform.Position;
            // Coming near would wake an animator that merely rests. One that a script has disabled
            // must stay where it is.
            person.Put(Place + Vector3.UnitX * 5);
            room.Seconds(2);
            Near.Equal(place, thing.Transform.Position);
            if (name != "Bar") Assert.InRange(place.X - Place.X, -0.01f, 1.01f);

            thing.Enabled = true;
            room.Frames();
            Assert.True(IsMoving(room, thing));
        }
    }

    /// <summary>
    /// Lets five frames pass and takes the smallest difference as movement. An animator that was
    /// enabled just now needs a frame before this call.
    /// </summary>
    private static bool IsMoving(TestRoom room, Animator thing)
    {
        var before = thing.Transform.Position;
        room.Frames(5);
        return thing.Transform.Position != before;
    }

    /// <summary>Its clip begins three metres to the side, and goes on by another one.</summary>
    private static SceneObject AddAnimated(string name, Vector3 place)
    {
        var prop = new SceneObject(name);
        prop.Transform.Position = place;
        prop.Add<Animator>(animator => animator.States.Add(new()
        {
            Name = "Walk",
            Loop = true,
            Clip = new AnimationClip("Walk", new AnimationTrack("", Moves.Position, [0, 2], [new(3, 0, 0, 0), new(4, 0, 0, 0)])),
        }));
        return prop;
    }
}
