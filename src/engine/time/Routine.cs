/*
 * Runs iterators that yield Wait values, one stretch at a time. Routines runs a new one at once up
 * to its first wait and lists it if it goes on; the owner's own list lets StopAll find it. Resume
 * continues those whose frame, time, condition or awaited routine has come, then drops the ended
 * ones, while fixed-step and end-of-frame waits have passes of their own. The clock must begin its
 * frame before Resume, or waits for a frame or a time are not yet due.
 */
namespace Kovra.Engine;

/// <summary>A sequence of steps spread over time. Belongs to a component and ends with it.</summary>
public sealed class Routine
{
    private readonly Clock _clock;
    /// <summary>
    /// The top one runs; each below waits for the one above it to end.
    /// </summary>
    private readonly Stack<IEnumerator<Wait>> _steps = new();
    private Wait _wait;
    private long _waitsSinceFrame;
    private double _due;
    /// <summary>
    /// True while a step runs. It bars a nested Advance and makes Stop leave the clean-up to the
    /// running one.
    /// </summary>
    private bool _advancing;

    internal Routine(Component owner, IEnumerator<Wait> steps, Clock clock)
    {
        Owner = owner;
        _clock = clock;
        _steps.Push(steps);
    }

    public bool HasEnded { get; private set; }

    /// <summary>Ends the routine where it stands; its clean-up code ("finally") runs.</summary>
    public void Stop()
    {
        if (HasEnded) return;
        HasEnded = true;
        // A routine that stops itself is still inside its own step; its clean-up follows that step.
        if (!_advancing) CleanUp();
    }

    internal Component Owner { get; }

    internal bool Awaits(Wait.Kind kind) => _wait.What == kind;

    // Frame times are sums of rounded numbers: ten microseconds early is on time.
    private const double Hair = 1e-5;

    /// <summary>
    /// Time waits also need a later frame, so Seconds(0) lasts until the next one. Fixed-step and
    /// end-of-frame waits give false here and are matched by Awaits.
    /// </summary>
    internal bool IsDue() => _wait.What switch
    {
        Wait.Kind.Frame => _clock.Frame > _waitsSinceFrame,
        Wait.Kind.Seconds => _clock.Frame > _waitsSinceFrame && _clock.Now >= _due - Hair,
        Wait.Kind.RealSeconds => _clock.Frame > _waitsSinceFrame && _clock.UnscaledNow >= _due - Hair,
        Wait.Kind.Condition => ((Func<bool>)_wait.Other!)(),
        Wait.Kind.Routine => ((Routine)_wait.Other!).HasEnded,
        _ => false,
    };

    internal void Advance()
    {
        if (_advancing) return;
        _advancing = true;
        try
        {
            while (!HasEnded)
            {
                if (!_steps.Peek().MoveNext())
                {
                    _steps.Pop().Dispose();
                    // The outer steps go on in this same call, without losing a frame.
                    if (_steps.Count > 0) continue;
                    HasEnded = true;
                    return;
                }
                if (HasEnded) break;
                _wait = _steps.Peek().Current;
                if (_wait.What == Wait.Kind.Steps)
                {
                    _steps.Push((IEnumerator<Wait>)_wait.Other!);
                    continue;
                }
                _waitsSinceFrame = _clock.Frame;
                // Seconds(0.5) begun at 2.0 is due at 2.5. Kinds without a length are never
                // checked against this.
                _due = _wait.Length + (_wait.What == Wait.Kind.RealSeconds ? _clock.UnscaledNow : _clock.Now);
                return;
            }
        }
        catch (Exception failure)
        {
            HasEnded = true;
            Log.Error($"{Owner}: a routine failed and ends. {failure}");
        }
        finally
        {
            _advancing = false;
            if (HasEnded) CleanUp();
        }
    }

    private void CleanUp()
    {
        // Innermost first, as nested finally blocks would run. Each failure is caught by itself,
        // so the outer steps still get their turn.
        while (_steps.TryPop(out var steps))
        {
            try { steps.Dispose(); }
            catch (Exception failure) { Log.Error($"{Owner}: the clean-up of a routine failed. {failure}"); }
        }
    }
}

/// <summary>Resumes all routines of a world at their moments in the frame.</summary>
internal sealed class Routines(Clock clock)
{
    private readonly List<Routine> _running = [];

    public Routine Start(Component owner, IEnumerator<Wait> steps)
    {
        var routine = new Routine(owner, steps, clock);
        if (owner.IsEnding || !owner.SceneObject.Active)
        {
            Log.Warning($"{owner}: a routine cannot run on an inactive object.");
            routine.Stop();
            return routine;
        }
        // Known to its owner from the start: its first steps may already deactivate or destroy the object.
        (owner.Running ??= []).Add(routine);
        routine.Advance();
        if (routine.HasEnded) owner.Running.Remove(routine);
        else _running.Add(routine);
        return routine;
    }

    public void StopAll(Component owner)
    {
        if (owner.Running is not { Count: > 0 } running) return;
        // A copy, because Stop runs clean-up code, which may start or stop routines of this owner.
        var stopped = running.ToArray();
        running.Clear();
        foreach (var routine in stopped) routine.Stop();
    }

    public void Resume()
    {
        // Routines started during the pass land behind this count and wait for the next one.
        // Nothing is removed before Forget, so the indices hold.
        var count = _running.Count;
        for (var i = 0; i < count; i++)
        {
            var routine = _running[i];
            if (!routine.HasEnded && IsDue(routine)) routine.Advance();
        }
        Forget();
    }

    public void ResumeAfterFixedStep() => Resume(Wait.Kind.FixedStep);

    public void ResumeAtEndOfFrame() => Resume(Wait.Kind.EndOfFrame);

    private void Resume(Wait.Kind kind)
    {
        var count = _running.Count;
        for (var i = 0; i < count; i++)
        {
            var routine = _running[i];
            if (!routine.HasEnded && routine.Awaits(kind)) routine.Advance();
        }
    }

    private static bool IsDue(Routine routine)
    {
        try { return routine.IsDue(); }
        catch (Exception failure)
        {
            Log.Error($"{routine.Owner}: the condition of a routine failed; the routine ends. {failure}");
            routine.Stop();
            return false;
        }
    }

    private void Forget()
    {
        // Closes gaps in place and keeps the order: of A, B, C with B ended, C moves to slot 1 and
        // the last slot is cut.
        var kept = 0;
        for (var i = 0; i < _running.Count; i++)
        {
            var routine = _running[i];
            if (routine.HasEnded) routine.Owner.Running?.Remove(routine);
            else _running[kept++] = routine;
        }
        if (kept < _running.Count) _running.RemoveRange(kept, _running.Count - kept);
    }
}
