namespace Kovra.Engine;

/// <summary>
/// What a file of a 3D tool holds: objects with their meshes, materials and bones, and movements for them. A person in it
/// that faces +z there faces forward here.
/// </summary>
public sealed class Model : Asset
{
    public const int LargestFile = 100 << 20;

    /// <summary>Each reading has its limits; this keeps a flood of models from adding them up.</summary>
    private static readonly SemaphoreSlim Readers = new(2);

    private readonly ObjectPlan _plan;
    private readonly Dictionary<ObjectPlan, Mesh> _shown;

    /// <param name="shown">The mesh of each object that has one.</param>
    internal Model(ObjectPlan plan, Dictionary<ObjectPlan, Mesh> shown, IReadOnlyList<Material> materials, AnimationClip[] clips)
    {
        _plan = plan;
        _shown = shown;
        Name = plan.Name;
        Meshes = [.. shown.Values.Distinct()];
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
    /// Reads anybody's model on another thread, within limits on time and memory; the ending of the name says which kind of
    /// file it is. It can refer to no other file. Make its objects with <see cref="Template"/>.
    /// </summary>
    public static Task<ReadResult<Model>> TryRead(byte[] data, string fileName, CancellationToken cancellation = default) =>
        TryRead(new ModelFile(fileName, data), cancellation);

    /// <summary>The same, but a broken model is one line in the log and gives null.</summary>
    public static Task<Model?> Read(byte[] data, string fileName, CancellationToken cancellation = default) =>
        ReadOrLog(new ModelFile(fileName, data), cancellation);

    /// <summary>For the user's own files only: a model on disk may take in the files of its folder.</summary>
    public static Task<Model?> ReadFile(string path, CancellationToken cancellation = default) =>
        ReadOrLog(ModelFile.OnDisk(path), cancellation);

    internal IEnumerable<string> ObjectNames => _plan.All.Skip(1).Select(plan => plan.Name);

    /// <summary>One object of the file alone, found by its name, with all below it.</summary>
    internal Template? FindObject(string name) =>
        _plan.All.FirstOrDefault(plan => plan.Name == name) is { } found ? new Template(found.CopyBelow(null)) : null;

    /// <summary>Tools name objects, and leave their meshes with names such as "Plane.001".</summary>
    internal Mesh? FindMeshOfObject(string name) => _shown.FirstOrDefault(entry => entry.Key.Name == name).Value;

    internal IEnumerable<string> NamesOfObjectsWithMeshes => _shown.Keys.Select(plan => plan.Name);

    internal Mesh JoinMeshes() => JoinedMesh.Of(Name, _shown);

    protected override void Release()
    {
        foreach (var mesh in Meshes) mesh.Destroy();
        foreach (var texture in Materials.SelectMany(material => material.Textures.Values)) texture?.Destroy();
        foreach (var material in Materials) material.Destroy();
        foreach (var clip in Clips) clip.Destroy();
        Template.Destroy();
    }

    private static Task<ReadResult<Model>> TryRead(ModelFile file, CancellationToken cancellation) =>
        ReadResult<Model>.InBackground(Readers, () => ModelReaders.Read(file, cancellation), cancellation);

    private static async Task<Model?> ReadOrLog(ModelFile file, CancellationToken cancellation)
    {
        var result = await TryRead(file, cancellation).ConfigureAwait(false);
        if (!result.Succeeded) Log.Error($"The model {file.Name} cannot be used. {result.Error}");
        return result.Value;
    }
}
