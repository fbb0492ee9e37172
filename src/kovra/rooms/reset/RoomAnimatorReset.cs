using Kovra.Engine;

/// <summary>Puts the animator of a prop back into its idle state when the room is reset.</summary>
[OnlyOne, OpenToScripts, OpenToPacks]
public sealed class RoomAnimatorReset : Behaviour
{
    /// <summary>Left empty, the first one on or below this object.</summary>
    public Animator? animator;

    /// <summary>Left empty, the state that it is in at the start.</summary>
    public string idleStateName = "";
    public int layerIndex;

    private NameHash? _idleState;

    public void CaptureIdleStateIfNeeded()
    {
        animator ??= SceneObject.FindInChildren<Animator>(alsoInactive: true);
        if (animator == null || _idleState != null) return;
        if (!string.IsNullOrWhiteSpace(idleStateName)) _idleState = idleStateName;
        else if (animator.IsActive && animator.StateOf(layerIndex) is { } state) _idleState = state.Name;
    }

    public void ResetToInitialState()
    {
        CaptureIdleStateIfNeeded();
        if (animator == null) return;
        animator.ResetTriggers();
        if (_idleState is not { } idle) return;
        animator.Play(idle);
        animator.Advance(0);
    }

    protected override void OnStarted() => CaptureIdleStateIfNeeded();
}
