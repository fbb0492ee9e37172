using System.Numerics;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>A solid collider that belongs to a body, with its form and place there.</summary>
internal sealed record BodyPart(SimulatedBody Body, Form Form, Vector3 Offset, Quaternion Turn);

/// <summary>The same as a shape of the library, which can still tell whose it is.</summary>
internal sealed class PartShape(Collider owner, RigidBodyShape shape, Vector3 offset, Quaternion turn)
    : TransformedShape(shape, offset, JMatrix.CreateFromQuaternion(turn))
{
    public Collider Owner { get; } = owner;
}
