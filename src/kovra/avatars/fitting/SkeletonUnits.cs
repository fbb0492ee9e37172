using System.Numerics;
using System.Runtime.CompilerServices;
using Kovra.Engine;

/// <summary>
/// Some tools save a skeleton in centimetres or on its back, inside an armature that is scaled and turned to make up for it.
/// Our clips and the base head are made for one that stands upright in metres: on the other they would sink and shrink.
/// </summary>
internal static class SkeletonUnits
{
    /// <summary>Meshes are shared by all objects of a model, and each of those comes here; a mesh must change only once.</summary>
    private static readonly ConditionalWeakTable<Mesh, object?> Converted = [];

    /// <summary>Takes scale and turn out of the armature and scale out of the bones. Every bone and vertex stays where it is.</summary>
    public static void Straighten(Transform armature, Transform hips, List<SkinnedMeshRenderer> skins)
    {
        var isInMetres = Vector3.Distance(armature.LocalScale * hips.LocalScale, Vector3.One) < 0.001f;
        if (isInMetres && Rotation.Angle(armature.LocalRotation, Quaternion.Identity) == 0) return;

        var bones = armature.SceneObject.FindAllInChildren<Transform>(alsoInactive: true);
        var before = bones.ToDictionary(bone => bone, bone => (bone.Position, bone.WorldRotation, Scale: bone.WorldScale));
        (armature.LocalRotation, armature.LocalScale) = (Quaternion.Identity, Vector3.One);
        foreach (var bone in bones.Skip(1))
        {
            bone.LocalScale = Vector3.One;
            bone.SetPose(before[bone].Position, before[bone].WorldRotation);
        }
        foreach (var skin in skins)
        {
            if (skin.Mesh is not { } mesh || !Converted.TryAdd(mesh, null)) continue;
            for (var i = 0; i < Math.Min(skin.Bones.Length, mesh.BindPoses.Length); i++)
                if (skin.Bones[i] is { } bone && before.TryGetValue(bone, out var was))
                    mesh.BindPoses[i] *= Matrix4x4.CreateScale(was.Scale / bone.WorldScale);
            mesh.MarkChanged();
        }
    }
}
