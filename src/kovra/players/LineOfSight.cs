using System.Numerics;
using Kovra.Engine;

/// <summary>What somebody's eyes can see.</summary>
internal static class LineOfSight
{
    /// <summary>The place itself if nothing hides it, or else one on the way there, before the first thing that does.</summary>
    public static Vector3 ShortOfObstacles(Vector3 eyes, Vector3 place, int layers)
    {
        const float ShareOfWay = 0.8f;
        var way = place - eyes;
        var isHidden = Physics.RayCast(new Ray(eyes, way), out var first, way.Length(), layers);
        return isHidden ? Vector3.Lerp(eyes, first.Point, ShareOfWay) : place;
    }

    /// <summary>
    /// The first wall, floor or piece of furniture. People and things that can be taken do not count. The array is for the search, so that
    /// it can be made in every frame.
    /// </summary>
    public static bool FindWall(Ray sight, float most, RayHit[] hits, out RayHit wall)
    {
        var layers = Layers.DefaultMask & ~(1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable) | Config.LocalPlayerLayerMask);
        var count = Physics.RayCastAll(sight, hits, most, layers);
        foreach (var hit in hits.AsSpan(0, count))
        {
            wall = hit;
            if (hit.Collider is not CharacterController) return true;
        }
        wall = default;
        return false;
    }

    /// <summary>Metres to that wall, or the most if there is none so near.</summary>
    public static float DistanceToWall(Ray sight, float most, RayHit[] hits) =>
        FindWall(sight, most, hits, out var wall) ? wall.Distance : most;
}
