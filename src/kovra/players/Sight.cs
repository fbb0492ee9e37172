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

    /// <summary>Whether something shown in the room crosses the line between two points. Leaves do, though nobody runs into them.</summary>
    public static bool IsCrossed(Vector3 from, Vector3 to)
    {
        var around = Bounds.Between(Vector3.Min(from, to), Vector3.Max(from, to));
        // In a headset the own tablet leaves its player for the hand.
        return Search.All<MeshRenderer>().Exists(shown => shown.Mesh is { } mesh && shown.Bounds.Overlaps(around)
            && shown.SceneObject.Layer != Layers.UI && shown.SceneObject.FindInParents<NetworkBasePlayer>() == null
            && Crosses(mesh, shown.Transform.ToLocalPoint(from), shown.Transform.ToLocalPoint(to)));
    }

    private static bool Crosses(Mesh mesh, Vector3 from, Vector3 to)
    {
        var points = mesh.Positions;
        foreach (var corners in mesh.Triangles)
            for (var i = 0; i + 2 < corners.Length; i += 3)
                if (Crosses(points[corners[i]], points[corners[i + 1]], points[corners[i + 2]], from, to)) return true;
        return false;
    }

    /// <summary>The ends lie on both sides of the triangle, and the line between them on the same side of its three edges.</summary>
    private static bool Crosses(Vector3 a, Vector3 b, Vector3 c, Vector3 from, Vector3 to)
    {
        var normal = Vector3.Cross(b - a, c - a);
        if (Vector3.Dot(normal, from - a) * Vector3.Dot(normal, to - a) >= 0) return false;
        var (ab, bc, ca) = (SideOf(a, b), SideOf(b, c), SideOf(c, a));
        return ab > 0 && bc > 0 && ca > 0 || ab < 0 && bc < 0 && ca < 0;

        float SideOf(Vector3 start, Vector3 end) => Vector3.Dot(Vector3.Cross(start - from, end - from), to - from);
    }
}
