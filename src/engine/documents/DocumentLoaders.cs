/*
 * Turns asset files into templates, scenes, materials and settings, each loader taking files by
 * their endings. The template and scene loaders only hand over a delegate that calls
 * DocumentReader, while materials and settings are read within Load itself. Those two describe no
 * object, so they pass the readers a plan without a name, and they log the mistakes through the
 * context's Finish.
 */
namespace Kovra.Engine;

internal sealed class TemplateLoader : AssetLoader<Template>
{
    public override IReadOnlyList<string> Endings => [".template.yaml"];

    /// <summary>
    /// The reader gets what follows the last slash: "props/lamp" gives "lamp". Without a slash
    /// LastIndexOf is -1, so the whole name is taken.
    /// </summary>
    protected override Template Load(AssetFile file) =>
        new(file.Name, () => DocumentReader.ReadTemplate(file, file.Name[(file.Name.LastIndexOf('/') + 1)..]));
}

internal sealed class SceneLoader : AssetLoader<SceneDocument>
{
    public override IReadOnlyList<string> Endings => [".scene.yaml"];

    protected override SceneDocument Load(AssetFile file) => new(file.Name, () => DocumentReader.ReadScene(file));
}

internal sealed class MaterialLoader : AssetLoader<Material>
{
    public override IReadOnlyList<string> Endings => [".material.yaml"];

    /// <summary>Shows where it is missing.</summary>
    protected override Material StandIn => new(Shaders.Error) { Name = "Missing material" };

    protected override Material Load(AssetFile file)
    {
        var context = new DocumentContext(file);
        var nowhere = new ObjectPlan("");
        // A document without content counts as an empty map, which makes a material with the
        // standard shader.
        var node = Yaml.Read(file.ReadText(), file.Path, context.Mistakes) ?? new MapNode(1, []);
        var material = new MaterialReader(context, new ValueReader(context)).Read(node, nowhere);
        context.Finish(nowhere).Log();
        return material;
    }
}

/// <summary>
/// Reads settings that several components or programs share: any plain class of ours from a document that names its
/// members.
/// </summary>
internal sealed class SettingsLoader : AssetLoader
{
    public override IReadOnlyList<string> Endings => [".yaml", ".json"];

    internal override Type? KindFor(Type type) => SceneData.IsSettings(type) ? type : null;
    internal override object? StandInFor(Type type) => null;

    internal override object Load(AssetFile file, Type type)
    {
        var context = new DocumentContext(file);
        var nowhere = new ObjectPlan("");
        var settings = SceneData.MakeNew(type);
        if (Yaml.Read(file.ReadText(), file.Path, context.Mistakes) is { } node && context.Entries(node, nowhere, type.Name) is { } entries)
        {
            // ToArray ends the reading of all members before Finish and Log, so that their
            // mistakes are in the log too.
            var values = new ValueReader(context).ReadMembers(entries, type, nowhere).ToArray();
            context.Finish(nowhere).Log();
            foreach (var (member, value) in values) value.ApplyTo(settings, member, []);
        }
        return settings;
    }
}
