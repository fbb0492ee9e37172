using Kovra.Engine;

namespace Kovra.Scripting;

/// <summary>Smooth hills from 0 to 1, about one to a unit, and the same on every machine.</summary>
internal static class GradientNoise
{
    public static float At(float x, float y)
    {
        var left = (int)MathF.Floor(x);
        var bottom = (int)MathF.Floor(y);
        var across = Scalars.SmoothStep(x - left);
        var lower = float.Lerp(Slope(left, bottom), Slope(left + 1, bottom), across);
        var upper = float.Lerp(Slope(left, bottom + 1), Slope(left + 1, bottom + 1), across);
        return 0.5f + float.Lerp(lower, upper, Scalars.SmoothStep(y - bottom)) / MathF.Sqrt(2);

        // Each corner of the grid has a slope in a direction of its own; this is how high that lifts the point.
        float Slope(int column, int row)
        {
            var hash = (uint)column * 0x9E3779B1 ^ (uint)row * 0x85EBCA77;
            hash = (hash ^ hash >> 15) * 0x2C1B3C6D;
            var (sin, cos) = MathF.SinCos((hash >> 16) * (MathF.Tau / 65536));
            return cos * (x - column) + sin * (y - row);
        }
    }
}
