using System.Numerics;
using Kovra.Engine;

/// <summary>Geometry between the room and the screen. Places on the screen are pixels from its lower left corner.</summary>
public static class GizmoDragUtility
{
    /// <summary>To the right when the axis points at the camera, or lies behind it.</summary>
    public static Vector2 GetAxisScreenDirection(Camera camera, Vector3 origin, Vector3 worldAxis, float length)
    {
        if (OnScreen(camera, origin) is not { } from || OnScreen(camera, origin + worldAxis * length) is not { } to) return Vector2.UnitX;
        return (to - from).LengthSquared() < 1 ? Vector2.UnitX : (to - from).Normalized();
    }

    /// <summary>0 for a ring that faces the camera, 1 for one that is seen edge-on.</summary>
    public static float RingFacingScore(Vector3 ringNormal, Vector3 cameraForward) =>
        1 - MathF.Abs(Vector3.Dot(ringNormal.Normalized(), cameraForward.Normalized()));

    public static float DistancePointToSegment(Vector2 p, Vector2 a, Vector2 b)
    {
        var along = b - a;
        if (along.LengthSquared() < 0.000001f) return Vector2.Distance(p, a);
        var share = Math.Clamp(Vector2.Dot(p - a, along) / along.LengthSquared(), 0, 1);
        return Vector2.Distance(p, a + along * share);
    }

    public static bool RaycastPlane(Ray ray, Vector3 planePoint, Vector3 planeNormal, out Vector3 hit)
    {
        hit = planePoint;
        var approach = Vector3.Dot(planeNormal, ray.Direction);
        if (MathF.Abs(approach) < 0.00001f) return false;
        var distance = Vector3.Dot(planeNormal, planePoint - ray.Origin) / approach;
        if (distance < 0) return false;
        hit = ray.At(distance);
        return true;
    }

    public static Vector3 ScreenToPlanePoint(Camera camera, Vector2 screenPos, Vector3 planePoint, Vector3 planeNormal) =>
        RaycastPlane(camera.ScreenRay(screenPos), planePoint, planeNormal, out var hit) ? hit : planePoint;

    public static float PlaneAngleDegrees(Vector3 offset, Vector3 basisU, Vector3 basisV) =>
        MathF.Atan2(Vector3.Dot(offset, basisV), Vector3.Dot(offset, basisU)) * Rotation.ToDegrees;

    /// <summary>Null behind the camera.</summary>
    internal static Vector2? OnScreen(Camera camera, Vector3 point) =>
        camera.ToScreen(point) is { Z: >= 0 } seen ? seen.AsVector2() : null;
}
