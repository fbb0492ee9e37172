/*
 * Plays scripted cameras in a small test world and checks where they stand, where they look and
 * which of them is enabled. The helpers at the end build the scene, then a test lets frames or
 * seconds pass before it looks. xUnit makes a new instance for each test, so the world in the
 * field is not carried over from one to the next.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class CameraShotsTest : IDisposable
{
    private readonly TestWorld _test = new();

    [Fact]
    public void An_arc_swings_round_its_pivot_and_keeps_it_in_view()
    {
        var arc = new SceneObject("Arc").Add<CinematicArcCamera>(shot => shot.playOnStart = false);
        _test.Frames();
        arc.SetProgress(0.5f);
        // The middle of the swing is 8 m from the pivot and 2 m above it. The pivot is the origin,
        // so the view runs along the negated position.
        Near(new(0, 2, 8), arc.Transform.Position);
        Near(Vector3.Normalize(new(0, -2, -8)), arc.Transform.Forward);
        arc.playMode = CinematicArcCamera.PlayMode.Once;
        var ends = 0;
        arc.Finished += () => ends++;
        arc.Play();
        _test.Seconds(7);
        Assert.Equal((1, false), (ends, arc.IsPlaying));
        Near(new(8 * MathF.Sin(35 * Rotation.ToRadians), 2, 8 * MathF.Cos(35 * Rotation.ToRadians)), arc.Transform.Position);
    }

    [Fact]
    public void A_walkthrough_passes_its_places_and_needs_all_of_them()
    {
        var places = new[] { new Vector3(0, 1, 0), new(2, 1, 5), new(-3, 1, 8) };
        var walk = new SceneObject("Walk").Add<WalkthroughCamera>(shot =>
            (shot.waypoints, shot.playOnStart) = ([.. places.Select(place => Place(place))], false));
        _test.Frames();
        walk.SetProgress(0.5f);
        // The legs are 4.47 m and 5.83 m long, so half of the way by length would lie beyond the
        // second place. Progress gives both legs an equal share instead.
        Near(places[1], walk.Transform.Position);
        walk.SetProgress(1);
        Near(places[2], walk.Transform.Position);
        Assert.True(walk.Transform.Forward.X < 0, "It looks back at the end.");

        walk.waypoints[1].SceneObject.DestroyNow();
        walk.Play();
        Assert.False(walk.CanPlay || walk.IsPlaying);
    }

    [Fact]
    public void A_sequence_cuts_from_shot_to_shot_and_can_be_played_again()
    {
        var (first, second) = (Shot("First", 1), Shot("Second", 20));
        var film = Film(first, second);
        film.shots[1].maxDuration = 0.5f;
        var cuts = new List<string>();
        film.ShotStarted += (_, camera) => cuts.Add(camera.Name);
        film.SequenceFinished += () => cuts.Add("end");
        for (var round = 0; round < 2; round++)
        {
            film.Play();
            // In the second round the second camera is still on from the first, so Play has to
            // switch it off. The first shot begins with a later frame.
            Assert.False(first.Enabled || second.Enabled || film.IsRunning);
            _test.Seconds(0.5f);
            Assert.Equal((true, false, 0), (first.Enabled, second.Enabled, film.CurrentShotIndex));
            // Now 1.3 s have passed and the first shot, 1 s long, is over. The second is cut after
            // 0.5 s of its 20, so the check at 1.8 s finds nothing running.
            _test.Seconds(0.8f);
            Assert.Equal((false, true, 1), (first.Enabled, second.Enabled, film.CurrentShotIndex));
            _test.Seconds(0.5f);
            Assert.Equal((false, true, -1), (film.IsRunning, second.Enabled, film.CurrentShotIndex));
        }
        Assert.Equal(["First", "Second", "end", "First", "Second", "end"], cuts);

        film.Play();
        _test.Seconds(0.2f);
        film.SkipToNext();
        _test.Frames(2);
        Assert.Equal(1, film.CurrentShotIndex);
        film.Stop();
        Assert.True(second.Enabled);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_camera_that_is_removed_does_not_hold_up_the_sequence(bool atItsStart)
    {
        // Both shots last 20 s, so within these few frames just the removal can bring on the
        // second one.
        var (first, second) = (Shot("First", 20), Shot("Second", 20));
        var film = Film(first, second);
        film.ShotStarted += (index, camera) =>
        {
            if (atItsStart && index == 0) camera.SceneObject.DestroyNow();
        };
        film.Play();
        _test.Seconds(0.2f);
        if (!atItsStart) first.SceneObject.DestroyNow();
        _test.Frames(2);
        Assert.Equal((1, true), (film.CurrentShotIndex, second.Enabled));
    }

    [Fact]
    public void Shots_that_last_no_time_do_not_hold_the_frame()
    {
        var film = Film(Shot("Only", 5));
        film.loopSequence = true;
        // This is shorter than a frame, and it loops. A sequencer that went on without waiting for
        // the next frame would never return from this one.
        film.shots[0].maxDuration = 0.001f;
        film.Play();
        _test.Frames(10);
        film.shots[0].camera = null;
        _test.Frames(10);
        Assert.True(film.IsRunning);
    }

    public void Dispose() => _test.Dispose();

    private static Camera Shot(string name, float seconds)
    {
        var camera = new SceneObject(name).Add<Camera>();
        // The arc beside the camera gives the shot its length, unless maxDuration ends it sooner.
        camera.SceneObject.Add<CinematicArcCamera>(arc => arc.duration = seconds);
        return camera;
    }

    private static CinematicCameraSequencer Film(params Camera[] cameras) =>
        new SceneObject("Film").Add<CinematicCameraSequencer>(film =>
        {
            (film.playOnStart, film.startDelay) = (false, 0);
            film.shots = [.. cameras.Select(camera => new CinematicCameraSequencer.Shot { camera = camera })];
        });

    private static Transform Place(Vector3 place)
    {
        var thing = new SceneObject("Place").Transform;
        thing.Position = place;
        return thing;
    }

    private static void Near(Vector3 expected, Vector3 found) =>
        Assert.True(Vector3.Distance(expected, found) < 0.01f, $"{found} is not {expected}.");
}
