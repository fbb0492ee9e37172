using System.Numerics;

namespace Kovra.Engine;

/// <summary>How loudness falls with distance. Both are at full strength up to the minimum and silent from the maximum on.</summary>
public enum RollOff
{
    /// <summary>As in nature: halves with each doubling of the distance, and reaches silence at the maximum.</summary>
    Logarithmic,
    /// <summary>Evenly from the minimum to the maximum distance.</summary>
    Linear,
}

/// <summary>The rules of what reaches the ears from a point in space.</summary>
internal static class Hearing
{
    private const float SpeedOfSound = 343;

    // Nearer than this a source is inside the head: it has no side any more.
    private const float HeadRadius = 0.3f;

    // The ear on the far side still hears something; total silence there feels like pressure.
    private const float MostSideways = 0.85f;

    public static float Loudness(RollOff rollOff, float minimum, float maximum, float distance)
    {
        if (distance <= minimum) return 1;
        if (distance >= maximum) return 0;
        if (rollOff == RollOff.Linear) return (maximum - distance) / (maximum - minimum);
        var atMaximum = minimum / maximum;
        return (minimum / distance - atMaximum) / (1 - atMaximum);
    }

    /// <summary>-1 left, 0 in the middle, 1 right. Spread of 180 degrees brings a sound to both sides, 360 to the other one.</summary>
    public static float Side(Vector3 fromListener, Vector3 listenersRight, float spreadDegrees) =>
        Vector3.Dot(fromListener, listenersRight) / Math.Max(fromListener.Length(), HeadRadius)
        * MathF.Cos(spreadDegrees / 2 * MathF.PI / 180) * MostSideways;

    /// <summary>Equally loud as a whole wherever it stands; 1 in both ears when it stands in the middle.</summary>
    public static (float Left, float Right) Ears(float side)
    {
        var (right, left) = MathF.SinCos((side + 1) * MathF.PI / 4);
        return (left * MathF.Sqrt(2), right * MathF.Sqrt(2));
    }

    /// <summary>Higher while the source comes nearer, lower while it goes.</summary>
    public static float Doppler(float metresPerSecondNearer, float level) =>
        Math.Clamp(SpeedOfSound / Math.Max(SpeedOfSound - metresPerSecondNearer * level, 1), 0.5f, 2);
}
