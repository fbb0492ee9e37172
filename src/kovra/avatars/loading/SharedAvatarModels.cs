using System.Runtime.CompilerServices;
using Kovra.Engine;

/// <summary>
/// The models that are in memory. All who wear the same avatar share its meshes and pictures, and it is read only once.
/// A model is forgotten some time after the last of its meshes went out of use.
/// </summary>
internal sealed class SharedAvatarModels
{
    private readonly Dictionary<(int Id, string Url), WeakReference<Template>> _models = [];
    private readonly ConditionalWeakTable<Mesh, Template> _keptAliveBy = [];

    public Template? Find(int avatarId, string url) =>
        _models.TryGetValue((avatarId, url), out var known) && known.TryGetTarget(out var model) ? model.OrNone() : null;

    public void Remember(int avatarId, string url, SceneObject imported)
    {
        if (imported.Template is not { } model) return;
        _models[(avatarId, url)] = new WeakReference<Template>(model);
        foreach (var skin in imported.Skins())
            if (skin.Mesh is { } mesh) _keptAliveBy.AddOrUpdate(mesh, model);
    }
}
