using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>The files of all bundles to be, as rooms will find them. Remembers which bundles are asked for anything.</summary>
internal sealed class PackFiles : IAssetSource
{
    private readonly Dictionary<string, (string Pack, string Path)> _files = [];
    private readonly HashSet<string> _asked = [];

    public PackFiles(Places places)
    {
        foreach (var folder in places.Packs.Where(Directory.Exists))
            foreach (var path in Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories))
            {
                var file = Path.GetRelativePath(folder, path).Replace('\\', '/');
                if (file.Contains('/')) _files[file] = (file[..file.IndexOf('/')], path);
            }
    }

    public IReadOnlyCollection<string> Files => _files.Keys;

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
