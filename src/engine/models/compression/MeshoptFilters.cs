using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>Bring directions, turns and numbers back from the few whole numbers as which they were packed.</summary>
internal static class MeshoptFilters
{
    private const int MantissaBits = 24;

    public static void Undo(string filter, Span<byte> elements, int stride)
    {
        switch (filter, stride)
        {
            case ("NONE", _): break;
            case ("OCTAHEDRAL", 4): UnfoldDirections(MemoryMarshal.Cast<byte, sbyte>(elements)); break;
            case ("OCTAHEDRAL", 8): UnfoldDirections(MemoryMarshal.Cast<byte, short>(elements)); break;
            case ("QUATERNION", 8): CompleteTurns(MemoryMarshal.Cast<byte, short>(elements)); break;
            case ("EXPONENTIAL", _): ScaleBack(MemoryMarshal.Cast<byte, int>(elements)); break;
            default: throw Meshopt.Damaged();
        }
    }

    /// <summary>x and y lie on an octahedron whose lower half is folded over its upper one. The third number is its radius.</summary>
    private static void UnfoldDirections<T>(Span<T> values) where T : struct, IBinaryInteger<T>, IMinMaxValue<T>
    {
        var one = float.CreateTruncating(T.MaxValue);
        for (var i = 0; i < values.Length; i += 4)
        {
            var (x, y) = (float.CreateTruncating(values[i]), float.CreateTruncating(values[i + 1]));
            var z = float.CreateTruncating(values[i + 2]) - MathF.Abs(x) - MathF.Abs(y);
            var folded = MathF.Min(z, 0);
            var direction = new Vector3(x + (x >= 0 ? folded : -folded), y + (y >= 0 ? folded : -folded), z);
            direction *= one / MathF.Max(direction.Length(), 1);
            for (var axis = 0; axis < 3; axis++) values[i + axis] = T.CreateSaturating(Round(direction[axis]));
        }
    }

    /// <summary>The largest of the four parts was left out. The last number says which it was, and in its upper bits the scale.</summary>
    private static void CompleteTurns(Span<short> values)
    {
        Span<float> parts = stackalloc float[4];
        for (var i = 0; i < values.Length; i += 4)
        {
            var turn = values.Slice(i, 4);
            var left = turn[3] & 3;
            var scale = MathF.Sqrt(0.5f) / (turn[3] | 3);
            var rest = 1f;
            for (var part = 0; part < 3; part++)
            {
                var value = parts[left + 1 + part & 3] = turn[part] * scale;
                rest -= value * value;
            }
            parts[left] = MathF.Sqrt(MathF.Max(rest, 0));
            for (var part = 0; part < 4; part++) turn[part] = short.CreateSaturating(Round(parts[part] * short.MaxValue));
        }
    }

    private static float Round(float value) => MathF.Round(value, MidpointRounding.AwayFromZero);

    /// <summary>The upper byte is the exponent of two, the rest a whole number.</summary>
    private static void ScaleBack(Span<int> values)
    {
        foreach (ref var value in values)
            value = BitConverter.SingleToInt32Bits(MathF.ScaleB(value << 32 - MantissaBits >> 32 - MantissaBits, value >> MantissaBits));
    }
}
