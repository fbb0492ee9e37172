using System.Buffers.Binary;
using System.Net;
using System.Security.Cryptography;

namespace Kovra.Netcode;

/// <summary>
/// Whoever says hello gets a cookie and has to come back with it. So nobody can open connections from addresses that are
/// not theirs, and the server remembers nothing until then.
/// </summary>
sealed class Cookies
{
    public const int Size = 16;
    public const double LongestFresh = 2 * Period;
    private const double Period = 10;

    private readonly byte[] _secret = RandomNumberGenerator.GetBytes(32);

    public void Bake(Span<byte> cookie, SocketAddress address, ReadOnlySpan<byte> publicKey, double now) =>
        Bake(cookie, address, publicKey, (long)(now / Period));

    public bool IsGood(ReadOnlySpan<byte> cookie, SocketAddress address, ReadOnlySpan<byte> publicKey, double now)
    {
        Span<byte> right = stackalloc byte[Size];
        for (var age = 0; age < 2; age++)
        {
            Bake(right, address, publicKey, (long)(now / Period) - age);
            if (CryptographicOperations.FixedTimeEquals(right, cookie)) return true;
        }
        return false;
    }

    /// <summary>The same for all cookies of one client, whenever they were baked.</summary>
    public UInt128 NameOf(SocketAddress address, ReadOnlySpan<byte> publicKey)
    {
        Span<byte> name = stackalloc byte[Size];
        Bake(name, address, publicKey, period: long.MinValue);
        return BinaryPrimitives.ReadUInt128LittleEndian(name);
    }

    private void Bake(Span<byte> cookie, SocketAddress address, ReadOnlySpan<byte> publicKey, long period)
    {
        Span<byte> text = stackalloc byte[8 + KeyExchange.PublicSize + address.Size];
        BinaryPrimitives.WriteInt64LittleEndian(text, period);
        publicKey.CopyTo(text[8..]);
        address.Buffer.Span[..address.Size].CopyTo(text[(8 + KeyExchange.PublicSize)..]);
        Span<byte> hash = stackalloc byte[HMACSHA256.HashSizeInBytes];
        HMACSHA256.HashData(_secret, text, hash);
        hash[..Size].CopyTo(cookie);
    }
}
