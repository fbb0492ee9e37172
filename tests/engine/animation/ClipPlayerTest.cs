/*
 * Plays clips on a Puppet by name and checks where the arm stands after a counted number of
 * frames. The constructor gives the tests a player with "Reach", which runs from 0 to 10 in one
 * second, and "Rest", which holds 4. With frames of 0.02 seconds, "Reach" moves the arm by 0.2 a
 * frame, and the expected numbers follow from that. Tests that need other targets, such as blend
 * shapes or a light, add their own clips before playing.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Animation;

public sealed class ClipPlayerTest : IDisposable
{
    private readonly TestWorld _test = new();
    private readonly Puppet _puppet = new();
    private readonly ClipPlayer _player;

    public ClipPlayerTest()
    {
        // Without this the player could start by itself, and the frame counts below would no
        // longer begin at Play.
        _player = _puppet.Body.Add<ClipPlayer>(player => player.PlaysAtStart = false);
        _player.Add(Puppet.Reaching("Reach", 0, 10));
        _player.Add(Puppet.Reaching("Rest", 4, 4));
    }

    public void Dispose() => _test.Dispose();

    [Fact]
    public void A_clip_ends_where_it_leads_and_leaves_everything_there()
    {
        var ended = 0;
        _player.Find("Reach")!.Ended.AddListener(() => ended++);
        _player.Play("Reach");
        _test.Frames(25);
        Assert.Equal(5, _puppet.Reach, 3);
        // 55 frames are 1.1 seconds, past the end: the arm stays at exactly 10 and the listener
        // has been called once.
        _test.Frames(30);
        Assert.Equal((10, false, 1), (_puppet.Reach, _player.IsPlaying, ended));
    }

    [Fact]
    public void A_loop_begins_again_at_its_own_speed()
    {
        (_player.Find("Reach")!.Loop, _player.Find("Reach")!.Speed) = (true, 2);
        _player.Play("Reach");
        _test.Frames(30);
        // 0.6 seconds at double speed are 1.2, which wraps to 0.2 and so to 2.
        Assert.Equal(2, _puppet.Reach, 2);
        _player.Find("Reach")!.Speed = -1;
        _test.Frames(5);
        // Backwards at normal speed, five frames lead from 0.2 to 0.1.
        Assert.Equal(1, _puppet.Reach, 2);
        _player.Time = 0.9f;
        _test.Frames();
        // The new time is a starting point: one frame at speed -1 leads from 0.9 to 0.88.
        Assert.Equal(8.8f, _puppet.Reach, 2);
    }

    [Fact]
    public void One_clip_fades_into_the_next()
    {
        _player.Find("Reach")!.Loop = true;
        _player.Play("Reach");
        _test.Frames(10);
        // "Reach" stands at 2 here and keeps running while it fades out, which is why it counts as
        // 3 half way.
        _player.Play("Rest", 0.2f);
        _test.Frames(5); // Half way: Reach stands at 3, Rest at 4.
        Assert.Equal(3.5f, _puppet.Reach, 2);
        _test.Frames(5);
        Assert.Equal(4, _puppet.Reach, 3);
    }

    [Fact]
    public void Clips_that_take_turns_faster_than_they_fade_do_not_pile_up()
    {
        var ended = 0;
        foreach (var clip in _player.Clips)
        {
            clip.Loop = true;
            clip.Ended.AddListener(() => ended++);
        }
        // The hundred frames take two seconds while a fade takes five frames, so a clip whose time
        // ran on through the changes would pass its end.
        for (var i = 0; i < 100; i++)
        {
            _player.Play(i % 2 == 0 ? "Reach" : "Rest", 0.1f);
            _test.Frames();
        }
        Assert.Equal(0, ended); // Each takes a second, and would come to its end long after it was seen.
    }

    [Fact]
    public void The_first_clip_fades_in_from_where_things_stand()
    {
        _puppet.Arm.LocalPosition = new Vector3(-4, 0, 0);
        _player.Find("Rest")!.Loop = true;
        for (var i = 0; i < 2; i++)
        {
            _player.Play("Rest", 0.2f);
            _test.Frames(5);
            // Half way between -4 and 4. In the second round a fade from the last pose shown,
            // instead of from where the arm was put, would give 4.
            Assert.Equal(0, _puppet.Reach, 3);
            _test.Frames(5);
            Assert.Equal(4, _puppet.Reach, 3);
            _player.Stop();
            _puppet.Arm.LocalPosition = new Vector3(-4, 0, 0);
        }
    }

    [Fact]
    public void Switched_off_it_is_frozen_and_can_still_show_a_pose()
    {
        _player.Play("Reach");
        _test.Frames(10);
        _player.Enabled = false;
        _test.Frames(10);
        // Time stands still too: after 0.2 seconds of playing, the frames while switched off add
        // nothing, and the next ten lead to 4.
        Assert.Equal(2, _puppet.Reach, 3);
        _player.Enabled = true;
        _test.Frames(10);
        Assert.Equal(4, _puppet.Reach, 3);

        _player.Enabled = false;
        _player.ShowPose("Reach", 0.7f);
        Assert.Equal(7, _puppet.Reach, 3);
        _player.Enabled = true;
        _test.Frames(10);
        // Showing a pose also ends the playing, or the arm would have moved on from 7 by now.
        Assert.Equal(7, _puppet.Reach, 3);
    }

    [Fact]
    public void Parts_are_found_by_name_where_they_were_packed_differently()
    {
        // The puppet has no "Armature" or "Shoulder"; only the last name of the path fits, and
        // that has to be enough.
        _player.Add(new AnimationClip("Turn",
            new AnimationTrack("Armature/Shoulder/Arm", Moves.Rotation, [0], [Rotation.FromAngles(0, 40, 0).AsVector4()])));
        _player.Play("Turn");
        _test.Frames();
        Assert.Equal(40, _puppet.Arm.Angles.Y, 3);
    }

    [Fact]
    public void Blend_shapes_follow_their_names_when_the_mesh_is_exchanged()
    {
        static Mesh Face(params string[] shapes) =>
            new() { Positions = [default], BlendShapes = [.. shapes.Select(shape => new BlendShape(shape, [Vector3.UnitY]))] };
        var face = _puppet.Arm.SceneObject.Add<SkinnedMeshRenderer>();
        face.Mesh = Face("smile", "frown");
        _player.Add(new AnimationClip("Smile",
            new AnimationTrack("Arm", Moves.BlendShape, [0, 1], [default, new Vector4(100, 0, 0, 0)], "smile")));
        _player.Play("Smile");
        _test.Frames(25);
        Assert.Equal([50, 0], face.Weights.Select(weight => MathF.Round(weight, 2)));
        // "smile" moves from index 0 to 1 in the middle of the clip. Its weight goes on to 60 at
        // the new index, and nothing of the 50 stays behind on "frown".
        face.Mesh = Face("frown", "smile");
        _test.Frames(5);
        Assert.Equal([0, 60], face.Weights.Select(weight => MathF.Round(weight, 2)));
    }

    [Fact]
    public void A_component_that_takes_the_place_of_a_removed_one_moves_as_that_did()
    {
        _player.Add(new AnimationClip("Glow",
            new AnimationTrack("Arm", Moves.Member, [0], [new Vector4(3, 0, 0, 0)], "Light.intensity")));
        // The second round has a new Light on the same object; a target remembered from the first
        // would be the destroyed one.
        for (var i = 0; i < 2; i++)
        {
            var light = _puppet.Arm.SceneObject.Add<Light>();
            _player.Play("Glow");
            _test.Frames();
            Assert.Equal(3, light.Intensity);
            light.DestroyNow();
        }
    }

    [Fact]
    public void Unseen_people_may_stand_still()
    {
        _puppet.Arm.SceneObject.Add<MeshRenderer>();
        _player.Play("Reach");
        _player.WhenOffScreen = OffScreen.OnlyTime;
        _test.Frames(20);
        Assert.Equal(0, _puppet.Reach);
        _player.WhenOffScreen = OffScreen.Sleep;
        _test.Frames(20);
        _player.WhenOffScreen = OffScreen.Animate;
        _test.Frames(5);
        // OnlyTime let 0.4 seconds pass without moving the arm and Sleep let none pass, so five
        // more frames make 0.5. Had Sleep counted time, it would be 9.
        Assert.Equal(5, _puppet.Reach, 3);
    }

    [Fact]
    public void Playing_needs_no_memory()
    {
        _player.Find("Reach")!.Loop = true;
        _player.Play("Reach");
        // Two rounds of the loop come first, so that what is set up once does not count as memory
        // used by playing.
        _test.Frames(100);
        Allocations.AssertNone(() => _test.Frames(50));
    }
}
