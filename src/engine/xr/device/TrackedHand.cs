using System.Numerics;

namespace Kovra.Engine;

/// <summary>Each finger from the wrist to its tip. Tables of bones rely on the numbers.</summary>
public enum HandJoint
{
    Wrist = 1, Palm,
    ThumbMetacarpal, ThumbProximal, ThumbDistal, ThumbTip,
    IndexMetacarpal, IndexProximal, IndexIntermediate, IndexDistal, IndexTip,
    MiddleMetacarpal, MiddleProximal, MiddleIntermediate, MiddleDistal, MiddleTip,
    RingMetacarpal, RingProximal, RingIntermediate, RingDistal, RingTip,
    LittleMetacarpal, LittleProximal, LittleIntermediate, LittleDistal, LittleTip,
}

/// <summary>
/// The joints of one hand. Each looks along its finger, with the back of the hand above. The simulated hand follows its
/// controller: the trigger bends the index finger, the primary button the thumb and the grip the other three.
/// </summary>
public sealed class TrackedHand
{
    public const int JointCount = 26;

    private const float BentJointDegrees = 70;
    private static readonly TrackedPose WristFromController = new(new Vector3(0, 0, -0.08f));

    /// <summary>Of a right hand, in metres: where a finger leaves the wrist, how far it is spread, and the lengths of its bones.</summary>
    private static readonly (HandJoint First, Vector3 Root, float SpreadDegrees, float[] Bones)[] Fingers =
    [
        (HandJoint.ThumbMetacarpal, new(-0.022f, -0.010f, 0.025f), -40, [0.034f, 0.033f, 0.025f]),
        (HandJoint.IndexMetacarpal, new(-0.015f, 0, 0.025f), -8, [0.070f, 0.038f, 0.024f, 0.022f]),
        (HandJoint.MiddleMetacarpal, new(-0.002f, 0, 0.026f), 0, [0.069f, 0.043f, 0.027f, 0.025f]),
        (HandJoint.RingMetacarpal, new(0.010f, 0, 0.025f), 7, [0.064f, 0.039f, 0.026f, 0.024f]),
        (HandJoint.LittleMetacarpal, new(0.021f, 0, 0.023f), 15, [0.057f, 0.031f, 0.020f, 0.021f]),
    ];

    private readonly Controller _controller;
    private readonly TrackedPose[] _fromParent = new TrackedPose[JointCount + 1];

    internal TrackedHand(Controller controller)
    {
        _controller = controller;
        Bend();
    }

    /// <summary>Whether the headset sees the fingers. It does not, until it is told so.</summary>
    public bool IsTracked { get; private set; }
    public bool FedIsTracked { get; set; }

    /// <summary>Null for the wrist.</summary>
    public static HandJoint? ParentOf(HandJoint joint)
    {
        if (joint == HandJoint.Wrist) return null;
        foreach (var finger in Fingers)
            if (finger.First == joint) return HandJoint.Wrist;
        return joint - 1;
    }

    /// <summary>Told from its parent joint; the wrist in the play area.</summary>
    public TrackedPose LocalPoseOf(HandJoint joint) => _fromParent[(int)joint];

    /// <summary>In the play area.</summary>
    public TrackedPose PoseOf(HandJoint joint) =>
        ParentOf(joint) is { } parent ? PoseOf(parent).ToOuter(LocalPoseOf(joint)) : LocalPoseOf(joint);

    internal void BeginFrame()
    {
        IsTracked = FedIsTracked && _controller.IsTracked;
        if (IsTracked) Bend();
    }

    private void Bend()
    {
        var mirror = _controller.Side == HandSide.Left ? -1 : 1;
        _fromParent[(int)HandJoint.Wrist] = _controller.Pose.ToOuter(WristFromController);
        _fromParent[(int)HandJoint.Palm] = new TrackedPose(new Vector3(0, 0, 0.06f));
        foreach (var (first, root, spread, bones) in Fingers)
        {
            var curl = first switch
            {
                HandJoint.ThumbMetacarpal => _controller.Primary.Value / 2,
                HandJoint.IndexMetacarpal => _controller.Trigger.Value,
                _ => _controller.Grip.Value,
            };
            var bent = Rotation.About(Vector3.UnitX, curl * BentJointDegrees);
            _fromParent[(int)first] = new TrackedPose(root with { X = root.X * mirror }, Rotation.About(Vector3.UnitY, spread * mirror));
            for (var bone = 0; bone < bones.Length; bone++)
            {
                var endsAtTip = bone == bones.Length - 1;
                _fromParent[(int)first + bone + 1] = new TrackedPose(Vector3.UnitZ * bones[bone], endsAtTip ? Quaternion.Identity : bent);
            }
        }
    }
}
