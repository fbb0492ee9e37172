using System.IO.Compression;
using System.Security.Cryptography;
using System.Text.Json;
using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>
/// Tests all documents, packs each folder into a bundle and writes the catalog. A file keeps its folder in its name, so
/// that "furniture/Chair" means the same before and after.
/// </summary>
internal sealed class Packing(Places places)
{
    // Catalog addresses hold the name of a kind of device; all kinds get the same bundles.
    private const string Target = "Android";

    private sealed record Bundle(string Name, string File, long Bytes, string Checksum);
    private sealed record Entry(string Address, string Kind, string File, string[] Labels, string[] Bundles);

    private static readonly (string Ending, string Kind)[] Kinds =
    [
        (".scene.yaml", "Scene"), (".template.yaml", "Template"), (".material.yaml", "Material"), (".glb", "Model"),
        (".png", "Picture"), (".jpg", "Picture"), (".webp", "Picture"), (".wav", "SoundClip"), (".ogg", "SoundClip"),
    ];

    public IReadOnlyList<string> Run()
    {
        var files = new PackFiles(places);
        var needs = new DocumentCheck(files).Run(out var mistakes);
        if (mistakes.Count > 0) return mistakes;

        var folder = Path.Combine(places.Served, Target);
        Directory.CreateDirectory(folder);
        var bundles = files.ByPack.AsParallel().Select(pack => Pack(pack.Key, pack, folder)).OrderBy(bundle => bundle.Name, StringComparer.Ordinal).ToArray();
        var entries = from pack in files.ByPack
                      from file in pack
                      let kind = Kinds.FirstOrDefault(kind => file.File.EndsWith(kind.Ending, StringComparison.Ordinal))
                      where kind != default
                      let name = file.File[..^kind.Ending.Length]
                      select kind.Kind == "Scene"
                          ? new Entry($"rooms/{Path.GetFileName(name).ToLowerInvariant()}", kind.Kind, name, ["room", Path.GetFileName(name)], needs[pack.Key])
                          : new Entry(name, kind.Kind, name, [pack.Key], needs[pack.Key]);
        var catalog = JsonSerializer.Serialize(new { format = 1, bundles, entries }, new JsonSerializerOptions(JsonSerializerDefaults.Web) { WriteIndented = true });
        File.WriteAllText(Path.Combine(folder, "catalog.json"), catalog);
        foreach (var old in Directory.EnumerateFiles(folder, "*.bundle").Where(old => !Array.Exists(bundles, bundle => bundle.File == Path.GetFileName(old)))) File.Delete(old);
        return [];
    }

    /// <summary>The same files give the same bundle, bit by bit, on every machine.</summary>
    private static Bundle Pack(string name, IEnumerable<(string File, string Path)> files, string folder)
    {
        using var memory = new MemoryStream();
        using (var archive = new ZipArchive(memory, ZipArchiveMode.Create, leaveOpen: true))
            foreach (var (file, path) in files)
            {
                // Pictures and sounds are compressed by themselves.
                var entry = archive.CreateEntry(file, Path.GetExtension(file) is ".yaml" or ".txt" or ".glb" ? CompressionLevel.Optimal : CompressionLevel.NoCompression);
                entry.LastWriteTime = new DateTimeOffset(2026, 1, 1, 0, 0, 0, TimeSpan.Zero);
                using var target = entry.Open();
                using var source = File.OpenRead(path);
                source.CopyTo(target);
            }
        var bytes = memory.ToArray();
        var checksum = Convert.ToHexStringLower(SHA256.HashData(bytes));
        var result = new Bundle(name, $"{name}-{checksum[..12]}.bundle", bytes.Length, checksum);
        File.WriteAllBytes(Path.Combine(folder, result.File), bytes);
        return result;
    }
}
