using System.Numerics;

namespace Kovra.Engine;

/// <summary>Reaches what the hand touches; of several things the nearest.</summary>
[Order(HeadsetOrder.Touching)]
public sealed class DirectInteractor : Interactor
{
    private readonly Collider[] _near = new Collider[32];

    /// <summary>Metres around its object.</summary>
    public float Radius { get; set; } = 0.1f;

    private protected override bool NeedsHand => Hovered != null;

    private protected override Interactable? FindTarget()
    {
        var middle = Transform.Position;
        var (nearest, least) = ((Interactable?)null, float.PositiveInfinity);
        foreach (var collider in _near.AsSpan(0, Physics.OverlapSphere(middle, Radius, _near, alsoTriggers: true)))
        {
            if (OwnerOf(collider) is not { } thing) continue;
            var distance = Vector3.Distance(middle, collider.ClosestPoint(middle));
            if (distance < least) (nearest, least) = (thing, distance);
        }
        return nearest;
    }
}
