using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Questions about the colliders of the current world. They see each object where it is now, also when it was moved a
/// line earlier. Unless told otherwise they leave out triggers and the layer <see cref="Layers.IgnoredByRays"/>.
/// What a ray or cast starts inside of is never reported.
/// </summary>
public static class Physics
{
    internal static System.Reflection.Assembly Library => typeof(Jitter2.World).Assembly;

    /// <summary>The first collider on the way.</summary>
    public static bool RayCast(Ray ray, out RayHit hit, float length = float.PositiveInfinity,
        int layers = Layers.DefaultMask, bool alsoTriggers = false) =>
        Space.Ray(ray, length, new Filter(layers, alsoTriggers), out hit);

    /// <summary>
    /// Fills the array with what lies on the way, nearest first, and answers how many there are. What does not fit is left out.
    /// </summary>
    public static int RayCastAll(Ray ray, RayHit[] hits, float length = float.PositiveInfinity,
        int layers = Layers.DefaultMask, bool alsoTriggers = false) =>
        Space.RayAll(ray, length, new Filter(layers, alsoTriggers), hits);

    /// <summary>Whether a ray meets this collider, which may be switched off. No other question finds it then.</summary>
    public static bool Meets(Ray ray, Collider collider, out float distance)
    {
        distance = 0;
        return collider.CurrentForm?.Ray(ray.Origin, ray.Direction, out _, out distance) == true;
    }

    /// <summary>The first collider that a ball meets when its middle moves along the ray.</summary>
    public static bool SphereCast(Ray ray, float radius, out RayHit hit, float length = float.PositiveInfinity,
        int layers = Layers.DefaultMask, bool alsoTriggers = false) =>
        Space.SphereCast(ray, radius, length, new Filter(layers, alsoTriggers), out hit);

    /// <summary>
    /// Fills the array with the colliders that reach into the ball, and answers how many there are. What does not fit is left
    /// out.
    /// </summary>
    public static int OverlapSphere(
        Vector3 center, float radius, Collider[] found, int layers = Layers.DefaultMask, bool alsoTriggers = false)
    {
        var space = Space;
        return space.Overlap(space.Ball(center, radius), new Filter(layers, alsoTriggers), found);
    }

    /// <summary>The same for a box, given by half its size.</summary>
    public static int OverlapBox(Vector3 center, Vector3 extents, Quaternion rotation, Collider[] found,
        int layers = Layers.DefaultMask, bool alsoTriggers = false)
    {
        var space = Space;
        return space.Overlap(space.Box(center, extents * 2, rotation), new Filter(layers, alsoTriggers), found);
    }

    /// <summary>With every collider where its object is now.</summary>
    private static Space Space
    {
        get
        {
            var physics = PhysicsWorld.Of(World.Current);
            physics.Refresh();
            return physics.Space;
        }
    }
}
