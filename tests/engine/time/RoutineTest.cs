/*
 * Checks when routines started on a Behaviour run, wait and end, and that awaited calls come back
 * to the stepping thread. The iterators write into the shared list _steps, some with the frame
 * number; a test starts them on _holder, steps the world through _test and compares the whole
 * list, so order, timing and anything extra count. The test framework makes a new instance for
 * each test, so list, world and holder start fresh.
 */
using Kovra.Engine;

namespace Kovra.Tests.Timing;

public sealed class RoutineTest : IDisposable
{
    private readonly TestWorld _test = new();
    private readonly List<string> _steps = [];
    private readonly Holder _holder;

    private sealed class Holder : Behaviour;

    public RoutineTest() => _holder = new SceneObject("holder").Add<Holder>();
    public void Dispose() => _test.Dispose();

    [Fact]
    public void Runs_at_once_up_to_its_first_wait_and_may_end_there()
    {
        IEnumerator<Wait> Short() { _steps.Add("ran"); yield break; }
        Assert.True(_holder.StartRoutine(Short()).HasEnded);
        Assert.Equal(["ran"], _steps);
    }

    [Fact]
    public void Waits_of_each_kind_end_at_their_moment()
    {
        IEnumerator<Wait> Inner()
        {
            yield return Wait.Frame;
            _steps.Add($"inner {Time.Frame}");
        }
        IEnumerator<Wait> Outer()
        {
            yield return Wait.Frame;
            _steps.Add($"frame {Time.Frame}");
            yield return Wait.For(Inner());
            yield return Wait.Seconds(0.1f);
            _steps.Add($"seconds {Time.Frame}");
            yield return Wait.EndOfFrame;
            _steps.Add($"end {Time.Frame}");
            yield return Wait.FixedStep;
            _steps.Add($"fixed {Time.Frame}");
        }
        _holder.StartRoutine(Outer());
        _test.Frames(10);
        // The 0.1 seconds last from frame 2 to frame 7; the end of the frame still belongs to 7,
        // while the next fixed step comes in frame 8.
        Assert.Equal(["frame 1", "inner 2", "seconds 7", "end 7", "fixed 8"], _steps);
    }

    [Fact]
    public void Game_time_waits_and_fixed_steps_stand_still_at_scale_0_while_real_time_goes_on()
    {
        IEnumerator<Wait> After(Wait wait, string name) { yield return wait; _steps.Add(name); }
        Time.Scale = 0;
        _holder.StartRoutine(After(Wait.Seconds(0.01f), "game"));
        _holder.StartRoutine(After(Wait.FixedStep, "fixed"));
        _holder.StartRoutine(After(Wait.RealSeconds(0.1f), "real"));
        // One second is a hundred times the game wait, so a missing "game" means held, not late.
        _test.Seconds(1);
        Assert.Equal(["real"], _steps);
    }

    [Fact]
    public void Ends_with_its_object_and_cleans_up()
    {
        IEnumerator<Wait> Endless()
        {
            // A finally around a yield that is waiting runs only when the iterator is disposed, so
            // "cleaned" shows that the routine's end disposes it.
            try { while (true) yield return Wait.Frame; }
            finally { _steps.Add("cleaned"); }
        }
        var first = _holder.StartRoutine(Endless());
        _holder.SceneObject.ActiveSelf = false;
        Assert.True(first.HasEnded);
        _holder.SceneObject.ActiveSelf = true;
        _holder.StartRoutine(Endless());
        _holder.SceneObject.Destroy();
        // Destroy is given a frame to take effect, whereas the deactivation above is checked at
        // once.
        _test.Frames();
        Assert.Equal(["cleaned", "cleaned"], _steps);
    }

    [Fact]
    public void Ends_also_when_it_deactivates_its_own_object_before_its_first_wait()
    {
        IEnumerator<Wait> Hide()
        {
            // StartRoutine is still running this first part when the object goes off, so the wait
            // below must not be taken up.
            _holder.SceneObject.ActiveSelf = false;
            yield return Wait.Frame;
            _steps.Add("went on");
        }
        Assert.True(_holder.StartRoutine(Hide()).HasEnded);
        _test.Frames(2);
        Assert.Empty(_steps);
    }

    [Fact]
    public void Waits_for_a_condition_or_another_routine_and_stops_by_handle_or_with_all_others()
    {
        IEnumerator<Wait> After(Wait wait, string name)
        {
            yield return wait;
            _steps.Add($"{name} {Time.Frame}");
        }
        var first = _holder.StartRoutine(After(Wait.Until(() => Time.Frame == 3), "condition"));
        _holder.StartRoutine(After(Wait.For(first), "follower"));
        _holder.StopRoutine(_holder.StartRoutine(After(Wait.Frame, "stopped")));
        _holder.StartRoutine(After(Wait.Seconds(1), "stopped with all"));
        // Long enough for frame 3, too short for the one-second wait, which StopAllRoutines must
        // therefore end.
        _test.Frames(5);
        _holder.StopAllRoutines();
        _test.Seconds(2);
        Assert.Equal(["condition 3", "follower 3"], _steps);
    }

    [Fact]
    public void Awaited_calls_resume_on_the_thread_that_steps_the_world()
    {
        var home = Environment.CurrentManagedThreadId;
        var resumedOn = 0;
        async Task Work()
        {
            await Task.Run(() => { });
            resumedOn = Environment.CurrentManagedThreadId;
        }
        var work = Work();
        // Steps the world instead of blocking, because this same thread has to run the rest of
        // Work.
        _test.Until(() => work.IsCompleted);
        Assert.Equal(home, resumedOn);
    }
}
