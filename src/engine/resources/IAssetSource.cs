namespace Kovra.Engine;

/// <summary>A set of files that resources are read from: a folder, or the bundles of a room. Asked from any thread.</summary>
public interface IAssetSource
{
    /// <summary>All of them, as paths with forward slashes: "materials/oak.material.yaml". The list never changes.</summary>
    IReadOnlyCollection<string> Files { get; }

    /// <summary>Only for files of the list.</summary>
    Stream Open(string file);
}

/// <summary>The files of a folder and of all folders in it, as they were when the source was made.</summary>
public sealed class FolderSource : IAssetSource
{
    private readonly string _folder;
    private readonly HashSet<string> _files;

    public FolderSource(string folder)
    {
        _folder = folder;
        _files = !Directory.Exists(folder) ? [] : new DirectoryInfo(folder)
            .EnumerateFiles("*", new EnumerationOptions { RecurseSubdirectories = true })
            .Select(file => Path.GetRelativePath(folder, file.FullName).Replace('\\', '/'))
            .ToHashSet();
    }

    public IReadOnlyCollection<string> Files => _files;

    public Stream Open(string file) => _files.Contains(file)
        ? File.OpenRead(Path.Combine(_folder, file))
        : throw new FileNotFoundException($"\"{file}\" is not one of the files of {_folder}.");

    public override string ToString() => _folder;
}
