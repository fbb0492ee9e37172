using System.Numerics;
using Kovra.Engine;

/// <summary>
/// A helmet or a pair of eyes is often a plain mesh below a bone. Only skinned parts are carried over to the base rig, so it
/// would stay behind in the air.
/// </summary>
internal static class RigidParts
{
    private const string Prefix = "Rigid_";

    /// <summary>Makes each a skinned part beside the armature that hangs on its one bone.</summary>
    public static void Skin(Transform model, Transform hips)
    {
        var bones = model.SceneObject.Skins().SelectMany(skin => skin.Bones).ToHashSet();
        foreach (var part in hips.SceneObject.FindAllInChildren<MeshRenderer>(alsoInactive: true))
        {
            var bone = part.Transform;
            while (bone != hips && !bones.Contains(bone)) bone = bone.Parent!;
            if (!bones.Contains(bone) || part.Mesh is not { } mesh || !Matrix4x4.Invert(bone.ToWorld, out var toBone)) continue;

            var skin = new SceneObject(Prefix + part.Name, model).Add<SkinnedMeshRenderer>();
            skin.Mesh = OnOneBone(mesh, part.Transform.ToWorld * toBone);
            skin.Bones = [bone];
            skin.SharedMaterials = part.SharedMaterials;
            part.Enabled = false;
        }
    }

    private static Mesh OnOneBone(Mesh mesh, Matrix4x4 bindPose) => new()
    {
        Positions = mesh.Positions,
        Normals = mesh.Normals,
        Tangents = mesh.Tangents,
        TextureCoordinates = mesh.TextureCoordinates,
        Colors = mesh.Colors,
        Triangles = mesh.Triangles,
        BoneWeights = [.. Enumerable.Repeat(new BoneWeights(0, 0, 0, 0, Vector4.UnitX), mesh.Positions.Length)],
        BindPoses = [bindPose],
    };
}
