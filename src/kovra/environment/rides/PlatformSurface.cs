using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Takes along whoever stands on it, whatever moves or turns its object. It measures the motion of each frame, and
/// <see cref="CharacterPlatformMotor"/> moves the user by that.
/// </summary>
[Order(AfterWagons), OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class PlatformSurface : Behaviour
{
    private const int AfterWagons = 50;

    /// <summary>Off for what throws people instead of carrying them.</summary>
    public bool AllowPlayerRide = true;

    private Vector3 _lastPosition;
    private Quaternion _lastRotation;

    /// <summary>In the world, since the last frame. Nothing while it is far from the user and out of sight.</summary>
    [NotInScenes] public Vector3 DeltaPosition { get; private set; }
    [NotInScenes] public Quaternion DeltaRotation { get; private set; } = Quaternion.Identity;

    public static PlatformSurface? Ensure(SceneObject? thing) => thing?.FindOrAdd<PlatformSurface>();

    // Whatever moved it while it was switched off has taken nobody along.
    protected override void OnEnabled() => (_lastPosition, _lastRotation) = (Transform.Position, Transform.WorldRotation);

    protected override void OnDisabled() => (DeltaPosition, DeltaRotation) = (Vector3.Zero, Quaternion.Identity);

    protected override void LateTick()
    {
        var (position, rotation) = (Transform.Position, Transform.WorldRotation);
        (DeltaPosition, DeltaRotation) = ObstaclePhysicsQuery.ShouldSimulate(Transform)
            ? (position - _lastPosition, rotation * Quaternion.Inverse(_lastRotation))
            : (Vector3.Zero, Quaternion.Identity);
        (_lastPosition, _lastRotation) = (position, rotation);
    }
}
