using System.Security.Cryptography;

namespace Kovra.Backend;

/// <summary>Passwords as they may be kept: salted, and slow to guess.</summary>
public static class Passwords
{
    private const int Rounds = 210_000;

    // A crowd that signs in waits for its turn here, and leaves the other cores to everybody else.
    private static readonly SemaphoreSlim Turns = new(2);

    /// <param name="like">Another hash, whose salt is taken: those of the same password are equal then.</param>
    public static async Task<string> Hash(string password, string? like = null)
    {
        var salt = like == null ? RandomNumberGenerator.GetBytes(16) : Convert.FromHexString(like.Split(':')[0]);
        return $"{Convert.ToHexString(salt)}:{Convert.ToHexString(await Stretch(password, salt))}";
    }

    private static async Task<byte[]> Stretch(string password, byte[] salt)
    {
        await Turns.WaitAsync();
        try
        {
            // On a thread of its own: those of the pool answer requests.
            return await Task.Factory.StartNew(
                () => Rfc2898DeriveBytes.Pbkdf2(password, salt, Rounds, HashAlgorithmName.SHA512, 32), TaskCreationOptions.LongRunning);
        }
        finally { Turns.Release(); }
    }
}
