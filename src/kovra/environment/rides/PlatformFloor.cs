using System.Numerics;
using Kovra.Engine;

/// <summary>Which part of a moving platform is its floor, and who is above it.</summary>
internal static class PlatformFloor
{
    /// <summary>Fills the list with all that is solid of a platform.</summary>
    public static void FindSolidParts(Transform platform, Collider? zone, List<Collider> found)
    {
        found.Clear();
        platform.SceneObject.FindAllInChildren(found, alsoInactive: true);
        found.RemoveAll(part => part == zone || part.IsTrigger);
    }

    /// <summary>The first mesh, else the first part.</summary>
    public static Collider? Among(List<Collider> solidParts) =>
        solidParts.Find(static part => part is MeshCollider) ?? solidParts.FirstOrDefault();

    /// <summary>
    /// On other ground beside the floor. Who passes by must not be lifted, and who has got off upstairs not be
    /// taken down through the floor there.
    /// </summary>
    public static bool StandsBeside(Transform platform, Collider floor, Vector3 feet)
    {
        if (MetresBeside(floor, feet) <= 0.001f) return false;
        var down = new Ray(feet + Vector3.UnitY * 0.3f, -Vector3.UnitY);
        return Physics.RayCast(down, out var hit, 1.3f, Layers.All) && !hit.Transform.IsBelow(platform);
    }

    /// <summary>Level metres from the point to the nearest of the floor; 0 above and below it.</summary>
    public static float MetresBeside(Collider floor, Vector3 point) =>
        (floor.ClosestPoint(point with { Y = floor.Bounds.Center.Y }) - point).Level().Length();
}
