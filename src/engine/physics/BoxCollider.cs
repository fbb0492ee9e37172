/*
 * Describes a box to the physics: a new middle or size calls Reshape, and MakeForm builds the
 * convex form from both.
 */
using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

[OpenToPacks]
public sealed class BoxCollider : Collider
{
    /// <summary>The middle of the box in the space of its object.</summary>
    public Vector3 Center { get; set { field = value; Reshape(); } }

    public Vector3 Size { get; set { field = value; Reshape(); } } = Vector3.One;

    private protected override Form MakeForm(in Matrix4x4 stretch)
    {
        var size = Shapes.Positive(Size * Shapes.ScaleOf(stretch));
        // The stretch moves the middle too: at double scale, (1, 0, 0) becomes (2, 0, 0).
        return new ConvexForm(this, new BoxShape(size), Vector3.Transform(Center, stretch), Quaternion.Identity);
    }
}
