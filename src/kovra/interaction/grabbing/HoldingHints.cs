using Kovra.Engine;

/// <summary>Shows a desktop user the keys for the thing in the hand, or how to get out of a gizmo, unless there is a question.</summary>
public sealed class HoldingHints : Behaviour
{
    public SceneObject? keys;
    public SceneObject? gizmoKeys;
    public SceneObject? question;

    private Windows_InteractionSystem? _hand;

    protected override void OnStarted() => _hand = SceneObject.FindInParents<Windows_InteractionSystem>();

    protected override void LateTick()
    {
        var isHolding = _hand is { IsHoldingObject: true, characterController.IsTabletVisible: false } && question is not { Active: true };
        var usesGizmo = isHolding && _hand!.IsAnyGizmoActive();
        keys?.ActiveSelf = isHolding && !usesGizmo;
        gizmoKeys?.ActiveSelf = usesGizmo;
    }
}
