using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// A lift for the user of this client, whatever moves it. It decides how high its rider stands; sideways motion needs a
/// <see cref="PlatformSurface"/> on the same object. When it comes down onto somebody, it passes through them.
/// </summary>
[Order(AfterCarrying), OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class MovingPlatform : Behaviour
{
    private const int AfterCarrying = 2000;
    private const float DownThreshold = 0.0001f;

    /// <summary>Metres that the feet may be above and below the floor to get on, and above their place on it to get off.</summary>
    private const float BoardAboveMax = 0.7f, BoardOnTopSlop = 0.55f, LeaveJumpHeight = 1.75f;

    /// <summary>Metres around the floor that still count, unless there is other ground to stand on.</summary>
    private const float HorizontalPadding = 0.5f;

    /// <summary>Metres a second, against the platform, until the soles are on its floor.</summary>
    private const float SettlingSpeed = 4;

    private readonly List<Collider> _blockingColliders = [];
    private Collider? _surfaceCollider;
    private Vector3 _lastPosition;
    private bool _passThroughActive;
    private bool _hasOffset;

    /// <summary>From the platform up to the rider's place.</summary>
    private float _height;

    /// <summary>While it goes down, its colliders stop nobody at this client who does not stand on it.</summary>
    public bool PassThroughWhileDescending { get; set; } = true;

    /// <summary>The way of the last frame.</summary>
    [NotInScenes] public Vector3 FrameDelta { get; set; }

    /// <summary>The last frame has moved the local rider.</summary>
    [NotInScenes] public bool AppliedCarryThisFrame { get; set; }

    public bool IsMovingDown => FrameDelta.Y < -DownThreshold;
    public bool HasLocalRider => _hasOffset;

    /// <summary>Also for a rider who is put elsewhere, and would be fetched back.</summary>
    public void EndRide(NetworkBasePlayer player)
    {
        _hasOffset = false;
        if (player.activeMovingPlatform == Transform) player.ClearMovingPlatform();
    }

    protected override void OnEnabled()
    {
        _lastPosition = Transform.Position;
        (FrameDelta, AppliedCarryThisFrame) = (default, false);
        SyncFloorMeshColliderToRenderMesh();
        CacheBlockingColliders();
    }

    protected override void OnDisabled()
    {
        SetPassThrough(false);
        if (_hasOffset && TryGetLocalLocomotion(out _, out var player)) EndRide(player);
        _hasOffset = false;
    }

    protected override void LateTick()
    {
        var position = Transform.Position;
        (FrameDelta, _lastPosition, AppliedCarryThisFrame) = (position - _lastPosition, position, false);
        if (!TryGetLocalLocomotion(out var controller, out var player))
        {
            // A process without a user is the room's server, where loose things lie on the platform.
            _hasOffset = false;
            SetPassThrough(false);
            return;
        }
        CarryLocalRider(controller, player);
        SetPassThrough(PassThroughWhileDescending && !_hasOffset && IsMovingDown && !IsStandingOnTopOfPlatform(controller));
    }

    private static bool TryGetLocalLocomotion(
        [NotNullWhen(true)] out CharacterController? controller, [NotNullWhen(true)] out NetworkBasePlayer? player)
    {
        player = NetworkClient.Active ? NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>() : null;
        controller = player?.GetLocomotionCharacterController();
        return controller != null;
    }

    // ---- the rider ----

    private void CarryLocalRider(CharacterController controller, NetworkBasePlayer player)
    {
        var rides = player.networkSit == null && (_hasOffset ? ShouldKeepRiding(controller) : IsStandingOnTopOfPlatform(controller));
        if (!rides)
        {
            if (_hasOffset) EndRide(player);
            return;
        }
        var position = controller.Transform.Position;
        if (!_hasOffset) BeginRide(position);
        if (FloorBelow(controller) is { } floor)
        {
            var standing = floor + position.Y - PlayerBody.FeetOf(controller).Y - Transform.Position.Y;
            _height = Scalars.Towards(_height, standing, SettlingSpeed * Time.Delta);
        }
        var rise = Transform.Position.Y + _height - position.Y;
        if (rise != 0) player.ApplyPlatformMotion(position, Vector3.UnitY * rise, Quaternion.Identity);
        AppliedCarryThisFrame = true;
        player.RegisterMovingPlatform(Transform);
    }

    private void BeginRide(Vector3 position)
    {
        _hasOffset = true;
        _height = position.Y - Transform.Position.Y;
        SetPassThrough(false);
    }

    private bool ShouldKeepRiding(CharacterController controller) =>
        IsHorizontallyOverPlatform(controller)
        && !IsUnderPlatform(controller)
        && controller.Transform.Position.Y <= Transform.Position.Y + _height + LeaveJumpHeight;

    private bool IsStandingOnTopOfPlatform(CharacterController controller)
    {
        if (_surfaceCollider == null) CacheBlockingColliders();
        if (_surfaceCollider == null || IsUnderPlatform(controller)) return false;
        var aboveFloor = PlayerBody.FeetOf(controller).Y - _surfaceCollider.Bounds.Max.Y;
        return aboveFloor is >= -BoardOnTopSlop and <= BoardAboveMax && IsHorizontallyOverPlatform(controller);
    }

    private bool IsUnderPlatform(CharacterController controller)
    {
        if (_surfaceCollider == null) return false;
        var (floor, body) = (_surfaceCollider.Bounds.Max.Y, controller.Bounds);
        return body.Max.Y < floor - 0.15f && body.Min.Y < floor - BoardOnTopSlop && body.Center.Y < floor - 0.45f;
    }

    private bool IsHorizontallyOverPlatform(CharacterController controller)
    {
        var feet = PlayerBody.FeetOf(controller);
        return _surfaceCollider != null
            && PlatformFloor.MetresBeside(_surfaceCollider, feet) <= HorizontalPadding + 0.001f
            && !PlatformFloor.StandsBeside(Transform, _surfaceCollider, feet);
    }

    private float? FloorBelow(CharacterController controller)
    {
        var down = new Ray(PlayerBody.FeetOf(controller) + Vector3.UnitY * BoardOnTopSlop, -Vector3.UnitY);
        return Physics.RayCast(down, out var hit, BoardOnTopSlop + BoardAboveMax, Layers.All) && hit.Transform.IsBelow(Transform)
            ? hit.Point.Y : null;
    }

    // ---- the colliders ----

    private void CacheBlockingColliders()
    {
        var zone = SceneObject.FindInChildren<MovingPlatformRiderZone>(alsoInactive: true)?.Find<Collider>();
        PlatformFloor.FindSolidParts(Transform, zone, _blockingColliders);
        _surfaceCollider = PlatformFloor.Among(_blockingColliders);
    }

    private void SetPassThrough(bool passThrough)
    {
        if (passThrough == _passThroughActive) return;
        _passThroughActive = passThrough;
        foreach (var part in _blockingColliders)
            if (part.Exists()) part.IsTrigger = passThrough;
    }

    private void SyncFloorMeshColliderToRenderMesh()
    {
        if (Find<MeshRenderer>() is { Mesh: { } shown } && Find<MeshCollider>() is { } floor) floor.Mesh = shown;
    }
}
