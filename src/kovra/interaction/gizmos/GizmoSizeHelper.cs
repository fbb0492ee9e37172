using System.Numerics;
using Kovra.Engine;

/// <summary>How large a gizmo is: by its thing, and never so large that it fills the screen.</summary>
public static class GizmoSizeHelper
{
    private const float RadiusOfNothing = 0.15f;
    private const float RadiusWithoutCamera = 0.35f;
    private const float MostOfScreen = 0.28f;

    /// <summary>Half the diagonal of the box around the target's meshes, however they are turned.</summary>
    public static float ComputeLocalBoundsRadius(Transform? target)
    {
        if (!target.Exists()) return RadiusOfNothing;
        var bounds = Unite(target, UnturnedBounds) ?? RendererBounds(target);
        return bounds?.Extents.Length() ?? RadiusOfNothing;
    }

    /// <summary>The metres that fill this share of the screen's height, at the distance of the point.</summary>
    public static float MaxRadiusOnScreen(Camera? camera, Vector3 worldCenter, float screenFraction)
    {
        if (!camera.Exists()) return RadiusWithoutCamera;
        var distance = MathF.Max(Vector3.Distance(camera.Transform.Position, worldCenter), 0.01f);
        return distance * 2 * MathF.Tan(camera.FieldOfView * Rotation.ToRadians / 2) * screenFraction;
    }

    public static float ClampRadius(float baseRadius, Camera? camera, Vector3 worldCenter, float min, float max)
    {
        var radius = MathF.Min(baseRadius, MaxRadiusOnScreen(camera, worldCenter, MostOfScreen));
        return radius < min ? min : MathF.Min(radius, max);
    }

    internal static Bounds? RendererBounds(Transform target) => Unite(target, static renderer => renderer.Bounds);

    private static Bounds? UnturnedBounds(Renderer renderer) => renderer is MeshRenderer { Mesh.Bounds: var own, Transform: var place }
        ? new Bounds(place.ToWorldPoint(own.Center), Vector3.Abs(own.Extents * place.WorldScale))
        : null;

    // A phone's gizmos hang below their thing, and would else grow by their own size.
    private static Bounds? Unite(Transform place, Func<Renderer, Bounds?> boundsOf)
    {
        if (!place.SceneObject.Active) return null;
        Bounds? all = null;
        var components = place.SceneObject.Components;
        for (var i = 0; i < components.Count; i++)
            if (components[i] is Renderer renderer) all = Both(all, boundsOf(renderer));
        for (var i = 0; i < place.Children.Count; i++)
            if (place.Children[i].Find<Gizmo>() == null) all = Both(all, Unite(place.Children[i], boundsOf));
        return all;
    }

    private static Bounds? Both(Bounds? one, Bounds? other) => one is { } box && other is { } more ? box.Including(more) : one ?? other;
}
