using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Pulls a skeleton from where the animation left it towards a pose that was captured. It runs before the players turn their
/// heads (order 100), whose look it would otherwise undo.
/// </summary>
[OnlyOne, Order(90)]
public sealed class AvatarRigPoseOverride : Behaviour
{
    /// <summary>Found by itself when it is left out.</summary>
    public Transform? skeletonRoot;

    /// <summary>0 leaves the animation alone, 1 is the captured pose.</summary>
    public float rigOverrideWeight = 0.5f;

    /// <summary>Can stretch limbs while the hips are held in place.</summary>
    public bool copyPosition;
    public bool copyRotation = true, copyScale = true;

    /// <summary>These stay at the height that was set for the player.</summary>
    public string[] skipPositionBones = [AvatarBones.Armature, AvatarBones.Hips];

    public bool captureBaseOnCreate;

    /// <summary>A pose that was captured by hand outlasts a change of avatar.</summary>
    public bool preserveManualReference;
    public bool logCapture;

    private readonly record struct BonePose(Transform Bone, Vector3 localPosition, Quaternion localRotation, Vector3 localScale);

    private readonly Dictionary<string, BonePose> _referencePoses = new(StringComparer.OrdinalIgnoreCase);

    [NotInScenes] public bool HasReference => _referencePoses.Count > 0;
    [NotInScenes] public bool IsManualReference { get; private set; }

    /// <summary>Of two bones with one name, the later one is driven.</summary>
    public void CaptureReferenceFromCurrent(bool markManual = true)
    {
        EnsureSkeletonRoot();
        _referencePoses.Clear();
        foreach (var bone in skeletonRoot?.SceneObject.FindAllInChildren<Transform>(alsoInactive: true) ?? [])
            if (!bone.HasSkin()) _referencePoses[bone.Name] = new BonePose(bone, bone.LocalPosition, bone.LocalRotation, bone.LocalScale);
        IsManualReference |= markManual;
        if (logCapture) Log.Info($"[AvatarRigPoseOverride] Captured {_referencePoses.Count} bone(s) from current pose on {Name}.");
    }

    public void SetOverrideWeight(float weight) => rigOverrideWeight = Math.Clamp(weight, 0, 1);

    protected override void OnCreated()
    {
        EnsureSkeletonRoot();
        if (captureBaseOnCreate) CaptureReferenceFromCurrent();
    }

    protected override void LateTick()
    {
        var weight = rigOverrideWeight;
        if (weight <= 0) return;
        var whole = weight >= 1;
        foreach (var (bone, position, rotation, scale) in _referencePoses.Values)
        {
            if (bone.IsDestroyed) continue;
            if (copyPosition && !KeepsPosition(bone))
                bone.LocalPosition = whole ? position : Vector3.Lerp(bone.LocalPosition, position, weight);
            if (copyRotation) bone.LocalRotation = whole ? rotation : Quaternion.Slerp(bone.LocalRotation, rotation, weight);
            if (copyScale) bone.LocalScale = whole ? scale : Vector3.Lerp(bone.LocalScale, scale, weight);
        }
    }

    private void EnsureSkeletonRoot() => skeletonRoot = skeletonRoot.OrNone() ?? AvatarBones.GetSkeletonRoot(Transform);

    private bool KeepsPosition(Transform bone)
    {
        foreach (var name in skipPositionBones)
            if (bone.IsNamed(name)) return true;
        return false;
    }
}
