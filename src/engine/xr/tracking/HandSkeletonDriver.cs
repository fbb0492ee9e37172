using System.Numerics;

namespace Kovra.Engine;

/// <summary>Which bone shows a joint.</summary>
public sealed class JointBone
{
    public HandJoint Joint { get; set; }
    public Transform? Bone { get; set; }
}

/// <summary>Poses the bones of a hand while the headset sees its fingers. Derive from it to fit the poses to another skeleton.</summary>
[Order(HeadsetOrder.Tracking)]
public class HandSkeletonDriver : Behaviour
{
    public HandSide Side { get; set; }

    /// <summary>Takes the pose of the wrist; its parent stands for the play area.</summary>
    public Transform? Root { get; set; }
    public Vector3 RootOffset { get; set; }

    /// <summary>Joints without a bone are left out.</summary>
    public List<JointBone> Joints { get; set; } = [];

    public SceneEvent TrackingAcquired { get; } = new();
    public SceneEvent TrackingLost { get; } = new();

    [NotInScenes] public bool IsTracked { get; private set; }

    [NotInScenes] public TrackedHand Hand => Headset.Of(SceneObject.World)[Side].Hand;

    protected virtual void OnRootPoseUpdated(TrackedPose wrist)
    {
        if (Root.Exists()) (Root.LocalPosition, Root.LocalRotation) = (wrist.Position + RootOffset, wrist.Rotation);
    }

    protected virtual void ApplyJointPoses()
    {
        foreach (var entry in Joints)
        {
            if (entry.Joint == HandJoint.Wrist || !entry.Bone.Exists()) continue;
            (entry.Bone.LocalPosition, entry.Bone.LocalRotation) = Hand.LocalPoseOf(entry.Joint);
        }
    }

    protected override void Tick()
    {
        NoteTracking(Hand.IsTracked);
        if (!IsTracked) return;
        OnRootPoseUpdated(Hand.LocalPoseOf(HandJoint.Wrist));
        ApplyJointPoses();
    }

    protected override void OnDisabled() => NoteTracking(false);

    private void NoteTracking(bool isTracked)
    {
        if (isTracked == IsTracked) return;
        IsTracked = isTracked;
        (isTracked ? TrackingAcquired : TrackingLost).Invoke();
    }
}
