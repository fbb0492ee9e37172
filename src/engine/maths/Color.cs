/*
 * Holds colours in two forms, floats for calculating and bytes for storing, with implicit
 * conversions between them. Operators and Lerp work on the numbers as they stand; to mix as light
 * does, convert with Linear first and go back with Gamma. Parts are clamped only on the way to
 * bytes, so brighter light survives until then.
 */
using System.Globalization;
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Red, green, blue and opacity, 0 to 1 and beyond for light. Values are as on screen (sRGB), not linear.</summary>
public readonly record struct Color(float R, float G, float B, float A = 1)
{
    public static readonly Color White = new(1, 1, 1);
    public static readonly Color Black = new(0, 0, 0);
    public static readonly Color Clear = new(0, 0, 0, 0);

    /// <summary>
    /// The weights add up to 1, so a grey keeps its value.
    /// </summary>
    public float Grayscale => 0.299f * R + 0.587f * G + 0.114f * B;

    public Color Linear => new(ToLinear(R), ToLinear(G), ToLinear(B), A);
    public Color Gamma => new(ToGamma(R), ToGamma(G), ToGamma(B), A);

    public Color WithAlpha(float alpha) => this with { A = alpha };

    public Vector4 ToVector() => new(R, G, B, A);

    public override string ToString() => string.Create(CultureInfo.InvariantCulture, $"({R:0.###}, {G:0.###}, {B:0.###}, {A:0.###})");

    public static Color Lerp(Color from, Color to, float factor)
    {
        // Factors outside 0 to 1 give the nearer end, not a colour beyond it.
        factor = Math.Clamp(factor, 0, 1);
        var mixed = Vector4.Lerp(from.ToVector(), to.ToVector(), factor);
        return new Color(mixed.X, mixed.Y, mixed.Z, mixed.W);
    }

    /// <summary>
    /// Opacity is scaled too; follow with WithAlpha to change brightness alone.
    /// </summary>
    public static Color operator *(Color color, float factor) =>
        new(color.R * factor, color.G * factor, color.B * factor, color.A * factor);
    public static Color operator *(Color one, Color other) => new(one.R * other.R, one.G * other.G, one.B * other.B, one.A * other.A);

    /// <summary>"#RRGGBB" or "#RRGGBBAA".</summary>
    public static bool TryParse(string text, out Color color)
    {
        color = White;
        // The length is tested first, so an empty text fails before text[0] is read. On failure
        // the result stays White.
        if (text.Length is not (7 or 9) || text[0] != '#'
            || !uint.TryParse(text.AsSpan(1), NumberStyles.AllowHexSpecifier, CultureInfo.InvariantCulture, out var bits))
            return false;
        // Adds full opacity, so that both forms share one layout: #FF8000 becomes FF8000FF, which
        // gives R 1, G 128/255, B 0 and A 1.
        if (text.Length == 7) bits = bits << 8 | 0xFF;
        color = new Color((bits >> 24) / 255f, (bits >> 16 & 255) / 255f, (bits >> 8 & 255) / 255f, (bits & 255) / 255f);
        return true;
    }

    public static Color Parse(string text) =>
        TryParse(text, out var color) ? color : throw new FormatException($"\"{text}\" is no colour. Write it as #RRGGBB or #RRGGBBAA.");

    /// <summary>
    /// The straight piece near zero also takes negative values, for which Pow with this exponent
    /// would give NaN.
    /// </summary>
    private static float ToLinear(float value) => value <= 0.04045f ? value / 12.92f : MathF.Pow((value + 0.055f) / 1.055f, 2.4f);
    private static float ToGamma(float value) => value <= 0.0031308f ? value * 12.92f : 1.055f * MathF.Pow(value, 1 / 2.4f) - 0.055f;
}

/// <summary>A colour as pictures store it: 0 to 255 for each part.</summary>
public readonly record struct ByteColor(byte R, byte G, byte B, byte A = 255)
{
    public static implicit operator Color(ByteColor color) => new(color.R / 255f, color.G / 255f, color.B / 255f, color.A / 255f);

    /// <summary>Light beyond 1 is cut off.</summary>
    public static implicit operator ByteColor(Color color) => new(ToByte(color.R), ToByte(color.G), ToByte(color.B), ToByte(color.A));

    /// <summary>
    /// Rounds instead of cutting off, so that a byte turned into a Color and back stays the same;
    /// 0.5 gives 127.5 and then 128.
    /// </summary>
    private static byte ToByte(float value) => (byte)MathF.Round(Math.Clamp(value, 0, 1) * 255);
}
