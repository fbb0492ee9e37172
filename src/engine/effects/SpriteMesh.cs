using System.Numerics;

namespace Kovra.Engine;

/// <summary>Small squares that all face one camera. Takes new memory only when there are more of them than ever before.</summary>
internal sealed class SpriteMesh
{
    private Vector3 _right, _up;
    private int _count;

    public Mesh Mesh { get; } = new() { Name = "Sprites", Triangles = [[]] };

    public void Begin(Camera camera)
    {
        _right = camera.Transform.Right / 2;
        _up = camera.Transform.Up / 2;
        _count = 0;
    }

    /// <summary>A scrap that has turned about the line of sight, and is seen at a slant: with a height from 0 to 1.</summary>
    public void AddTurned(Vector3 middle, float size, Color color, float radians, float height)
    {
        var (sin, cos) = MathF.SinCos(radians);
        Add(middle, (_right * cos + _up * sin) * size, (_up * cos - _right * sin) * size * height, color);
    }

    public void Add(Vector3 middle, float size, Color color) => Add(middle, _right * size, _up * size, color);

    public void Finish()
    {
        // Squares that are left over collapse into a point.
        Mesh.Positions.AsSpan(_count * 4).Fill(_count > 0 ? Mesh.Positions[0] : default);
        Mesh.RecalculateBounds();
        Mesh.MarkChanged();
    }

    private void Add(Vector3 middle, Vector3 right, Vector3 up, Color color)
    {
        var first = _count * 4;
        if (first == Mesh.Positions.Length) Grow();
        var positions = Mesh.Positions;
        positions[first] = middle - right - up;
        positions[first + 1] = middle - right + up;
        positions[first + 2] = middle + right + up;
        positions[first + 3] = middle + right - up;
        Mesh.Colors.AsSpan(first, 4).Fill(color);
        _count++;
    }

    private void Grow()
    {
        var squares = Math.Max(16, Mesh.Positions.Length / 2);
        var (positions, colors) = (Mesh.Positions, Mesh.Colors);
        Array.Resize(ref positions, squares * 4);
        Array.Resize(ref colors, squares * 4);
        (Mesh.Positions, Mesh.Colors) = (positions, colors);
        Mesh.TextureCoordinates = new Vector2[squares * 4];
        var triangles = new int[squares * 6];
        for (var i = 0; i < squares; i++)
        {
            ReadOnlySpan<Vector2> corners = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)];
            corners.CopyTo(Mesh.TextureCoordinates.AsSpan(i * 4));
            var first = i * 4;
            ReadOnlySpan<int> six = [first, first + 1, first + 2, first, first + 2, first + 3];
            six.CopyTo(triangles.AsSpan(i * 6));
        }
        Mesh.Triangles = [triangles];
    }
}
