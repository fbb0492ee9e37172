using System.Security.Cryptography;
using System.Text;

namespace Kovra.Launcher;

/// <summary>The key by which clients know the room servers of this machine.</summary>
public static class ServerKeyFile
{
    /// <summary>Makes the file if there is none, readable by its owner alone.</summary>
    /// <returns>The public half, as KOVRA_SERVER_PUBLIC_KEY takes it.</returns>
    public static string ReadOrMake(string path)
    {
        if (!File.Exists(path)) Make(path);
        using var key = ECDsa.Create();
        try { key.ImportFromPem(File.ReadAllText(path)); }
        catch (Exception failure) when (failure is ArgumentException or CryptographicException)
        {
            throw new LaunchException($"{path} holds no key. Delete it, and the next start makes a new one.");
        }
        return Convert.ToBase64String(key.ExportSubjectPublicKeyInfo());
    }

    private static void Make(string path)
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var options = new FileStreamOptions { Mode = FileMode.CreateNew, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using var file = new FileStream(path, options);
        file.Write(Encoding.ASCII.GetBytes(key.ExportPkcs8PrivateKeyPem() + "\n"));
    }
}
