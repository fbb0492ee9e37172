using System.Numerics;
using Kovra.API;
using Kovra.Engine;

// From an avatar's id to a dressed body. Whatever fails, the player keeps what it wore.
public abstract partial class FirstPersonPlayer
{
    /// <summary>Holds the skeleton onto which every avatar is fitted.</summary>
    public SceneObject? Avatar;

    /// <summary>The shipped people, for when an avatar cannot be had.</summary>
    public AvatarRegistry? avatarRegistry;
    public Vector3 avatarSpawnOffset;
    public float avatarScale = 1;
    public float neckBelowEye = 0.2f;

    // Or a guest who names ever new ids would have everybody else ask the backend many times a second.
    private const float PauseAfterFailedLoad = 1;

    private int _loadedAvatarId = -1;
    private int _newestAvatarId;
    private bool _avatarLoadInProgress;
    private double _avatarPauseEndsAt;

    /// <summary>Counts the people whom this copy has stood for, so that a late model does not dress the next one.</summary>
    private int _generation;

    public override SceneObject? AvatarRoot => Avatar;

    /// <summary>The avatar that is worn; -1 for that of the template.</summary>
    public int LoadedAvatarId => _loadedAvatarId;

    public bool IsLoadingAvatar => _avatarLoadInProgress;

    /// <summary>Begins each line of the log, brackets included.</summary>
    protected abstract string LogPrefix { get; }

    /// <summary>A request that comes while another avatar loads is dropped. After a failed load, the newest one follows a pause.</summary>
    [ClosedToScripts]
    public void RequestAvatarLoad(int avatarId)
    {
        _newestAvatarId = avatarId;
        if (_avatarLoadInProgress || SceneObject.World.Clock.UnscaledNow < _avatarPauseEndsAt) return;
        if (avatarId != _loadedAvatarId) _ = LoadAvatarFromServerAsync(avatarId);
    }

    public async Task LoadAvatarFromServerAsync(int avatarId)
    {
        _newestAvatarId = avatarId;
        _avatarLoadInProgress = true;
        var generation = _generation;
        try
        {
            if (Avatar == null) Log.Error($"{LogPrefix} The avatar root is not assigned.");
            else await DownloadAndWear(avatarId, Avatar);
        }
        catch (Exception failure) { Log.Error($"{LogPrefix} LoadAvatar exception: {failure}"); }
        finally
        {
            if (generation == _generation) _avatarLoadInProgress = false;
        }
    }

    [ClosedToScripts]
    public bool TryLoadAvatarFromRegistryFallback(int avatarId)
    {
        if (Avatar == null) return false;
        if (avatarRegistry == null)
        {
            Log.Warning($"{LogPrefix} avatarRegistry is not assigned.");
            return false;
        }
        var index = ServerAvatarCatalog.GetListIndex(avatarId) is >= 0 and var listed ? listed : avatarId;
        if (avatarRegistry.GetAvatarTemplate(index) is not { } template)
        {
            Log.Warning($"{LogPrefix} The registry has no template for avatar {avatarId} (index {index}).");
            return false;
        }
        ServerAvatarMeshApplier.RemoveAttachedVisual(Avatar);
        if (!TryWear(avatarId, template.Instantiate())) return false;
        Log.Info($"{LogPrefix} Registry fallback applied for avatar {avatarId}.");
        return true;
    }

    public void ApplyAvatarPostTransfer(int avatarId)
    {
        if (Avatar == null) return;
        Avatar.ActiveSelf = true;
        var root = Avatar.Transform;
        neckTransform = AvatarBones.FindBoneByName(root, AvatarBones.Neck);
        if (AvatarBones.FindBoneByName(root, AvatarBones.Head) is { } head) headTransform = head;
        else Log.Warning($"{LogPrefix} Head bone NOT found!");
        HeadsetAvatarPostSetup.ApplyArmRestPose(Avatar);

        ApplyAvatarVisibilityLayers(Avatar);
        modelTransform = root;
        AlignAvatarHeightToCamera();
        AvatarLipSyncUtility.RefreshOnAvatar(Avatar);
        RefreshWalkAnimation();
        BindAvatarGrabPose(root);
        NotifyAvatarVisualReady(headTransform);
        ApplyLaserPointerVisibility(isLaserVisible);
        OnAvatarWorn(avatarId);
    }

    public void AlignAvatarHeightToCamera()
    {
        if (Avatar == null) return;
        var settings = AvatarHeightAligner.DefaultSettings(cameraHeight, avatarSpawnOffset, avatarScale, neckBelowEye);
        AvatarHeightAligner.Align(Transform, Avatar.Transform, neckTransform, headTransform, settings);
    }

    // The avatar stays on: most often it is the same person who comes back.
    [ClosedToScripts]
    public override void OnReturnedToPool()
    {
        base.OnReturnedToPool();
        _generation++;
        _avatarLoadInProgress = false;
        _avatarPauseEndsAt = 0;
    }

    protected override void OnStartClient()
    {
        base.OnStartClient();
        // A copy from the pool would begin with the look of its former person.
        if (!IsLocalPlayer) OwnLook = (syncLookPitch, syncLookYaw);
        var wearsAnothers = !IsLocalPlayer && _loadedAvatarId != -1 && _loadedAvatarId != syncedAvatarIndex;
        if (wearsAnothers && Resources.Shipped.Load<Template>(ServerAvatarApplicator.PlainAvatar) is { } plain)
            TryWear(-1, plain.Instantiate());
        if (!IsLocalPlayer && syncedAvatarIndex > 0) RequestAvatarLoad(syncedAvatarIndex);
    }

    protected override void OnAvatarIndexChanged(int oldIndex, int newIndex)
    {
        base.OnAvatarIndexChanged(oldIndex, newIndex);
        if (newIndex > 0) RequestAvatarLoad(newIndex);
    }

    /// <summary>The last step after every change of clothes.</summary>
    protected abstract void OnAvatarWorn(int avatarId);

    // The player may leave during either wait.
    private async Task DownloadAndWear(int avatarId, SceneObject avatar)
    {
        var generation = _generation;
        var url = await KovraApiManager.Instance.ResolveModelUrlAsync(avatarId);
        if (avatar.IsDestroyed || generation != _generation) return;
        if (string.IsNullOrEmpty(url))
        {
            PauseAvatarLoads(avatarId);
            Log.Warning($"{LogPrefix} No model URL for avatar {avatarId}; trying registry fallback.");
            if (!TryLoadAvatarFromRegistryFallback(avatarId)) Log.Error($"{LogPrefix} Registry fallback failed for avatar {avatarId}.");
            return;
        }

        Log.Info($"{LogPrefix} Loading avatar {avatarId} from {url}");
        var model = await ServerAvatarLoader.LoadAvatarRootAsync(avatarId, url);
        if (avatar.IsDestroyed || generation != _generation) model.OrNone()?.DestroyNow();
        else if (!model.Exists())
        {
            PauseAvatarLoads(avatarId);
            Log.Warning($"{LogPrefix} Server import failed for {avatarId}; trying registry.");
            if (!TryLoadAvatarFromRegistryFallback(avatarId)) Log.Error($"{LogPrefix} All load paths failed for avatar {avatarId}.");
        }
        else if (!TryWear(avatarId, model))
            Log.Error($"{LogPrefix} Avatar {avatarId} loaded but no mesh was applied to {avatar.Name}.");
    }

    private void PauseAvatarLoads(int failedId)
    {
        _avatarPauseEndsAt = SceneObject.World.Clock.UnscaledNow + PauseAfterFailedLoad;
        if (IsActive) StartRoutine(LoadNewestAfterPause(failedId));
    }

    private IEnumerator<Wait> LoadNewestAfterPause(int failedId)
    {
        yield return Wait.RealSeconds(PauseAfterFailedLoad);
        _avatarPauseEndsAt = 0;
        if (_newestAvatarId != failedId) RequestAvatarLoad(_newestAvatarId);
    }

    private bool TryWear(int avatarId, SceneObject model)
    {
        if (ServerAvatarApplicator.Transfer(model, Avatar) <= 0) return false;
        _loadedAvatarId = avatarId;
        ApplyAvatarPostTransfer(avatarId);
        return true;
    }
}
