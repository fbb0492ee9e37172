using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Raises the right arm of a player who holds something or aims the laser, and lets it sink again afterwards. It has the last
/// word on those bones: after clips, the rig override and the look.
/// </summary>
[Order(150)]
public sealed class AvatarGrabArmPose : Behaviour
{
    public enum Axis { X = 0, Y = 1, Z = 2 }

    private const float NoBlend = 0.0001f, NoLengthSquared = 1e-8f;

    /// <summary>Whole ways up or down in a second.</summary>
    public float blendSpeed = 10;
    public int solveIterations = 2;

    /// <summary>The upper arm points to the first, the forearm to the second.</summary>
    public Transform? elbowPoseTarget, handReachTarget;

    /// <summary>The axis of the reach target that the hand looks along.</summary>
    public Axis handForwardAxis = Axis.Z;

    private readonly record struct ArmPose(Quaternion UpperArm, Quaternion Forearm, Quaternion Hand);

    private Transform? _upperArm, _forearm, _hand;
    private ArmPose _baseline, _solved;
    private float _blend;
    private bool _overridesPose;

    [NotInScenes] public bool IsGrabbing { get; private set; }
    [NotInScenes] public Transform? ElbowPoseTarget => elbowPoseTarget;
    [NotInScenes] public Transform? HandReachTarget => handReachTarget;

    /// <summary>The bone of the avatar that is worn, if any.</summary>
    public Transform? Hand => _hand.OrNone();

    private ArmPose Pose
    {
        get => new(RotationOf(_upperArm), RotationOf(_forearm), RotationOf(_hand));
        set
        {
            _upperArm.OrNone()?.LocalRotation = value.UpperArm;
            _forearm.OrNone()?.LocalRotation = value.Forearm;
            _hand.OrNone()?.LocalRotation = value.Hand;
        }
    }

    public void BindAvatar(Transform? avatarRoot)
    {
        _upperArm = AvatarBones.FindBoneByName(avatarRoot, AvatarBones.RightArm);
        _forearm = AvatarBones.FindBoneByName(avatarRoot, AvatarBones.RightForeArm);
        _hand = AvatarBones.FindBoneByName(avatarRoot, AvatarBones.RightHand);
        if (_upperArm == null)
        {
            Log.Warning("[AvatarGrabArmPose] RightArm bone not found.");
            return;
        }
        if (!elbowPoseTarget.Exists()) Log.Warning("[AvatarGrabArmPose] Elbow Pose Target is not assigned.");
        if (!handReachTarget.Exists()) Log.Warning("[AvatarGrabArmPose] Hand Reach Target is not assigned.");
        _blend = 0;
        IsGrabbing = false;
        _overridesPose = false;
    }

    public void SetGrabbing(bool grabbing)
    {
        if (grabbing && !IsGrabbing) (_baseline, _overridesPose) = (Pose, true);
        IsGrabbing = grabbing;
    }

    /// <summary>A walk took over while the arm sank. Going on from there when the walk ends would jerk it up again.</summary>
    protected override void OnDisabled()
    {
        if (!IsGrabbing) (_blend, _overridesPose) = (0, false);
    }

    protected override void LateTick()
    {
        if (!_upperArm.Exists()) return;
        _blend = Scalars.Towards(_blend, IsGrabbing ? 1 : 0, blendSpeed * Time.Delta);
        if (_blend <= NoBlend)
        {
            if (_overridesPose && !IsGrabbing) (Pose, _overridesPose) = (_baseline, false);
            _blend = 0;
            return;
        }
        if (!elbowPoseTarget.Exists() || !handReachTarget.Exists() || !_forearm.Exists() || !_hand.Exists()) return;
        if (IsGrabbing)
        {
            Pose = _baseline;
            var (elbowGoal, handGoal) = (elbowPoseTarget.Position, handReachTarget.Position);
            for (var pass = 0; pass < solveIterations; pass++)
            {
                AimBoneTowardWorldPoint(_upperArm, _forearm.Position, elbowGoal);
                AimBoneTowardWorldPoint(_forearm, _hand.Position, handGoal);
            }
            ApplyHandReachRotation(_hand, handReachTarget);
            _solved = Pose;
        }
        Pose = new ArmPose(
            Quaternion.Slerp(_baseline.UpperArm, _solved.UpperArm, _blend),
            Quaternion.Slerp(_baseline.Forearm, _solved.Forearm, _blend),
            Quaternion.Slerp(_baseline.Hand, _solved.Hand, _blend));
    }

    private static void AimBoneTowardWorldPoint(Transform bone, Vector3 tip, Vector3 goal)
    {
        var (toTip, toGoal) = (tip - bone.Position, goal - bone.Position);
        if (toTip.LengthSquared() < NoLengthSquared || toGoal.LengthSquared() < NoLengthSquared) return;
        bone.WorldRotation = Rotation.Between(toTip, toGoal) * bone.WorldRotation;
    }

    private void ApplyHandReachRotation(Transform hand, Transform target) => hand.WorldRotation =
        Rotation.Looking(handForwardAxis switch { Axis.X => target.Right, Axis.Y => target.Up, _ => target.Forward }, target.Up);

    private static Quaternion RotationOf(Transform? bone) => bone.OrNone()?.LocalRotation ?? Quaternion.Identity;
}
