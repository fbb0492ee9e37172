using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

/// <summary>Stays round when its object is stretched: the largest side counts.</summary>
[OpenToPacks]
public sealed class SphereCollider : Collider
{
    /// <summary>The middle of the sphere in the space of its object.</summary>
    public Vector3 Center { get; set { field = value; Reshape(); } }

    public float Radius { get; set { field = value; Reshape(); } } = 0.5f;

    private protected override Form MakeForm(in Matrix4x4 stretch)
    {
        var scale = Shapes.ScaleOf(stretch);
        var radius = Shapes.Positive(Radius * MathF.Max(scale.X, MathF.Max(scale.Y, scale.Z)));
        return new ConvexForm(this, new SphereShape(radius), Vector3.Transform(Center, stretch), Quaternion.Identity);
    }
}
