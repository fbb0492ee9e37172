/*
 * Fits a model onto the skeleton of a `FirstPersonPlayer`. `Dress` asks for the model's address
 * and loads it; without an address or a model it turns to a template from the registry, which the
 * player can also request directly. Both ways end in `TryWear`, and `OnWorn` hands over to the
 * player for the steps that follow a change.
 */
using Kovra.API;
using Kovra.Engine;

/// <summary>Dresses the player of a desktop or a phone. A shipped person stands in for every avatar that cannot be had.</summary>
internal sealed class FirstPersonAvatarLoader(FirstPersonPlayer player) : AvatarLoader
{
    protected override string LogTag => player.LogTag;

    /// <summary>
    /// False if there is no registry, no template or nothing to transfer; the caller decides what
    /// that means. The avatar is worn under the id asked for, not under the index of the template.
    /// </summary>
    public bool TryWearStandIn(int avatarId, SceneObject avatar, AvatarRegistry? registry)
    {
        if (registry == null)
        {
            Log.Warning($"[{LogTag}] avatarRegistry is not assigned.");
            return false;
        }
        // If the catalogue lists avatar 7 at 2, template 2 is taken; a negative answer makes 7
        // itself the index.
        var index = ServerAvatarCatalog.GetListIndex(avatarId) is >= 0 and var listed ? listed : avatarId;
        if (registry.GetAvatarTemplate(index) is not { } person)
        {
            Log.Warning($"[{LogTag}] The registry has no template for avatar {avatarId} (index {index}).");
            return false;
        }
        if (!TryWear(avatarId, person.Instantiate(), avatar)) return false;
        Log.Info($"[{LogTag}] Registry fallback applied for avatar {avatarId}.");
        return true;
    }

    protected override async Task Dress(int avatarId, SceneObject avatar, AvatarRegistry? registry, Func<bool> isWanted)
    {
        var url = await KovraApiManager.Instance.ResolveModelUrlAsync(avatarId);
        // The wish may have lapsed during the wait. Nothing has been loaded yet, so leaving is
        // enough.
        if (!isWanted()) return;
        if (string.IsNullOrEmpty(url))
        {
            Log.Warning($"[{LogTag}] No model URL for avatar {avatarId}; trying registry fallback.");
            if (!TryWearStandIn(avatarId, avatar, registry)) Log.Error($"[{LogTag}] Registry fallback failed for avatar {avatarId}.");
            return;
        }

        Log.Info($"[{LogTag}] Loading avatar {avatarId} from {url}");
        var model = await ServerAvatarLoader.LoadAvatarRootAsync(avatarId, url);
        // By now a model may exist that nobody will wear, so it is destroyed, or it would stay
        // behind.
        if (!isWanted()) model.OrNone()?.DestroyNow();
        else if (!model.Exists())
        {
            Log.Warning($"[{LogTag}] Server import failed for {avatarId}; trying registry.");
            if (!TryWearStandIn(avatarId, avatar, registry)) Log.Error($"[{LogTag}] All load paths failed for avatar {avatarId}.");
        }
        else if (!TryWear(avatarId, model, avatar))
            Log.Error($"[{LogTag}] Avatar {avatarId} loaded but no mesh was applied to {avatar.Name}.");
    }

    protected override void OnWorn(int avatarId, SceneObject avatar) => player.ApplyAvatarPostTransfer(avatarId);

    private bool TryWear(int avatarId, SceneObject model, SceneObject avatar)
    {
        // `Wear` must wait until something was transferred.
        if (ServerAvatarApplicator.Transfer(model, avatar) <= 0) return false;
        Wear(avatarId, avatar);
        return true;
    }
}
