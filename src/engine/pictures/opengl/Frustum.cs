using System.Numerics;

namespace Kovra.Engine;

/// <summary>The part of the world that a view takes in, as six planes whose insides count.</summary>
internal struct Frustum
{
    private Vector4 _left, _right, _bottom, _top, _near, _far;

    public Frustum(in Matrix4x4 worldToClip)
    {
        var (x, y, z, w) = (Column(worldToClip, 0), Column(worldToClip, 1), Column(worldToClip, 2), Column(worldToClip, 3));
        _left = Plane(w + x);
        _right = Plane(w - x);
        _bottom = Plane(w + y);
        _top = Plane(w - y);
        _near = Plane(w + z);
        _far = Plane(w - z);

        static Vector4 Column(in Matrix4x4 m, int i) => new(m[0, i], m[1, i], m[2, i], m[3, i]);
        static Vector4 Plane(Vector4 plane) => plane / MathF.Max(new Vector3(plane.X, plane.Y, plane.Z).Length(), 1e-20f);
    }

    /// <summary>For shadows: whatever stands between the light and the view throws one, however near the light it is.</summary>
    public void OpenNear() => _near = new Vector4(0, 0, 0, 1);

    public readonly bool Touches(Vector3 center, float radius) =>
        Distance(_left, center) > -radius && Distance(_right, center) > -radius && Distance(_bottom, center) > -radius
        && Distance(_top, center) > -radius && Distance(_near, center) > -radius && Distance(_far, center) > -radius;

    public readonly bool Touches(in Bounds box) =>
        Inside(_left, box) && Inside(_right, box) && Inside(_bottom, box) && Inside(_top, box) && Inside(_near, box) && Inside(_far, box);

    private static float Distance(Vector4 plane, Vector3 point) => Vector4.Dot(plane, new Vector4(point, 1));

    private static bool Inside(Vector4 plane, in Bounds box)
    {
        var reach = Vector3.Dot(Vector3.Abs(new Vector3(plane.X, plane.Y, plane.Z)), box.Extents);
        return Distance(plane, box.Center) >= -reach;
    }
}
