using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Throws the user of this client back who runs into it, and pushes them out when it moves into them. Nobody else is touched:
/// each client does this for its own user.
/// </summary>
[OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed partial class ObstacleKnockback : Behaviour
{
    private const double Never = -999;

    public PushDirectionMode pushDirectionMode;

    /// <summary>In the space of the obstacle.</summary>
    public Vector3 localPushDirection = Vector3.UnitZ;

    /// <summary>Metres a second, level and upwards. Who stands on top is not thrown up.</summary>
    public float knockbackForce = 10;
    public float upwardForce = 3;

    /// <summary>Seconds until it throws again.</summary>
    public float cooldown = 0.25f;

    /// <summary>Landing on it throws nobody.</summary>
    public bool requireSideHit;

    /// <summary>Only to its left and right, as a turning bar does. Off for what is round.</summary>
    public bool horizontalPushOnly = true;

    /// <summary>Pushes out whom it has moved into.</summary>
    public bool resolveOverlaps = true;

    /// <summary>Metres between player and obstacle after that.</summary>
    public float repulsionSkin = 0.12f;

    /// <summary>Nobody can stay on top.</summary>
    public bool ejectWhenStanding = true;

    /// <summary>Seconds, for those who overlap it or stand on it.</summary>
    public float overlapKnockCooldown = 0.08f;

    private readonly List<Collider> _colliders = [];
    private double _lastKnockTime = Never;
    private double _lastOverlapKnockTime = Never;
    private long _lastKnockFrame = -1;
    private bool _repulsionHandledElsewhere;

    public enum PushDirectionMode { AwayFromPlayer, LocalDirection }

    /// <param name="hitNormal">From the obstacle towards the player.</param>
    public bool TryApplyKnockback(NetworkBasePlayer? player, Vector3 hitPoint, Vector3 hitNormal) =>
        TryApplyKnockback(player, hitPoint, hitNormal, fromOverlap: false, null);

    public bool TryApplyKnockback(
        NetworkBasePlayer? player, Vector3 hitPoint, Vector3 hitNormal, bool fromOverlap, Collider? obstacleCollider)
    {
        if (player is not { IsLocalPlayer: true, networkSit: null }) return false;
        // A fast step into an obstacle is a touch and an overlap. Counted as two blows, it would throw twice as far on slow machines,
        // whose frames can be longer than the pause. Nobody flies before a frame ends.
        if (Time.Frame == _lastKnockFrame) return false;
        if (Time.Now - Math.Max(_lastKnockTime, _lastOverlapKnockTime) < overlapKnockCooldown) return false;
        if (!fromOverlap && Time.Now - _lastKnockTime < cooldown) return false;
        if (!fromOverlap && requireSideHit && hitNormal.Y > CharacterPlatformMotor.GroundNormalThreshold) return false;

        var position = player.Transform.Position;
        var direction = ComputePushDirection(position, hitNormal, obstacleCollider);
        if (direction.LengthSquared() < NoDirection) return false;
        var isOnTop = obstacleCollider != null && player.Find<CharacterController>() is { } controller
            && IsStandingOnTop(obstacleCollider.Bounds, controller, position, PushedPlayer.CenterOf(player), repulsionSkin);
        var push = direction * knockbackForce;
        player.ApplyKnockback(push with { Y = isOnTop ? 0 : Math.Max(upwardForce, push.Y) });
        (fromOverlap ? ref _lastOverlapKnockTime : ref _lastKnockTime) = Time.Now;
        _lastKnockFrame = Time.Frame;
        return true;
    }

    public bool TryEjectStanding(NetworkBasePlayer? player)
    {
        if (!ejectWhenStanding || player is not { IsLocalPlayer: true, networkSit: null }) return false;
        var position = player.Transform.Position;
        var top = GetPrimaryCollider();
        var normal = top != null ? AwayFromPlayerDirection(top, Transform, position, sidesOnly: true) : Vector3.UnitY;
        return TryApplyKnockback(player, position, normal, fromOverlap: true, top);
    }

    /// <summary>Pushes the player out who overlaps the collider, stands on it or above it.</summary>
    public bool TryRepelPlayerFromCollider(Collider playerCollider, Collider obstacleCollider)
    {
        if (!PushedPlayer.TryFind(playerCollider, out var pushed)) return false;
        if (!ShouldRepelPlayer(obstacleCollider, pushed, out var pushDir, out var separationDistance)) return false;
        pushed.Controller.Shove(pushDir * separationDistance);
        TryApplyKnockback(pushed.Player, pushed.Position, pushDir, fromOverlap: true, obstacleCollider);
        return true;
    }

    protected override void OnCreated()
    {
        _repulsionHandledElsewhere = Find<BallObstacle>() != null || Find<AnimatedObstaclePush>() != null;
        CacheColliders();
        SetUpBody();
        SkinnedAnimatorOptimizer.RegisterHierarchy(Transform);
    }

    protected override void FixedTick()
    {
        if (!resolveOverlaps || _repulsionHandledElsewhere || Find<RotatingKnockbackPlatform>() != null) return;
        var reach = ObstaclePhysicsQuery.OverlapCullDistance;
        if (!ObstaclePhysicsQuery.IsNearLocalPlayer(Transform.Position, reach)) return;
        if (!ObstaclePhysicsQuery.ShouldRunOverlapStep(InstanceId)) return;
        if (_colliders.Count == 0) CacheColliders();
        foreach (var part in _colliders)
        {
            if (!part.Exists() || !ObstaclePhysicsQuery.IsNearLocalPlayer(part.Bounds, reach)) continue;
            RepelFrom(part, repulsionSkin);
        }
    }

    internal void RepelFrom(Collider part, float skin)
    {
        var count = OverlapAround(part, skin);
        for (var i = 0; i < count; i++) TryRepelPlayerFromCollider(ObstaclePhysicsQuery.GetHit(i), part);
    }

    /// <summary>Fills the list with all that people can run into.</summary>
    internal static void FindSolidParts(SceneObject obstacle, List<Collider> found)
    {
        found.Clear();
        obstacle.FindAllInChildren(found, alsoInactive: true);
        found.RemoveAll(static part => !part.Enabled || part.IsTrigger);
    }

    private void CacheColliders() => FindSolidParts(SceneObject, _colliders);

    /// <summary>What scripts or clips turn has no use for a body, and would be held up by one.</summary>
    private void SetUpBody()
    {
        var isDriven = SceneObject.FindInParents<RotationScript>(alsoInactive: true) != null
            || SceneObject.FindInParents<Animator>(alsoInactive: true) != null
            || Find<RotatingKnockbackPlatform>() != null;
        if (isDriven) Find<RigidBody>()?.Destroy();
        else if (resolveOverlaps && !_repulsionHandledElsewhere) MovedByCode(SceneObject);
    }

    internal static void MovedByCode(SceneObject thing)
    {
        var body = thing.FindOrAdd<RigidBody>();
        (body.IsKinematic, body.UsesGravity, body.IsSmooth) = (true, false, true);
    }

    private Collider? GetPrimaryCollider()
    {
        if (_colliders.Count == 0) CacheColliders();
        return _colliders.Count > 0 ? _colliders[0].OrNone() : SceneObject.FindInChildren<Collider>();
    }

    private Vector3 ComputePushDirection(Vector3 playerPosition, Vector3 hitNormal, Collider? obstacleCollider)
    {
        var direction = pushDirectionMode == PushDirectionMode.LocalDirection
            ? Transform.ToWorldDirection(localPushDirection)
            : AwayFromPlayerDirection(obstacleCollider ?? GetPrimaryCollider(), Transform, playerPosition, horizontalPushOnly);
        if (horizontalPushOnly) direction = direction.Level();
        if (direction.LengthSquared() < NoDirection) direction = hitNormal.Level();
        if (direction.LengthSquared() < NoDirection) direction = Transform.Right.Level();
        return direction.Normalized();
    }

    private bool ShouldRepelPlayer(Collider obstacleCollider, in PushedPlayer pushed, out Vector3 pushDir, out float separationDistance)
    {
        (pushDir, separationDistance) = (default, 0);
        var (bounds, center, controller) = (obstacleCollider.Bounds, pushed.Center, pushed.Controller);
        var toSurface = obstacleCollider.ClosestPoint(center) - center;
        var (distance, reach) = (toSurface.Length(), controller.Radius + repulsionSkin);
        var isPenetrating = bounds.Contains(center) || distance < reach;
        var isInColumn = OccupiesHorizontally(bounds, controller, pushed.Position)
            && pushed.Position.Y >= bounds.Min.Y - repulsionSkin
            && center.Y <= bounds.Max.Y + controller.Height + repulsionSkin;
        if (!isPenetrating && !isInColumn) return false;

        pushDir = horizontalPushOnly
            ? AwayFromPlayerDirection(obstacleCollider, Transform, pushed.Position, sidesOnly: true)
            : ComputeSeparationDirection(obstacleCollider, center);
        separationDistance = repulsionSkin + (isPenetrating ? Math.Max(reach - distance, repulsionSkin) : 0);
        return true;
    }

    private Vector3 ComputeSeparationDirection(Collider obstacleCollider, Vector3 playerCenter)
    {
        var way = playerCenter - obstacleCollider.ClosestPoint(playerCenter);
        return way.Length() > 0.001f ? way.Normalized() : ExitDirectionFromBounds(obstacleCollider, playerCenter, Transform);
    }
}
