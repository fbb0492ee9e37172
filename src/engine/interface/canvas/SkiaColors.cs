/*
 * Clamps engine color channels, then scales them to bytes: 1.2 gives 255, 0.5 gives 128.
 */
using SkiaSharp;

namespace Kovra.Engine;

internal static class SkiaColors
{
    public static SKColor ToSkia(this Color color) => new(Byte(color.R), Byte(color.G), Byte(color.B), Byte(color.A));

    private static byte Byte(float value) => (byte)MathF.Round(Math.Clamp(value, 0, 1) * 255);
}
