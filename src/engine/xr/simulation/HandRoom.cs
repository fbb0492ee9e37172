using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Finds room for a simulated hand. What hangs about it, such as a pen that it has just let go, would be taken in place of what the
/// mouse is on; a person's arm goes round it.
/// </summary>
internal sealed class HandRoom
{
    /// <summary>Metres: a little more than a hand touches.</summary>
    private const float Touched = 0.12f;

    /// <summary>By the way from the eye to the usual shoulder, which comes first.</summary>
    private static readonly (float Across, float Down)[] Shoulders = [(1, 1), (0.4f, 0.4f), (1.6f, 1.6f), (0.1f, 1.3f), (1.8f, 0.3f)];

    private readonly Collider[] _near = new Collider[16];
    private readonly RayHit[] _hits = new RayHit[16];

    /// <summary>The usual one, or the first of others about it that gives the hand room. All places are seen from the eye.</summary>
    public Vector3 FindShoulder(Vector3 usual, Vector3 fromShoulder, Vector3 target, Transform eye)
    {
        foreach (var (across, down) in Shoulders)
        {
            var shoulder = usual * new Vector3(across, down, 1);
            if (IsFree(eye.ToWorldPoint(shoulder + fromShoulder), eye.ToWorldPoint(target), eye.Position)) return shoulder;
        }
        return usual;
    }

    private bool IsFree(Vector3 hand, Vector3 target, Vector3 eye)
    {
        var (way, sight) = (target - hand, new Ray(eye, target - eye));
        foreach (var collider in _near.AsSpan(0, Physics.OverlapSphere(hand, Touched, _near, alsoTriggers: true)))
            if (IsInTheWay(collider, sight)) return false;
        foreach (var hit in _hits.AsSpan(0, Physics.RayCastAll(new Ray(hand, way), _hits, way.Length(), alsoTriggers: true)))
            if (IsInTheWay(hit.Collider, sight)) return false;
        return true;
    }

    /// <summary>What the line of sight meets too is what the mouse is on, or hangs before that, as a stroke does before a board.</summary>
    private static bool IsInTheWay(Collider collider, Ray sight) =>
        collider.SceneObject.FindInParents<GrabInteractable>() is { IsActive: true, IsSelected: false }
        && !Physics.Meets(sight, collider, out _);
}
