using System.Security.Cryptography;

namespace Kovra.Backend;

/// <summary>Passwords as they may be kept: salted, and slow to guess.</summary>
public static class Passwords
{
    private const int Rounds = 210_000;

    /// <param name="like">Another hash, whose salt is taken: those of the same password are equal then.</param>
    public static async Task<string> Hash(string password, string? like = null)
    {
        var salt = like == null ? RandomNumberGenerator.GetBytes(16) : Convert.FromHexString(like.Split(':')[0]);
        // On a thread of its own: those of the pool answer requests.
        var hash = await Task.Factory.StartNew(
            () => Rfc2898DeriveBytes.Pbkdf2(password, salt, Rounds, HashAlgorithmName.SHA512, 32), TaskCreationOptions.LongRunning);
        return $"{Convert.ToHexString(salt)}:{Convert.ToHexString(hash)}";
    }
}
