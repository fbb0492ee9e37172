using System.Numerics;
using Kovra.Engine;

/// <summary>A tool for those who prepare poses: notes how the bones of a skeleton stand, and sets those of another one alike.</summary>
public sealed class BoneCopier : Behaviour
{
    public Transform? armatureRoot;
    public BonePoseSnapshotAsset? poseAsset;

    [NotInScenes] public Transform? ArmatureRoot => armatureRoot;
    [NotInScenes] public BonePoseSnapshotAsset? PoseAsset => poseAsset;

    /// <summary>The result is the number of bones that were noted.</summary>
    public int CopyPose()
    {
        if (RequireArmature() is not { } armature) return 0;
        if (poseAsset == null)
        {
            Log.Error("[BoneCopier] Assign a Bone Pose asset first.");
            return 0;
        }
        poseAsset.bones.Clear();
        foreach (var bone in BonesBelow(armature))
            poseAsset.bones.Add(new BonePoseEntry
            {
                path = GetBonePath(armature, bone),
                localPosition = bone.LocalPosition,
                localRotation = bone.LocalRotation,
            });
        Log.Info($"[BoneCopier] Copied {poseAsset.bones.Count} bones from '{armature.Name}'.");
        return poseAsset.bones.Count;
    }

    /// <summary>The result is the number of bones that were found and set.</summary>
    public int PastePose()
    {
        if (RequireArmature() is not { } armature) return 0;
        if (poseAsset is not { bones.Count: > 0 })
        {
            Log.Warning("[BoneCopier] Bone Pose asset is empty. Copy a pose first.");
            return 0;
        }
        var bonesByPath = BonesBelow(armature).ToLookup(bone => GetBonePath(armature, bone));
        var pasted = 0;
        foreach (var entry in poseAsset.bones)
        {
            if (bonesByPath[entry.path].LastOrDefault() is not { } bone) continue;
            (bone.LocalPosition, bone.LocalRotation) = (entry.localPosition, entry.localRotation);
            pasted++;
        }
        Log.Info($"[BoneCopier] Pasted {pasted} bones ({poseAsset.bones.Count - pasted} paths not found on '{armature.Name}').");
        return pasted;
    }

    /// <summary>"Hips/Spine/Neck"; empty for the armature itself.</summary>
    public static string GetBonePath(Transform armature, Transform bone) =>
        bone == armature ? ""
        : bone.Parent is { } parent && parent != armature ? $"{GetBonePath(armature, parent)}/{bone.Name}"
        : bone.Name;

    private Transform? RequireArmature()
    {
        if (!armatureRoot.Exists()) Log.Error("[BoneCopier] Assign Armature Root first.");
        return armatureRoot.OrNone();
    }

    private static IEnumerable<Transform> BonesBelow(Transform armature) =>
        armature.SceneObject.FindAllInChildren<Transform>(alsoInactive: true).Skip(1);
}

/// <summary>A pose that <see cref="BoneCopier"/> noted, parents before their children.</summary>
public sealed class BonePoseSnapshotAsset
{
    public List<BonePoseEntry> bones = [];
}

public sealed class BonePoseEntry
{
    public string path = "";
    public Vector3 localPosition;
    public Quaternion localRotation = Quaternion.Identity;
}
