using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>The files of all bundles to be, as rooms will find them. Remembers which bundles are asked for anything.</summary>
internal sealed class PackFiles : IAssetSource
{
    private readonly Dictionary<string, (string Pack, string Path)> _files = [];
    private readonly SortedDictionary<string, string> _scripts = new(StringComparer.Ordinal);
    private readonly HashSet<string> _asked = [];
    private readonly List<string> _misplaced = [];

    public PackFiles(Places places)
    {
        foreach (var folder in places.Packs.Where(Directory.Exists))
            // Without hidden files, which editors and systems leave behind.
            foreach (var path in Directory.EnumerateFiles(folder, "*", new EnumerationOptions { RecurseSubdirectories = true }))
            {
                var file = Path.GetRelativePath(folder, path).Replace('\\', '/');
                if (!file.Contains('/')) _misplaced.Add($"{file}: It belongs to no bundle. Move it into a folder below content/packs.");
                else if (file.EndsWith(".lua", StringComparison.Ordinal)) _scripts[file] = path;
                else if (file.EndsWith(".yml", StringComparison.OrdinalIgnoreCase))
                    _misplaced.Add($"{file}: Nothing would read it. Let its name end with .yaml.");
                else if (!_files.TryAdd(file, (file[..file.IndexOf('/')], path)))
                    _misplaced.Add($"{file}: The tool makes a file of this name. Choose another.");
            }
    }

    public IReadOnlyCollection<string> Files => _files.Keys;

    /// <summary>Their paths by their names. They lie among the others, but bundles hold no code.</summary>
    public IReadOnlyDictionary<string, string> Scripts => _scripts;

    public IReadOnlyList<string> Misplaced => _misplaced;

    /// <summary>Those that the catalog lists.</summary>
    public IEnumerable<PackedAsset> Assets => _files.Keys.Order(StringComparer.Ordinal).Select(PackedAsset.Of).OfType<PackedAsset>();

    public IEnumerable<IGrouping<string, (string File, string Path)>> ByPack =>
        _files.OrderBy(pair => pair.Key, StringComparer.Ordinal).GroupBy(pair => pair.Value.Pack, pair => (pair.Key, pair.Value.Path));

    public Stream Open(string file)
    {
        lock (_asked) _asked.Add(_files[file].Pack);
        return File.OpenRead(_files[file].Path);
    }

    public string[] TakeAsked()
    {
        lock (_asked)
        {
            string[] asked = [.. _asked.Order(StringComparer.Ordinal)];
            _asked.Clear();
            return asked;
        }
    }
}
