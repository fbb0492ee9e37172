namespace Kovra.Engine;

/// <summary>The bytes of a model, and a way to the files beside it that it may refer to, such as pictures.</summary>
internal sealed class ModelFile(string name, Func<byte[]> read, Func<string, byte[]?>? readBeside = null)
{
    public ModelFile(string name, byte[] data) : this(name, () => data) { }

    /// <summary>With its ending.</summary>
    public string Name { get; } = name;

    /// <summary>With the dot and in small letters.</summary>
    public string Ending => Path.GetExtension(Name).ToLowerInvariant();

    /// <summary>It came as mere bytes, as what others send does, not from a folder or a bundle.</summary>
    public bool StandsAlone => readBeside == null;

    public byte[] Read() => read();

    /// <summary>
    /// Null when there is no such file. Only files in the same folder or below it are given out. Tools escape names, or write
    /// down where a picture lay on their own machine; then the file of that name beside the model is meant.
    /// </summary>
    public byte[]? FindBeside(string other)
    {
        var path = Uri.UnescapeDataString(other).Replace('\\', '/');
        string[] tries = [other, path.StartsWith("./", StringComparison.Ordinal) ? path[2..] : path, path[(path.LastIndexOf('/') + 1)..]];
        return tries.Distinct().Select(tried => readBeside?.Invoke(tried)).FirstOrDefault(bytes => bytes != null);
    }

    public static ModelFile OnDisk(string path)
    {
        var folder = Path.GetDirectoryName(Path.GetFullPath(path))!;
        return new ModelFile(Path.GetFileName(path), () => File.ReadAllBytes(path), other =>
        {
            var file = Path.GetFullPath(Path.Combine(folder, other));
            return file.StartsWith(folder + Path.DirectorySeparatorChar, StringComparison.Ordinal) && File.Exists(file)
                ? File.ReadAllBytes(file)
                : null;
        });
    }

    public static ModelFile Of(AssetFile file) => new(file.Path, file.ReadBytes, other => file.Beside(other)?.ReadBytes());
}
