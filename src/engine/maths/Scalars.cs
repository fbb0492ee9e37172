namespace Kovra.Engine;

public static class Scalars
{
    public static float Lerp(float from, float to, float factor) => from + (to - from) * Math.Clamp(factor, 0, 1);

    /// <summary>Where the value lies between two others, 0 to 1.</summary>
    public static float Fraction(float from, float to, float value) => from == to ? 0 : Math.Clamp((value - from) / (to - from), 0, 1);

    public static float Towards(float from, float to, float most) =>
        MathF.Abs(to - from) <= most ? to : from + MathF.CopySign(most, to - from);

    /// <summary>Wraps around, never negative: -10 within 360 is 350.</summary>
    public static float Repeat(float value, float length) => Math.Clamp(value - MathF.Floor(value / length) * length, 0, length);

    /// <summary>3t² - 2t³, flat at both ends.</summary>
    public static float SmoothStep(float t)
    {
        t = Math.Clamp(t, 0, 1);
        return t * t * (3 - 2 * t);
    }

    /// <summary>The share of the way to go in this time, so that smoothing does not depend on the frame rate.</summary>
    public static float SmoothingShare(float seconds, float timeConstant) => timeConstant <= 0 ? 1 : 1 - MathF.Exp(-seconds / timeConstant);

    public static bool NearlyEqual(float one, float other) =>
        MathF.Abs(other - one) < MathF.Max(1e-6f * MathF.Max(MathF.Abs(one), MathF.Abs(other)), float.Epsilon * 8);
}
