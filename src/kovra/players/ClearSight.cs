using System.Numerics;
using Kovra.Engine;

/// <summary>How near to the eyes a screen, a sign or a keyboard has to come so that nothing in the room hides it.</summary>
internal sealed class ClearSight
{
    private const float Nearest = 0.4f, ShareBeforeObstacle = 0.8f;

    private readonly RayHit[] _hits = new RayHit[32];

    /// <summary>Of the way from the eyes to its middle. Smaller by as much, it looks the same there.</summary>
    /// <param name="size">Metres, across the line of sight.</param>
    public float ShareOfWay(Vector3 eyes, Vector3 middle, Vector2 size)
    {
        var facing = Rotation.Looking(middle - eyes);
        var share = 1f;
        for (var across = -0.5f; across <= 0.5f; across += 0.25f)
            for (var up = -0.5f; up <= 0.5f; up += 0.5f)
            {
                var way = middle + Vector3.Transform(new Vector3(across * size.X, up * size.Y, 0), facing) - eyes;
                share = Math.Min(share, FreeShare(new Ray(eyes, way), way.Length()));
            }
        return Math.Max(Nearest, share);
    }

    private float FreeShare(Ray sight, float length)
    {
        var count = Physics.RayCastAll(sight, _hits, length, Layers.DefaultMask & ~Config.LocalPlayerLayerMask, alsoTriggers: true);
        var first = Array.FindIndex(_hits, 0, count, Hides);
        var free = first < 0 ? length : _hits[first].Distance;
        free = LockedThings.DistanceAlong(sight, free) ?? free;
        return free < length ? free / length * ShareBeforeObstacle : 1;
    }

    private static bool Hides(RayHit hit)
    {
        // Nothing may come between a hand and the eyes: it would point away from the buttons.
        if (hit.SceneObject.FindInParents<GrabInteractable>() is { IsSelected: true }) return false;
        // People walk through notes. The box of a drawing is mostly air, and a note may hang behind it.
        var isThing = hit.SceneObject.Layer == ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        return !hit.Collider.IsTrigger || isThing && hit.SceneObject.Find<NeworkDrawLine>() == null;
    }
}
