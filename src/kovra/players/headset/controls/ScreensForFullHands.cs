using Kovra.Engine;

/// <summary>
/// Lets a hand that holds a pen or anything else press the tablet, its keyboard and the card that calls the tools and puts them away:
/// while it points there, its trigger is for them.
/// </summary>
[Requires(typeof(Headset_PlayerRig))]
public sealed class ScreensForFullHands : Behaviour
{
    private readonly List<RayInteractor> _rays = [];
    private Canvas? _card;

    private Transform? Tablet =>
        Find<Headset_PlayerRig>()?.headset_NetworkPlayerRig is { IsTabletVisible: true } player ? player.tablet : null;

    protected override void OnStarted()
    {
        SceneObject.FindAllInChildren(_rays, alsoInactive: true);
        _card = SceneObject.FindInChildren<HeadsetHelp>()?.Find<Canvas>();
    }

    protected override void Tick()
    {
        var tablet = Tablet?.Find<Collider>();
        foreach (var ray in _rays)
        {
            // A stroke that began beside the tablet goes on across it, and what was pressed there draws nothing beside it.
            if (ray is not { WorksInterface: true, Hand: { } hand } || hand.Device.Trigger.IsHeld) continue;
            // The card hangs above the left hand, whose own ray meets it whenever it points up.
            var isOnCard = hand.Side == HandSide.Right && _card?.IsPointedAt(ray.Ray) == true;
            hand.PointsPastHeld = hand.Held is GrabInteractable held && (isOnCard
                || tablet != null && held.SceneObject != tablet.SceneObject
                && (Physics.Meets(ray.Ray, tablet, out _) || HeadsetKeyboard.DistanceAlong(ray.Ray) != null));
        }
    }
}
