using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Some tools save a skeleton in centimetres or on its back, inside an armature that is scaled and turned to make up for it.
/// Our clips and the base head are made for one that stands upright in metres: on the other they would sink and shrink.
/// </summary>
internal static class SkeletonUnits
{
    /// <summary>Takes scale and turn out of the armature and scale out of the bones. Every joint stays where it is.</summary>
    public static void Straighten(Transform armature)
    {
        var bones = armature.SceneObject.FindAllInChildren<Transform>(alsoInactive: true);
        var isInMetres = bones.TrueForAll(bone => Vector3.Distance(bone.LocalScale, Vector3.One) < 0.001f);
        if (isInMetres && Rotation.Angle(armature.LocalRotation, Quaternion.Identity) == 0) return;

        var poses = bones.ConvertAll(TrackedPose.Of);
        armature.LocalRotation = Quaternion.Identity;
        armature.LocalScale = Vector3.One;
        foreach (var (bone, pose) in bones.Zip(poses).Skip(1))
        {
            bone.LocalScale = Vector3.One;
            bone.SetPose(pose.Position, pose.Rotation);
        }
    }
}
