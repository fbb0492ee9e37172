using System.Numerics;

namespace Kovra.Engine;

public static class Vectors
{
    /// <summary>Length 1 in the same direction; a vector of length up to 0.00001 gives zero, never a division by nothing.</summary>
    public static Vector3 Normalized(this Vector3 vector) => vector.Length() is > 0.00001f and var length ? vector / length : default;
    public static Vector2 Normalized(this Vector2 vector) => vector.Length() is > 0.00001f and var length ? vector / length : default;

    /// <summary>Without the upward part.</summary>
    public static Vector3 Level(this Vector3 vector) => vector with { Y = 0 };

    /// <summary>Without the part that runs along the axis.</summary>
    public static Vector3 Across(this Vector3 vector, Vector3 axis)
    {
        axis = axis.Normalized();
        return vector - axis * Vector3.Dot(vector, axis);
    }

    public static Vector3 Lerp(Vector3 from, Vector3 to, float factor) => Vector3.Lerp(from, to, Math.Clamp(factor, 0, 1));

    public static Vector3 Towards(Vector3 from, Vector3 to, float mostMetres)
    {
        var way = to - from;
        var length = way.Length();
        return length <= mostMetres || length == 0 ? to : from + way / length * mostMetres;
    }

    /// <summary>Degrees between two directions, 0 to 180.</summary>
    public static float Angle(Vector3 one, Vector3 other)
    {
        var scale = MathF.Sqrt(one.LengthSquared() * other.LengthSquared());
        return scale < 1e-15f ? 0 : MathF.Acos(Math.Clamp(Vector3.Dot(one, other) / scale, -1, 1)) * Rotation.ToDegrees;
    }

    /// <summary>The same with a sign: positive when the turn is clockwise as seen against the axis.</summary>
    public static float SignedAngle(Vector3 from, Vector3 to, Vector3 axis) =>
        Angle(from, to) * (Vector3.Dot(axis, Vector3.Cross(from, to)) < 0 ? -1 : 1);

    public static bool IsFinite(this Vector3 vector) => float.IsFinite(vector.X) && float.IsFinite(vector.Y) && float.IsFinite(vector.Z);
}
