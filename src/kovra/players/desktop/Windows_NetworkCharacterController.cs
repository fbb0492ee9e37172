using System.Numerics;
using Kovra.Engine;

/// <summary>The player of somebody at a desktop: walks with the keys, and looks around while the right mouse button is held.</summary>
[Order(100)]
public sealed partial class Windows_NetworkCharacterController : FirstPersonPlayer
{
    internal const int RightButton = 1;

    /// <summary>The controller calls it standing while the soles are still a few centimetres up. At this speed they come down.</summary>
    private const float SettlingSpeed = 0.5f;

    private static readonly Key[] VideoKeys =
        [Key.Digit1, Key.Digit2, Key.Digit3, Key.Digit4, Key.Digit5, Key.Digit6, Key.Digit7, Key.Digit8, Key.Digit9];

    /// <summary>Degrees that a hand turns the view by when it only clicks.</summary>
    private const float MostOfClick = 1;

    /// <summary>Degrees for each unit of the mouse's axes.</summary>
    public float lookSpeed = 2;

    /// <summary>The most degrees up or down.</summary>
    public float lookXLimit = 45;

    /// <summary>In a 360 cinema one stands up first.</summary>
    public bool HasTabletKey => CinemaSeat == null;

    private float rotationX;
    private float rotationY;
    private bool _gizmoEditingActive;

    /// <summary>When the right button went down. Nothing if there was no pointer then.</summary>
    private (float Pitch, float Yaw)? _lookBefore;

    protected override (float Pitch, float Yaw) OwnLook
    {
        get => (rotationX, rotationY);
        set => (rotationX, rotationY) = value;
    }

    private bool HasLookedAround => _lookBefore is not { } before
        || MathF.Abs(rotationX - before.Pitch) + MathF.Abs(rotationY - before.Yaw) > MostOfClick;

    protected override (float Lowest, float Highest) PitchLimits => (-lookXLimit, lookXLimit);
    protected internal override string LogTag => "CharacterController";

    public override bool HasMovementInput() =>
        Math.Abs(Input.Axis(NamedInput.Vertical)) > 0.01f || Math.Abs(Input.Axis(NamedInput.Horizontal)) > 0.01f;

    public void ApplyCursorLocked() => LockCursor(true);

    public void ApplyCursorUnlocked() => LockCursor(false);

    public void UnlockCursorForGizmo() => LockCursor(false);

    public void SetGizmoEditingActive(bool active)
    {
        _gizmoEditingActive = active;
        if (active) LockCursor(false);
        else if (canRotateCamera && Input.IsMouseHeld(RightButton)) LockCursor(true);
    }

    public void TryToggle360ViewFromSeat(bool blockWhenTypingInUi)
    {
        if (!blockWhenTypingInUi && Input.WentDown(Config.cinema360Key)) TryToggle360ViewFromSeat();
    }

    public void TryCycle360VideoFromSeat(bool blockWhenTypingInUi)
    {
        if (blockWhenTypingInUi || CinemaSeat == null || View360 is not { isActive: true }) return;
        if (Input.WentDown(Config.cinema360NextVideoKey)) TryCycle360Video(+1);
        else if (Input.WentDown(Config.cinema360PrevVideoKey)) TryCycle360Video(-1);
        else TrySelect360Video(Array.FindIndex(VideoKeys, Input.WentDown));
    }

    protected override void LockCursor(bool locked) => (Screen.Current.CursorLocked, Screen.Current.CursorVisible) = (locked, !locked);

    protected override void OnAvatarWorn(int avatarId) =>
        Log.Info($"[LoadAvatar] Done — avatarId={avatarId}, isLocalPlayer={IsLocalPlayer}");

    protected override void Tick()
    {
        if (!IsLocalPlayer) return;
        var isTyping = WindowsInputGate.IsTypingInUI();
        TryStandUpFromSeatKey(isTyping);
        TryToggle360ViewFromSeat(isTyping);
        TryCycle360VideoFromSeat(isTyping);
        LookWithMouse();
        Walk();
        if (!isTyping) ReadToolKeys(alsoTablet: HasTabletKey);
        UpdateLocalLaserBeam();
    }

    private void LookWithMouse()
    {
        if (_gizmoEditingActive)
        {
            LockCursor(false);
            return;
        }
        var isHeld = Input.IsMouseHeld(RightButton);
        if (Input.MouseWentUp(RightButton) || !isHeld && (IsLaserVisible || IsTabletVisible))
        {
            // Who has looked at something clicks it. Where the pointer was before, a button may lie, which is no longer meant.
            // Only the tablet's buttons are: it hides the dot, and its camera is aimed between two presses.
            if (!IsTabletVisible && HasLookedAround) Screen.Current.CenterCursor();
            LockCursor(false);
        }
        else if (Input.MouseWentDown(RightButton))
        {
            _lookBefore = Screen.Current.CursorLocked ? null : OwnLook;
            LockCursor(true);
        }
        else if (!isHeld && Screen.Current.CursorLocked && Input.MouseMovement != default)
        {
            // Tablet and laser have taken it along, and whoever moves the mouse looks for it.
            Screen.Current.CenterCursor();
            LockCursor(false);
        }
        if (!canRotateCamera) return;
        if (isHeld)
        {
            rotationX = Math.Clamp(rotationX - Input.Axis(NamedInput.MouseY) * lookSpeed, -lookXLimit, lookXLimit);
            rotationY += Input.Axis(NamedInput.MouseX) * lookSpeed;
        }
        ApplyLocalCameraLook();
    }

    private void Walk()
    {
        if (!MayWalk) return;
        var speed = Rules.canSprint && Input.IsHeld(Key.LeftShift) ? runningSpeed : walkingSpeed;
        var wish = new Vector3(Input.Axis(NamedInput.Horizontal), 0, Input.Axis(NamedInput.Vertical)) * speed;
        var jumps = IsJumpKeyHeld() && Rules.canJump && characterController.IsGrounded;
        RefreshMovingPlatformState(characterController, jumps);

        var motor = Find<CharacterPlatformMotor>();
        if (jumps) motor?.ClearKnockback();
        var rise = jumps ? jumpSpeed
            : IsRidingMovingPlatform ? 0
            : !characterController.IsGrounded ? moveDirection.Y - gravity * Time.Delta
            : motor is { IsRidingRideableSurface: true } ? -SettlingSpeed
            : Math.Min(moveDirection.Y, -SettlingSpeed);
        Move(wish with { Y = rise }, isFlying: rise != 0 && (jumps || !characterController.IsGrounded));
    }
}
