using System.Numerics;

namespace Kovra.Netcode;

/// <summary>
/// Unsigned numbers of one to nine bytes. The first byte is the number itself up to 240; 241 to 248 carry three of its
/// bits, 249 announces two bytes (the high one first), 250 to 255 announce three to eight (the low one first).
/// </summary>
static class VarInt
{
    public const int MostInOneByte = 240;
    private const int MostInTwo = 2287;
    private const int MostInThree = 67823;

    public static int SizeOf(ulong value) => value switch
    {
        <= MostInOneByte => 1,
        <= MostInTwo => 2,
        <= MostInThree => 3,
        _ => 1 + BytesIn(value),
    };

    /// <summary>How many bytes follow the first one.</summary>
    public static int SizeAfter(byte first) => first switch { <= MostInOneByte => 0, < 249 => 1, _ => first - 247 };

    /// <param name="target">Exactly <see cref="SizeOf"/> bytes.</param>
    public static void Write(Span<byte> target, ulong value)
    {
        switch (target.Length)
        {
            case 1:
                target[0] = (byte)value;
                break;
            case 2:
                value -= MostInOneByte;
                target[0] = (byte)(241 + (value >> 8));
                target[1] = (byte)value;
                break;
            case 3:
                value -= MostInTwo + 1;
                target[0] = 249;
                target[1] = (byte)(value >> 8);
                target[2] = (byte)value;
                break;
            default:
                target[0] = (byte)(250 + target.Length - 4);
                for (var i = 1; i < target.Length; i++, value >>= 8) target[i] = (byte)value;
                break;
        }
    }

    /// <param name="rest">Exactly <see cref="SizeAfter"/> bytes.</param>
    public static ulong Read(byte first, ReadOnlySpan<byte> rest)
    {
        switch (rest.Length)
        {
            case 0: return first;
            case 1: return MostInOneByte + ((ulong)(first - 241) << 8) + rest[0];
            case 2: return MostInTwo + 1 + ((ulong)rest[0] << 8) + rest[1];
        }
        var value = 0ul;
        for (var i = rest.Length - 1; i >= 0; i--) value = value << 8 | rest[i];
        return value;
    }

    private static int BytesIn(ulong value) => (64 - BitOperations.LeadingZeroCount(value) + 7) / 8;
}
