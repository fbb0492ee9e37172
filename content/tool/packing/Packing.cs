/*
 * Turns the content folders into bundles, served scripts and a catalog. Run first lets
 * DocumentCheck and RoomScripts look for mistakes, and with even one it returns them before any
 * output is written. Otherwise it writes the scripts, then the bundles, then the catalog that
 * names them, and only then deletes bundles that are no longer listed. An empty result means
 * success.
 */
using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>
/// Tests all documents, packs each folder into a bundle and writes the catalog. A file keeps its folder in its name, so
/// that "furniture/Chair" means the same before and after.
/// </summary>
internal sealed class Packing(Places places)
{
    /// <summary>
    /// The web defaults write property names in camel case.
    /// </summary>
    private static readonly JsonSerializerOptions Readable = new(JsonSerializerDefaults.Web) { WriteIndented = true };

    /// <summary>
    /// The property names of this record and the next become keys in the catalog, so renaming one
    /// changes its format.
    /// </summary>
    private sealed record Bundle(string Name, string File, long Bytes, string Checksum);
    /// <summary>
    /// File is the asset's path without its ending. Bundles begins with the bundle that holds the
    /// asset, followed by those it needs.
    /// </summary>
    private sealed record Entry(string Address, string Kind, string File, string[] Labels, string[] Bundles);

    public IReadOnlyList<string> Run()
    {
        var files = new PackFiles(places);
        var check = new DocumentCheck(files, new FolderSource(places.Shipped));
        var needs = check.Run(out var mistakes);
        var scripts = new RoomScripts(files);
        if (mistakes.Concat(scripts.FindMistakes()).ToList() is [_, ..] all) return all;

        Serve(scripts);

        var folder = Directory.CreateDirectory(Path.GetDirectoryName(places.Catalog)!).FullName;
        // Bundles are packed in parallel but listed in the order of their names, so the catalog
        // does not depend on which is done first. The presets are only read by now.
        var bundles = files.ByPack.AsParallel().AsOrdered().Select(pack => Pack(pack.Key, pack, check.NetworkPresets, folder)).ToArray();
        var entries = from file in files.Assets
                      select new Entry(file.Address, file.Kind.Name, file.Name, file.Labels, needs[file.Pack]);
        // Written after the bundles, so that it never names one that is not there yet. Old bundles
        // go last, since the previous catalog still names them until this moment.
        Replace(places.Catalog, JsonSerializer.SerializeToUtf8Bytes(new { format = 1, bundles, entries }, Readable));
        var current = bundles.Select(bundle => Path.Combine(folder, bundle.File));
        foreach (var old in Directory.GetFiles(folder, "*.bundle").Except(current)) File.Delete(old);
        return [];
    }

    private void Serve(RoomScripts scripts)
    {
        // Holds what lay there before. Each script written is taken out again, and what remains
        // has no source any more and is deleted.
        var old = Directory.CreateDirectory(places.Scripts).GetFiles("*", SearchOption.AllDirectories)
            .Select(file => file.FullName).ToHashSet();
        foreach (var (file, bytes) in scripts.Served())
        {
            // Made a full path, so that it can equal the full names collected above.
            var path = Path.GetFullPath(Path.Combine(places.Scripts, file));
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            Replace(path, bytes);
            old.Remove(path);
        }
        foreach (var path in old) File.Delete(path);
    }

    /// <summary>The same files give the same bundle, bit by bit, on every machine.</summary>
    private static Bundle Pack(
        string name, IEnumerable<(string File, string Path)> files, Dictionary<string, RoomNetworkPreset> presets, string folder)
    {
        using var memory = new MemoryStream();
        // The archive writes its table of contents when it is disposed, so the bytes may be taken
        // only after this block. The memory has to stay open for that.
        using (var archive = new ZipArchive(memory, ZipArchiveMode.Create, leaveOpen: true))
            foreach (var (file, path) in files)
            {
                // Pictures and sounds are compressed by themselves.
                var isCompressed = Path.GetExtension(file) is ".png" or ".jpg" or ".jpeg" or ".webp" or ".ogg";
                var entry = archive.CreateEntry(file, isCompressed ? CompressionLevel.NoCompression : CompressionLevel.Optimal);
                // An entry would otherwise carry the time of packing, and the checksum would
                // change with every run.
                entry.LastWriteTime = new DateTimeOffset(2026, 1, 1, 0, 0, 0, TimeSpan.Zero);
                using var target = entry.Open();
                // A document without an entry among the presets gets the enum's zero value.
                target.Write(file.EndsWith(".yaml", StringComparison.Ordinal)
                    ? Encoding.UTF8.GetBytes(NetworkPresets.Apply(File.ReadAllText(path), presets.GetValueOrDefault(file)))
                    : File.ReadAllBytes(path));
            }
        var bytes = memory.ToArray();
        var checksum = Convert.ToHexStringLower(SHA256.HashData(bytes));
        // The name follows the content: a changed bundle gets a new file beside the old one, and
        // an unchanged one is found again and not rewritten.
        var result = new Bundle(name, $"{name}-{checksum[..12]}.bundle", bytes.Length, checksum);
        if (!File.Exists(Path.Combine(folder, result.File))) Replace(Path.Combine(folder, result.File), bytes);
        return result;
    }

    /// <summary>The service may be running: nobody is to get half a file.</summary>
    private static void Replace(string path, byte[] bytes)
    {
        // The new file lies in the same folder, so that the move is a mere renaming.
        File.WriteAllBytes($"{path}.new", bytes);
        File.Move($"{path}.new", path, overwrite: true);
    }
}
