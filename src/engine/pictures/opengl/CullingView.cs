using System.Numerics;

namespace Kovra.Engine;

/// <summary>What a camera, or the sun on behalf of its shadows, takes in, and how exactly.</summary>
internal readonly struct CullingView(Frustum view, Vector3 eye, float pixelsForMetre, bool shrinksWithDistance, float tolerance)
{
    private const float Nearest = 0.05f;

    /// <summary>Metres within which things are looked at closely, such as the face and hands of whoever one talks to.</summary>
    private const float Heeded = 7;

    /// <summary>Lips and lids hardly count for an outline and are what people look at: faces stay fine for longer.</summary>
    private const float FaceShare = 0.4f;

    public static CullingView Of(Camera camera, float height, float tolerance) => new(new Frustum(camera.ToView * camera.Projection),
        camera.Transform.Position, height / 2 * camera.Projection.M22, !camera.Orthographic, tolerance);

    public bool Sees(in Bounds box) => view.Touches(box);
    public bool Sees(Vector3 center, float radius) => view.Touches(center, radius);

    public float DistanceTo(in Bounds box) => Vector3.Distance(box.Center, eye);

    /// <summary>Metres by which the outline of a thing may be off without anybody noticing.</summary>
    public float ToleranceFor(in Bounds box, bool isFace = false)
    {
        if (!shrinksWithDistance) return tolerance / pixelsForMetre;
        var distance = MathF.Max(Vector3.Distance(box.ClosestPoint(eye), eye), Nearest);
        var share = MathF.Min(distance / Heeded, 1);
        return tolerance * share * (isFace ? share * FaceShare : 1) * distance / pixelsForMetre;
    }
}
