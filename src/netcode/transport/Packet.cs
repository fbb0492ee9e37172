namespace Kovra.Netcode;

/// <summary>Sizes and kinds of what travels in one datagram; protocol.md shows each byte.</summary>
static class Packet
{
    /// <summary>With the headers below it, this fits the smallest link that IPv6 allows, so no router cuts it.</summary>
    public const int Size = 1232;

    /// <summary>Kind, connection id, packet number.</summary>
    public const int HeaderSize = 9;
    public const int TagSize = 16;
    public const int BodySize = Size - HeaderSize - TagSize;

    /// <summary>Differs between versions that cannot talk to each other.</summary>
    public static ReadOnlySpan<byte> Version => "KOV1"u8;
}

enum PacketKind : byte
{
    Hello = 1,
    Cookie = 2,
    Welcome = 3,
    Refusal = 4,
    /// <summary>Messages and acknowledgements.</summary>
    Cargo = 5,
    Farewell = 6,
}
