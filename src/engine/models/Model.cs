using System.Diagnostics.CodeAnalysis;

namespace Kovra.Engine;

/// <summary>
/// What a file of a 3D tool holds: objects with their meshes, materials and bones, and movements for them. A person in it
/// that faces +z there faces forward here.
/// </summary>
public sealed class Model : Asset
{
    private readonly ObjectPlan _plan;

    internal Model(ObjectPlan plan, IReadOnlyList<Mesh> meshes, IReadOnlyList<Material> materials, IReadOnlyList<AnimationClip> clips)
    {
        _plan = plan;
        Name = plan.Name;
        Meshes = meshes;
        Materials = materials;
        Clips = clips;
        Template = new Template(plan);
    }

    /// <summary>One object of the file's name, with all others below it.</summary>
    public Template Template { get; }
    public IReadOnlyList<Mesh> Meshes { get; }
    public IReadOnlyList<Material> Materials { get; }
    public IReadOnlyList<AnimationClip> Clips { get; }

    /// <summary>
    /// Reads a model on another thread; the ending of the name says which kind of file it is. A broken one is one line in
    /// the log and gives null. Make its objects with <see cref="Template"/>.
    /// </summary>
    public static Task<Model?> Read(byte[] data, string fileName, CancellationToken cancellation = default) =>
        Task.Run(() => TryRead(new ModelFile(fileName, data), out var model, cancellation) ? model : null, cancellation);

    /// <summary>The same for a file on disk, with the files beside it that it refers to.</summary>
    public static Task<Model?> ReadFile(string path, CancellationToken cancellation = default) =>
        Task.Run(() => TryRead(ModelFile.OnDisk(path), out var model, cancellation) ? model : null, cancellation);

    internal IEnumerable<string> ObjectNames => _plan.All.Skip(1).Select(plan => plan.Name);

    /// <summary>One object of the file alone, found by its name, with all below it.</summary>
    internal Template? FindObject(string name) =>
        _plan.All.FirstOrDefault(plan => plan.Name == name) is { } found ? new Template(found.CopyBelow(null)) : null;

    protected override void Release()
    {
        foreach (var mesh in Meshes) mesh.Destroy();
        foreach (var texture in Materials.SelectMany(material => material.Textures.Values)) texture?.Destroy();
        foreach (var material in Materials) material.Destroy();
        foreach (var clip in Clips) clip.Destroy();
        Template.Destroy();
    }

    private static bool TryRead(ModelFile file, [NotNullWhen(true)] out Model? model, CancellationToken cancellation)
    {
        model = null;
        try
        {
            model = ModelReaders.Read(file, cancellation);
            return true;
        }
        catch (Exception failure) when (failure is not OperationCanceledException)
        {
            Log.Error($"The model {file.Name} cannot be used. {failure.Message}");
            return false;
        }
    }
}
