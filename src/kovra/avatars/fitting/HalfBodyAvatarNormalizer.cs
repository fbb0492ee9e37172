using System.Numerics;
using System.Text.RegularExpressions;
using Kovra.Engine;

/// <summary>
/// Brings an imported person into the one shape that fitting expects: "Armature" with a standard skeleton in it, and beside it
/// the skinned parts, each named "Renderer_" and its part.
/// </summary>
public static partial class HalfBodyAvatarNormalizer
{
    /// <summary>What the parts in files of the avatar service begin with.</summary>
    public const string Wolf3DPrefix = "Wolf3D_";
    public const string RendererPrefix = "Renderer_", MaterialPrefix = "Material_", SkinnedMeshPrefix = "SkinnedMesh_";
    public const string BoneHips = AvatarBones.Hips, BoneArmature = AvatarBones.Armature, BoneHalfBodyRoot = "AvatarRoot";

    private const StringComparison AnyCase = StringComparison.OrdinalIgnoreCase;

    [GeneratedRegex(@"\.(\d{3})$")]
    private static partial Regex DuplicateSuffixPattern { get; }

    public static void Normalize(SceneObject? avatarRoot)
    {
        if (!avatarRoot.Exists())
        {
            Log.Error("[HalfBodyAvatarNormalizer] avatarRoot is null.");
            return;
        }
        KeepPlaceInFile(avatarRoot.Transform);
        RemoveHalfBodyRoot(avatarRoot.Transform);
        FixHierarchy(avatarRoot.Transform);
        RenameMeshParts(avatarRoot);
        CleanupEmptyNodes(avatarRoot.Transform);
    }

    /// <summary>The bare name of a part, such as "Head" or "Outfit_Top", without what tools put before and after it.</summary>
    public static string GetCanonicalAssetName(string? rawName)
    {
        if (string.IsNullOrWhiteSpace(rawName)) return "Avatar";
        var name = Without(Wolf3DPrefix, rawName.Trim());
        while (name.StartsWith(RendererPrefix, AnyCase)) name = name[RendererPrefix.Length..];
        name = Without(MaterialPrefix, Without(SkinnedMeshPrefix, name));
        // Some files of the service have their trousers under this name.
        if (name.Contains("Outfit_Top.008", AnyCase)) return "Outfit_Bottom";
        name = DuplicateSuffixPattern.Replace(name, "");
        return name.StartsWith("EyeLeft", AnyCase) ? "EyeLeft" : name.StartsWith("EyeRight", AnyCase) ? "EyeRight" : name;

        static string Without(string prefix, string text) => text.StartsWith(prefix, AnyCase) ? text[prefix.Length..] : text;
    }

    /// <summary>Whoever wears the model gives its root another pose, and in some files it is the root that stands the model up.</summary>
    private static void KeepPlaceInFile(Transform root)
    {
        if (root.ToWorld.IsIdentity) return;
        var children = root.Children.ToArray();
        foreach (var child in children) child.SetParent(null);
        (root.LocalPosition, root.LocalRotation, root.LocalScale) = (default, Quaternion.Identity, Vector3.One);
        foreach (var child in children) child.SetParent(root);
    }

    private static void RemoveHalfBodyRoot(Transform root)
    {
        if (root.FindChild(BoneHalfBodyRoot) is not { } wrapper) return;
        while (wrapper.Children is [.., var last]) last.SetParent(root);
        wrapper.SceneObject.DestroyNow();
    }

    private static void FixHierarchy(Transform root)
    {
        if (!BoneNames.TryStandardize(root.SceneObject) || AvatarBones.FindBoneByName(root, BoneHips) is not { } hips || hips == root)
        {
            Log.Warning($"[HalfBodyAvatarNormalizer] No 'Hips' bone found under {root.Name}.");
            return;
        }
        var armature = root.FindChild(BoneArmature) ?? new SceneObject(BoneArmature, root).Transform;
        foreach (var skin in root.SceneObject.Skins())
            if (skin.Transform != root) skin.Transform.SetParent(root);
        GatherBelow(hips, armature, root.SceneObject.BonesWithSkin());
        RemoveEmptyChildren(root, BoneArmature, except: armature);
        RigidParts.Skin(root, hips);
        SkeletonRetargeter.Retarget(armature, hips, root.SceneObject.Skins());
    }

    /// <summary>
    /// Puts all bones below the hips. Some files have others beside or above them: feet that are animated on their own, or a root that
    /// moves some skin. In some rigs no limb, palm or jaw has a parent: these go below the nearest joint.
    /// </summary>
    private static void GatherBelow(Transform hips, Transform armature, HashSet<Transform> bones)
    {
        var above = bones.Where(hips.IsBelow).ToArray();
        hips.SetParent(armature);
        var joints = bones.Where(bone => StandardSkeleton.Current.Bones.Any(standard => bone.IsNamed(standard.Name))).ToArray();
        foreach (var bone in joints.Union(bones))
        {
            if (bone.IsBelow(hips) || armature.IsBelow(bone)) continue;
            // Joints are linked among each other later.
            var nearest = above.Contains(bone) || joints.Contains(bone) ? null
                : joints.MinBy(joint => Vector3.Distance(joint.Position, bone.Position));
            bone.SetParent(nearest ?? hips);
        }
    }

    private static void RenameMeshParts(SceneObject root)
    {
        foreach (var skin in root.Skins())
        {
            var part = GetCanonicalAssetName(skin.Name);
            skin.Name = RendererPrefix + part;
            skin.SharedMaterial?.Name = MaterialPrefix + part;
            if (!skin.Mesh.Exists()) continue;
            skin.Mesh.Name = SkinnedMeshPrefix + part;
            skin.UpdateWhenOffScreen = true;
        }
    }

    private static void CleanupEmptyNodes(Transform node)
    {
        RemoveEmptyChildren(node, Wolf3DPrefix);
        foreach (var child in node.Children) CleanupEmptyNodes(child);
    }

    private static void RemoveEmptyChildren(Transform parent, string prefix, Transform? except = null)
    {
        foreach (var child in parent.Children.ToArray())
            if (child != except && child.Children.Count == 0 && !child.HasSkin() && child.Name.StartsWith(prefix, AnyCase))
                child.SceneObject.DestroyNow();
    }
}
