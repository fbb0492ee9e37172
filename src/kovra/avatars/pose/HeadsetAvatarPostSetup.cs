using System.Numerics;
using Kovra.Engine;

/// <summary>The pose that a newly dressed avatar rests in. Models come with their arms stretched out.</summary>
public static class HeadsetAvatarPostSetup
{
    /// <summary>Local angles in degrees that let the arms hang down.</summary>
    public static readonly Vector3 LeftArmEuler = new(61.4442f, 343.33017f, 344.4763f);
    public static readonly Vector3 RightArmEuler = new(60.650005f, 23.366999f, 15.164997f);

    public static void ApplyRigPose(SceneObject? avatarRoot, string logPrefix)
    {
        if (!avatarRoot.Exists()) return;
        ApplyArmRestPose(avatarRoot);
        Log.Info($"[{logPrefix}] Rig arm pose applied on {avatarRoot.Name}");
    }

    /// <summary>The same for the players of all devices.</summary>
    public static void ApplyArmRestPose(SceneObject avatarRoot)
    {
        AvatarBones.FindBoneByName(avatarRoot.Transform, AvatarBones.LeftArm)?.LocalAngles = LeftArmEuler;
        AvatarBones.FindBoneByName(avatarRoot.Transform, AvatarBones.RightArm)?.LocalAngles = RightArmEuler;
    }

    /// <summary>
    /// Makes the present pose the one that the avatar's rig override pulls towards, unless it keeps one that was set by
    /// hand.
    /// </summary>
    public static void RefreshRigPoseOverride(SceneObject? avatarRoot)
    {
        var rigOverride = avatarRoot.OrNone()?.Find<AvatarRigPoseOverride>();
        if (rigOverride is null or { preserveManualReference: true, IsManualReference: true, HasReference: true }) return;
        rigOverride.CaptureReferenceFromCurrent(markManual: false);
    }
}
