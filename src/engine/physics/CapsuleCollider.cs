using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

public enum CapsuleAxis { X, Y, Z }

/// <summary>A cylinder with round ends along one axis of its object.</summary>
[OpenToPacks]
public sealed class CapsuleCollider : Collider
{
    /// <summary>The middle of the capsule in the space of its object.</summary>
    public Vector3 Center { get; set { field = value; Reshape(); } }

    public float Radius { get; set { field = value; Reshape(); } } = 0.5f;

    /// <summary>From end to end, round ends included. Less than twice the radius makes a sphere.</summary>
    public float Height { get; set { field = value; Reshape(); } } = 2;

    public CapsuleAxis Axis { get; set { field = value; Reshape(); } } = CapsuleAxis.Y;

    private protected override Form MakeForm(in Matrix4x4 stretch)
    {
        var scale = Shapes.ScaleOf(stretch);
        var (along, across, turn) = Axis switch
        {
            CapsuleAxis.X => (scale.X, MathF.Max(scale.Y, scale.Z), Rotation.About(Vector3.UnitZ, 90)),
            CapsuleAxis.Z => (scale.Z, MathF.Max(scale.X, scale.Y), Rotation.About(Vector3.UnitX, 90)),
            _ => (scale.Y, MathF.Max(scale.X, scale.Z), Quaternion.Identity),
        };
        return new ConvexForm(this, Shapes.Capsule(Radius * across, Height * along), Vector3.Transform(Center, stretch), turn);
    }
}
