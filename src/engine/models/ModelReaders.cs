namespace Kovra.Engine;

/// <summary>Reads one kind of model file. Called from any thread; whatever it throws tells why the file cannot be used.</summary>
internal interface IModelReader
{
    /// <summary>With the dot and in small letters.</summary>
    IReadOnlyList<string> Endings { get; }

    Model Read(ModelFile file, CancellationToken cancellation);
}

internal static class ModelReaders
{
    private static readonly IModelReader[] All = [new GltfReader(), new AssimpReader()];

    public static IReadOnlyList<string> Endings { get; } = [.. All.SelectMany(reader => reader.Endings)];

    public static Model Read(ModelFile file, CancellationToken cancellation = default)
    {
        var ending = Path.GetExtension(file.Name).ToLowerInvariant();
        var reader = Array.Find(All, reader => reader.Endings.Contains(ending))
            ?? throw new InvalidDataException($"Models end in {string.Join(", ", Endings)}.");
        return reader.Read(file, cancellation);
    }
}
