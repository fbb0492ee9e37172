namespace Kovra.Engine;

/// <summary>The bytes of a model, and a way to the files beside it that it may refer to, such as pictures.</summary>
internal sealed class ModelFile(string name, Func<byte[]> read, Func<string, byte[]?>? readBeside = null)
{
    public ModelFile(string name, byte[] data) : this(name, () => data) { }

    /// <summary>With its ending.</summary>
    public string Name { get; } = name;

    public byte[] Read() => read();

    /// <summary>Null when there is no such file. Only files in the same folder or below it are given out.</summary>
    public byte[]? ReadBeside(string other) => readBeside?.Invoke(other);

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
