/*
 * Finds the user of this client around the solid colliders of a spinning thing, shoves them clear
 * when its side touches them and throws them outwards, along with the spin and up. FixedTick looks
 * for touches, ShouldEjectPlayer leaves riders out and measures the overlap, and TryEjectPlayer
 * keeps the cooldown and applies the velocity. RotationScript does the turning; only its axis and
 * direction are read here.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>
/// A disc or an arm that a <see cref="RotationScript"/> spins. It carries the user on its top and flings away whom its side hits.
/// </summary>
[OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class RotatingKnockbackPlatform : Behaviour
{
    private const float SideHitNormalThreshold = CharacterPlatformMotor.GroundNormalThreshold;
    private const double Never = -999;

    /// <summary>Metres a second: out from the middle, along with the spin, and up.</summary>
    public float radialForce = 18;
    public float tangentialForce = 14;
    public float upwardForce = 12;

    /// <summary>Seconds until it flings again.</summary>
    public float cooldown = 0.08f;

    /// <summary>Off, it also flings those on its top.</summary>
    public bool requireSideHit = true;

    /// <summary>Metres around the player in which its side counts as touched.</summary>
    public float contactSkin = 0.05f;

    /// <summary>Whoever stands on its top turns with it.</summary>
    public bool allowPlatformRide
    {
        get;
        set
        {
            field = value;
            _surface?.AllowPlayerRide = value;
        }
    } = true;

    private readonly List<Collider> _spinColliders = [];
    private PlatformSurface? _surface;
    private RotationScript? _rotation;
    private double _lastEjectTime = Never;
    private long _lastEjectFrame = -1;

    /// <param name="hitNormal">From the spinner towards the player.</param>
    public bool TryEjectPlayer(NetworkBasePlayer? player, Vector3 hitNormal)
    {
        if (player is not { IsLocalPlayer: true, networkSit: null }) return false;
        // Nobody flies before a frame ends, and on slow machines it can be longer than the pause.
        if (Time.Frame == _lastEjectFrame || Time.Now - _lastEjectTime < cooldown) return false;
        if (requireSideHit && hitNormal.Y > SideHitNormalThreshold) return false;
        var velocity = ComputeEjectVelocity(player, Find<Collider>() ?? SceneObject.FindInChildren<Collider>());
        if (velocity.LengthSquared() < 0.0001f) return false;
        player.ApplyKnockback(velocity);
        (_lastEjectTime, _lastEjectFrame) = (Time.Now, Time.Frame);
        return true;
    }

    protected override void OnCreated()
    {
        _rotation = Find<RotationScript>();
        _surface = PlatformSurface.Ensure(SceneObject)!;
        // A script may set allowPlatformRide before there is a surface. The setter then only keeps
        // the value, so it is handed over here.
        _surface.AllowPlayerRide = allowPlatformRide;
        CacheSpinColliders();
        // ObstacleKnockback on the same object keeps to this: it removes the body too, and leaves
        // the overlaps to this component.
        Find<RigidBody>()?.Destroy();
    }

    protected override void FixedTick()
    {
        var reach = ObstaclePhysicsQuery.OverlapCullDistance;
        if (!ObstaclePhysicsQuery.IsNearLocalPlayer(Transform.Position, reach)) return;
        if (!ObstaclePhysicsQuery.ShouldRunOverlapStep(InstanceId)) return;
        // Holds the parts that were solid when it was filled. It is filled again only while empty,
        // so later parts do not join.
        if (_spinColliders.Count == 0) CacheSpinColliders();
        foreach (var part in _spinColliders)
            if (part.Exists() && ObstaclePhysicsQuery.IsNearLocalPlayer(part.Bounds, reach)) ResolveColliderOverlaps(part);
    }

    private void CacheSpinColliders() => ObstacleKnockback.FindSolidParts(SceneObject, _spinColliders);

    private void ResolveColliderOverlaps(Collider part)
    {
        var count = ObstacleKnockback.OverlapAround(part, contactSkin);
        // The hits lie in a buffer shared by the obstacles, so nothing called in this loop may
        // start another overlap query.
        for (var i = 0; i < count; i++) TryResolveOverlap(ObstaclePhysicsQuery.GetHit(i), part);
    }

    private void TryResolveOverlap(Collider playerCollider, Collider obstacleCollider)
    {
        if (!PushedPlayer.TryFind(playerCollider, out var pushed)) return;
        if (!ShouldEjectPlayer(obstacleCollider, pushed, out var pushDir, out var separationDistance)) return;
        // The shove does not wait for the cooldown: it parts player and spinner even when the
        // throw after it is refused.
        pushed.Controller.Shove(pushDir * separationDistance);
        TryEjectPlayer(pushed.Player, pushDir);
    }

    private bool ShouldEjectPlayer(Collider obstacleCollider, in PushedPlayer pushed, out Vector3 pushDir, out float separationDistance)
    {
        (pushDir, separationDistance) = (default, 0);
        var way = pushed.Center - obstacleCollider.ClosestPoint(pushed.Center);
        var (distance, reach) = (way.Length(), pushed.Controller.Radius + contactSkin);
        if (distance >= reach || IsStandingOnPlatform(pushed)) return false;
        var normal = distance > 0.001f ? way / distance : Vector3.UnitY;
        if (requireSideHit && normal.Y > SideHitNormalThreshold) return false;
        pushDir = ObstacleKnockback.AwayFromPlayerDirection(obstacleCollider, Transform, pushed.Position, sidesOnly: true);
        // With a radius of 0.3 and a skin of 0.05 the reach is 0.35. At a distance of 0.25 the
        // shove is 0.05 + 0.10 = 0.15 metres; at 0.33 the overlap of 0.02 is raised to the skin,
        // which makes 0.10.
        separationDistance = contactSkin + Math.Max(reach - distance, contactSkin);
        return true;
    }

    private bool IsStandingOnPlatform(in PushedPlayer pushed)
    {
        // Starts 5 centimetres up, so as not to begin inside the floor, and for a height of 1.8
        // ends 2.1 metres below the player's place. Who jumps while riding thus still counts as
        // standing on it.
        var down = new Ray(pushed.Position + Vector3.UnitY * 0.05f, -Vector3.UnitY);
        return Physics.RayCast(down, out var hit, pushed.Controller.Height + 0.35f)
            && hit.Normal.Y >= SideHitNormalThreshold
            && hit.SceneObject.FindInParents<RotatingKnockbackPlatform>() == this;
    }

    private Vector3 ComputeEjectVelocity(NetworkBasePlayer player, Collider? part)
    {
        var position = player.Transform.Position;
        var radial = ObstacleKnockback.AwayFromPlayerDirection(part, Transform, position, sidesOnly: true);
        var axis = GetWorldSpinAxis();
        var tangent = Vector3.Cross(axis, radial);
        if (tangent.LengthSquared() < 0.0001f) tangent = Vector3.Cross(axis, Vector3.UnitZ);
        // With an upright axis, a radial of (1, 0, 0) and a speed above 0, the tangent is (0, 0,
        // -1) and the default forces give (18, 0, -14). The height is replaced below.
        var push = radial * radialForce + tangent.Normalized() * GetSpinSign() * tangentialForce;
        var isOnTop = part != null && player.Find<CharacterController>() is { } controller
            && ObstacleKnockback.IsStandingOnTop(part.Bounds, controller, position, PushedPlayer.CenterOf(player), 0.12f);
        return push with { Y = isOnTop ? 0 : upwardForce };
    }

    private Vector3 GetWorldSpinAxis() => _rotation?.rotationAxis switch
    {
        RotationScript.RotationAxis.X => Transform.Right,
        RotationScript.RotationAxis.Z => Transform.Forward,
        _ => Transform.Up,
    };

    /// <summary>
    /// Only the sign counts: 10 and 90 degrees a second throw equally hard. Without a
    /// RotationScript the comparison is false, which gives 1.
    /// </summary>
    private float GetSpinSign() => _rotation?.CurrentSpeed < 0 ? -1 : 1;
}
