using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Moves the user of this client with what they stand on and with the blows of obstacles, and tells the others of a
/// ride. On the players of others it only shows their rides.
/// </summary>
[Order(AfterSurfaces)]
public sealed class CharacterPlatformMotor : Behaviour
{
    /// <summary>The upward part of a normal, from which on a surface is stood on rather than bumped into.</summary>
    public const float GroundNormalThreshold = 0.55f;

    private const int AfterSurfaces = 1000;

    /// <summary>
    /// Seconds without a floor after which a ride is over. Not counted in frames: on a slow machine, the usual twelve would be time
    /// enough for a lift to push people through the ground. A wagon is left at once.
    /// </summary>
    private const float RideLostMissThreshold = 0.2f;

    /// <summary>Metres below the soles in which a floor still counts, so that a jump does not end a ride.</summary>
    private const float StandRayExtra = 1.45f;

    /// <summary>Metres that the feet may be above a floor to get onto it.</summary>
    private const float StepDown = 0.3f;
    private const float NoticeableMotion = 0.0000001f, NoticeableTurn = 0.01f;

    /// <summary>Metres a second at which a rider comes onto the floor: a headset's play area does not fall on a ride.</summary>
    private const float SettlingSpeed = 3;

    private readonly Knockback _knockback = new();
    private NetworkBasePlayer? _player;
    private SyncedRide? _rideOfOther;
    private PlatformSurface? _ridingSurface;
    private ObstacleKnockback? _standingKnockback;
    private float _rideMissedFor;
    private bool _ridingFerrisWagon;
    private (Vector3 LocalOffset, Vector3 Position)? _placeInWagon;
    private GravityProvider? _suppressedGravityProvider;

    public bool IsRidingRideableSurface => _ridingSurface.Exists();

    private bool IsActiveMotor => _player is { IsLocalPlayer: true, AllowsPlatformMotor: true };
    private bool IsHeadset => _player is Headset_NetworkPlayerRig;

    public void AddKnockback(Vector3 worldVelocity) => _knockback.Add(worldVelocity);

    public void ClearKnockback() => _knockback.Clear();

    /// <summary>Also for whoever is put elsewhere: what carried them must not go on turning them about its middle.</summary>
    public void ClearRide()
    {
        _ridingSurface = null;
        _rideMissedFor = 0;
        _ridingFerrisWagon = false;
        _placeInWagon = null;
    }

    protected override void OnCreated()
    {
        _player = Find<NetworkBasePlayer>();
        if (_player != null) _rideOfOther = new SyncedRide(_player);
    }

    protected override void OnDisabled()
    {
        RestoreXrGravity();
        _rideOfOther?.End();
    }

    protected override void LateTick()
    {
        if (_player == null) return;
        if (!_player.IsLocalPlayer)
        {
            _rideOfOther!.Show();
            return;
        }
        if (_player.networkSit != null)
        {
            ClearRide();
            _standingKnockback = null;
            ClearKnockback();
        }
        else if (IsActiveMotor) UpdatePlatformAndStandingEject();
        else ClearRide();

        _knockback.Move(_player.GetLocomotionCharacterController(), IsRidingRideableSurface);
        ReportRide();
        UpdateXrGravitySuppression();
    }

    protected override void OnControllerTouched(Collision collision)
    {
        if (!IsActiveMotor || IsHeadset) return;
        var (thing, isFromAbove) = (collision.Other.SceneObject, collision.Normal.Y >= GroundNormalThreshold);
        if (thing.FindInParents<RotatingKnockbackPlatform>() is { } spinner)
        {
            if (!isFromAbove) spinner.TryEjectPlayer(_player, collision.Normal);
        }
        else if (thing.FindInParents<ObstacleKnockback>() is { } obstacle)
        {
            obstacle.TryApplyKnockback(_player, collision.Point, collision.Normal);
            if (isFromAbove && obstacle.ejectWhenStanding) _standingKnockback = obstacle;
        }
        if (isFromAbove && thing.FindInParents<AnimatedObstaclePush>() == null) BeginRide(thing.FindInParents<PlatformSurface>());
    }

    // ---- rides ----

    private void UpdatePlatformAndStandingEject()
    {
        var body = PlayerBody.Of(_player!);
        if (FindStandingPlatformSurface(body, out var floor, out var standsElsewhere) is { } surface) BeginRide(surface);
        else if (standsElsewhere) ClearRide(); // It would push them into that ground, and through it.
        else if (_ridingFerrisWagon)
        {
            if (!FerrisWheelRotator.IsInsideWagonVolume(_ridingSurface?.Transform, body.Feet, body.Bounds)) ClearRide();
        }
        else if (_ridingSurface != null && (_rideMissedFor += Time.Delta) >= RideLostMissThreshold) ClearRide();

        EjectFromObstacle(body.Controller);
        if (!_ridingSurface.Exists()) return;
        if (IsHeadset && _ridingFerrisWagon) ApplyHeadsetFerrisAbsoluteLock(body.Position);
        else FollowSurface(_ridingSurface);
        if (floor is { } height) SettleOnFloor(height);
    }

    private void BeginRide(PlatformSurface? surface)
    {
        if (surface is not { AllowPlayerRide: true }) return;
        _rideMissedFor = 0;
        if (surface == _ridingSurface) return;
        ClearRide();
        _ridingSurface = surface;
        var position = PlayerBody.Of(_player!).Position;
        _ridingFerrisWagon = FerrisWheelRotator.TryResolveRide(surface, position, out _, out _, out var offset);
        if (_ridingFerrisWagon) _placeInWagon = (offset, position);
    }

    /// <summary>
    /// What the user stands on, or has just jumped up from. Whoever has other ground under their feet rides on nothing, even close
    /// beside a wagon.
    /// </summary>
    private PlatformSurface? FindStandingPlatformSurface(in PlayerBody body, out float? floor, out bool standsElsewhere)
    {
        var lift = body.Controller != null ? 0.1f : 0.2f;
        var length = body.Controller != null ? body.Controller.SkinWidth + StandRayExtra : 1.75f;
        var radius = Math.Max(body.Controller?.Radius / 2 ?? 0.2f, 0.12f);
        // The ride has moved on in this frame, and the rider has not yet.
        var way = _ridingSurface.Exists() ? _ridingSurface.DeltaPosition with { Y = 0 } : default;
        var down = new Ray(body.Feet + way + Vector3.UnitY * lift, -Vector3.UnitY);
        standsElsewhere = false;
        floor = null;
        if (Physics.RayCast(down, out var hit, length, Layers.All))
        {
            floor = hit.Point.Y;
            if (IsRidden(hit, body.Feet, out var surface)) return surface;
            // Steep parts of the ride carry nobody, but are no other ground either.
            var isOfRide = _ridingSurface.Exists() && hit.Transform.IsBelow(_ridingSurface.Transform);
            standsElsewhere = surface == null && !isOfRide && body.Feet.Y - hit.Point.Y < StepDown;
            if (standsElsewhere) return null;
        }
        var higher = new Ray(down.Origin + Vector3.UnitY * 0.2f, down.Direction);
        if (Physics.SphereCast(higher, radius, out hit, length + 0.35f, Layers.All) && IsRidden(hit, body.Feet, out var rim)) return rim;
        return FerrisWheelRotator.TryCaptureNearbyWagon(body.Feet, body.Bounds, out var ofWagon, out _) ? ofWagon : null;
    }

    /// <summary>A ride goes on high above its floor, but begins only on it: a bar that one jumps over takes nobody along.</summary>
    private bool IsRidden(in RayHit hit, Vector3 feet, out PlatformSurface? surface)
    {
        surface = hit.Normal.Y >= GroundNormalThreshold ? hit.SceneObject.FindInParents<PlatformSurface>() : null;
        if (surface is { AllowPlayerRide: false }) surface = null;
        return surface != null && (surface == _ridingSurface || feet.Y - hit.Point.Y < StepDown);
    }

    private void FollowSurface(PlatformSurface surface)
    {
        var (way, turn) = (surface.DeltaPosition, surface.DeltaRotation);
        if (way.LengthSquared() < NoticeableMotion && turn.Size() < NoticeableTurn) return;
        _player!.ApplyPlatformMotion(surface.Transform.Position - way, way, turn);
    }

    /// <summary>
    /// The wearer of a headset sees a wagon that is as still as the real floor, however long the ride. Their own steps and turns
    /// since the last frame count.
    /// </summary>
    private void ApplyHeadsetFerrisAbsoluteLock(Vector3 position)
    {
        if (_placeInWagon is not var (offset, before) || RideCarrier.Of(_ridingSurface, _player!).Find() is not { } wagon) return;
        var target = wagon.ToWorldPoint(offset) + position - before;
        _player!.ApplyPlatformMotion(position, target - position, Quaternion.Identity);
    }

    /// <summary>Also up, out of a wagon's floor that came down a little over the soles of whom it picked up.</summary>
    private void SettleOnFloor(float height)
    {
        var position = PlayerBody.Of(_player!).Position;
        var way = Scalars.Towards(position.Y, height, SettlingSpeed * Time.Delta) - position.Y;
        // Whoever wears no headset falls by themselves.
        if (way > 0 || IsHeadset && way < 0) _player!.ApplyPlatformMotion(position, Vector3.UnitY * way, Quaternion.Identity);
    }

    private void ReportRide()
    {
        var ride = RideCarrier.Of(_ridingSurface, _player!);
        if (ride.Find() is not { } carrier)
        {
            _player!.ClearFerrisWagonRide();
            return;
        }
        var position = PlayerBody.Of(_player!).Position;
        if (_ridingFerrisWagon) _placeInWagon = (carrier.ToLocalPoint(position), position);
        // The wearer of a headset seldom stands in the middle of the play area, and others see the body.
        var feet = (_player as Headset_NetworkPlayerRig)?.localPlayer?.Feet ?? position;
        _player!.ReportFerrisWagonRide(ride.Id, ride.Part, carrier.ToLocalPoint(feet));
    }

    // ---- obstacles ----

    private void EjectFromObstacle(CharacterController? controller)
    {
        if (_standingKnockback == null || controller is not { IsGrounded: true }) return;
        if (IsStandingOnKnockbackObstacle(controller)) _standingKnockback.TryEjectStanding(_player);
        else _standingKnockback = null;
    }

    private bool IsStandingOnKnockbackObstacle(CharacterController controller)
    {
        var down = new Ray(controller.Transform.Position + Vector3.UnitY * 0.05f, -Vector3.UnitY);
        return Physics.RayCast(down, out var hit, controller.Height + 0.35f)
            && hit.SceneObject.FindInParents<ObstacleKnockback>() == _standingKnockback;
    }

    // ---- headsets ----

    private void UpdateXrGravitySuppression()
    {
        // The other devices look in each of their steps whether they are still on the platform.
        if (IsHeadset) _player!.RefreshMovingPlatformState(_player.GetLocomotionCharacterController(), leftViaJump: false);
        if (!IsHeadset || _player!.networkSit != null || !IsRidingRideableSurface && !_player.IsRidingMovingPlatform) RestoreXrGravity();
        else if (_suppressedGravityProvider == null && Search.First<GravityProvider>() is { UsesGravity: true } provider)
        {
            _suppressedGravityProvider = provider;
            provider.UsesGravity = false;
        }
    }

    private void RestoreXrGravity()
    {
        _suppressedGravityProvider.OrNone()?.UsesGravity = true;
        _suppressedGravityProvider = null;
    }
}
