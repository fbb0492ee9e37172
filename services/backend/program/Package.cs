using System.IO.Compression;
using System.Text.Json;

namespace Kovra.Backend;

/// <summary>
/// An installation package that nothing can be installed from: it says who it is, as a real one does, and is big enough
/// for its download to be seen.
/// </summary>
public static class Package
{
    private const int PaddingBytes = 2 << 20;

    public static byte[] Make(Download download)
    {
        var bytes = new MemoryStream();
        using (var archive = new ZipArchive(bytes, ZipArchiveMode.Create))
        {
            using (var identity = archive.CreateEntry("package.json").Open())
                JsonSerializer.Serialize(identity, new { id = download.PackageName, version = download.Version, signer = "kovra-demo" });
            using var padding = archive.CreateEntry("padding", CompressionLevel.NoCompression).Open();
            padding.Write(new byte[PaddingBytes]);
        }
        return bytes.ToArray();
    }
}
