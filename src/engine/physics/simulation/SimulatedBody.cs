using System.Numerics;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>
/// A live <see cref="RigidBody"/> in the simulation. Before a step it takes over the settings, and the object's pose
/// where somebody else changed that; after the step it gives the object the new pose.
/// </summary>
internal sealed class SimulatedBody
{
    // Metres and radians a second. A script may ask for any speed, and where the numbers end, all bodies would stop.
    private const float Fastest = 1e8f, FastestTurn = 1000;

    private readonly RigidBody _owner;
    private readonly Simulation _simulation;
    private readonly Jitter2.Dynamics.RigidBody _body;
    private readonly List<Collider> _parts = [];
    private readonly List<MeshSurface> _surfaces = [];
    private bool _isChanged = true;
    private float _mass, _thinnest;

    /// <summary>From the object's place to its centre of mass, where the library has the body. Not turned.</summary>
    private Vector3 _toCenter;

    private Vector3 _acceleration, _torque;
    private Vector3? _targetPosition;
    private Quaternion? _targetRotation;
    private (Vector3 Velocity, Vector3 AngularVelocity)? _afterAim;
    private (Vector3 Position, Quaternion Rotation) _before, _now, _shown;
    private bool _isPlacedAnew = true, _isShowing;

    public SimulatedBody(RigidBody owner, Simulation simulation)
    {
        (_owner, _simulation) = (owner, simulation);
        _body = simulation.Library.CreateRigidBody();
        _body.Friction = Simulation.Friction;
        _owner.Transform.Moved += OnMoved;
    }

    public Vector3 Velocity
    {
        get => _body.Velocity;
        set
        {
            TakeFreedom();
            _body.Velocity = Limited(value, Fastest);
        }
    }

    public Vector3 AngularVelocity
    {
        get => _body.AngularVelocity;
        set
        {
            TakeFreedom();
            _body.AngularVelocity = Limited(value, FastestTurn);
        }
    }

    public void Accelerate(Vector3 acceleration) => _acceleration += acceleration;
    public void Twist(Vector3 torque) => _torque += torque;
    public void MoveTo(Vector3 position) => _targetPosition = position;
    public void TurnTo(Quaternion rotation) => _targetRotation = rotation;

    /// <summary>Takes the collider as a part, or looks whether it still stands where it stood in the body.</summary>
    public void Follow(Collider collider)
    {
        var (form, position, rotation) = (collider.CurrentForm!, OwnerPosition, _owner.Transform.WorldRotation);
        if (!Collider.IsPossible(position, rotation)) return; // All stays as it was until the object has a pose again.
        var back = Quaternion.Conjugate(rotation);
        var (offset, turn) = (Vector3.Transform(form.Position - position, back), back * form.Rotation);
        if (collider.Part is { } part && part.Form == form && Vector3.DistanceSquared(part.Offset, offset) < 1e-6f
            && MathF.Abs(Quaternion.Dot(part.Turn, turn)) > 0.99999f) return;
        if (collider.Part == null) _parts.Add(collider);
        collider.Part = new BodyPart(this, form, offset, turn);
        _isChanged = true;
    }

    public void Drop(Collider collider)
    {
        _parts.Remove(collider);
        collider.Part = null;
        _isChanged = true;
    }

    public void Remove()
    {
        _owner.Transform.Moved -= OnMoved;
        foreach (var part in _parts) part.Part = null;
        foreach (var surface in _surfaces) _simulation.Remove(surface);
        _simulation.Library.Remove(_body);
    }

    public void BeforeStep(float seconds)
    {
        TakeSettings(seconds);
        if (_isChanged) Build();
        if (_isPlacedAnew) Place();
        foreach (var surface in _surfaces) _simulation.Library.DynamicTree.Update(surface);
        if (_targetPosition != null || _targetRotation != null) Aim(seconds);
        else if (!_owner.IsKinematic && (_acceleration != default || _torque != default))
        {
            _body.SetActivationState(true);
            var turning = JVector.Transform(JVector.ConjugatedTransform(_torque, _body.Orientation), _body.InverseInertia);
            Velocity += _acceleration * seconds;
            AngularVelocity += JVector.Transform(turning, _body.Orientation) * seconds;
        }
        (_acceleration, _torque) = (default, default);
        // A speed does not wake what gets it in the very step in which it falls asleep.
        if (!_body.IsActive && Velocity.Length() > _body.DeactivationThreshold.linear) _body.SetActivationState(true);
        _body.EnableCcd = !_owner.IsKinematic && Velocity.Length() * seconds > _thinnest / 2;
    }

    public void AfterStep()
    {
        var wasAimed = _afterAim != null;
        if (_afterAim is { } speeds) (Velocity, AngularVelocity) = speeds;
        _afterAim = null;
        if (!_body.IsActive && _before == _now || _owner.IsKinematic && !wasAimed && _before == _now) return;

        Quaternion rotation = _body.Orientation;
        _before = _now;
        _now = (_body.Position - Vector3.Transform(_toCenter, rotation), rotation);
        if (!_owner.IsSmooth) Show(_now.Position, _now.Rotation);
    }

    /// <summary>For smooth bodies: shows the object at this share of the way between the last two steps.</summary>
    public void ShowBetweenSteps(float share)
    {
        if (!_owner.IsSmooth || _isPlacedAnew || _shown == _now) return;
        _shown = _before == _now ? _now : default;
        Show(Vector3.Lerp(_before.Position, _now.Position, share), Quaternion.Slerp(_before.Rotation, _now.Rotation, share));
    }

    /// <summary>2D bodies all meet in one plane, at whatever depth their objects are shown.</summary>
    private Vector3 OwnerPosition => _owner.Is2D ? _owner.Transform.Position with { Z = 0 } : _owner.Transform.Position;

    /// <summary>The library drops at once what speed a body may not have, so it has to know first what is allowed.</summary>
    private void TakeFreedom()
    {
        var kind = _owner.IsKinematic ? MotionType.Kinematic : MotionType.Dynamic;
        if (_body.MotionType != kind)
        {
            _body.MotionType = kind;
            _isChanged = true;
        }
        var frozen = _owner.Is2D ? _owner.Frozen | RigidBody2D.OutOfPlane : _owner.Frozen;
        var allowed = _owner.IsKinematic ? MotionAxes.All : (MotionAxes)((int)MotionAxes.All & ~(int)frozen);
        if (_body.AllowedMotion != allowed) _body.AllowedMotion = allowed;
    }

    private void TakeSettings(float seconds)
    {
        TakeFreedom();
        if (_mass != _owner.Mass)
        {
            _mass = _owner.Mass;
            _isChanged = true;
        }
        if (_body.AffectedByGravity != _owner.UsesGravity)
        {
            _body.AffectedByGravity = _owner.UsesGravity;
            _body.SetActivationState(true);
        }
        _body.Damping = (Math.Clamp(_owner.LinearDamping * seconds, 0, 1), Math.Clamp(_owner.AngularDamping * seconds, 0, 1));
    }

    /// <summary>Makes the library's body anew from the parts, around their centre of mass.</summary>
    private void Build()
    {
        _isChanged = false;
        _isPlacedAnew = true;
        _body.ClearShapes(MassInertiaUpdateMode.Preserve);
        foreach (var surface in _surfaces) _simulation.Remove(surface);
        _surfaces.Clear();

        var shapes = new List<PartShape>();
        var (mass, sum) = (0f, Vector3.Zero);
        _thinnest = float.PositiveInfinity;
        foreach (var collider in _parts)
        {
            var part = collider.Part!;
            if (_owner.IsKinematic && part.Form is MeshForm mesh)
            {
                _surfaces.Add(_simulation.AddSurface(mesh, _body));
                continue;
            }
            var shape = new PartShape(collider, part.Form.Hull, part.Offset, part.Turn);
            shape.CalculateMassInertia(out _, out var center, out var share);
            (mass, sum) = (mass + share, sum + (Vector3)center * share);
            var size = part.Form.Bounds.Size;
            _thinnest = MathF.Min(_thinnest, MathF.Min(size.X, MathF.Min(size.Y, size.Z)));
            shapes.Add(shape);
        }
        _toCenter = mass > 0 ? sum / mass : default;
        foreach (var shape in shapes) shape.Translation -= _toCenter;
        _body.AddShapes(shapes, MassInertiaUpdateMode.Preserve);
        _body.SetMassInertia(_mass);
    }

    /// <summary>Puts the library's body where the object is.</summary>
    private void Place()
    {
        _isPlacedAnew = false;
        var (position, rotation) = (OwnerPosition, _owner.Transform.WorldRotation);
        if (!Collider.IsPossible(position, rotation)) return;
        _before = _now = (position, rotation);
        _body.Orientation = rotation;
        _body.Position = position + Vector3.Transform(_toCenter, rotation);
    }

    /// <summary>For this one step, the speed that leads to the target.</summary>
    private void Aim(float seconds)
    {
        _afterAim = (Velocity, AngularVelocity);
        var rotation = _targetRotation ?? _now.Rotation;
        var center = (_targetPosition ?? _now.Position) + Vector3.Transform(_toCenter, rotation);
        Velocity = (center - _body.Position) / seconds;

        var turn = rotation * Quaternion.Conjugate(_now.Rotation);
        if (turn.W < 0) turn = -turn;
        var axis = new Vector3(turn.X, turn.Y, turn.Z);
        AngularVelocity = axis.Normalized() * (2 * MathF.Atan2(axis.Length(), turn.W) / seconds);
        (_targetPosition, _targetRotation) = (null, null);
    }

    private void Show(Vector3 position, Quaternion rotation)
    {
        _isShowing = true;
        if (_owner.Is2D) position.Z = _owner.Transform.Position.Z;
        _owner.Transform.SetPose(position, rotation);
        _ = _owner.Transform.ToWorld; // Read, so that the next change is told again.
        _isShowing = false;
    }

    private void OnMoved(Transform transform) => _isPlacedAnew |= !_isShowing;

    private static Vector3 Limited(Vector3 speed, float most) => speed.Length() switch
    {
        var length when length <= most => speed,
        var length when float.IsFinite(length) => speed / length * most,
        _ => default,
    };
}
