using System.Numerics;

namespace Kovra.Engine;

public enum HandSide { Left, Right }

/// <summary>A button or lever of a controller as it stands in this frame.</summary>
public readonly record struct ControllerButton(float Value, bool IsHeld, bool WasHeld)
{
    // Apart, so that a finger that rests half way does not flutter.
    private const float PressesAt = 0.55f, LetsGoAt = 0.45f;

    public bool WentDown => IsHeld && !WasHeld;
    public bool WentUp => WasHeld && !IsHeld;

    internal ControllerButton Next(float value) => new(Math.Clamp(value, 0, 1), value > (IsHeld ? LetsGoAt : PressesAt), IsHeld);
}

/// <summary>What one hand holds. A controller that is not tracked lets go of all its buttons.</summary>
public sealed class Controller : TrackedDevice
{
    internal Controller(HandSide side, TrackedPose pose, bool isTracked) : base($"Simulated {side} Controller", pose, isTracked)
    {
        Side = side;
        Hand = new TrackedHand(this);
    }

    public HandSide Side { get; }

    /// <summary>The fingers around it.</summary>
    public TrackedHand Hand { get; }

    public ControllerButton Trigger { get; private set; }
    public ControllerButton Grip { get; private set; }
    public ControllerButton Primary { get; private set; }

    /// <summary>To the right and forward, at most 1 long.</summary>
    public Vector2 Stick { get; private set; }

    public float FedTrigger { get; set; }
    public float FedGrip { get; set; }
    public bool FedPrimary { get; set; }
    public Vector2 FedStick { get; set; }

    internal override void BeginFrame(float seconds)
    {
        base.BeginFrame(seconds);
        Trigger = Trigger.Next(IsTracked ? FedTrigger : 0);
        Grip = Grip.Next(IsTracked ? FedGrip : 0);
        Primary = Primary.Next(IsTracked && FedPrimary ? 1 : 0);
        Stick = IsTracked ? FedStick / MathF.Max(1, FedStick.Length()) : default;
        Hand.BeginFrame();
    }
}
