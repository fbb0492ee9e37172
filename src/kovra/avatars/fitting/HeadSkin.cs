using System.Numerics;
using Kovra.Engine;

/// <summary>Tells parts that hold the face or lie on it from those of the body, whatever their names are.</summary>
internal static class HeadSkin
{
    /// <summary>Metres over the joint of the head: above the chin, and below the eyes.</summary>
    private const float FaceHeight = 0.07f;

    public static bool ReachesFace(this SkinnedMeshRenderer skin)
    {
        if (skin.Mesh is not { } mesh) return false;
        var toHead = skin.Bones.Zip(mesh.BindPoses, ToHead).ToArray();
        foreach (var (place, on) in mesh.Positions.Zip(mesh.BoneWeights))
            if (toHead.ElementAtOrDefault(on.Bone0) is { } move && Vector3.Transform(place, move).Y > FaceHeight) return true;
        return false;
    }

    /// <summary>A skeleton that nobody knows has no hips for us.</summary>
    public static bool HangsOnStandardBones(this SkinnedMeshRenderer skin) =>
        Array.Exists(skin.Bones, bone => FindAbove(bone.OrNone(), AvatarBones.Hips) != null);

    private static Matrix4x4? ToHead(Transform? bone, Matrix4x4 bindPose) =>
        FindAbove(bone.OrNone(), AvatarBones.Head) is { } head && Matrix4x4.Invert(head.ToWorld, out var toHead)
            ? bindPose * bone!.ToWorld * toHead
            : null;

    private static Transform? FindAbove(Transform? bone, string name)
    {
        while (bone != null && !bone.IsNamed(name)) bone = bone.Parent;
        return bone;
    }
}
