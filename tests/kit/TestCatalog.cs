using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace Kovra.Tests;

/// <summary>
/// A small catalog of a test's own, served by the content service. Add bundles and entries, then <see cref="Publish"/>.
/// </summary>
public sealed class TestCatalog : IDisposable
{
    /// <summary>Each bundle is a little larger than this, so that it takes a moment on a slow line.</summary>
    public const int BundleBytes = 20_000;

    private readonly List<object> _entries = [];

    public sealed record Bundle(string Name, string File, long Bytes, string Checksum);

    /// <summary>Arguments are those of the service.</summary>
    public TestCatalog(params string[] arguments)
    {
        Directory.CreateDirectory(Path.Combine(Folder, "Android"));
        Service = new LocalContent(["--folder", Folder, .. arguments]);
    }

    public string Folder { get; } = Directory.CreateTempSubdirectory("kovra-catalog-").FullName;
    public LocalContent Service { get; }

    /// <summary>As the catalog will describe them, which a test may falsify.</summary>
    public Dictionary<string, Bundle> Bundles { get; } = [];

    public TestCatalog AddBundle(string name, params (string File, string Text)[] files)
    {
        var file = $"{name}.bundle";
        using (var archive = new ZipArchive(File.Create(PathOnDisk(file)), ZipArchiveMode.Create))
        {
            Write(archive, $"{name}/ballast", RandomNumberGenerator.GetBytes(BundleBytes));
            foreach (var (inner, text) in files) Write(archive, $"{name}/{inner}", Encoding.UTF8.GetBytes(text));
        }
        var bytes = File.ReadAllBytes(PathOnDisk(file));
        Bundles[name] = new Bundle(name, file, bytes.Length, Convert.ToHexStringLower(SHA256.HashData(bytes)));
        return this;
    }

    public TestCatalog AddEntry(string address, string kind, string file, string[] bundles, params string[] labels)
    {
        _entries.Add(new { address, kind, file, labels, bundles });
        return this;
    }

    /// <summary>The room "rooms/NAME" in a bundle of its name. It needs the others too, which are made when they are new.</summary>
    public TestCatalog AddRoom(string name, string document, params string[] otherBundles)
    {
        AddBundle(name, ($"{name}.scene.yaml", document));
        foreach (var other in otherBundles.Where(other => !Bundles.ContainsKey(other))) AddBundle(other);
        return AddEntry($"rooms/{name}", "Scene", $"{name}/{name}", [name, .. otherBundles]);
    }

    public void Publish() => File.WriteAllText(PathOnDisk("catalog.json"),
        JsonSerializer.Serialize(new { format = 1, bundles = Bundles.Values, entries = _entries }, JsonSerializerOptions.Web));

    public string PathOnDisk(string file) => Path.Combine(Folder, "Android", file);

    public void Dispose()
    {
        Service.Dispose();
        Directory.Delete(Folder, recursive: true);
    }

    private static void Write(ZipArchive archive, string name, byte[] bytes)
    {
        using var entry = archive.CreateEntry(name).Open();
        entry.Write(bytes);
    }
}
