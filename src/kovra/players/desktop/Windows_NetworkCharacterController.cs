using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The player of somebody at a desktop: walks with the keys, and looks around while the right mouse button is held.</summary>
[Order(100)]
public sealed partial class Windows_NetworkCharacterController : FirstPersonPlayer
{
    /// <summary>The controller calls it standing while the soles are still a few centimetres up. At this speed they come down.</summary>
    private const float SettlingSpeed = 0.5f;

    /// <summary>Seconds. Within a frame up to this length, gravity makes no difference that anybody sees.</summary>
    private const float LongestEvenFrame = 1f / 60;

    /// <summary>Metres a second; gravity in metres a second squared.</summary>
    public float walkingSpeed = 7.5f;
    public float runningSpeed = 11.5f;
    public float jumpSpeed = 8;
    public float gravity = 20;

    private Vector3 moveDirection;

    // The order is that on the wire, so all of them stand in this one file.
    [Synced(Hook = nameof(OnTabletVisibilityChanged))] private partial bool isTabletVisible { get; set; }
    [Synced(Hook = nameof(OnLaserPointerVisibilityChanged))] private partial bool isLaserVisible { get; set; }
    [Synced(Hook = nameof(OnLaserBeamActiveChanged))] public partial bool syncLaserBeamActive { get; private set; }
    [Synced(Hook = nameof(OnConfettiBlast))] public partial bool isConfettiVisible { get; private set; }
    [Synced] public partial float syncLookPitch { get; private set; }
    [Synced] public partial float syncLookYaw { get; private set; }

    protected override string LogPrefix => "[CharacterController]";

    public override bool HasMovementInput() =>
        Math.Abs(Input.Axis(NamedInput.Vertical)) > 0.01f || Math.Abs(Input.Axis(NamedInput.Horizontal)) > 0.01f;

    public void ApplyWorldTeleport(Vector3 position)
    {
        SetPoseAtOnce(position, Transform.WorldRotation);
        moveDirection = Vector3.Zero;
        Find<CharacterPlatformMotor>()?.ClearKnockback();
    }

    public override void ApplyPlatformMotion(Vector3 pivot, Vector3 deltaPosition, Quaternion deltaRotation)
    {
        if (!IsLocalPlayer || characterController == null) return;
        var carried = pivot + deltaPosition + Vector3.Transform(Transform.Position - pivot, deltaRotation);
        SetPoseAtOnce(carried, deltaRotation * Transform.WorldRotation);
        ApplyPlatformLookDelta(deltaRotation, ref rotationX, ref rotationY, -lookXLimit, lookXLimit);
        ApplyLocalCameraLook();
    }

    protected override void PlaceAt(Vector3 position, float? yaw)
    {
        ApplyWorldTeleport(position);
        if (yaw is not { } degrees) return;
        Face(degrees, rotationX);
        if (IsServer) syncLookYaw = degrees;
    }

    // Or everybody would arrive facing north, and turn round when their first look is heard.
    protected override void OnStartServer()
    {
        base.OnStartServer();
        syncLookYaw = Transform.Angles.Y;
    }

    // A copy from the pool would begin with the look of its former person.
    protected override void OnStartClient()
    {
        base.OnStartClient();
        if (!IsLocalPlayer) OwnLook = (syncLookPitch, syncLookYaw);
    }

    protected override void OnStarted()
    {
        base.OnStarted();
        SetUpCameraRig();
        if (IsLocalPlayer) OpenOwnEyes();
        else
        {
            CloseEyesOfCopy();
            confetti?.ActiveSelf = isConfettiVisible;
        }
        tablet?.ActiveSelf = isTabletVisible;
        ApplyLaserPointerVisibility(isLaserVisible);
    }

    // The lobby, or the notice of a lost connection, is of no use without a cursor.
    protected override void OnStopLocalPlayer()
    {
        base.OnStopLocalPlayer();
        ApplyCursorUnlocked();
    }

    protected override void OnAvatarWorn(int avatarId)
    {
        ApplyLaserPointerVisibility(isLaserVisible);
        Log.Info($"[LoadAvatar] Done — avatarId={avatarId}, isLocalPlayer={IsLocalPlayer}");
    }

    protected override void Tick()
    {
        if (!IsLocalPlayer) return;
        var isTyping = WindowsInputGate.IsTypingInUI();
        TryStandUpFromSeatKey(isTyping);
        TryToggle360ViewFromSeat(isTyping);
        TryCycle360VideoFromSeat(isTyping);
        LookWithMouse();
        Walk();
        if (!isTyping) ReadToolKeys();
        KeepUpLaserBeam();
    }

    protected override void LateTick()
    {
        if (IsLocalPlayer)
        {
            FinalizeLocalFirstPersonPose();
            if (isTabletVisible) UpdateTabletTransform();
            TrySendLookDirection();
        }
        else
        {
            ApplySyncedLookPresentation();
            UpdateAvatarWalkAnimation();
        }
    }

    private void Walk()
    {
        if (networkSit != null || !canMove || !Rules.canWalk || modelTransform == null || characterController == null) return;
        var speed = Rules.canSprint && Input.IsHeld(Key.LeftShift) ? runningSpeed : walkingSpeed;
        var wish = new Vector3(Input.Axis(NamedInput.Horizontal), 0, Input.Axis(NamedInput.Vertical)) * speed;
        var jumps = Rules.canJump && Input.IsHeld(NamedInput.Jump) && characterController.IsGrounded;
        RefreshMovingPlatformState(characterController, jumps);

        var motor = Find<CharacterPlatformMotor>();
        if (jumps) motor?.ClearKnockback();
        var rise = jumps ? jumpSpeed
            : IsRidingMovingPlatform || motor is { IsRidingRideableSurface: true } ? 0
            : characterController.IsGrounded ? Math.Min(moveDirection.Y, -SettlingSpeed)
            : moveDirection.Y - gravity * Time.Delta;
        moveDirection = Vector3.Transform(wish, Rotation.FromAngles(0, rotationY, 0)) with { Y = rise };
        // A frame keeps the speed that it began with. On a slow machine that would make a jump twice as high.
        var isFlying = rise != 0 && (jumps || !characterController.IsGrounded);
        var lostMeanwhile = isFlying ? gravity * Math.Max(0, Time.Delta - LongestEvenFrame) / 2 : 0;
        characterController.Move((moveDirection - Vector3.UnitY * lostMeanwhile) * Time.Delta);
    }
}
