using System.Numerics;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

internal static class Anatomy
{
    public const float Wrist = Skeleton.UpperArm + Skeleton.Forearm;
    private static readonly Matrix4x4 ToArm = Matrix4x4.Invert(Skeleton.Find("RightArm").Sculpted, out var back) ? back : default;
    public static Vector3 InArm(Vector3 right) => Vector3.Transform(right, ToArm);
    public static float Arm(Vector3 p) => Limb(InArm(Folded(p)), default, new(0, Wrist + 0.1f, 0), 0.05f, 0.025f);
}
