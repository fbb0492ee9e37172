/*
 * Resets the props of all loaded scenes, inactive ones included, in one pass: knobs first, then
 * animators, animation players and snap zones. Animators with a RoomAnimatorReset beside them
 * return to its idle state; others are rebound only if they seem to belong to an interactable
 * prop.
 */
using Kovra.Engine;

/// <summary>Puts the props that each client keeps for itself back as they were: knobs, animators and sockets.</summary>
public static class RoomInteractableReset
{
    public static void ResetAllInLoadedScenes()
    {
        var knobs = Search.All<XRZelkaKnob>(alsoInactive: true);
        // Events stay on, so that whatever listens to a knob follows it back.
        foreach (var knob in knobs) knob.ResetToInitialState(suppressEvents: false);
        var resets = Search.All<RoomAnimatorReset>(alsoInactive: true);
        foreach (var reset in resets) reset.ResetToInitialState();
        foreach (var animator in Search.All<Animator>(alsoInactive: true))
            if (animator.Find<RoomAnimatorReset>() == null && IsRoomInteractableAnimator(animator)) ResetAnimatorToEntryState(animator);
        foreach (var player in Search.All<AnimationPlayer>(alsoInactive: true)) player.ResetToIdle();
        XRSnapPlaceable.ResetAllForRoom();
        Log.Info($"[RoomInteractableReset] Reset {knobs.Count} knob(s), {resets.Count} animator reset(s), snap zones restored.");
    }

    /// <summary>
    /// Names count only on the object itself and its direct parent, in any case:
    /// "door_interactable" passes, a grandparent of that name does not.
    /// </summary>
    public static bool IsRoomInteractableAnimator(Animator animator) =>
        animator.SceneObject.FindInParents<XRZelkaKnob>(alsoInactive: true) != null
        || IsNamedInteractable(animator.Transform)
        || IsNamedInteractable(animator.Transform.Parent);

    public static void ResetAnimatorToEntryState(Animator animator)
    {
        animator.ResetTriggers();
        animator.Rebind();
        animator.Advance(0);
    }

    private static bool IsNamedInteractable(Transform? thing) =>
        thing?.Name.Contains("Interactable", StringComparison.OrdinalIgnoreCase) == true;
}
