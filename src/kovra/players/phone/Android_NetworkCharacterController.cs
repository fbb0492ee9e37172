using System.Numerics;
using Kovra.Engine;

/// <summary>The player of somebody with a phone: the left thumb walks with the joystick, the right one turns the look.</summary>
[Order(100)]
public sealed partial class Android_NetworkCharacterController : FirstPersonPlayer
{
    private const float RunningTilt = 0.9f;
    private const float GroundProbe = 0.2f, SteepestGroundNormalY = 0.55f;

    /// <summary>Metres a second at which a standing player is pressed onto the ground.</summary>
    private const float SettlingSpeed = 2;
    private const double Never = -999;

    /// <summary>
    /// So many turn the look by <see cref="cameraSensitivity"/> degrees, however many frames the finger takes. They are those of a
    /// screen with a shorter side of <see cref="UsualScreen"/>: a finer one has more of them under the same thumb.
    /// </summary>
    private const float PixelsOfSensitivity = 60, UsualScreen = 400;

    /// <summary>Seconds that a jump waits for the ground, and that it is still allowed after the ground was left.</summary>
    public float jumpBufferTime = 0.18f;
    public float coyoteTime = 0.1f;

    /// <summary>Degrees for every sixty pixels that a finger goes on a screen that is 400 pixels high.</summary>
    public float cameraSensitivity = 2;
    public float minVerticalAngle = -45;
    public float maxVerticalAngle = 45;

    private float verticalRotation;
    private float horizontalRotation;
    private double _jumpBufferedUntil = Never;
    private double _lastGroundedTime = Never;
    private Joystick? joystick;

    /// <summary>As far as the room is concerned.</summary>
    public bool MayJump => Rules is { canWalk: true, canJump: true };

    public Joystick? MovementJoystick => joystick.OrNone();

    /// <summary>Degrees to the right in this frame. A seat or a host also turns the look, and no finger has learnt from that.</summary>
    [NotInScenes] public float TurnByFingers { get; private set; }

    protected override (float Pitch, float Yaw) OwnLook
    {
        get => (verticalRotation, horizontalRotation);
        set => (verticalRotation, horizontalRotation) = value;
    }

    protected override (float Lowest, float Highest) PitchLimits => (minVerticalAngle, maxVerticalAngle);

    /// <summary>The controls are laid out for 640 x 400, and 140 at each side are theirs.</summary>
    protected override float BesideTablet => 140 * Math.Min(Screen.Current.Width / 640f, Screen.Current.Height / 400f);

    protected internal override string LogTag => "Android_CharacterController";

    /// <summary>The block that holds a stick on its canvas; without a canvas the stick itself.</summary>
    public static SceneObject? GetJoystickUiRoot(Joystick? stick)
    {
        for (var place = stick?.Transform; place?.Parent != null; place = place.Parent)
            if (place.Parent.SceneObject.Find<Canvas>() != null) return place.SceneObject;
        return stick?.SceneObject;
    }

    public SceneObject? GetJoystickUiRoot() => GetJoystickUiRoot(MovementJoystick);

    public void SetMovementJoystickVisible(bool visible) => GetJoystickUiRoot()?.ActiveSelf = visible;

    public override bool HasMovementInput() => MovementJoystick?.Axis.LengthSquared() > 0.01f;

    public void RequestJump()
    {
        if (IsLocalPlayer && canMove && networkSit == null) _jumpBufferedUntil = Time.Now + Math.Max(jumpBufferTime, 0.01f);
    }

    protected override void LockCursor(bool locked) => Screen.Current.CursorLocked = locked;

    protected override void OnAvatarWorn(int avatarId) =>
        Log.Info($"[{LogTag}] LoadAvatar done — avatarId={avatarId}, isLocalPlayer={IsLocalPlayer}");

    protected override void OnStarted()
    {
        base.OnStarted();
        if (!IsLocalPlayer) return;
        // It is still hidden when the connection was lost on a seat.
        joystick = Search.All<Joystick>(alsoInactive: true).FirstOrDefault();
        if (joystick == null) Log.Warning($"[{LogTag}] No on-screen joystick was found.");
    }

    protected override void Tick()
    {
        if (!IsLocalPlayer) return;
        TryStandUpFromSeatKey(IsTyping);
        LookWithFingers();
        Walk();
        if (!IsTyping) ReadToolKeys(alsoTablet: true);
        UpdateLocalLaserBeam();
    }

    private bool TurnsLook(Touch touch) =>
        touch.Phase is TouchPhase.Moved or TouchPhase.Stationary
        && touch.Position.X >= Screen.Current.Width / 2f
        && EventSystem.Current?.ObjectAt(touch.Position) is var thing
        && (!IsInterface(thing) || thing?.FindInParents<HeldByResting>() is { IsHeld: false });

    // Signs and wall screens are canvases too, but a swipe across them must not stall.
    internal bool IsInterface(SceneObject? thing) =>
        thing != null && (thing.FindInParents<Canvas>() is { Root.Mode: CanvasMode.Overlay }
            || thing.FindInParents<Control>() != null
            || thing.Transform.IsBelow(Transform));

    private void LookWithFingers()
    {
        TurnByFingers = 0;
        if (!canRotateCamera || CameraHolder == null) return;
        var degreesPerPixel = cameraSensitivity / PixelsOfSensitivity * UsualScreen / Math.Min(Screen.Current.Width, Screen.Current.Height);
        var touches = Input.Touches;
        for (var i = 0; i < touches.Count; i++)
        {
            if (!TurnsLook(touches[i])) continue;
            verticalRotation -= touches[i].Delta.Y * degreesPerPixel;
            TurnByFingers += touches[i].Delta.X * degreesPerPixel;
        }
        horizontalRotation += TurnByFingers;
        verticalRotation = Math.Clamp(verticalRotation, minVerticalAngle, maxVerticalAngle);
        ApplyLocalCameraLook();
    }

    private void Walk()
    {
        if (!MayWalk || MovementJoystick is not { Axis: var tilt }) return;
        var speed = Rules.canSprint && tilt.Length() > RunningTilt ? runningSpeed : walkingSpeed;
        var isGrounded = IsGroundedForJump(characterController, GroundProbe, SteepestGroundNormalY);
        if (isGrounded) _lastGroundedTime = Time.Now;
        var jumps = Rules.canJump && TryUseJumpRequest();
        RefreshMovingPlatformState(characterController, jumps);

        var rise = jumps ? jumpSpeed
            : IsRidingMovingPlatform ? 0
            : isGrounded ? (moveDirection.Y > 0 ? moveDirection.Y : -SettlingSpeed)
            : moveDirection.Y - gravity * Time.Delta;
        Move(new Vector3(tilt.X * speed, rise, tilt.Y * speed), isFlying: rise != 0 && (jumps || !isGrounded));
    }

    private bool TryUseJumpRequest()
    {
        if (IsJumpKeyHeld()) RequestJump();
        if (Time.Now > _jumpBufferedUntil || Time.Now - _lastGroundedTime > Math.Max(coyoteTime, 0)) return false;
        // The ground that was left counts for one jump. A key that stays down would else lift the player for as long as it counts.
        _lastGroundedTime = Never;
        _jumpBufferedUntil = Never;
        return true;
    }
}
