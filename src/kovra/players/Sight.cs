using System.Numerics;
using Kovra.Engine;

/// <summary>What somebody's eyes can see.</summary>
internal static class Sight
{
    /// <summary>The place itself if nothing hides it, or else one on the way there, before the first thing that does.</summary>
    public static Vector3 ShortOfObstacles(Vector3 eyes, Vector3 place, int layers, Transform? except = null)
    {
        const float ShareOfWay = 0.8f;
        var way = place - eyes;
        var hits = new RayHit[8];
        var count = Physics.RayCastAll(new Ray(eyes, way), hits, way.Length(), layers);
        foreach (var hit in hits.AsSpan(0, count))
            if (except == null || !hit.SceneObject.Transform.IsBelow(except)) return Vector3.Lerp(eyes, hit.Point, ShareOfWay);
        return place;
    }
}
