namespace Kovra.Engine;

/// <summary>
/// Reads one kind of resource from files. Derive from <see cref="AssetLoader{T}"/>; that is all it takes to be used.
/// Called from any thread, several files at a time.
/// </summary>
public abstract class AssetLoader
{
    /// <summary>With the dot and in small letters, the preferred one first: ".png".</summary>
    public abstract IReadOnlyList<string> Endings { get; }

    /// <summary>What it makes for those who ask for this type; null when it cannot serve them.</summary>
    internal abstract Type? KindFor(Type type);
    internal abstract object Load(AssetFile file, Type type);
    internal abstract object? StandInFor(Type type);
}

public abstract class AssetLoader<T> : AssetLoader where T : class
{
    /// <summary>Whatever it throws is logged with the file, and the stand-in is used.</summary>
    protected abstract T Load(AssetFile file);

    /// <summary>Takes the place of a resource that is missing or broken.</summary>
    protected virtual T? StandIn => null;

    internal override Type? KindFor(Type type) => typeof(T).IsAssignableTo(type) ? typeof(T) : null;
    internal override object Load(AssetFile file, Type type) => Load(file);
    internal override object? StandInFor(Type type) => StandIn;
}

/// <summary>A file that a loader is to read.</summary>
public sealed class AssetFile(Resources resources, IAssetSource source, string path, string name, string part)
{
    /// <summary>For other resources that this one uses.</summary>
    public Resources Resources { get; } = resources;

    /// <summary>"models/furniture.glb".</summary>
    public string Path { get; } = path;

    /// <summary>The path without the ending that the loader knows: "models/furniture".</summary>
    public string Name { get; } = name;

    /// <summary>What was asked for within the file: "Chair" for "furniture#Chair", otherwise "".</summary>
    public string Part { get; } = part;

    public Stream Open() => source.Open(Path);

    public byte[] ReadBytes()
    {
        using var stream = Open();
        var memory = new MemoryStream(stream.CanSeek ? (int)stream.Length : 0);
        stream.CopyTo(memory);
        return memory.Capacity == memory.Length ? memory.GetBuffer() : memory.ToArray();
    }

    public string ReadText()
    {
        using var reader = new StreamReader(Open());
        return reader.ReadToEnd();
    }

    /// <summary>Another file in the same folder, such as the pictures of a model; null when there is none.</summary>
    public AssetFile? Beside(string name)
    {
        var other = Path[..(Path.LastIndexOf('/') + 1)] + name;
        return source.Files.Contains(other)
            ? new AssetFile(Resources, source, other, System.IO.Path.ChangeExtension(other, null), "")
            : null;
    }

    public override string ToString() => Path;
}
