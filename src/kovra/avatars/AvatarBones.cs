using Kovra.Engine;

/// <summary>The names that all skeletons of people share, and the way to a bone by its name.</summary>
public static class AvatarBones
{
    public const string Armature = "Armature", Hips = "Hips", Neck = "Neck", Head = "Head";
    public const string LeftArm = "LeftArm", RightArm = "RightArm", RightForeArm = "RightForeArm", RightHand = "RightHand";

    /// <summary>Depth first, the root itself first, in any letter case.</summary>
    public static Transform? FindBoneByName(Transform? root, string name)
    {
        if (!root.Exists()) return null;
        if (root.IsNamed(name)) return root;
        foreach (var child in root.Children)
            if (FindBoneByName(child, name) is { } found) return found;
        return null;
    }

    /// <summary>The child "Armature"; the avatar itself when the hips hang directly on it; else none.</summary>
    public static Transform? GetSkeletonRoot(Transform avatar) =>
        avatar.FindChild(Armature) ?? (avatar.Children.Any(child => child.IsNamed(Hips)) ? avatar : null);

    internal static bool IsNamed(this Component thing, string name) => thing.Name.Equals(name, StringComparison.OrdinalIgnoreCase);

    /// <summary>All skinned renderers on and below an object, also the hidden ones.</summary>
    internal static List<SkinnedMeshRenderer> Skins(this SceneObject root) =>
        root.FindAllInChildren<SkinnedMeshRenderer>(alsoInactive: true);

    /// <summary>The bones that move some skin. Others may be there only to help animators.</summary>
    internal static HashSet<Transform> BonesWithSkin(this SceneObject root) =>
        [.. root.Skins().SelectMany(skin => skin.Bones.Zip(skin.Mesh?.BoneBounds ?? [])).Where(bone => bone.Second != null)
            .Select(bone => bone.First).OfType<Transform>()];

    internal static bool HasSkin(this Transform place) => place.Find<SkinnedMeshRenderer>() != null;

    internal static void TakeLocalPlacement(this Transform place, Transform from) =>
        (place.LocalPosition, place.LocalRotation, place.LocalScale) = (from.LocalPosition, from.LocalRotation, from.LocalScale);

    internal static void ActivateHierarchy(this SceneObject root)
    {
        foreach (var place in root.FindAllInChildren<Transform>(alsoInactive: true)) place.SceneObject.ActiveSelf = true;
    }
}
