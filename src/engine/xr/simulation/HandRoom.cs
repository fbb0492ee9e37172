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

    /// <summary>The mouse is on these too, as on a stroke before a board.</summary>
    private readonly HashSet<GrabInteractable> _meant = [];
    private Vector3 _target;

    public void LookAt(Vector3 target, Vector3 eye)
    {
        _target = target;
        _meant.Clear();
        foreach (var hit in HitsTowardsTarget(eye))
            if (ThingOf(hit.Collider) is { } thing) _meant.Add(thing);
    }

    public bool IsFree(Vector3 hand)
    {
        foreach (var collider in _near.AsSpan(0, Physics.OverlapSphere(hand, Touched, _near, alsoTriggers: true)))
            if (IsInTheWay(collider)) return false;
        foreach (var hit in HitsTowardsTarget(hand))
            if (IsInTheWay(hit.Collider)) return false;
        return true;
    }

    private static GrabInteractable? ThingOf(Collider collider) => collider.SceneObject.FindInParents<GrabInteractable>();

    private Span<RayHit> HitsTowardsTarget(Vector3 from)
    {
        var way = _target - from;
        return _hits.AsSpan(0, Physics.RayCastAll(new Ray(from, way), _hits, way.Length(), alsoTriggers: true));
    }

    private bool IsInTheWay(Collider collider) =>
        ThingOf(collider) is { IsActive: true, IsSelected: false } thing && !_meant.Contains(thing)
        && Vector3.Distance(collider.ClosestPoint(_target), _target) > NearTarget;
}
