using System.Numerics;

namespace Kovra.Engine;

/// <summary>Moved by forces, by code alone, or not at all.</summary>
public enum BodyType2D { Dynamic, Kinematic, Static }

/// <summary>A body of 2D colliders: it moves along x and y and turns about z.</summary>
[OpenToPacks]
public sealed class RigidBody2D : RigidBody
{
    internal const FrozenAxes OutOfPlane = FrozenAxes.PositionZ | FrozenAxes.RotationX | FrozenAxes.RotationY;

    private bool _isStatic;

    public BodyType2D BodyType
    {
        get => !IsKinematic ? BodyType2D.Dynamic : _isStatic ? BodyType2D.Static : BodyType2D.Kinematic;
        set
        {
            _isStatic = value == BodyType2D.Static;
            IsKinematic = value != BodyType2D.Dynamic;
        }
    }

    /// <summary>0 floats, 2 falls twice as fast.</summary>
    public float GravityScale { get; set; } = 1;

    protected override void FixedTick()
    {
        if (UsesGravity) PushAcceleration(Vector3.UnitY * Simulation.Gravity * (GravityScale - 1));
    }
}
