namespace Kovra.Engine;

/// <summary>A set of files that resources are read from: a folder, or the bundles of a room. Asked from any thread.</summary>
public interface IAssetSource
{
    /// <summary>All of them, as paths with forward slashes: "materials/oak.material.yaml". The list never changes.</summary>
    IReadOnlyCollection<string> Files { get; }

    /// <summary>Only for files of the list.</summary>
    Stream Open(string file);
}

/// <summary>The files of some folders and of all folders in them, as they were when the source was made.</summary>
public sealed class FolderSource : IAssetSource
{
    private readonly string[] _folders;
    private readonly Dictionary<string, string> _paths = [];

    /// <summary>Of two files with one name, that of the earlier folder counts.</summary>
    public FolderSource(params string[] folders)
    {
        _folders = folders;
        foreach (var folder in folders.Where(Directory.Exists))
            foreach (var file in new DirectoryInfo(folder).EnumerateFiles("*", new EnumerationOptions { RecurseSubdirectories = true }))
                _paths.TryAdd(Path.GetRelativePath(folder, file.FullName).Replace('\\', '/'), file.FullName);
    }

    public IReadOnlyCollection<string> Files => _paths.Keys;

    public Stream Open(string file) => _paths.TryGetValue(file, out var path)
        ? File.OpenRead(path)
        : throw new FileNotFoundException($"\"{file}\" is not one of the files of {this}.");

    public override string ToString() => string.Join(" and ", _folders);
}
