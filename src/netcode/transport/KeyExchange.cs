using System.Security.Cryptography;

namespace Kovra.Netcode;

/// <summary>
/// A key pair made for one connection. From its own pair and the other's public half each side computes the same keys,
/// which nobody who only listens can.
/// </summary>
sealed class KeyExchange : IDisposable
{
    public const int PublicSize = 64;

    private readonly ECDiffieHellman _pair = ECDiffieHellman.Create(ECCurve.NamedCurves.nistP256);
    private readonly byte[] _public = new byte[PublicSize];

    public KeyExchange()
    {
        var point = _pair.ExportParameters(false).Q;
        point.X!.CopyTo(_public, 0);
        point.Y!.CopyTo(_public, PublicSize / 2);
    }

    public ReadOnlySpan<byte> Public => _public;

    /// <summary>Null when the other end's key is not valid.</summary>
    public PacketSeal? Agree(ReadOnlySpan<byte> others, bool asServer)
    {
        Span<byte> keys = stackalloc byte[2 * PacketSeal.KeySize];
        Span<byte> bothPublic = stackalloc byte[2 * PublicSize];
        (asServer ? others : _public).CopyTo(bothPublic);
        (asServer ? _public : others).CopyTo(bothPublic[PublicSize..]);
        try
        {
            var point = new ECPoint { X = others[..(PublicSize / 2)].ToArray(), Y = others[(PublicSize / 2)..].ToArray() };
            using var other = ECDiffieHellman.Create(new ECParameters { Curve = ECCurve.NamedCurves.nistP256, Q = point });
            using var otherPublic = other.PublicKey;
            HKDF.DeriveKey(HashAlgorithmName.SHA256, _pair.DeriveRawSecretAgreement(otherPublic), keys, bothPublic, "kovra packets"u8);
        }
        catch (CryptographicException)
        {
            return null;
        }
        var toServer = keys[..PacketSeal.KeySize];
        var toClient = keys[PacketSeal.KeySize..];
        return asServer ? new PacketSeal(toClient, toServer) : new PacketSeal(toServer, toClient);
    }

    public void Dispose() => _pair.Dispose();
}
