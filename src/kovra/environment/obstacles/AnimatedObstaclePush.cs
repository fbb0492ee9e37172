/*
 * Wraps a solid box around the renderer of an animated obstacle and lets ObstacleKnockback push
 * players out of it. OnCreated finds or adds the parts and sets them up. LateTick then fits the
 * box to what is drawn, and FixedTick repels from the box as it was last fitted.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>A hammer or an arm that a clip swings: a box follows what is seen of it, and pushes whom it hits.</summary>
[OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class AnimatedObstaclePush : Behaviour
{
    /// <summary>Metres a second, level and upwards.</summary>
    public float pushForce
    {
        get;
        set
        {
            field = value;
            // A value set before OnCreated has no knockback to go to yet; it stays in the field,
            // and OnCreated passes it on.
            _knockback?.knockbackForce = value;
        }
    } = 22;

    public float upwardForce
    {
        get;
        set
        {
            field = value;
            _knockback?.upwardForce = value;
        }
    } = 10;

    /// <summary>Metres between player and obstacle afterwards.</summary>
    public float repulsionSkin
    {
        get;
        set
        {
            field = value;
            _knockback?.repulsionSkin = value;
        }
    } = 0.1f;

    private BoxCollider _box = null!;
    private ObstacleKnockback _knockback = null!;
    private Renderer? _renderer;

    protected override void OnCreated()
    {
        // The animator may sit on a parent; without one, this object stands in for the root.
        var animatorRoot = SceneObject.FindInParents<Animator>(alsoInactive: true)?.SceneObject ?? SceneObject;
        DisablePlatformRide(animatorRoot);
        DisablePlatformRide(SceneObject);
        _renderer = SceneObject.FindInChildren<Renderer>(alsoInactive: true);
        // The box takes over from the mesh collider.
        Find<MeshCollider>()?.Enabled = false;
        _box = SceneObject.FindOrAdd<BoxCollider>();
        _box.IsTrigger = false;
        _knockback = SceneObject.FindOrAdd<ObstacleKnockback>();
        (_knockback.knockbackForce, _knockback.upwardForce, _knockback.cooldown) = (pushForce, upwardForce, 0.1f);
        (_knockback.requireSideHit, _knockback.horizontalPushOnly, _knockback.resolveOverlaps) = (false, false, false);
        (_knockback.ejectWhenStanding, _knockback.repulsionSkin) = (true, repulsionSkin);
        RemoveAnimatorRootRigidbody(animatorRoot);
        AnimatorSpawnAnchor.Ensure(animatorRoot);
    }

    protected override void LateTick()
    {
        if (!_renderer.Exists() || !ObstaclePhysicsQuery.ShouldSimulate(Transform)) return;
        // A box scaled to 0 along an axis has no inverse; it then keeps its last form.
        if (!Matrix4x4.Invert(_box.Transform.ToWorld, out var toBox)) return;
        // A mesh that swings as a whole keeps its form; bones bend theirs.
        var bounds = _renderer is MeshRenderer { Mesh: { } mesh }
            ? mesh.Bounds.Transformed(_renderer.Transform.ToWorld * toBox)
            : _renderer.Bounds.Transformed(toBox);
        // An obstacle that stands still leaves its collider untouched.
        if (bounds.Center != _box.Center) _box.Center = bounds.Center;
        if (bounds.Size != _box.Size) _box.Size = bounds.Size;
    }

    protected override void FixedTick()
    {
        // The second question is asked only once the first is answered with yes.
        if (ObstaclePhysicsQuery.ShouldSimulate(Transform) && ObstaclePhysicsQuery.ShouldRunOverlapStep(InstanceId))
            _knockback.RepelFrom(_box, repulsionSkin);
    }

    private static void DisablePlatformRide(SceneObject root)
    {
        foreach (var surface in root.FindAllInChildren<PlatformSurface>(alsoInactive: true)) surface.AllowPlayerRide = false;
    }

    private static void RemoveAnimatorRootRigidbody(SceneObject root)
    {
        if (root.Find<Animator>() != null) root.Find<RigidBody>()?.Destroy();
    }
}
