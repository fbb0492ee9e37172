using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Tells where a simulated hand has room. What hangs about it, such as a pen that it has just let go, would be taken in place of
/// what the mouse is on; a person's arm goes round it.
/// </summary>
internal sealed class HandRoom
{
    /// <summary>Metres: a little more than a hand touches, and what is so near to the target is the target itself.</summary>
    private const float Touched = 0.12f, NearTarget = 0.1f;

    private readonly Collider[] _near = new Collider[16];
    private readonly RayHit[] _hits = new RayHit[16];

    public bool IsFree(Vector3 hand, Vector3 target)
    {
        foreach (var collider in _near.AsSpan(0, Physics.OverlapSphere(hand, Touched, _near, alsoTriggers: true)))
            if (IsInTheWay(collider, target)) return false;
        var way = target - hand;
        foreach (var hit in _hits.AsSpan(0, Physics.RayCastAll(new Ray(hand, way), _hits, way.Length(), alsoTriggers: true)))
            if (IsInTheWay(hit.Collider, target)) return false;
        return true;
    }

    private static bool IsInTheWay(Collider collider, Vector3 target) =>
        collider.SceneObject.FindInParents<GrabInteractable>() is { IsActive: true, IsSelected: false }
        && Vector3.Distance(collider.ClosestPoint(target), target) > NearTarget;
}
