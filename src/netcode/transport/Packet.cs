using System.Buffers.Binary;

namespace Kovra.Netcode;

/// <summary>Sizes and headers of what travels in one datagram; protocol.md shows each byte.</summary>
static class Packet
{
    /// <summary>With the headers below it, this fits the smallest link that IPv6 allows: it arrives everywhere, and whole.</summary>
    public const int Size = 1232;

    /// <summary>Of a sealed packet: kind, size, connection id, packet number.</summary>
    public const int HeaderSize = 11;
    public const int TagSize = 16;

    /// <summary>Of UDP and IPv4. On a narrow line they are a fifth of what a voice takes.</summary>
    public const int HeadersBelow = 28;
    public const int BodySize = Size - HeaderSize - TagSize;

    /// <summary>Differs between versions that cannot talk to each other.</summary>
    public static ReadOnlySpan<byte> Version => "KOV2"u8;

    public static void WriteHeader(Span<byte> packet, PacketKind kind, uint connection, long number)
    {
        packet[0] = (byte)kind;
        BinaryPrimitives.WriteUInt16LittleEndian(packet[1..], (ushort)packet.Length);
        BinaryPrimitives.WriteUInt32LittleEndian(packet[3..], connection);
        BinaryPrimitives.WriteUInt32LittleEndian(packet[7..], (uint)number);
    }

    public static uint ConnectionOf(ReadOnlySpan<byte> packet) => BinaryPrimitives.ReadUInt32LittleEndian(packet[3..]);
    public static uint LowNumberOf(ReadOnlySpan<byte> packet) => BinaryPrimitives.ReadUInt32LittleEndian(packet[7..]);

    /// <summary>Where the first packet ends, when several sealed ones came in one piece.</summary>
    public static int SizeOfFirst(ReadOnlySpan<byte> packets)
    {
        if (packets.Length <= HeaderSize || packets[0] < (byte)PacketKind.Cargo) return packets.Length;
        var size = BinaryPrimitives.ReadUInt16LittleEndian(packets[1..]);
        return size > HeaderSize && size < packets.Length ? size : packets.Length;
    }
}

enum PacketKind : byte
{
    Hello = 1,
    Cookie = 2,
    Welcome = 3,
    Refusal = 4,
    /// <summary>A data packet: messages and acks.</summary>
    Cargo = 5,
    /// <summary>A disconnect.</summary>
    Farewell = 6,
    /// <summary>A keep-alive: nothing but a sign of life.</summary>
    Pulse = 7,
}
