using System.Numerics;

namespace Kovra.Engine;

[Flags]
public enum FrozenAxes
{
    None = 0,
    PositionX = 1, PositionY = 2, PositionZ = 4, Position = PositionX | PositionY | PositionZ,
    RotationX = 8, RotationY = 16, RotationZ = 32, Rotation = RotationX | RotationY | RotationZ,
    All = Position | Rotation,
}

/// <summary>
/// Lets forces move its object, together with all solid colliders on it and below it. Whoever moves the object itself
/// puts the body there, too. Speeds are in metres and radians a second, along and about the axes of the world.
/// </summary>
[Order(Collider.First), OnlyOne, OpenToPacks]
public class RigidBody : Component
{
    // What was set while the body was not live, for the moment when it is.
    private Vector3 _velocity, _angularVelocity;

    /// <summary>Kilograms.</summary>
    public float Mass { get; set => field = float.IsFinite(value) ? Math.Clamp(value, 0.0001f, 1e9f) : field; } = 1;

    /// <summary>How soon the body slows down by itself: with 1, about a third of its speed is left after a second.</summary>
    public float LinearDamping { get; set => field = float.IsFinite(value) ? value : field; }
    public float AngularDamping { get; set => field = float.IsFinite(value) ? value : field; } = 0.05f;

    public bool UsesGravity { get; set; } = true;

    /// <summary>Moved by code alone: it pushes other bodies and is never pushed. It has no speed of its own.</summary>
    public bool IsKinematic
    {
        get;
        set
        {
            if (value) (Velocity, AngularVelocity) = (default, default);
            field = value;
        }
    }

    public FrozenAxes Frozen { get; set; }

    /// <summary>
    /// Shows the object between the last two physics steps, so that it moves evenly at any frame rate. For that it is
    /// seen up to one step late.
    /// </summary>
    public bool IsSmooth { get; set; }

    [NotInScenes]
    public Vector3 Velocity
    {
        get => Simulated?.Velocity ?? _velocity;
        set
        {
            if (IsKinematic || !value.IsFinite()) return;
            if (Simulated != null) Simulated.Velocity = value;
            else _velocity = value;
        }
    }

    [NotInScenes]
    public Vector3 AngularVelocity
    {
        get => Simulated?.AngularVelocity ?? _angularVelocity;
        set
        {
            if (IsKinematic || !value.IsFinite()) return;
            if (Simulated != null) Simulated.AngularVelocity = value;
            else _angularVelocity = value;
        }
    }

    /// <summary>A force in newtons through the next physics step. Call it in each fixed tick for a lasting one.</summary>
    public void Push(Vector3 force) => PushAcceleration(force / Mass);

    /// <summary>The same along the body's own axes.</summary>
    public void PushRelative(Vector3 force) => Push(Transform.ToWorldDirection(force));

    /// <summary>The same whatever the mass, in metres a second a second.</summary>
    public void PushAcceleration(Vector3 acceleration)
    {
        if (acceleration.IsFinite()) Simulated?.Accelerate(acceleration);
    }

    /// <summary>A blow in newton seconds: the speed changes at once.</summary>
    public void PushImpulse(Vector3 impulse) => Velocity += impulse / Mass;

    /// <summary>A turning force in newton metres through the next physics step.</summary>
    public void Twist(Vector3 torque)
    {
        if (torque.IsFinite()) Simulated?.Twist(torque);
    }

    /// <summary>Goes there within the next physics step, pushing and carrying others on its way.</summary>
    public void MoveTo(Vector3 position)
    {
        if (position.IsFinite()) Simulated?.MoveTo(position);
    }

    /// <summary>The same for the way it is turned.</summary>
    public void TurnTo(Quaternion rotation)
    {
        if (rotation.LengthSquared() is > 0.01f and < 100) Simulated?.TurnTo(Quaternion.Normalize(rotation));
    }

    internal bool Is2D => this is RigidBody2D;

    /// <summary>The body in the simulation, while it is live.</summary>
    internal SimulatedBody? Simulated { get; private set; }

    protected override void OnEnabled()
    {
        Simulated = PhysicsWorld.Of(SceneObject.World, Is2D).Simulation.Add(this);
        (Simulated.Velocity, Simulated.AngularVelocity) = (_velocity, _angularVelocity);
        NoteColliders();
    }

    protected override void OnDisabled()
    {
        (_velocity, _angularVelocity) = (default, default);
        PhysicsWorld.Of(SceneObject.World, Is2D).Simulation.Remove(Simulated!);
        Simulated = null;
        NoteColliders();
    }

    /// <summary>They are part of another body now, or of none.</summary>
    private void NoteColliders()
    {
        foreach (var collider in SceneObject.FindAllInChildren<Collider>(alsoInactive: true)) collider.Note();
    }
}
