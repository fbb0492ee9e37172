/*
 * Pins down the order of things within a frame by letting callbacks, routines and posted work
 * write their names into one list, _steps, and comparing it with the expected sequence. Witness
 * reports its own callbacks to that list, and TestWorld moves the frames on.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class FrameOrderTest : IDisposable
{
    private readonly TestWorld _test = new();
    private readonly List<string> _steps = [];

    public void Dispose() => _test.Dispose();

    private sealed class Witness : Behaviour
    {
        public List<string> Steps = [];
        protected override void OnStarted() => Steps.Add("started");
        protected override void FixedTick() => Steps.Add("fixed tick");
        protected override void OnTriggerEntered(Collider other) => Steps.Add("trigger");
        protected override void Tick() => Steps.Add("tick");
        protected override void LateTick() => Steps.Add("late tick");
        protected override void OnDestroyed() => Steps.Add("destroyed");
    }

    [Fact]
    public void A_frame_goes_from_the_network_over_physics_and_ticks_to_drawing_and_destruction()
    {
        // The shared list goes in before the first callback, or "started" would land in the
        // witness's own list.
        var witness = new SceneObject("Witness").Add<Witness>(witness => witness.Steps = _steps);
        witness.SceneObject.Add<CharacterController>();
        new SceneObject("Zone").Add<BoxCollider>().IsTrigger = true;
        // Registered out of order, so the result cannot come from the order of registration.
        foreach (var step in new[] { FrameStep.Draw, FrameStep.Send, FrameStep.Animate, FrameStep.Receive })
            _test.World.On(step, () => _steps.Add($"{step}"));
        _test.World.MainThread.Post(() => _steps.Add("posted"));
        witness.StartRoutine(Routine());

        // 0.04 seconds hold two fixed steps. The trigger follows the first, as zone and witness
        // overlap from the start.
        _test.World.Step(0.04f);
        Assert.Equal(["Receive", "posted", "started", "fixed tick", "trigger", "fixed tick", "tick", "routine", "Animate",
            "late tick", "Send", "Draw", "end of frame", "destroyed"], _steps);

        IEnumerator<Wait> Routine()
        {
            yield return Wait.Frame;
            _steps.Add("routine");
            // Destroying takes effect only at the end of the frame: the late tick and the rest of
            // this routine still run.
            witness.Destroy();
            yield return Wait.EndOfFrame;
            _steps.Add("end of frame");
        }
    }

    [Fact]
    public void Ticks_go_on_at_time_scale_0_without_any_fixed_step()
    {
        new SceneObject("Witness").Add<Witness>(witness => witness.Steps = _steps);
        Time.Scale = 0;
        _test.Frames(2);
        Assert.Equal(["started", "tick", "late tick", "tick", "late tick"], _steps);
        Assert.Equal((0, 0, 0.02f, 2), (Time.Now, Time.Delta, Time.UnscaledDelta, Time.Frame));
    }

    [Fact]
    public void Work_from_other_threads_runs_in_its_order_outside_the_lock_and_survives_a_failure()
    {
        _test.ExpectError("Work handed to the main loop failed");
        var loop = _test.World.MainThread;
        // The other thread posts while this work runs. If the loop held its lock meanwhile, Post
        // would block, Join would run out of time and "locked out" would be noted.
        loop.Post(() =>
        {
            var other = new Thread(() => loop.Post(() => _steps.Add("third")));
            other.Start();
            _steps.Add(other.Join(Patience.Limit) ? "first" : "locked out");
        });
        loop.Post(() => throw new InvalidOperationException("broken"));
        loop.Post(() => _steps.Add("second"));
        _test.Frames(2);
        Assert.Equal(["first", "second", "third"], _steps);
    }
}
