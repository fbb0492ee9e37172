/*
 * Tests what remains of objects, components and assets once they are destroyed, and what happens
 * when code that runs during the destruction interferes. Actor counts its ticks and its ends and
 * calls the actions a test has put into it, so a test can destroy, move or create objects from
 * inside a step. TestWorld moves time on by frames or seconds; DestroyNow takes effect at once,
 * while Destroy waits.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Scenes;

public sealed class DestructionTest : IDisposable
{
    private readonly TestWorld _test = new();

    public void Dispose() => _test.Dispose();

    private interface ICounts
    {
        int Ticks { get; }
    }

    private sealed class Actor : Behaviour, ICounts
    {
        public Action? WhenTicking, WhenDisabled, WhenDestroyed;
        public int Ends;
        public int Ticks { get; private set; }

        protected override void Tick()
        {
            Ticks++;
            WhenTicking?.Invoke();
        }

        protected override void OnDisabled() => WhenDisabled?.Invoke();

        protected override void OnDestroyed()
        {
            // The limit ends a runaway: if destroying from here led back here without end, the
            // test would fail on a wrong count instead of overflowing the stack.
            if (++Ends < 5) WhenDestroyed?.Invoke();
        }
    }

    [Fact]
    public void A_delay_counts_game_seconds_and_the_immediate_form_does_not_wait()
    {
        var (later, now) = (new SceneObject("Later"), new SceneObject("Now"));
        later.Destroy(delaySeconds: 1);
        now.DestroyNow();
        Assert.False(now.Exists());
        // At half speed 1.9 seconds are 0.95 game seconds, just short of the delay; 0.2 more make
        // 1.05.
        Time.Scale = 0.5f;
        _test.Seconds(1.9f);
        Assert.True(later.Exists());
        _test.Seconds(0.2f);
        Assert.False(later.Exists());
    }

    [Fact]
    public void What_is_destroyed_counts_as_none_whatever_its_kind()
    {
        var actor = new SceneObject("Actor").Add<Actor>();
        Asset[] assets =
            [new Mesh(), new Picture(1, 1), new Material("Unlit"), new AnimationClip("Wave"), new SoundClip("Bell", [0], 1, 8000)];
        // Held as plain objects, so the check has to work without knowing the static type.
        object[] kept = [(ICounts)actor, actor.Transform, .. assets];
        Assert.All(kept, static thing => Assert.True(thing.Exists()));
        actor.SceneObject.DestroyNow();
        foreach (var asset in assets) asset.Destroy();
        Assert.All(kept, static thing => Assert.Null(thing.OrNone()));
    }

    [Fact]
    public void Writes_to_what_is_destroyed_do_not_throw_and_bring_nothing_back()
    {
        var actor = new SceneObject("Actor").Add<Actor>();
        var thing = actor.SceneObject;
        thing.DestroyNow();

        // Switched off first, so that switching it on below is a real change that could wake the
        // actor.
        actor.Enabled = false;
        actor.Name = "Ghost";
        thing.ActiveSelf = true;
        thing.Transform.Position = Vector3.One;
        actor.Enabled = true;
        Assert.False(thing.Add<Actor>().Exists());
        // An object made under a destroyed parent has to be dead from the start, or it would live
        // on in no tree.
        Assert.False(new SceneObject("Late part", thing.Transform).Add<Actor>().Exists());
        thing.KeepAcrossScenes();
        _test.Frames();
        // The new name is kept, although the actor never ticks again.
        Assert.Equal((0, "Ghost"), (actor.Ticks, actor.Name));
        Assert.Empty(Search.All<Component>(alsoInactive: true));
        Assert.Empty(_test.World.Scenes.Persistent.Roots);
    }

    [Fact]
    public void A_component_that_takes_its_object_along_ends_once()
    {
        var actor = new SceneObject("Actor").Add<Actor>();
        // The object's end reaches the component again while it is still ending, which must not
        // count twice.
        actor.WhenDestroyed = actor.SceneObject.DestroyNow;
        actor.DestroyNow();
        Assert.Equal(1, actor.Ends);
        Assert.False(actor.SceneObject.Exists());
    }

    [Fact]
    public void What_last_steps_add_to_an_object_goes_with_it_and_what_they_take_out_lives_on()
    {
        var seat = new SceneObject("Seat").Add<Actor>();
        var sitter = new SceneObject("Sitter", seat.Transform).Add<Actor>();
        Actor? dust = null;
        // Disabling comes before destroying, so the sitter has left the tree by the time the
        // seat's children go.
        seat.WhenDisabled = () => sitter.Transform.SetParent(null);
        // Made under the seat while the seat is ending, so the dust has to go with it and gets no
        // tick.
        seat.WhenDestroyed = () => dust = new SceneObject("Dust", seat.Transform).Add<Actor>();
        seat.SceneObject.DestroyNow();
        _test.Frames(2);
        Assert.Equal((false, 0), (dust.Exists(), dust!.Ticks));
        Assert.Equal((true, 2), (sitter.Exists(), sitter.Ticks));
    }

    [Fact]
    public void What_is_taken_out_of_a_doomed_object_before_its_first_tick_lives_on()
    {
        var (seat, helper) = (new SceneObject("Seat"), new SceneObject("Helper").Add<Actor>());
        var sitter = new SceneObject("Sitter", seat.Transform).Add<Actor>();
        seat.Destroy();
        // Destroy has only marked the seat, and the helper, made before the sitter, takes the
        // sitter out during the first frame. Three frames then give the sitter two ticks, as it
        // still belonged to the doomed seat when the first began.
        helper.WhenTicking = () => sitter.Transform.SetParent(null);
        _test.Frames(3);
        Assert.Equal((false, true, 2), (seat.Exists(), sitter.Exists(), sitter.Ticks));
    }

    [Fact]
    public void A_tick_that_ends_its_object_and_then_fails_is_still_logged_by_name()
    {
        _test.ExpectError("Fuse (Actor): the tick failed");
        var fuse = new SceneObject("Fuse").Add<Actor>();
        fuse.WhenTicking = () =>
        {
            // The object is gone before the exception is thrown, but the log must still be able to
            // name it.
            fuse.SceneObject.DestroyNow();
            throw new InvalidOperationException("blown");
        };
        _test.Frames();
    }

    [Fact]
    public void What_last_steps_make_does_not_outlive_a_scene_change()
    {
        Actor? leftover = null;
        _test.World.Scenes.LoadNow("Room", static _ => { });
        // Annex joins Room, so loading Lobby ends two scenes. The leftover is born in the middle
        // of that change and must not slip into the new scene.
        _test.World.Scenes.LoadNow("Annex", _ => new SceneObject("Actor").Add<Actor>(actor =>
            actor.WhenDestroyed = () => leftover = new SceneObject("Leftover").Add<Actor>()), SceneLoadMode.Add);
        _test.World.Scenes.LoadNow("Lobby", static _ => { });
        Assert.False(leftover!.Exists());
    }
}
