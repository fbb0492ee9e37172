/*
 * Keeps a sphere collider around a ball and pushes players out of it. OnCreated sets up the
 * collider and the knockback, and OnStarted may fit the sphere to the renderers. FixedTick looks
 * for players near the ball, and Push moves each one that is too deep before it asks for the
 * knockback.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>A ball that rolls or swings, and throws back whom it hits.</summary>
[Requires(typeof(SphereCollider)), OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class BallObstacle : Behaviour
{
    /// <summary>Metres a second, level and upwards.</summary>
    public float pushForce
    {
        get;
        set
        {
            field = value;
            _knockback?.knockbackForce = value;
        }
    } = 30;

    public float upwardForce
    {
        get;
        set
        {
            field = value;
            _knockback?.upwardForce = value;
        }
    } = 14;

    /// <summary>Metres between player and ball afterwards.</summary>
    public float repulsionSkin = 0.08f;

    /// <summary>The collider becomes as large as what is seen.</summary>
    public bool fitColliderToMesh = true;

    private SphereCollider _sphere = null!;
    private ObstacleKnockback _knockback = null!;

    private float LargestScale
    {
        // The largest axis counts, since a sphere cannot stretch. A mirrored object has a negative
        // scale, hence the absolute values.
        get
        {
            var scale = Vector3.Abs(Transform.WorldScale);
            return Math.Max(scale.X, Math.Max(scale.Y, scale.Z));
        }
    }

    protected override void OnCreated()
    {
        _sphere = Find<SphereCollider>()!;
        _sphere.IsTrigger = false;
        _knockback = SceneObject.FindOrAdd<ObstacleKnockback>();
        (_knockback.knockbackForce, _knockback.upwardForce, _knockback.cooldown) = (pushForce, upwardForce, 0.1f);
        (_knockback.requireSideHit, _knockback.horizontalPushOnly, _knockback.resolveOverlaps) = (false, false, false);
        ObstacleKnockback.MovedByCode(SceneObject);
    }

    protected override void OnStarted()
    {
        var renderers = SceneObject.FindAllInChildren<Renderer>();
        if (!fitColliderToMesh || renderers.Count == 0) return;
        var bounds = renderers.Select(static renderer => renderer.Bounds).Aggregate(static (all, next) => all.Including(next));
        _sphere.Center = Transform.ToLocalPoint(bounds.Center);
        var radius = Math.Max(bounds.Extents.X, Math.Max(bounds.Extents.Y, bounds.Extents.Z));
        // The bounds are in world size and the radius is local: a half size of 1.5 at scale 3
        // gives 0.5, which FixedTick multiplies by 3 again. With a scale near 0 the division is
        // left out, as it would blow the radius up.
        _sphere.Radius = radius / (LargestScale < 0.001f ? 1 : LargestScale);
    }

    protected override void FixedTick()
    {
        if (!_sphere.IsActive) return;
        var (center, radius) = (Transform.ToWorldPoint(_sphere.Center), _sphere.Radius * LargestScale);
        if (!ObstaclePhysicsQuery.IsNearLocalPlayer(center, radius + ObstaclePhysicsQuery.OverlapCullDistance)) return;
        if (!ObstaclePhysicsQuery.ShouldRunOverlapStep(InstanceId)) return;
        // Searches wider than the ball by the skin, so a hit need not touch it; Push measures
        // again.
        var count = ObstaclePhysicsQuery.OverlapSphere(center, radius + repulsionSkin);
        for (var i = 0; i < count; i++)
            if (PushedPlayer.TryFind(ObstaclePhysicsQuery.GetHit(i), out var pushed)) Push(pushed, center, radius);
    }

    private void Push(in PushedPlayer pushed, Vector3 center, float radius)
    {
        var way = pushed.Center - center;
        var (distance, reach) = (way.Length(), radius + pushed.Controller.Radius);
        if (distance >= reach) return;
        // In the very middle no direction can be told, so the player goes up.
        var direction = distance > 0.001f ? way / distance : Vector3.UnitY;
        // With a ball of 1, a player of 0.5 and a distance of 1.2, the shove is 0.3 plus the skin
        // of 0.08. The player is then clear by the skin, and the next step finds no overlap if
        // nothing moves.
        pushed.Controller.Shove(direction * (reach - distance + repulsionSkin));
        _knockback.TryApplyKnockback(pushed.Player, center, direction);
    }
}
