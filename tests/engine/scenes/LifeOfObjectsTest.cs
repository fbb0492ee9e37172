/*
 * Fixes the order in which the engine calls the steps of a component, from creation to destruction
 * and across scene changes. A Witness writes each step with its label into the shared list Steps,
 * and the tests compare that list with the expected sequence. Further tests cover failing ticks,
 * overlapping loads, start hooks and objects kept between scenes.
 */
using Kovra.Engine;

namespace Kovra.Tests.Scenes;

public sealed class LifeOfObjectsTest : IDisposable
{
    private readonly TestWorld _test = new();
    /// <summary>
    /// Static, because the nested witnesses and the static start hooks write to it without an
    /// instance of the test. The constructor empties it, since xUnit makes a new instance for each
    /// test.
    /// </summary>
    private static readonly List<string> Steps = [];

    public LifeOfObjectsTest() => Steps.Clear();
    public void Dispose() => _test.Dispose();

    private class Witness : Behaviour
    {
        public string Label = "";
        protected override void OnCreated() => Note("created");
        protected override void OnEnabled() => Note("enabled");
        protected override void OnStarted() => Note("started");
        protected override void Tick() => Note("tick");
        protected override void LateTick() => Note("late tick");
        protected override void FixedTick() => Note("fixed tick");
        protected override void OnDisabled() => Note("disabled");
        protected override void OnDestroyed() => Note("destroyed");
        private void Note(string step) => Steps.Add(Label + step);
    }

    /// <summary>
    /// The lower number lets it run before a plain Witness, even if it was added later.
    /// </summary>
    [Order(-50)] private sealed class EarlyWitness : Witness;

    /// <summary>
    /// The label is set in the callback, which runs before OnCreated; set after Add, it would be
    /// missing from "created" and "enabled".
    /// </summary>
    private static Witness Add<T>(string label, SceneObject? to = null) where T : Witness, new() =>
        (to ?? new SceneObject(label)).Add<T>(witness => witness.Label = label + " ");

    [Fact]
    public void Steps_come_in_order_and_end_with_the_object()
    {
        var witness = Add<Witness>("a");
        Assert.Equal(["a created", "a enabled"], Steps);
        _test.Frames();
        witness.SceneObject.Destroy();
        // Destroy only marks the object: it still exists, runs through one more whole frame and is
        // disabled and destroyed at the end of it.
        Assert.True(witness.Exists());
        _test.Frames();
        Assert.Equal(["a created", "a enabled", "a started", "a fixed tick", "a tick", "a late tick",
            "a fixed tick", "a tick", "a late tick", "a disabled", "a destroyed"], Steps);
        Assert.False(witness.Exists());
        Assert.False(((object)witness.SceneObject).Exists());
    }

    [Fact]
    public void A_scene_exists_as_a_whole_before_its_first_step_and_runs_by_order_number()
    {
        var old = Add<Witness>("old");
        var notified = false;
        _test.World.Scenes.SceneLoaded += (_, _) => { notified = true; Steps.Add("loaded"); };
        _test.World.Scenes.LoadNow("Room", _ =>
        {
            // The old scene has ended completely before the new one is filled.
            Assert.False(old.Exists());
            Add<Witness>("late");
            // No early witness has been added yet, so the first search gives null and the second
            // finds "late", although none of its steps has run.
            Assert.NotNull(Search.First<EarlyWitness>() ?? Search.First<Witness>());
            Add<EarlyWitness>("early");
        });
        Assert.True(notified);
        _test.Frames();
        // "late" was added first, but "early" leads in each phase. Each is created and enabled in
        // one go before the next one's turn, and starting waits for the first frame after
        // "loaded".
        Assert.Equal(["old created", "old enabled", "old disabled", "old destroyed",
            "early created", "early enabled", "late created", "late enabled", "loaded",
            "early started", "late started", "early fixed tick", "late fixed tick", "early tick", "late tick",
            "early late tick", "late late tick"], Steps);
    }

    [Fact]
    public void An_inactive_object_is_created_when_it_is_first_activated()
    {
        var parent = new SceneObject("parent", active: false);
        // The child is active in itself; its inactive parent alone holds back its creation.
        Add<Witness>("a", new SceneObject("child", parent.Transform));
        _test.Frames();
        Assert.Empty(Steps);
        parent.ActiveSelf = true;
        // No frame lies between, so activating the parent creates and enables the child at once.
        Assert.Equal(["a created", "a enabled"], Steps);
        parent.ActiveSelf = false;
        Assert.Equal("a disabled", Steps[^1]);
    }

    private sealed class Duplicate : Witness
    {
        protected override void OnCreated()
        {
            base.OnCreated();
            // Destroys its own object while being created; as the destruction is put off, enabling
            // still follows.
            SceneObject.Destroy();
        }
    }

    [Fact]
    public void An_object_that_gives_up_when_created_never_starts()
    {
        Add<Duplicate>("a");
        _test.Frames(2);
        Assert.Equal(["a created", "a enabled", "a disabled", "a destroyed"], Steps);
    }

    private sealed class Failing : Behaviour
    {
        protected override void Tick() => throw new InvalidOperationException("broken lamp");
    }

    [Fact]
    public void A_failing_tick_is_logged_with_its_object_and_the_next_still_runs()
    {
        _test.ExpectError("Lamp (Failing): the tick failed. System.InvalidOperationException: broken lamp");
        // Added before the witness, so the failure comes first and could keep the witness from
        // ticking.
        new SceneObject("Lamp").Add<Failing>();
        Add<Witness>("a");
        _test.Frames();
        Assert.Contains("a tick", Steps);
    }

    [Fact]
    public void A_load_that_gets_ready_late_does_not_replace_the_newer_scene()
    {
        // Stays unfinished until the test sets its result, which makes the first load get ready
        // after the second.
        var slow = new TaskCompletionSource<Action<Scene>>();
        var first = _test.World.Scenes.BeginLoad("slow", (_, _, _) => slow.Task);
        var second = _test.World.Scenes.BeginLoad("quick", (_, _, _) => Task.FromResult<Action<Scene>>(_ => { }));
        _test.Until(() => second.IsDone);
        slow.SetResult(_ => Assert.Fail("An abandoned load must not make its objects."));
        _test.Until(() => first.IsDone);
        Assert.Equal("quick", _test.World.Scenes.Active.Name);
        // The abandoned load counts as done but yields no scene, and its action was not run, as
        // that would have failed the test.
        Assert.Null(first.Done.Result);
    }

    /// <summary>
    /// Notes whether any witness exists yet, even an inactive one; "before False" proves that the
    /// hook runs ahead of the scene's objects.
    /// </summary>
    [BeforeFirstScene] internal static void Before() => Steps.Add($"before {Search.First<Witness>(alsoInactive: true) != null}");
    [AfterFirstScene] internal static void After() => Steps.Add("after");

    [Fact]
    public void Start_hooks_run_once_around_the_creation_of_the_first_scene()
    {
        _test.World.Scenes.AddStartHooks(typeof(LifeOfObjectsTest).Assembly);
        _test.World.Scenes.SceneLoaded += (_, _) => Steps.Add("loaded");
        _test.World.Scenes.LoadNow("First", _ => Add<Witness>("a"));
        Assert.Equal(["before False", "a created", "a enabled", "loaded", "after"], Steps);
        _test.World.Scenes.LoadNow("Second", _ => { });
        // The first five steps belong to the first scene. After them neither hook shows up again.
        Assert.Equal(["a disabled", "a destroyed", "loaded"], Steps[5..]);
    }

    [Fact]
    public void Kept_objects_survive_a_scene_change()
    {
        var kept = Add<Witness>("kept");
        kept.SceneObject.KeepAcrossScenes();
        _test.World.Scenes.LoadNow("Next", _ => { });
        Assert.True(kept.Exists());
        // Keeping an object moves it into a scene of its own, which loading another scene does not
        // end.
        Assert.Equal("Persistent", kept.SceneObject.Scene.Name);
    }
}
