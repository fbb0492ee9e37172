/*
 * Plays the states of one layer number through a ClipMix, whose newest clip is the current state.
 * Advance moves the clips on, takes at most one open way, and then poses. TellEnded is separate,
 * so that listeners run only when the caller asks.
 */
namespace Kovra.Engine;

/// <summary>One of the state machines of an animator.</summary>
internal sealed class AnimatorLayer(Animator animator, int number)
{
    private readonly ClipMix _mix = new(animator.Transform);

    public AnimatorState? State
    {
        get
        {
            // Reading this can start the layer: while the mix is empty, at first or after Restore,
            // the first listed state with this number is entered.
            if (_mix.Current == null && animator.States.Find(state => state.Layer == number) is { } first) Enter(first, 0, 0);
            return (AnimatorState?)_mix.Current;
        }
    }

    public bool IsFading => _mix.IsFading;

    /// <summary>
    /// Goes past 1 in a loop: 5 seconds into a 2 second clip is 2.5.
    /// </summary>
    public float Place => State is { ClipLength: > 0 and var length } ? (float)(_mix.Time / length) : 0;

    /// <param name="place">Where in the clip, 0 to 1; backwards, it counts from the other end.</param>
    public void Enter(AnimatorState state, float place, float fadeSeconds) =>
        _mix.Start(state, state.ClipLength * (state.Speed < 0 ? 1 - place : place), fadeSeconds);

    public void Advance(float seconds, bool shown)
    {
        if (State is not { } state) return;
        _mix.Advance(seconds, animator.Speed);
        if (FindWay(state) is { } way && animator.FindState(way.To) is { } next)
        {
            foreach (var condition in way.When.All)
                if (animator.FindParameter(condition.Parameter) is { Kind: ParameterKind.Trigger } trigger) trigger.Value = 0;
            // Whoever is there already is not sent there again from anywhere.
            if (next != state || state.Ways.Contains(way)) Enter(state = next, 0, way.Fade);
        }
        // By now this is the state just entered, if any, so it never shows a frame at the wrong
        // place.
        if (!state.RunsByClock) _mix.Time = (animator.FindParameter(state.Follows)?.Value ?? 0) * state.ClipLength;
        if (shown) _mix.Pose();
    }

    public void TellEnded() => _mix.TellEnded();

    public void Restore() => _mix.Restore();

    private AnimatorWay? FindWay(AnimatorState state)
    {
        // All layers share these, so each takes only those that lead to its own number.
        foreach (var way in animator.FromAnywhere)
            if (IsOpen(way, state) && animator.FindState(way.To)?.Layer == number) return way;
        foreach (var way in state.Ways)
            if (IsOpen(way, state)) return way;
        return null;
    }

    private bool IsOpen(AnimatorWay way, AnimatorState state)
    {
        // What is left counts in clip time, so the fade is scaled: 0.5 seconds at speed 2 opens
        // with 1 second left.
        if (way.AtEnd && _mix.SecondsLeft > way.Fade * MathF.Abs(state.Speed * animator.Speed)) return false;
        foreach (var condition in way.When.All)
            if (animator.FindParameter(condition.Parameter) is not { } parameter || !condition.Holds(parameter.Value)) return false;
        return true;
    }
}
