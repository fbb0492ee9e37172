using System.IO.Compression;
using System.Text.Json;

namespace Kovra.Backend;

/// <summary>
/// An installation package that nothing can be installed from: it says who it is, as a real one does, and is big enough
/// for its download to be seen.
/// </summary>
public sealed record Package(string Version, string Signer)
{
    public const string Id = "com.kovra.app";
    public const string Path = "/media/packages/kovra.apk";
    private const int PaddingBytes = 2 << 20;

    /// <summary>That of the program which was built together with this service, so that nobody is asked to update.</summary>
    public static Package Usual { get; } = new(typeof(Package).Assembly.GetName().Version!.ToString(3), "kovra-demo");

    public byte[] Make()
    {
        var bytes = new MemoryStream();
        using (var archive = new ZipArchive(bytes, ZipArchiveMode.Create))
        {
            using (var identity = archive.CreateEntry("package.json").Open())
                JsonSerializer.Serialize(identity, new { id = Id, version = Version, signer = Signer });
            using var padding = archive.CreateEntry("padding", CompressionLevel.NoCompression).Open();
            padding.Write(new byte[PaddingBytes]);
        }
        return bytes.ToArray();
    }
}
