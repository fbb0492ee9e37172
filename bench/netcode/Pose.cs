using System.Buffers.Binary;
using System.Diagnostics;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>As long as a real pose, or a real spoken frame, but it holds who sent it, its number and when.</summary>
static class Pose
{
    public const int Size = 14;
    public const int WordSize = 65;
    public const int MostInOneMessage = MessageLimits.LongestUnreliable / Size;

    public static void Write(Span<byte> target, int person, ushort number)
    {
        BinaryPrimitives.WriteUInt16LittleEndian(target, (ushort)person);
        BinaryPrimitives.WriteUInt16LittleEndian(target[2..], number);
        BinaryPrimitives.WriteUInt32LittleEndian(target[4..], Now);
    }

    public static (int Person, ushort Number, double Delay) Read(ReadOnlySpan<byte> source) => (
        BinaryPrimitives.ReadUInt16LittleEndian(source),
        BinaryPrimitives.ReadUInt16LittleEndian(source[2..]),
        (Now - BinaryPrimitives.ReadUInt32LittleEndian(source[4..])) / 100.0);

    // Hundredths of a millisecond, the same in every process of a machine.
    private static uint Now => (uint)(Stopwatch.GetTimestamp() * 100_000L / Stopwatch.Frequency);
}
