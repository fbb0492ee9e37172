/*
 * Holds the plain geometric values of the engine: boxes along the axes, half lines and rectangles.
 * A box keeps its centre and half its size, so its corners are worked out on each read, and the
 * methods that stretch it to include something go to corners and back by way of Between. The
 * values are immutable: a changed box is a new one.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>A box along the axes.</summary>
public readonly record struct Bounds(Vector3 Center, Vector3 Extents)
{
    public Vector3 Size => Extents * 2;
    public Vector3 Min => Center - Extents;
    public Vector3 Max => Center + Extents;

    /// <summary>
    /// The corners are not sorted: a min above max on some axis gives a negative extent there.
    /// </summary>
    public static Bounds Between(Vector3 min, Vector3 max) => new((min + max) / 2, (max - min) / 2);

    public bool Contains(Vector3 point) => Vector3.Clamp(point, Min, Max) == point;
    public Vector3 ClosestPoint(Vector3 point) => Vector3.Clamp(point, Min, Max);
    public bool Overlaps(Bounds other)
    {
        // Distance of the centres less both half sizes: centres 3 apart with extents 1 and 2 give
        // 0, and touching counts as overlap.
        var gap = Vector3.Abs(Center - other.Center) - Extents - other.Extents;
        return gap.X <= 0 && gap.Y <= 0 && gap.Z <= 0;
    }

    public Bounds Including(Vector3 point) => Between(Vector3.Min(Min, point), Vector3.Max(Max, point));
    public Bounds Including(Bounds other) => Between(Vector3.Min(Min, other.Min), Vector3.Max(Max, other.Max));
    public Bounds Grown(Vector3 byOnEachSide) => this with { Extents = Extents + byOnEachSide };

    /// <summary>The upright box around this one after it was moved, turned and scaled.</summary>
    public Bounds Transformed(Matrix4x4 by)
    {
        // Absolute values keep the turned axes from cancelling each other: a quarter turn about y
        // swaps the X and Z extents. The move itself affects only the centre.
        var extents = new Vector3(
            MathF.Abs(by.M11) * Extents.X + MathF.Abs(by.M21) * Extents.Y + MathF.Abs(by.M31) * Extents.Z,
            MathF.Abs(by.M12) * Extents.X + MathF.Abs(by.M22) * Extents.Y + MathF.Abs(by.M32) * Extents.Z,
            MathF.Abs(by.M13) * Extents.X + MathF.Abs(by.M23) * Extents.Y + MathF.Abs(by.M33) * Extents.Z);
        return new Bounds(Vector3.Transform(Center, by), extents);
    }
}

/// <summary>A half line. The direction has length 1.</summary>
public readonly struct Ray(Vector3 origin, Vector3 direction)
{
    public Vector3 Origin { get; } = origin;
    public Vector3 Direction { get; } = Vectors.Normalized(direction);
    public Vector3 At(float distance) => Origin + Direction * distance;
}

/// <summary>A half line on a plane. The direction has length 1.</summary>
public readonly struct Ray2D(Vector2 origin, Vector2 direction)
{
    public Vector2 Origin { get; } = origin;
    public Vector2 Direction { get; } = Vectors.Normalized(direction);
}

/// <summary>A rectangle on a plane or a screen; y grows upwards.</summary>
public readonly record struct Rect(float X, float Y, float Width, float Height)
{
    public float XMax => X + Width;
    public float YMax => Y + Height;
    public Vector2 Position => new(X, Y);
    public Vector2 Size => new(Width, Height);
    public Vector2 Center => new(X + Width / 2, Y + Height / 2);
    /// <summary>
    /// The left and lower edges belong to it, the right and upper ones do not, so two rectangles
    /// side by side never both claim a point on their shared edge.
    /// </summary>
    public bool Contains(Vector2 point) => point.X >= X && point.X < XMax && point.Y >= Y && point.Y < YMax;
}
