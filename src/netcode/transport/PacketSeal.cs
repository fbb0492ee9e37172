using System.Buffers.Binary;
using System.Security.Cryptography;

namespace Kovra.Netcode;

/// <summary>
/// Makes the packets of one connection unreadable and unforgeable. Each direction has a key of its own, and the packet
/// number makes every packet different; so no number may be used twice for packets of one kind.
/// </summary>
sealed class PacketSeal(ReadOnlySpan<byte> keyToSend, ReadOnlySpan<byte> keyToReceive) : IDisposable
{
    public const int KeySize = 32;

    private readonly AesGcm _sending = new(keyToSend, Packet.TagSize);
    private readonly AesGcm _pulsing = new(keyToSend, Packet.TagSize);
    private readonly AesGcm _receiving = new(keyToReceive, Packet.TagSize);

    /// <summary>The packet is header, body, and room for the tag.</summary>
    public void Close(Span<byte> packet, long number) => Close(_sending, packet, number);

    /// <summary>The same for keep-alives, which have numbers of their own and a thread of their own.</summary>
    public void ClosePulse(Span<byte> packet, long number) => Close(_pulsing, packet, number);

    /// <summary>Opens the packet where it lies.</summary>
    public bool TryOpen(Span<byte> packet, long number, out Span<byte> body)
    {
        Span<byte> nonce = stackalloc byte[12];
        WriteNonce(nonce, packet[0], number);
        body = packet[Packet.HeaderSize..^Packet.TagSize];
        try
        {
            _receiving.Decrypt(nonce, body, packet[^Packet.TagSize..], body);
            return true;
        }
        catch (AuthenticationTagMismatchException)
        {
            return false;
        }
    }

    private static void Close(AesGcm cipher, Span<byte> packet, long number)
    {
        Span<byte> nonce = stackalloc byte[12];
        WriteNonce(nonce, packet[0], number);
        var body = packet[Packet.HeaderSize..^Packet.TagSize];
        cipher.Encrypt(nonce, body, body, packet[^Packet.TagSize..]);
    }

    // Everything in the header that matters is in here too, so nobody can change it: the connection's id picks the key.
    private static void WriteNonce(Span<byte> nonce, byte kind, long number)
    {
        BinaryPrimitives.WriteInt64LittleEndian(nonce, number);
        nonce[8] = kind;
    }

    public void Dispose()
    {
        _sending.Dispose();
        _pulsing.Dispose();
        _receiving.Dispose();
    }
}
