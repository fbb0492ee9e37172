using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Full-body inverse kinematics: poses the person on its object from the eyes and the two controllers of a headset. It runs late
/// in each frame, after the clips, and leaves the fingers to them. It does not matter where the object itself stands.
/// </summary>
[OnlyOne, Order(95)]
public sealed class BodySolver : Behaviour
{
    private const float TwistPerMetre = 32, MostTwist = 25, MostSeatedLean = 45, HandFadeSeconds = 0.5f;

    /// <summary>Of a right hand around its controller: the thumb is up, and the palm lies against the grip.</summary>
    private static readonly Vector3 WristInController = new(0.025f, -0.01f, -0.08f);

    private readonly TrackedPose[] _controllers = new TrackedPose[2];
    private readonly float[] _handWeights = new float[2];
    private StandingPose? _standing;

    /// <summary>The eyes. Without them nothing is posed.</summary>
    public Transform? Head { get; set; }

    /// <summary>The controllers. An arm hangs at ease while its controller is missing, inactive or not tracked.</summary>
    public Transform? LeftHand { get; set; }
    public Transform? RightHand { get; set; }

    /// <summary>Anything at the height of the floor, such as the play area. Without it, this object.</summary>
    public Transform? Floor { get; set; }

    /// <summary>While it is set the person sits there; see <see cref="SittingPose"/>.</summary>
    public Transform? SitPoint { get; set; }

    /// <summary>Null when the object holds no person.</summary>
    [NotInScenes] public PersonRig? Rig => field ??= PersonRig.Find(Transform);

    /// <summary>After each solving, for whoever has the last word on a bone or passes the pose on.</summary>
    public event Action? Solved;

    /// <summary>Tells that a platform has moved the person: the feet ride along instead of walking.</summary>
    public void Carry(Vector3 pivot, Vector3 deltaPosition, Quaternion deltaRotation) =>
        _standing?.Carry(TrackedPose.OfRide(pivot, deltaPosition, deltaRotation));

    /// <summary>Does now what else happens once a frame.</summary>
    public void Solve(float seconds)
    {
        if (Rig is not { } rig || !Head.Exists() || !IsFinite(Head)) return;
        var isFirst = _standing == null;
        _standing ??= new StandingPose(rig);
        for (var i = 0; i < 2; i++) FollowController(i, i == 0 ? LeftHand : RightHand, isFirst ? HandFadeSeconds : seconds);

        var eyes = TrackedPose.Of(Head);
        if (SitPoint.Exists())
        {
            var seat = TrackedPose.Of(SitPoint);
            SittingPose.Sit(rig, seat, eyes.Rotation, SeatedLean(rig, seat, eyes));
            _standing.Forget();
        }
        else _standing.Pose(eyes, (Floor.OrNone() ?? Transform).Position.Y, TwistByHands(_standing.Heading), seconds);
        for (var i = 0; i < 2; i++) PoseArm(rig, i, _standing.Heading);
        Solved?.Invoke();
    }

    protected override void OnStarted()
    {
        if (Rig == null) Log.Warning($"{this} finds no standard skeleton on its object, and poses nothing.");
    }

    protected override void OnDisabled() => _standing = null;

    protected override void LateTick() => Solve(Time.Delta);

    private static bool IsFinite(Transform target) => target.Position.IsFinite() && float.IsFinite(target.WorldRotation.LengthSquared());

    /// <summary>Places are kept from the eyes, so that a hand that was lost sinks from where it was on the body.</summary>
    private void FollowController(int hand, Transform? controller, float seconds)
    {
        var isTracked = controller.Exists() && controller.SceneObject.Active && IsFinite(controller)
            && controller.Find<HandController>() is not { IsTracked: false };
        if (isTracked) _controllers[hand] = new TrackedPose(controller!.Position - Head!.Position, controller.WorldRotation);
        _handWeights[hand] = Scalars.Towards(_handWeights[hand], isTracked ? 1 : 0, seconds / HandFadeSeconds);
    }

    /// <summary>A hand that reaches ahead or across takes its shoulder along.</summary>
    private float TwistByHands(float heading)
    {
        var left = Vector3.Transform(_controllers[0].Position, Rotation.FromAngles(0, -heading, 0)) * _handWeights[0];
        var right = Vector3.Transform(_controllers[1].Position, Rotation.FromAngles(0, -heading, 0)) * _handWeights[1];
        var pull = left.Z - right.Z + MathF.Max(left.X, 0) + MathF.Min(right.X, 0);
        return Math.Clamp(pull * TwistPerMetre, -MostTwist, MostTwist);
    }

    private static Vector2 SeatedLean(PersonRig rig, TrackedPose seat, TrackedPose eyes)
    {
        var head = seat.ToInner(new TrackedPose(rig.HeadBehind(eyes))).Position / rig.TrunkLength;
        // Straight above the sit point are the eyes, not the joint behind them.
        var forward = MathF.Asin(Math.Clamp(head.Z + 0.08f, -0.1f, 1)) * Rotation.ToDegrees;
        var left = MathF.Asin(Math.Clamp(-head.X, -0.4f, 0.4f)) * Rotation.ToDegrees;
        return new Vector2(MathF.Min(forward, MostSeatedLean), left);
    }

    private void PoseArm(PersonRig rig, int index, float heading)
    {
        var (arm, controller) = (rig.Arms[index], _controllers[index]);
        var inController = WristInController with { X = WristInController.X * arm.Side };
        var wrist = Head!.Position + controller.Position + Vector3.Transform(inController, controller.Rotation);
        var fingers = Vector3.Transform(Vector3.UnitZ, controller.Rotation);
        var palm = Vector3.Transform(-Vector3.UnitX * arm.Side, controller.Rotation);
        if (_handWeights[index] < 1)
        {
            var idle = SitPoint.Exists() ? SittingPose.OnThigh(rig, index) : arm.Hanging(Rotation.FromAngles(0, heading, 0));
            var weight = Scalars.SmoothStep(_handWeights[index]);
            wrist = Vector3.Lerp(idle.Wrist, wrist, weight);
            fingers = Vector3.Lerp(idle.Fingers, fingers, weight);
            palm = Vector3.Lerp(idle.Palm, palm, weight);
        }
        arm.Reach(wrist, fingers, palm);
    }
}
