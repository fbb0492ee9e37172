using Kovra.Engine;

/// <summary>Says why nothing comes along with a hand that closes on a locked thing, or points at it and closes.</summary>
public sealed class LockedThingsAdvice : Behaviour
{
    private readonly List<Interactor> _hands = [];

    protected override void OnStarted() => SceneObject.FindAllInChildren(_hands, alsoInactive: true);

    protected override void LateTick()
    {
        foreach (var part in _hands)
        {
            if (part is not RayInteractor { WorksInterface: true, Hand: { IsTracked: true } hand } ray) continue;
            if (hand.Device.Grip.WentDown && hand.Held == null) LockedThings.Explain(ray.Ray, ray.Length);
        }
    }
}
