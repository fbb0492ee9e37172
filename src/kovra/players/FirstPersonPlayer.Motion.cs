using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using Kovra.Engine;

// What moves the capsule: the own steps, rides and teleports.
public abstract partial class FirstPersonPlayer
{
    /// <summary>Seconds. Within a frame up to this length, gravity makes no difference that anybody sees.</summary>
    private const float LongestEvenFrame = 1f / 60;

    /// <summary>Metres: a little more than people are ever put above a floor.</summary>
    private const float FarthestDrop = 0.7f;

    /// <summary>Metres a second; gravity in metres a second squared.</summary>
    public float walkingSpeed = 7.5f;
    public float runningSpeed = 11.5f;
    public float jumpSpeed = 8;
    public float gravity = 20;

    /// <summary>The key that stood the player up is still down.</summary>
    private bool _hasKeyStoodUp;
    private Vector3? _standsAt;

    /// <summary>The velocity of the last step, in the room.</summary>
    protected Vector3 moveDirection { get; private set; }

    [MemberNotNullWhen(true, nameof(characterController))]
    protected bool MayWalk => networkSit == null && canMove && Rules.canWalk && modelTransform != null && characterController != null;

    public void ApplyWorldTeleport(Vector3 position)
    {
        Transform.SetPose(position, Transform.WorldRotation);
        moveDirection = Vector3.Zero;
        Find<CharacterPlatformMotor>()?.ClearKnockback();
    }

    public override void ApplyPlatformMotion(Vector3 pivot, Vector3 deltaPosition, Quaternion deltaRotation)
    {
        if (!IsLocalPlayer || characterController == null) return;
        var carried = pivot + deltaPosition + Vector3.Transform(Transform.Position - pivot, deltaRotation);
        if (!carried.IsFinite()) return; // A room's script may ask for it, and the look would be lost as well.
        Transform.SetPose(carried, deltaRotation * Transform.WorldRotation);
        var (pitch, yaw) = OwnLook;
        ApplyPlatformLookDelta(deltaRotation, ref pitch, ref yaw, PitchLimits.Lowest, PitchLimits.Highest);
        OwnLook = (pitch, yaw);
        ApplyLocalCameraLook();
    }

    /// <summary>Once for each step. Whoever has just stood up with the key would else leap from the seat.</summary>
    protected bool IsJumpKeyHeld()
    {
        var isHeld = Input.IsHeld(NamedInput.Jump);
        _hasKeyStoodUp &= isHeld;
        return isHeld && !_hasKeyStoodUp;
    }

    protected override void PlaceAt(Vector3 position, float? yaw)
    {
        ApplyWorldTeleport(position);
        if (yaw is not { } degrees) return;
        Face(degrees, OwnLook.Pitch);
        if (IsServer) syncLookYaw = degrees;
    }

    /// <summary>Where nobody walks, nobody falls either: whoever stands up or is fetched would hang a little above the floor.</summary>
    private void StandOnFloor()
    {
        var place = Transform.Position;
        if (networkSit != null || characterController == null || place == _standsAt) return;
        characterController.Move(-Vector3.UnitY * FarthestDrop);
        if (!characterController.IsGrounded) Transform.Position = place;
        _standsAt = Transform.Position;
    }

    /// <param name="velocity">To the right of the look, upwards, and along the look.</param>
    protected void Move(Vector3 velocity, bool isFlying)
    {
        moveDirection = Vector3.Transform(velocity, Rotation.FromAngles(0, OwnLook.Yaw, 0)) with { Y = velocity.Y };
        // A frame keeps the speed that it began with. On a slow machine that would make a jump twice as high.
        var lostMeanwhile = isFlying ? gravity * Math.Max(0, Time.Delta - LongestEvenFrame) / 2 : 0;
        characterController?.Move((moveDirection - Vector3.UnitY * lostMeanwhile) * Time.Delta);
    }
}
