using System.Security.Cryptography;

namespace Kovra.Netcode;

/// <summary>
/// A server's lasting key pair (ECDSA, P-256), or its public half. With it the server signs the two keys that were made for
/// one connection: so the signature is of no use in any other, and only the signer can read what the client sends.
/// </summary>
sealed class ServerKey : IDisposable
{
    private readonly ECDsa _key = ECDsa.Create();

    private ServerKey() { }

    /// <summary>From a PEM file.</summary>
    /// <exception cref="IOException">The file cannot be read, or holds no such key.</exception>
    public static ServerKey ReadPrivate(string path)
    {
        var key = TryImport(empty =>
        {
            empty.ImportFromPem(File.ReadAllText(path));
            empty.SignData([], HashAlgorithmName.SHA256); // A public key is imported as gladly.
        });
        return key ?? throw new IOException($"{path} cannot be read as a private P-256 key in PEM form.");
    }

    /// <summary>From a SubjectPublicKeyInfo in base64. Null when the text is none.</summary>
    public static ServerKey? ParsePublic(string base64) =>
        TryImport(empty => empty.ImportSubjectPublicKeyInfo(Convert.FromBase64String(base64), out _));

    public byte[] Sign(ReadOnlySpan<byte> clientKey, ReadOnlySpan<byte> serverKey) =>
        _key.SignData(Signed(clientKey, serverKey), HashAlgorithmName.SHA256);

    public bool Verify(ReadOnlySpan<byte> clientKey, ReadOnlySpan<byte> serverKey, ReadOnlySpan<byte> signature) =>
        _key.VerifyData(Signed(clientKey, serverKey), signature, HashAlgorithmName.SHA256);

    public void Dispose() => _key.Dispose();

    private static byte[] Signed(ReadOnlySpan<byte> clientKey, ReadOnlySpan<byte> serverKey) =>
        [.. "kovra server"u8, .. clientKey, .. serverKey];

    private static ServerKey? TryImport(Action<ECDsa> import)
    {
        var key = new ServerKey();
        try
        {
            import(key._key);
            if (key._key.KeySize == 256) return key;
        }
        catch (Exception failure) when (failure is CryptographicException or ArgumentException or FormatException or IOException
            or UnauthorizedAccessException)
        {
            // The caller says what is wrong, in words that cannot hold a part of the key.
        }
        key.Dispose();
        return null;
    }
}
