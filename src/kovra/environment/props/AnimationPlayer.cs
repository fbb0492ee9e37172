using Kovra.Engine;

/// <summary>Fires a trigger of the animator beside it, and no other until that animation has played to its end.</summary>
[Requires(typeof(Animator)), OpenToScripts, OpenToPacks]
public sealed class AnimationPlayer : Behaviour
{
    private Routine? _playing;

    // A routine also ends when its object is switched off, and must not leave the lock behind.
    public bool isLocked => _playing is { HasEnded: false };

    public void SwitchAnimation(string triggerName)
    {
        if (!isLocked && Find<Animator>() is { } animator) _playing = StartRoutine(Play(animator, triggerName));
    }

    public void ResetToIdle()
    {
        StopAllRoutines();
        if (Find<Animator>() is not { } animator) return;
        animator.ResetTriggers();
        animator.Rebind();
        animator.Advance(0);
    }

    private static IEnumerator<Wait> Play(Animator animator, string triggerName)
    {
        animator.SetTrigger(triggerName);
        yield return Wait.EndOfFrame;
        while (animator.IsFading()) yield return Wait.Frame;
        yield return Wait.Seconds(animator.StateOf()?.Length ?? 0);
    }
}
