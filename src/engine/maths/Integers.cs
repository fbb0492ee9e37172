using System.Numerics;

namespace Kovra.Engine;

public readonly record struct IntVector2(int X, int Y)
{
    public int LengthSquared => X * X + Y * Y;

    public static implicit operator Vector2(IntVector2 vector) => new(vector.X, vector.Y);
}

public readonly record struct IntVector3(int X, int Y, int Z)
{
    public int LengthSquared => X * X + Y * Y + Z * Z;

    public static implicit operator Vector3(IntVector3 vector) => new(vector.X, vector.Y, vector.Z);
}

/// <summary>A rectangle of whole units, such as pixels. Width and height may be negative: it then lies before its corner.</summary>
public readonly record struct IntRect(int X, int Y, int Width, int Height)
{
    public int XMin => Math.Min(X, X + Width);
    public int XMax => Math.Max(X, X + Width);
    public int YMin => Math.Min(Y, Y + Height);
    public int YMax => Math.Max(Y, Y + Height);
}

/// <summary>A box of whole units along the axes. Parts of the size may be negative: it then lies before its corner.</summary>
public readonly record struct IntBounds(IntVector3 Position, IntVector3 Size)
{
    public IntVector3 Min => new(Position.X + Math.Min(0, Size.X), Position.Y + Math.Min(0, Size.Y), Position.Z + Math.Min(0, Size.Z));
    public IntVector3 Max => new(Position.X + Math.Max(0, Size.X), Position.Y + Math.Max(0, Size.Y), Position.Z + Math.Max(0, Size.Z));
}

/// <summary>A mode of a screen: pixels and hertz.</summary>
public readonly record struct ScreenResolution(int Width, int Height, int RefreshRate);

/// <summary>Room kept free along the four sides of a rectangle.</summary>
public readonly record struct Offsets(int Left, int Right, int Top, int Bottom)
{
    public int Horizontal => Left + Right;
    public int Vertical => Top + Bottom;
}
