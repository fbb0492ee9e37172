using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

// What moves a player besides the own feet (teleports, platforms, rides, blows), and what others need to show the movement.
public abstract partial class NetworkBasePlayer
{
    public const int PlatformContactMissThreshold = 3;

    private const float ReportInterval = 0.05f;
    private const float NoticeableSpeedChange = 0.08f;
    private const float NoticeableRideShift = 0.02f;

    /// <summary>Metres. Breathing and rounding move a rider by less, and that is not reported.</summary>
    private const float UnnoticeableRideShift = 0.005f;

    private int _platformContactMissStreak;
    private float _lastSentLocomotionSpeed = -1;
    private double _nextLocomotionSendTime;
    private double _nextRideSendTime;
    private int _lastSentRideWheelId;
    private int _lastSentRideWagonIndex = -1;
    private Vector3 _lastSentRideLocalOffset;

    public float SyncedLocomotionSpeed => syncLocomotionSpeed;
    public bool IsNetworkRidingFerrisWagon => syncRideWheelId != 0 && syncRideWagonIndex >= 0;
    public int SyncedRideWheelId => syncRideWheelId;
    public int SyncedRideWagonIndex => syncRideWagonIndex;
    public Vector3 SyncedRideLocalOffset => syncRideLocalOffset;
    internal RideCarrier SyncedRide => new(syncRideWheelId, syncRideWagonIndex);

    [NotInScenes] public Transform? activeMovingPlatform { get => field.OrNone(); private set; }
    [NotInScenes] public bool IsRidingMovingPlatform { get; private set; }
    public bool IsOnMovingPlatform => activeMovingPlatform != null;

    /// <summary>By a platform, a wheel's wagon or anything else that rides.</summary>
    public bool IsCarried => IsOnMovingPlatform || Find<CharacterPlatformMotor>() is { IsRidingRideableSurface: true };

    public virtual bool AllowsPlatformMotor => IsLocalPlayer && networkSit == null;

    [Command(Channel = Channel.Unreliable)] public partial void CmdSetLocomotionSpeed(float speed);
    [Command(Channel = Channel.Unreliable)] public partial void CmdSetFerrisWagonRide(int wheelId, int wagonIndex, Vector3 localOffset);
    [TargetCall] public partial void TargetRpcTeleportTo(float x, float y, float z, bool applyYaw, float yaw);

    /// <summary>Whose collider it is. Null for things, and for the people of others' headsets, whose rigs are not here.</summary>
    public static NetworkBasePlayer? Behind(Collider collider)
    {
        if (collider.SceneObject.FindInParents<NetworkObject>() is { } identity) return identity.Find<NetworkBasePlayer>();
        return collider is CharacterController ? OfOwnRig(collider.SceneObject) : null;
    }

    /// <summary>The play area of this client's headset, with eyes and hands, is no part of the networked player.</summary>
    public static NetworkBasePlayer? OfOwnRig(SceneObject part) =>
        NetworkClient.Active && part.FindInParents<Headset_PlayerRig>(alsoInactive: true) != null
            ? NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>()
            : null;

    /// <summary>The one that moves the person.</summary>
    public virtual CharacterController? GetLocomotionCharacterController() =>
        SceneObject.FindInChildren<CharacterController>(alsoInactive: true);

    public virtual void ApplyPlatformMotion(Vector3 pivot, Vector3 deltaPosition, Quaternion deltaRotation) { }

    public virtual void ApplyKnockback(Vector3 worldVelocity)
    {
        if (IsLocalPlayer && worldVelocity.LengthSquared() >= 0.0001f) Find<CharacterPlatformMotor>()?.AddKnockback(worldVelocity);
    }

    // ---- teleports ----

    public void ServerTeleportTo(float x, float y, float z, bool applyYaw, float yaw)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkBasePlayer))) return;
        // Or the others would go on seeing them there, and nobody else could sit down.
        if (Owner != null) networkSit?.LetGo(Owner);
        ApplyTeleport(new Vector3(x, y, z), applyYaw, yaw);
        (syncRideWheelId, syncRideWagonIndex, syncRideLocalOffset) = (0, -1, Vector3.Zero);
        if (Owner != null) TargetRpcTeleportTo(x, y, z, applyYaw, yaw);
    }

    public void ApplyTeleport(Vector3 position, bool applyYaw, float yaw)
    {
        LeaveRides();
        PlaceAt(position, applyYaw ? yaw : null);
        Find<NetworkTransform>()?.Jump();
    }

    /// <summary>Before somebody is put elsewhere, or the ride that carried them would go on moving them there.</summary>
    protected void LeaveRides()
    {
        activeMovingPlatform?.Find<MovingPlatform>()?.EndRide(this);
        ClearMovingPlatform();
        Find<CharacterPlatformMotor>()?.ClearRide();
    }

    /// <summary>Each kind of device has its own idea of where it stands and looks.</summary>
    protected virtual void PlaceAt(Vector3 position, float? yaw) =>
        Transform.SetPose(position, yaw is { } degrees ? Rotation.FromAngles(0, degrees, 0) : Transform.WorldRotation);

    private void RunTargetRpcTeleportTo(float x, float y, float z, bool applyYaw, float yaw) =>
        ApplyTeleport(new Vector3(x, y, z), applyYaw, yaw);

    // ---- platforms ----

    public void RegisterMovingPlatform(Transform? platform)
    {
        if (platform.Exists()) (activeMovingPlatform, _platformContactMissStreak, IsRidingMovingPlatform) = (platform, 0, true);
    }

    public void ClearMovingPlatform() => (activeMovingPlatform, _platformContactMissStreak, IsRidingMovingPlatform) = (null, 0, false);

    /// <summary>Once for each step of movement. A few steps without contact are forgiven: platforms shake.</summary>
    public void RefreshMovingPlatformState(CharacterController? characterController, bool leftViaJump)
    {
        if (leftViaJump) ClearMovingPlatform();
        else if (activeMovingPlatform is not { } platform || !characterController.Exists()) IsRidingMovingPlatform = false;
        else if (platform.Find<MovingPlatform>() is { IsMovingDown: true, HasLocalRider: true }
            || IsStandingOnTransform(characterController, platform))
            RegisterMovingPlatform(platform);
        else if (++_platformContactMissStreak <= PlatformContactMissThreshold) IsRidingMovingPlatform = true;
        else ClearMovingPlatform();
    }

    public static bool IsStandingOnTransform(CharacterController? characterController, Transform? surfaceRoot)
    {
        if (!characterController.Exists() || !surfaceRoot.Exists()) return false;
        var bounds = characterController.Bounds;
        var down = new Ray(bounds.Center with { Y = bounds.Min.Y + 0.05f }, -Vector3.UnitY);
        return Physics.RayCast(down, out var hit, characterController.SkinWidth + 0.75f, Layers.All)
            && (hit.Transform == surfaceRoot || hit.Transform.IsBelow(surfaceRoot));
    }

    /// <summary>More forgiving than the controller: ground a little below the soles counts too.</summary>
    public static bool IsGroundedForJump(CharacterController? characterController, float extraProbe, float minNormalY)
    {
        if (!characterController.Exists()) return false;
        if (characterController.IsGrounded) return true;
        var radius = characterController.Radius;
        var middle = characterController.Transform.ToWorldPoint(characterController.Center);
        var down = new Ray(middle - Vector3.UnitY * (characterController.Height / 2 - radius * 1.5f), -Vector3.UnitY);
        return Physics.SphereCast(down, radius * 0.85f, out var hit, characterController.SkinWidth + extraProbe + radius, Layers.All)
            && hit.Normal.Y >= minNormalY;
    }

    // ---- reports ----

    /// <summary>Repeated even while nothing changes, because a report may get lost.</summary>
    public void ReportLocalLocomotionSpeed(float horizontalSpeed)
    {
        if (!CanReport) return;
        var speed = Math.Max(0, horizontalSpeed);
        if (Time.Now < _nextLocomotionSendTime && Math.Abs(speed - _lastSentLocomotionSpeed) < NoticeableSpeedChange) return;
        (_lastSentLocomotionSpeed, _nextLocomotionSendTime) = (speed, Time.Now + ReportInterval);
        CmdSetLocomotionSpeed(speed);
    }

    public void ReportFerrisWagonRide(int wheelId, int wagonIndex, Vector3 localOffset)
    {
        if (!CanReport) return;
        var isKnown = wheelId == _lastSentRideWheelId && wagonIndex == _lastSentRideWagonIndex
            && Vector3.Distance(localOffset, _lastSentRideLocalOffset) <= NoticeableRideShift;
        if (isKnown && Time.Now < _nextRideSendTime) return;
        _nextRideSendTime = Time.Now + ReportInterval;
        SendRide(wheelId, wagonIndex, localOffset);
    }

    /// <summary>
    /// Called in every frame without a ride. The report that the ride is over may get lost, or an older one may come after it. Then
    /// everybody else would see this person in the wagon for ever, so it is repeated until the server has it.
    /// </summary>
    public void ClearFerrisWagonRide()
    {
        if (!CanReport) return;
        var isNews = _lastSentRideWheelId != 0;
        if (!isNews && (syncRideWheelId == 0 || Time.Now < _nextRideSendTime)) return;
        _nextRideSendTime = Time.Now + ReportInterval;
        SendRide(0, -1, Vector3.Zero);
    }

    private void SendRide(int wheelId, int wagonIndex, Vector3 localOffset)
    {
        (_lastSentRideWheelId, _lastSentRideWagonIndex, _lastSentRideLocalOffset) = (wheelId, wagonIndex, localOffset);
        CmdSetFerrisWagonRide(wheelId, wagonIndex, localOffset);
    }

    private void RunCmdSetLocomotionSpeed(float speed) => syncLocomotionSpeed = Math.Max(0, speed);

    private void RunCmdSetFerrisWagonRide(int wheelId, int wagonIndex, Vector3 localOffset)
    {
        if (!new RideCarrier(wheelId, wagonIndex).MayCarry(this, localOffset)) (wheelId, wagonIndex, localOffset) = (0, -1, Vector3.Zero);
        var isSame = wheelId == syncRideWheelId && wagonIndex == syncRideWagonIndex
            && Vector3.Distance(localOffset, syncRideLocalOffset) < UnnoticeableRideShift;
        if (!isSame) (syncRideWheelId, syncRideWagonIndex, syncRideLocalOffset) = (wheelId, wagonIndex, localOffset);
    }
}
