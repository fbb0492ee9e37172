/*
 * Makes models, and single things out of them, loadable by name. ModelLoader reads the file
 * itself, while the part loaders fetch the whole Model through the file's Resources and let their
 * own Find pick what file.Part names. When Find gives null, the names from NamesIn go into the
 * error as a hint.
 */
namespace Kovra.Engine;

internal sealed class ModelLoader : AssetLoader<Model>
{
    public override IReadOnlyList<string> Endings => ModelReaders.Endings;
    protected override Model Load(AssetFile file) => ModelReaders.Read(ModelFile.Of(file));
}

/// <summary>Things that are found in models, as "furniture#Chair". The model itself is read once for all of them.</summary>
internal abstract class ModelPartLoader<T> : AssetLoader<T> where T : class
{
    public override IReadOnlyList<string> Endings => ModelReaders.Endings;

    protected override T Load(AssetFile file)
    {
        // A null means that the model itself could not be loaded; the text in problem then becomes
        // the error of the part as well.
        var model = (Model?)file.Resources.Load(typeof(Model), file.Name, out var problem) ?? throw new InvalidDataException(problem);
        return Find(model, file.Part)
            ?? throw new InvalidDataException($"It has no \"{file.Part}\".{NearestName.Hint(file.Part, NamesIn(model))}");
    }

    protected abstract T? Find(Model model, string name);
    protected abstract IEnumerable<string> NamesIn(Model model);

    /// <summary>Without a name, the first one counts.</summary>
    protected static TAsset? Find<TAsset>(IReadOnlyList<TAsset> assets, string name) where TAsset : Asset =>
        assets.FirstOrDefault(asset => name.Length == 0 || asset.Name == name);
}

internal sealed class ModelTemplateLoader : ModelPartLoader<Template>
{
    /// <summary>
    /// An empty name means the whole model and gives its own template, whereas FindObject makes a
    /// new one at each call.
    /// </summary>
    protected override Template? Find(Model model, string name) => name.Length == 0 ? model.Template : model.FindObject(name);
    protected override IEnumerable<string> NamesIn(Model model) => model.ObjectNames;
}

internal sealed class ModelMeshLoader : ModelPartLoader<Mesh>
{
    /// <summary>
    /// The names of meshes go before those of objects, so an object's name counts only when no mesh
    /// bears it. An empty name ends at the first mesh, if there is one. For "*" a new mesh is made
    /// at each call, which is not among model.Meshes.
    /// </summary>
    protected override Mesh? Find(Model model, string name) =>
        name == "*" ? model.JoinMeshes() : Find(model.Meshes, name) ?? model.FindMeshOfObject(name);

    protected override IEnumerable<string> NamesIn(Model model) =>
        model.Meshes.Select(mesh => mesh.Name).Union(model.NamesOfObjectsWithMeshes);
}

internal sealed class ModelMaterialLoader : ModelPartLoader<Material>
{
    protected override Material? Find(Model model, string name) => Find(model.Materials, name);
    protected override IEnumerable<string> NamesIn(Model model) => model.Materials.Select(material => material.Name);
}

internal sealed class ModelClipLoader : ModelPartLoader<AnimationClip>
{
    protected override AnimationClip? Find(Model model, string name) => Find(model.Clips, name);
    protected override IEnumerable<string> NamesIn(Model model) => model.Clips.Select(clip => clip.Name);
}
