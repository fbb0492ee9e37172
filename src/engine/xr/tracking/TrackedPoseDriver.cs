namespace Kovra.Engine;

public enum PoseSource { Head, LeftHand, RightHand }

/// <summary>Moves its object as the head or a controller moves. The object's parent stands for the play area.</summary>
[Order(HeadsetOrder.Tracking)]
public sealed class TrackedPoseDriver : Behaviour
{
    public PoseSource Source { get; set; }

    [NotInScenes]
    public TrackedDevice Device => Source switch
    {
        PoseSource.LeftHand => Headset.Of(SceneObject.World).Left,
        PoseSource.RightHand => Headset.Of(SceneObject.World).Right,
        _ => Headset.Of(SceneObject.World).Head,
    };

    internal static void Follow(TrackedDevice device, Transform transform)
    {
        if (!device.IsTracked) return;
        if (transform.LocalPosition != device.Pose.Position) transform.LocalPosition = device.Pose.Position;
        if (transform.LocalRotation != device.Pose.Rotation) transform.LocalRotation = device.Pose.Rotation;
    }

    protected override void OnEnabled() => Follow(Device, Transform);
    protected override void Tick() => Follow(Device, Transform);
}
