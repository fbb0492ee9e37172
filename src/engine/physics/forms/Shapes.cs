using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

/// <summary>
/// Sizes from scenes and scripts, made fit for the library: whatever is flat, negative or NaN gets a hair
/// of size.
/// </summary>
internal static class Shapes
{
    private const float Smallest = 0.001f, Largest = 1e6f;

    public static float Positive(float size) => MathF.Abs(size) is > Smallest and var length ? MathF.Min(length, Largest) : Smallest;

    public static Vector3 Positive(Vector3 size) => new(Positive(size.X), Positive(size.Y), Positive(size.Z));

    public static Vector3 ScaleOf(in Matrix4x4 stretch) => Vector3.Abs(new Vector3(stretch.M11, stretch.M22, stretch.M33));

    public static CapsuleShape Capsule(float radius, float height)
    {
        radius = Positive(radius);
        return new CapsuleShape(radius, Positive(MathF.Max(0, MathF.Abs(height) - 2 * radius)));
    }
}
