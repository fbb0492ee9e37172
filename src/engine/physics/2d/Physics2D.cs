using System.Numerics;

namespace Kovra.Engine;

/// <summary>What a 2D ray has met. The fraction is the share of the ray's length that it had gone.</summary>
public readonly record struct RayHit2D(Collider2D Collider, Vector2 Point, Vector2 Normal, float Distance, float Fraction);

/// <summary>Questions about the 2D colliders of the current world, by the rules of <see cref="Physics"/>.</summary>
public static class Physics2D
{
    /// <summary>The first solid collider on the way.</summary>
    public static bool RayCast(Ray2D ray, out RayHit2D hit, float length = float.PositiveInfinity, int layers = Layers.DefaultMask)
    {
        var inSpace = new Ray(new Vector3(ray.Origin, 0), new Vector3(ray.Direction, 0));
        var isHit = Space.Ray(inSpace, length, new Filter(layers, AlsoTriggers: false), out var met);
        hit = isHit
            ? new RayHit2D((Collider2D)met.Collider, met.Point.AsVector2(), met.Normal.AsVector2(), met.Distance, met.Distance / length)
            : default;
        return isHit;
    }

    /// <summary>Every collider that reaches into the circle, triggers too.</summary>
    public static List<Collider2D> OverlapCircle(Vector2 center, float radius)
    {
        var space = Space;
        var circle = space.Ball(new Vector3(center, 0), radius);
        if (!circle.Position.IsFinite()) return [];
        return [.. space.Near(circle.Bounds).Where(form => form.Overlaps(circle)).Select(form => (Collider2D)form.Owner)];
    }

    private static Space Space
    {
        get
        {
            var physics = PhysicsWorld.Of(World.Current, is2D: true);
            physics.Refresh();
            return physics.Space;
        }
    }
}
