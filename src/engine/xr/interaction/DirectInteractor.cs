using System.Numerics;

namespace Kovra.Engine;

/// <summary>Reaches what the hand touches; of several things the nearest.</summary>
[Order(HeadsetOrder.Touching)]
public sealed class DirectInteractor : Interactor
{
    /// <summary>Metres across. What is found by a larger box is hardly touched everywhere in it.</summary>
    private const float LargestTouched = 1;

    private readonly Collider[] _near = new Collider[32];
    private bool _isInAir;

    /// <summary>Metres around its object.</summary>
    public float Radius { get; set; } = 0.1f;

    /// <summary>
    /// A drawing is found by a box around it, which is mostly air and may hold the whole user. The ray has to work in there, or
    /// they would not reach the way out of the room.
    /// </summary>
    private protected override bool NeedsHand => Selected != null || Hovered != null && !_isInAir;

    private protected override Interactable? FindTarget()
    {
        var middle = Transform.Position;
        var (nearest, least) = ((Interactable?)null, float.PositiveInfinity);
        foreach (var collider in _near.AsSpan(0, Physics.OverlapSphere(middle, Radius, _near, alsoTriggers: true)))
        {
            if (OwnerOf(collider) is not { } thing) continue;
            var distance = Vector3.Distance(middle, collider.ClosestPoint(middle));
            if (distance >= least) continue;
            (nearest, least) = (thing, distance);
            _isInAir = collider.IsTrigger && collider.Bounds.Size.Length() > LargestTouched;
        }
        return nearest;
    }
}
