using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// What the players of desktops and phones have in common: a body that walks on a capsule, is dressed in the chosen avatar,
/// is posed from nothing but the direction of the look and the speed, and carries tablet, laser and confetti.
/// </summary>
public abstract partial class FirstPersonPlayer : NetworkBasePlayer
{
    private const float BodySettleAngle = 5;
    private const float SlowestWalk = 0.12f;

    /// <summary>Metres, so that the capsule does not begin inside the floor.</summary>
    private const float StandUpLift = 0.2f;
    private const int FramesBetweenUnseenPoses = 8;

    /// <summary>Metres from the soles to the eyes.</summary>
    public float cameraHeight = 1.6f;
    public Camera? playerCamera;
    public CharacterController? characterController;

    /// <summary>The body. Without one the player neither walks nor falls.</summary>
    public Transform? modelTransform;
    public Transform? neckTransform;
    public Transform? headTransform;

    /// <summary>The most degrees that the head nods against the neck, and the share of a nod that is left to it.</summary>
    public float headPitchClamp = 22;
    public float headPitchShare = 0.35f;

    /// <summary>How fast head and neck follow the look, per second.</summary>
    public float rotationLerpSpeed = 10;

    /// <summary>Degrees that the look may stray before a standing body turns after it, and how fast it does, per second.</summary>
    public float bodyRotationThreshold = 30;
    public float bodyRotationSpeed = 5;

    /// <summary>Seats take it away.</summary>
    public bool canMove = true;

    /// <summary>The gizmo of a held object takes it away.</summary>
    public bool canRotateCamera = true;

    private readonly HeadPose _headPose = new();
    private List<SkinnedMeshRenderer>? _skins;
    private AvatarWalkAnimation? _walkAnimation;
    private Vector3 _lastWalkSamplePos;
    private bool isBodyRotating;
    private bool _isSeated;

    // The order is that on the wire, so all of them stand in this one file.
    [Synced(Hook = nameof(OnTabletVisibilityChanged))] private partial bool isTabletVisible { get; set; }
    [Synced(Hook = nameof(OnLaserPointerVisibilityChanged))] private partial bool isLaserVisible { get; set; }
    [Synced(Hook = nameof(OnLaserBeamActiveChanged))] public partial bool syncLaserBeamActive { get; private set; }
    [Synced(Hook = nameof(OnConfettiBlast))] public partial bool isConfettiVisible { get; private set; }
    [Synced(IsStream = true)] public partial float syncLookPitch { get; private set; }
    [Synced(IsStream = true)] public partial float syncLookYaw { get; private set; }

    public override bool AllowsPlatformMotor => base.AllowsPlatformMotor && canMove;

    /// <summary>What the room allows.</summary>
    protected RoomPlatformGameplaySettings Rules { get; private set; } = RoomPlatformGameplaySettings.DefaultNormal;

    /// <summary>Degrees. On the owner the look itself, elsewhere the look as it is shown. The yaw is not wrapped.</summary>
    protected abstract (float Pitch, float Yaw) OwnLook { get; set; }
    protected abstract (float Lowest, float Highest) PitchLimits { get; }

    public override void ApplyRoomGameplaySettings(RoomPlatformGameplaySettings settings) => Rules = settings;

    public abstract bool HasMovementInput();

    public override void MoveOntoSeat(Transform sitPoint)
    {
        Find<CharacterController>()?.Enabled = false;
        _isSeated = true;
        canMove = false;
        ApplyTeleport(sitPoint.Position, applyYaw: false, 0);
        Transform.WorldRotation = sitPoint.WorldRotation;
        SyncRotationToSit();
    }

    public override void MoveOffSeat(Transform? standPoint)
    {
        _isSeated = false;
        View360?.Disable();
        Transform.Position = (standPoint ?? Transform).Position + Vector3.UnitY * StandUpLift;
        Find<CharacterController>()?.Enabled = true;
        canMove = true;
        _hasKeyStoodUp = true;
    }

    /// <summary>After a seat has placed the player: body, head and look all face the way of the seat.</summary>
    public void SyncRotationToSit()
    {
        if (modelTransform == null || headTransform == null) return;
        Face(Transform.Angles.Y, pitch: 0);
        headTransform.WorldRotation = Transform.WorldRotation;
    }

    public void FinalizeLocalFirstPersonPose()
    {
        UpdateHeadAndBodyTracking();
        UpdateAvatarWalkAnimation();
    }

    public void UpdateHeadAndBodyTracking()
    {
        if (modelTransform == null || headTransform == null || playerCamera == null) return;
        var (pitch, yaw) = OwnLook;
        ApplyHeadTrackingFromLook(pitch, yaw);
        ApplyBodyFollowHeadRotation(Transform, modelTransform, yaw, bodyRotationThreshold, bodyRotationSpeed, HasMovementInput(),
            ref isBodyRotating, BodySettleAngle);
        ApplyLocalCameraLook();
    }

    public void ApplyHeadTrackingFromLook(float pitch, float yaw)
    {
        if (modelTransform == null || !headTransform.Exists()) return;
        var blend = HasLocalVisibleParts ? 1 : GetHeadFollowBlend(rotationLerpSpeed);
        var look = Rotation.FromAngles(pitch, yaw, 0);
        if (neckTransform.Exists())
            _headPose.TurnNeck(neckTransform, modelTransform, Rotation.FromAngles(pitch * (1 - headPitchShare), yaw, 0), blend);
        _headPose.TurnHead(headTransform, look, headPitchClamp, blend);
    }

    public void UpdateAvatarWalkAnimation()
    {
        if (Avatar == null) return;
        if (!_walkAnimation.Exists()) RefreshWalkAnimation();
        if (_walkAnimation == null) return;
        if (networkSit != null)
        {
            _walkAnimation.StopLocomotion();
            _lastWalkSamplePos = Transform.Position;
            ReportLocalLocomotionSpeed(0);
        }
        else if (IsLocalPlayer)
        {
            var (isMoving, speed) = (canMove && Rules.canWalk && HasMovementInput(), GetHorizontalMoveSpeed());
            ReportLocalLocomotionSpeed(isMoving ? speed : 0);
            _walkAnimation.UpdateLocomotion(isMoving, speed);
        }
        else _walkAnimation.UpdateLocomotion(SyncedLocomotionSpeed > SlowestWalk, SyncedLocomotionSpeed);
    }

    /// <summary>Metres a second. Where no controller tells it, it is taken from the way since the last call.</summary>
    public float GetHorizontalMoveSpeed()
    {
        if (IsLocalPlayer && characterController != null) return characterController.Velocity.Level().Length();
        var way = Transform.Position - _lastWalkSamplePos;
        _lastWalkSamplePos = Transform.Position;
        return way.Level().Length() / Math.Max(Time.Delta, 0.0001f);
    }

    // Or everybody would arrive facing north, and turn round when their first look is heard.
    protected override void OnStartServer()
    {
        base.OnStartServer();
        syncLookYaw = Transform.Angles.Y;
    }

    protected override void OnStarted()
    {
        characterController = Find<CharacterController>();
        base.OnStarted();
        SetUpCameraRig();
        if (IsLocalPlayer) OpenOwnEyes();
        else
        {
            CloseEyesOfCopy();
            confetti?.ActiveSelf = isConfettiVisible;
        }
        tablet?.ActiveSelf = isTabletVisible;
        // Who has no avatar points with the arm of the template's.
        if (LoadedAvatarId == -1) BindAvatarGrabPose(Avatar?.Transform);
        ApplyLaserPointerVisibility(isLaserVisible);
        _lastWalkSamplePos = Transform.Position;
    }

    protected override void OnStartLocalPlayer()
    {
        base.OnStartLocalPlayer();
        // Until an avatar has come, and for good when none comes, the template's own head would stand before the eyes.
        ApplyAvatarVisibilityLayers(Avatar);
        SitDownIfRoomSeatsEverybody();
    }

    // The lobby, or the notice of a lost connection, is of no use without a cursor.
    protected override void OnStopLocalPlayer()
    {
        base.OnStopLocalPlayer();
        LockCursor(false);
    }

    /// <summary>A laser follows the look, and the back row watches its dot.</summary>
    protected override bool StreamsFar => isLaserVisible;

    protected override void LateTick()
    {
        _avatarLoader.LoadWhatWaits(Avatar, avatarRegistry);
        if (IsLocalPlayer)
        {
            ForgetLostSeat();
            if (_isSeated && networkSit == null) MoveOffSeat(null);
            if (!Rules.canWalk) StandOnFloor();
            FinalizeLocalFirstPersonPose();
            if (isTabletVisible) UpdateTabletTransform();
            TrySendLookDirection();
        }
        else if (IsNoticed())
        {
            ApplySyncedLookPresentation();
            if (IsClient) UpdateAvatarWalkAnimation();
        }
    }

    /// <summary>In a full room most people are out of view. They are posed now and then, so that nobody comes into view askew.</summary>
    private bool IsNoticed()
    {
        if (!IsClient || isLaserVisible || SceneObject.World.Settings.Display == DisplayKind.None) return true;
        if ((Time.Frame + NetworkObject!.NetworkId) % FramesBetweenUnseenPoses == 0) return true;
        _skins ??= Avatar?.Skins() ?? [];
        foreach (var skin in _skins)
            if (skin.IsVisible) return true;
        return false;
    }

    /// <summary>Turns body and look at one stroke. The body alone would not do: it follows the look, and would turn back.</summary>
    private void Face(float yaw, float pitch)
    {
        SetPlayerBodyYaw(Transform, modelTransform, yaw);
        (OwnLook, isBodyRotating) = ((pitch, yaw), false);
        _headPose.Forget();
        ApplyLocalCameraLook();
    }

    private void RefreshWalkAnimation()
    {
        _walkAnimation = AvatarWalkAnimationUtility.RefreshOnAvatar(Avatar);
        _skins = null;
        // That has set the clips to play whether they are seen or not.
        EnsureRemoteAvatarVisible();
    }
}
