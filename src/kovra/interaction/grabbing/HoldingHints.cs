using Kovra.Engine;

/// <summary>Shows a desktop user the keys for the thing in the hand, or how to get out of a gizmo.</summary>
public sealed class HoldingHints : Behaviour
{
    public SceneObject? keys, gizmoKeys;

    /// <summary>Among the keys, for what not every thing allows.</summary>
    public SceneObject? distanceKey, turnKey, resizeKey;

    private Windows_InteractionSystem? _hand;

    protected override void OnStarted() => _hand = SceneObject.FindInParents<Windows_InteractionSystem>();

    protected override void LateTick()
    {
        var isHolding = _hand is { IsHoldingObject: true };
        var usesGizmo = isHolding && _hand!.IsAnyGizmoActive();
        keys?.ActiveSelf = isHolding && !usesGizmo;
        gizmoKeys?.ActiveSelf = usesGizmo;
        if (_hand?.activeGrabbedObject is not NetworkGrabbableObject thing) return;
        distanceKey?.ActiveSelf = thing.canChangeDistance;
        turnKey?.ActiveSelf = thing.canRotate;
        resizeKey?.ActiveSelf = thing.canScale;
    }
}
