using Kovra.Engine;

/// <summary>Says why nothing comes along with a hand that closes on a locked thing, or points at it and closes.</summary>
public sealed class LockedThingsAdvice : Behaviour
{
    private readonly List<RayInteractor> _rays = [];

    protected override void OnStarted() => SceneObject.FindAllInChildren(_rays, alsoInactive: true);

    protected override void LateTick()
    {
        foreach (var ray in _rays)
        {
            if (ray is not { WorksInterface: true, Hand: { IsTracked: true } hand }) continue;
            if (hand.Device.Grip.WentDown && hand.Held == null) LockedThings.Explain(ray.Ray, ray.Length);
        }
    }
}
