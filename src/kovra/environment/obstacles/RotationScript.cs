using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Spins a thing, together with whoever stands on it. Each client spins its own copy, and only while its user is near or sees it.
/// </summary>
[OpenToScripts, OpenToPacks]
public sealed class RotationScript : Behaviour
{
    public RotationAxis rotationAxis = RotationAxis.Y;

    /// <summary>Degrees a second. Below 0 it spins the other way. Written later, it takes the place of a random speed.</summary>
    public float rotationSpeed { get; set => _activeSpeed = field = value; } = 60;
    public bool useRandomDirection;

    /// <summary>Somewhere between the two limits, in place of the speed above.</summary>
    public bool useRandomSpeed;
    public float minRotationSpeed = 30;
    public float maxRotationSpeed = 90;

    /// <summary>Waits up to so many seconds first.</summary>
    public bool useRandomStartDelay;
    public float maxRandomStartDelay = 2;

    private float _activeSpeed;
    private float _startDelay;

    public enum RotationAxis { X, Y, Z }

    public float CurrentSpeed => _activeSpeed;

    protected override void OnCreated()
    {
        _activeSpeed = rotationSpeed;
        PlatformSurface.Ensure(SceneObject);
        SkinnedAnimatorOptimizer.RegisterHierarchy(Transform);
    }

    protected override void OnStarted()
    {
        _activeSpeed = useRandomSpeed ? Scalars.Lerp(minRotationSpeed, maxRotationSpeed, World.Current.Random.NextSingle()) : rotationSpeed;
        if (useRandomDirection && World.Current.Random.NextSingle() < 0.5f) _activeSpeed = -_activeSpeed;
        if (useRandomStartDelay) _startDelay = World.Current.Random.NextSingle() * maxRandomStartDelay;
    }

    protected override void Tick()
    {
        if (!ObstaclePhysicsQuery.ShouldSimulate(Transform)) return;
        if (_startDelay > 0) _startDelay -= Time.Delta;
        if (_startDelay > 0) return;
        var axis = rotationAxis switch
        {
            RotationAxis.X => Vector3.UnitX,
            RotationAxis.Z => Vector3.UnitZ,
            _ => Vector3.UnitY,
        };
        Transform.LocalRotation = Quaternion.Normalize(Transform.LocalRotation * Rotation.About(axis, _activeSpeed * Time.Delta));
    }
}
