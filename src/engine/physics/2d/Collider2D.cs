using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

/// <summary>An outline in the plane of x and y. It meets other 2D colliders only, at whatever depth their objects stand.</summary>
public abstract class Collider2D : Collider
{
    /// <summary>The middle of the outline in the space of its object.</summary>
    public Vector2 Center { get; set { field = value; Reshape(); } }

    private protected Form FormOf(RigidBodyShape shape, in Matrix4x4 stretch) =>
        new ConvexForm(this, shape, Vector3.Transform(new Vector3(Center, 0), stretch), Quaternion.Identity);
}

[OpenToPacks]
public sealed class BoxCollider2D : Collider2D
{
    public Vector2 Size { get; set { field = value; Reshape(); } } = Vector2.One;

    private protected override Form MakeForm(in Matrix4x4 stretch)
    {
        var size = Shapes.Positive(new Vector3(Size, 0) * Shapes.ScaleOf(stretch));
        // Deeper than wide and high, so that the shortest way out of it always lies in the plane.
        return FormOf(new BoxShape(size with { Z = size.X + size.Y }), stretch);
    }
}

/// <summary>Stays round when its object is stretched: the larger side counts.</summary>
[OpenToPacks]
public sealed class CircleCollider2D : Collider2D
{
    public float Radius { get; set { field = value; Reshape(); } } = 0.5f;

    private protected override Form MakeForm(in Matrix4x4 stretch)
    {
        var scale = Shapes.ScaleOf(stretch);
        return FormOf(new SphereShape(Shapes.Positive(Radius * MathF.Max(scale.X, scale.Y))), stretch);
    }
}
