using System.Numerics;
using Kovra.API;
using Kovra.Engine;

/// <summary>Dresses the avatar object of a player: finds the model of an avatar, loads it and transfers it.</summary>
public static class ServerAvatarApplicator
{
    /// <summary>What the template of a player wears.</summary>
    public const string PlainAvatar = "people/base-avatar";

    /// <param name="Animator">The first one on or below the avatar object, if it has any.</param>
    public readonly record struct Result(bool Success, Animator? Animator);

    /// <summary>An avatar whose model nobody knows is replaced by a person of the registry.</summary>
    /// <param name="isWanted">Asked after each wait; without it the avatar is wanted for as long as the avatar object is there.</param>
    public static async Task<Result> ApplyToAvatarAsync(
        int avatarId, SceneObject? avatarRoot, AvatarRegistry? registry, string logPrefix, Func<bool>? isWanted = null)
    {
        if (avatarId <= 0 || !avatarRoot.Exists())
        {
            Log.Warning($"[{logPrefix}] Invalid avatar id or root.");
            return default;
        }
        var url = await KovraApiManager.Instance.ResolveModelUrlAsync(avatarId);
        if (avatarRoot.IsDestroyed || isWanted?.Invoke() == false) return default;
        if (!string.IsNullOrEmpty(url)) return await ApplyFromUrlAsync(avatarId, url, avatarRoot, logPrefix, isWanted);
        Log.Warning($"[{logPrefix}] No model URL for avatar {avatarId}; trying registry.");
        return ApplyFromRegistry(avatarId, avatarRoot, registry, logPrefix);
    }

    public static async Task<Result> ApplyFromUrlAsync(
        int avatarId, string modelUrl, SceneObject avatarRoot, string logPrefix, Func<bool>? isWanted = null)
    {
        Log.Info($"[{logPrefix}] Loading avatar {avatarId} from {modelUrl}");
        if (await ServerAvatarLoader.LoadAvatarRootAsync(avatarId, modelUrl) is not { } model)
        {
            Log.Warning($"[{logPrefix}] Import failed for avatar {avatarId}.");
            return default;
        }
        var wearer = isWanted?.Invoke() == false ? null : avatarRoot;
        if (Transfer(model, wearer) > 0) return Finish(avatarRoot, logPrefix, avatarId);
        if (wearer.Exists()) Log.Error($"[{logPrefix}] No mesh applied to {avatarRoot.Name}.");
        return default;
    }

    public static Result ApplyFromRegistry(int avatarId, SceneObject avatarRoot, AvatarRegistry? registry, string logPrefix)
    {
        if (registry == null)
        {
            Log.Warning($"[{logPrefix}] avatarRegistry not assigned.");
            return default;
        }
        var index = ServerAvatarCatalog.GetListIndex(avatarId);
        if (registry.GetAvatarTemplate(index < 0 ? avatarId : index) is not { } template)
        {
            Log.Warning($"[{logPrefix}] No registry template for avatar {avatarId}.");
            return default;
        }
        if (Transfer(template, avatarRoot) <= 0) return default;
        Log.Info($"[{logPrefix}] Registry fallback for avatar {avatarId}.");
        return Finish(avatarRoot, logPrefix, avatarId);
    }

    public static Result Finish(SceneObject avatarRoot, string logPrefix, int avatarId)
    {
        Log.Info($"[{logPrefix}] Avatar {avatarId} applied to {avatarRoot.Name}.");
        return new Result(true, avatarRoot.FindInChildren<Animator>(alsoInactive: true));
    }

    /// <summary>Dresses the avatar object as a shipped person. The result is the number of meshes that it got.</summary>
    public static int Transfer(Template template, SceneObject? avatarRoot) => Transfer(template.Instantiate(), avatarRoot);

    /// <summary>
    /// Dresses the avatar object in a loaded model, and uses the model up: also when its player left while it was on its way.
    /// The result is the number of meshes that the avatar got.
    /// </summary>
    public static int Transfer(SceneObject model, SceneObject? avatarRoot)
    {
        try
        {
            if (!avatarRoot.Exists()) return 0;
            avatarRoot.ActiveSelf = true;
            var place = model.Transform;
            place.SetParent(avatarRoot.Transform, keepWorldPose: false);
            (place.LocalPosition, place.LocalRotation, place.LocalScale) = (Vector3.Zero, Quaternion.Identity, Vector3.One);
            return ServerAvatarMeshApplier.Apply(model, avatarRoot);
        }
        // At once, so that what is bound to the avatar next cannot find the model's bones and head.
        finally { model.DestroyNow(); }
    }
}
