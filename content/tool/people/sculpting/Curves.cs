using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>Ways through a few given values.</summary>
internal static class Curves
{
    /// <summary>Runs smoothly through evenly spaced points as the share goes from 0 to 1.</summary>
    public static Vector3 Through(float share, params ReadOnlySpan<Vector3> points)
    {
        var place = Math.Clamp(share, 0, 1) * (points.Length - 1);
        var at = Math.Min((int)place, points.Length - 2);
        var (from, to) = (points[at], points[at + 1]);
        var (before, after) = (at > 0 ? points[at - 1] : 2 * from - to, at + 2 < points.Length ? points[at + 2] : 2 * to - from);
        return Between(before, from, to, after, place - at);
    }

    /// <summary>Runs smoothly through evenly spaced values and back to the first, once for each whole phase.</summary>
    public static float Around(float phase, params float[] values)
    {
        var place = Scalars.Repeat(phase, 1) * values.Length;
        return Between(Value(-1), Value(0), Value(1), Value(2), place % 1).X;

        Vector3 Value(int ahead) => new(values[((int)place + ahead + values.Length) % values.Length]);
    }

    /// <summary>Straight from entry to entry; the first and the last are held.</summary>
    public static float Table(float key, params ReadOnlySpan<(float Key, float Value)> entries)
    {
        var next = 1;
        while (next < entries.Length - 1 && entries[next].Key < key) next++;
        return float.Lerp(entries[next - 1].Value, entries[next].Value, Scalars.Fraction(entries[next - 1].Key, entries[next].Key, key));
    }

    /// <summary>0 at both ends of a share and 1 in its middle. The lower the power, the blunter the ends.</summary>
    public static float Arch(float share, float power = 1) => MathF.Pow(MathF.Max(4 * share * (1 - share), 0), power);

    private static Vector3 Between(Vector3 before, Vector3 from, Vector3 to, Vector3 after, float t) =>
        from + t * (to - before + t * (2 * before - 5 * from + 4 * to - after + t * (3 * (from - to) + after - before))) / 2;
}
