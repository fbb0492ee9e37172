using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Rotations in the engine's frame: x right, y up, z forward, degrees. Positive yaw turns forward to the right,
/// positive pitch looks down. Angles apply about fixed axes, first z, then x, then y.
/// </summary>
public static class Rotation
{
    public const float ToRadians = MathF.PI / 180;
    public const float ToDegrees = 180 / MathF.PI;

    public static Quaternion FromAngles(float x, float y, float z) =>
        About(Vector3.UnitY, y) * About(Vector3.UnitX, x) * About(Vector3.UnitZ, z);

    public static Quaternion FromAngles(Vector3 degrees) => FromAngles(degrees.X, degrees.Y, degrees.Z);

    public static Quaternion About(Vector3 axis, float degrees) =>
        Quaternion.CreateFromAxisAngle(Vectors.Normalized(axis), degrees * ToRadians);

    /// <summary>The angles that <see cref="FromAngles(Vector3)"/> takes, each in 0 to 360.</summary>
    public static Vector3 ToAngles(this Quaternion rotation)
    {
        var q = Quaternion.Normalize(rotation);
        var sinPitch = 2 * (q.W * q.X - q.Y * q.Z);
        float pitch, yaw, roll;
        if (MathF.Abs(sinPitch) > 0.99999f)
        {
            // Looking straight up or down, yaw and roll turn about the same line: all of it is given to yaw.
            pitch = MathF.CopySign(MathF.PI / 2, sinPitch);
            yaw = 2 * MathF.Atan2(q.Y, q.W);
            roll = 0;
        }
        else
        {
            pitch = MathF.Asin(sinPitch);
            yaw = MathF.Atan2(2 * (q.W * q.Y + q.X * q.Z), 1 - 2 * (q.X * q.X + q.Y * q.Y));
            roll = MathF.Atan2(2 * (q.W * q.Z + q.X * q.Y), 1 - 2 * (q.X * q.X + q.Z * q.Z));
        }
        return new Vector3(Turn(pitch), Turn(yaw), Turn(roll));

        static float Turn(float radians)
        {
            var degrees = radians * ToDegrees;
            if (MathF.Abs(degrees) < 1e-4f) return 0;
            return degrees < 0 ? degrees + 360 : degrees;
        }
    }

    /// <summary>Forward points along the direction, up as near to the given one as it can.</summary>
    public static Quaternion Looking(Vector3 direction, Vector3 up)
    {
        var forward = Vectors.Normalized(direction);
        if (forward == default) return Quaternion.Identity;
        var right = Vectors.Normalized(Vector3.Cross(up, forward));
        if (right == default) return Between(Vector3.UnitZ, forward);
        var trueUp = Vector3.Cross(forward, right);
        return Quaternion.Normalize(Quaternion.CreateFromRotationMatrix(new Matrix4x4(
            right.X, right.Y, right.Z, 0,
            trueUp.X, trueUp.Y, trueUp.Z, 0,
            forward.X, forward.Y, forward.Z, 0,
            0, 0, 0, 1)));
    }

    public static Quaternion Looking(Vector3 direction) => Looking(direction, Vector3.UnitY);

    /// <summary>The shortest turn that takes one direction to the other.</summary>
    public static Quaternion Between(Vector3 from, Vector3 to)
    {
        (from, to) = (Vectors.Normalized(from), Vectors.Normalized(to));
        if (from == default || to == default) return Quaternion.Identity;
        var dot = Vector3.Dot(from, to);
        if (dot < -0.99999f)
        {
            var side = Vector3.Cross(Vector3.UnitX, from);
            if (side.LengthSquared() < 1e-6f) side = Vector3.Cross(Vector3.UnitY, from);
            return Quaternion.CreateFromAxisAngle(Vector3.Normalize(side), MathF.PI);
        }
        return Quaternion.Normalize(new Quaternion(Vector3.Cross(from, to), 1 + dot));
    }

    /// <summary>Degrees between two rotations; 0 when they are all but the same.</summary>
    public static float Angle(Quaternion one, Quaternion other)
    {
        var dot = Math.Min(MathF.Abs(Quaternion.Dot(one, other)), 1);
        return dot > 0.999999f ? 0 : 2 * MathF.Acos(dot) * ToDegrees;
    }

    /// <summary>Degrees that it turns by, exact also for the little turn of a single frame.</summary>
    public static float Size(this Quaternion turn) =>
        2 * MathF.Atan2(new Vector3(turn.X, turn.Y, turn.Z).Length(), MathF.Abs(turn.W)) * ToDegrees;

    /// <summary>The factor is held between 0 and 1.</summary>
    public static Quaternion Slerp(Quaternion from, Quaternion to, float factor) => Quaternion.Slerp(from, to, Math.Clamp(factor, 0, 1));

    public static Quaternion Lerp(Quaternion from, Quaternion to, float factor) => Quaternion.Lerp(from, to, Math.Clamp(factor, 0, 1));

    public static Quaternion Towards(Quaternion from, Quaternion to, float mostDegrees)
    {
        var angle = Angle(from, to);
        return angle == 0 ? to : Slerp(from, to, mostDegrees / angle);
    }

    /// <summary>The shortest way from one angle to another, -180 to 180.</summary>
    public static float Difference(float fromDegrees, float toDegrees)
    {
        var difference = Scalars.Repeat(toDegrees - fromDegrees, 360);
        return difference > 180 ? difference - 360 : difference;
    }
}
