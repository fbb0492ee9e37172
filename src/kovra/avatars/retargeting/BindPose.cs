using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Some files are saved in mid-movement. The pose in which a skin was bound to its bones is the one that it was sculpted in.
/// </summary>
internal static class BindPose
{
    private const float SameDegrees = 2;

    /// <summary>Arms, legs and fingers may be held in any way.</summary>
    private static readonly string[] AtEase = ["Hips", "Spine", "Spine1", "Spine2", "Neck", "Head", "LeftFoot", "RightFoot"];

    /// <summary>Puts the bones back into it, unless they hold it. The person ends upright along some axis, at the same size.</summary>
    public static void Restore(IEnumerable<SkinnedMeshRenderer> skins)
    {
        // The biggest skin sets the place; others follow by the bones that they share with it.
        var all = skins.Where(skin => skin.Mesh.Exists()).OrderByDescending(skin => skin.Bones.Length).ToArray();
        if (Array.TrueForAll(all, IsAtRest)) return;
        var places = new Dictionary<Transform, Matrix4x4>();
        foreach (var skin in all)
        {
            if (FindMeshToWorld(skin, places) is not { } meshToWorld) continue;
            foreach (var (bone, bindPose) in BonesOf(skin))
                if (Matrix4x4.Invert(bindPose, out var inMesh)) places.TryAdd(bone, inMesh * meshToWorld);
        }
        foreach (var (bone, place) in places.OrderBy(one => DepthOf(one.Key)))
            if (Matrix4x4.Decompose(place, out _, out var rotation, out var position)) bone.SetPose(position, rotation);
    }

    private static bool IsAtRest(SkinnedMeshRenderer skin)
    {
        var bindPoses = SkinBinding.InFile(skin.Mesh!);
        Quaternion? meshInWorld = null;
        for (var i = 0; i < Math.Min(skin.Bones.Length, bindPoses.Length); i++)
        {
            if (skin.Bones[i].OrNone() is not { } bone || !AtEase.Contains(bone.Name)) continue;
            if (!Matrix4x4.Decompose(bindPoses[i], out _, out var meshInBone, out _)) continue;
            var here = bone.WorldRotation * meshInBone;
            meshInWorld ??= here;
            if (Rotation.Angle(here, meshInWorld.Value) > SameDegrees) return false;
        }
        return true;
    }

    private static Matrix4x4? FindMeshToWorld(SkinnedMeshRenderer skin, Dictionary<Transform, Matrix4x4> places)
    {
        foreach (var (bone, bindPose) in BonesOf(skin))
            if (places.TryGetValue(bone, out var place)) return bindPose * place;
        if (places.Count > 0 || BonesOf(skin).FirstOrDefault() is not (not null, _) first) return null;
        var size = MathF.Cbrt(MathF.Abs((first.BindPose * first.Bone.ToWorld).GetDeterminant()));
        return Matrix4x4.CreateScale(size);
    }

    private static IEnumerable<(Transform Bone, Matrix4x4 BindPose)> BonesOf(SkinnedMeshRenderer skin) =>
        skin.Bones.Zip(SkinBinding.InFile(skin.Mesh!)).Where(one => one.First.Exists()).Select(one => (one.First!, one.Second));

    private static int DepthOf(Transform bone) => bone.Parent == null ? 0 : 1 + DepthOf(bone.Parent);
}
