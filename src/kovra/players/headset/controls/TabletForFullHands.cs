using Kovra.Engine;

/// <summary>
/// Lets a hand that holds a pen or anything else press the tablet and its keyboard: while it points there, its trigger is for them.
/// </summary>
[Requires(typeof(Headset_PlayerRig))]
public sealed class TabletForFullHands : Behaviour
{
    private readonly List<Interactor> _hands = [];

    private Transform? Tablet =>
        Find<Headset_PlayerRig>()?.headset_NetworkPlayerRig is { IsTabletVisible: true } player ? player.tablet : null;

    protected override void OnStarted() => SceneObject.FindAllInChildren(_hands, alsoInactive: true);

    protected override void Tick()
    {
        var screen = Tablet?.Find<Collider>();
        foreach (var part in _hands)
        {
            // A stroke that began beside the tablet goes on across it, and what was pressed there draws nothing beside it.
            if (part is not RayInteractor { WorksInterface: true, Hand: { } hand } ray || hand.Device.Trigger.IsHeld) continue;
            hand.PointsPastHeld = screen != null && hand.Held is GrabInteractable held && held.SceneObject != screen.SceneObject
                && (Physics.Meets(ray.Ray, screen, out _) || HeadsetKeyboard.DistanceAlong(ray.Ray) != null);
        }
    }
}
