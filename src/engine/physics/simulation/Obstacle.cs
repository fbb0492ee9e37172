using System.Numerics;
using Jitter2.Dynamics;

namespace Kovra.Engine;

/// <summary>A solid collider that belongs to no body, as moving bodies meet it.</summary>
internal sealed class Obstacle
{
    private readonly Collider _collider;
    private readonly Simulation _simulation;
    private readonly Jitter2.Dynamics.RigidBody _body;
    private Form? _form;
    private MeshSurface? _surface;

    public Obstacle(Collider collider, Simulation simulation)
    {
        (_collider, _simulation) = (collider, simulation);
        _body = simulation.Library.CreateRigidBody();
        _body.Tag = collider;
        _body.Friction = Simulation.Friction;
        _body.MotionType = MotionType.Static;
    }

    /// <summary>Takes the shape and pose that the collider has now.</summary>
    public void Follow()
    {
        var form = _collider.CurrentForm!;
        if (form == _form)
        {
            if (form.Position == (Vector3)_body.Position && form.Rotation == (Quaternion)_body.Orientation) return;
            // What moves has to wake those that sleep where it arrives.
            _body.MotionType = MotionType.Kinematic;
        }
        _body.Position = form.Position;
        _body.Orientation = form.Rotation;
        if (form != _form) TakeShape(form);
        else if (_surface != null) _simulation.Library.DynamicTree.Update(_surface);
    }

    public void Remove()
    {
        TakeShape(null);
        _simulation.Library.Remove(_body);
    }

    private void TakeShape(Form? form)
    {
        _body.ClearShapes(MassInertiaUpdateMode.Preserve);
        _simulation.Remove(_surface);
        _surface = null;
        _form = form;
        if (form is MeshForm mesh) _surface = _simulation.AddSurface(mesh, _body);
        else if (form != null) _body.AddShape(form.Hull, MassInertiaUpdateMode.Preserve);
    }
}
