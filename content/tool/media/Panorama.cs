using SkiaSharp;

namespace Kovra.ContentTool.Media;

/// <summary>
/// Painting all around a viewer: 360 degrees wide and 180 high. Top and bottom stay plain, since each of them shrinks to a
/// point, and what crosses one side comes in at the other.
/// </summary>
internal static class Panorama
{
    public const int Width = 2048, Height = 1024;

    /// <summary>Hills that close into a ring, filled down to a foot.</summary>
    public static void PaintRidge(Brush brush, float level, float height, int hills, SKShader ink, float foot = Height)
    {
        var points = Enumerable.Range(0, Width / 8 + 1).Select(step =>
        {
            var turn = step * 8f / Width * MathF.Tau;
            return $"L{step * 8} {(int)(level + height * (MathF.Sin(turn * hills) + 0.5f * MathF.Sin(turn * (2 * hills + 3) + 1)))}";
        });
        brush.Shape($"M0 {foot} {string.Join(' ', points)} V{foot} Z", ink);
    }

    public static void Around(Brush brush, float x, float y, float size, Action paint)
    {
        const float reach = 200;
        brush.At(x, y, size, paint);
        if (x is < reach or > Width - reach) brush.At(x < reach ? x + Width : x - Width, y, size, paint);
    }

    public static float Wave(float turns) => MathF.Sin(turns * MathF.Tau);
}
