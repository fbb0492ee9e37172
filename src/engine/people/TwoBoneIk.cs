using System.Numerics;

namespace Kovra.Engine;

/// <summary>Inverse kinematics of an arm or a leg: the directions of its two bones, and the axis of the joint between them.</summary>
public readonly record struct TwoBoneIk(Vector3 Upper, Vector3 Lower, Vector3 Hinge)
{
    /// <param name="way">From the root of the limb to its goal. A goal out of reach is pointed at.</param>
    /// <param name="pole">Where the elbow or knee points.</param>
    public static TwoBoneIk Solve(float upperLength, float lowerLength, Vector3 way, Vector3 pole)
    {
        var direction = way.LengthSquared() > 1e-8f ? way.Normalized() : -Vector3.UnitY;
        var distance = MathF.Max(MathF.Min(way.Length(), (upperLength + lowerLength) * 0.9999f), 0.001f);
        var hinge = Vector3.Cross(pole, direction).Normalized();
        if (hinge == default) hinge = Vector3.Transform(Vector3.UnitX, Rotation.Looking(direction));
        var along = (upperLength * upperLength - lowerLength * lowerLength + distance * distance) / (2 * distance);
        var aside = MathF.Sqrt(MathF.Max(upperLength * upperLength - along * along, 0));
        var joint = direction * along + Vector3.Cross(direction, hinge) * aside;
        return new TwoBoneIk(joint.Normalized(), (direction * distance - joint).Normalized(), hinge);
    }

    /// <summary>The rotation that lays y exactly along one direction, and z as near to the other as it can.</summary>
    public static Quaternion Along(Vector3 y, Vector3 z) => Rotation.Looking(z.Across(y), y);
}
