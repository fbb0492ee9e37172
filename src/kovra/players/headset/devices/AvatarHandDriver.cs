using System.Numerics;
using Kovra.Engine;

/// <summary>Poses the fingers of an avatar while the headset sees those of its wearer, whatever clips and solver have done.</summary>
public sealed class AvatarHandDriver : HandSkeletonDriver
{
    // A joint has z along its finger, and a bone has y.
    private static readonly Quaternion BoneInJoint = Rotation.FromAngles(90, 0, 0);

    /// <summary>Where no joints are listed, they are looked up below it.</summary>
    public Transform? handBone;

    /// <summary>The avatar's head and the tracked one. The root is shifted by what lies between them.</summary>
    public Transform? trueHeadPosition;
    public TrackedPoseDriver? headPosition;

    private readonly List<(Transform Bone, TrackedPose Local)> updateablePoses = [];
    private readonly List<(Transform Bone, TrackedPose Local)> _untrackedPoses = [];
    private BodySolver? _solver;

    public AvatarHandDriver() => RootOffset = new Vector3(0, 0.5f, 0);

    public void SetBoneReferences()
    {
        if (handBone == null)
        {
            Log.Error("Hand bone is not assigned.");
            return;
        }
        Joints = [new JointBone { Joint = HandJoint.Wrist, Bone = handBone }];
        var map = handBone.Name.Contains("LeftHand") ? HandBoneMap.JOINT_ID_BONE_PATH_MAP_LEFT : HandBoneMap.JOINT_ID_BONE_PATH_MAP_RIGHT;
        foreach (var (joint, path) in map)
        {
            if (handBone.FindChild(path) is { } bone) Joints.Add(new JointBone { Joint = joint, Bone = bone });
            else Log.Warning($"Joint transform not found: {path}");
        }
    }

    /// <summary>Notes how the hand stands without tracking. Also when an avatar has come meanwhile, whose arms are its own.</summary>
    public void KeepUntrackedPoses()
    {
        _untrackedPoses.Clear();
        foreach (var entry in Joints)
            if (entry.Bone.OrNone() is { } bone) _untrackedPoses.Add((bone, new TrackedPose(bone.LocalPosition, bone.LocalRotation)));
    }

    protected override void OnStarted()
    {
        if (Joints.Count == 0 && handBone != null) SetBoneReferences();
        _solver = SceneObject.FindInParents<BodySolver>() ?? Search.First<BodySolver>();
        TrackingAcquired.AddListener(OnTrackingAcquired);
        TrackingLost.AddListener(OnTrackingLost);
    }

    protected override void OnRootPoseUpdated(TrackedPose wrist)
    {
        if (!Root.Exists() || trueHeadPosition == null || headPosition == null) return;
        Root.LocalPosition = wrist.Position - (headPosition.Device.Pose.Position - trueHeadPosition.LocalPosition) + RootOffset;
        Root.LocalRotation = QuestControllerOrientationFix.CorrectRotation(wrist.Rotation);
    }

    protected override void ApplyJointPoses()
    {
        updateablePoses.Clear();
        var toBone = Quaternion.Inverse(BoneInJoint);
        foreach (var entry in Joints)
        {
            // The wrist is the solver's: it hangs on the arm, not in the play area.
            if (entry.Joint == HandJoint.Wrist || !entry.Bone.Exists()) continue;
            var (position, rotation) = Hand.LocalPoseOf(entry.Joint);
            updateablePoses.Add((entry.Bone, new TrackedPose(Vector3.Transform(position, toBone), toBone * rotation * BoneInJoint)));
        }
        UpdateBones();
    }

    private static void Apply(List<(Transform Bone, TrackedPose Local)> poses)
    {
        foreach (var (bone, local) in poses)
        {
            if (!bone.Exists()) continue;
            bone.LocalPosition = local.Position;
            bone.LocalRotation = local.Rotation;
        }
    }

    private void OnTrackingAcquired()
    {
        KeepUntrackedPoses();
        _solver?.Solved += UpdateBones;
    }

    // The clips turn only some of the bones, and move none.
    private void OnTrackingLost()
    {
        _solver?.Solved -= UpdateBones;
        Apply(_untrackedPoses);
    }

    private void UpdateBones() => Apply(updateablePoses);
}
