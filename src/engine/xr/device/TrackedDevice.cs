using System.Numerics;

namespace Kovra.Engine;

/// <summary>Something whose place the headset knows. As with all input, what is fed counts from the next frame on.</summary>
public class TrackedDevice
{
    internal TrackedDevice(string name, TrackedPose pose, bool isTracked)
    {
        Name = name;
        Pose = FedPose = pose;
        IsTracked = FedIsTracked = isTracked;
    }

    public string Name { get; set; }

    /// <summary>False while it is out of sight or switched off; it then keeps its last pose and has no speed.</summary>
    public bool IsTracked { get; private set; }

    public TrackedPose Pose { get; private set; }

    /// <summary>Metres a second in the play area.</summary>
    public Vector3 Velocity { get; private set; }

    /// <summary>Radians a second about the axes of the play area.</summary>
    public Vector3 AngularVelocity { get; private set; }

    public TrackedPose FedPose { get; set; }
    public bool FedIsTracked { get; set; }

    internal virtual void BeginFrame(float seconds)
    {
        (Velocity, AngularVelocity) = IsTracked && FedIsTracked ? FedPose.SpeedsSince(Pose, seconds) : default;
        IsTracked = FedIsTracked;
        if (IsTracked) Pose = FedPose;
    }
}
