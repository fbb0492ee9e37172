using System.Numerics;

namespace Kovra.Engine;

/// <summary>What a camera, or the sun on behalf of its shadows, takes in, and how exactly.</summary>
internal readonly struct Sight(Frustum view, Vector3 eye, float pixelsForMetre, bool shrinksWithDistance, float tolerance)
{
    private const float Nearest = 0.05f;

    public static Sight Of(Camera camera, float height, float tolerance) => new(new Frustum(camera.ToView * camera.Projection),
        camera.Transform.Position, height / 2 * camera.Projection.M22, !camera.Orthographic, tolerance);

    public bool Sees(in Bounds box) => view.Touches(box);
    public bool Sees(Vector3 center, float radius) => view.Touches(center, radius);

    public float DistanceTo(in Bounds box) => Vector3.Distance(box.Center, eye);

    /// <summary>Metres by which the outline of a thing may be off without anybody noticing.</summary>
    public float ToleranceFor(in Bounds box)
    {
        var distance = shrinksWithDistance ? MathF.Max(Vector3.Distance(box.ClosestPoint(eye), eye), Nearest) : 1;
        return tolerance * distance / pixelsForMetre;
    }
}
