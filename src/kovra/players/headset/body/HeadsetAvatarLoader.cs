using Kovra.Engine;

/// <summary>Dresses one of the two avatars of a headset's player, one load at a time. Whatever fails, it keeps what it wore.</summary>
/// <param name="onWorn">Gets the animator of the fingers.</param>
internal sealed class HeadsetAvatarLoader(string logTag, Action<Animator?> onWorn)
{
    // Or a guest who names ever new ids would have everybody else ask the backend many times a second.
    private const float PauseBetweenLoads = 1;

    private bool _isLoading;
    private int? _waitingId;
    private double _pauseEndsAt;

    public int LoadedId { get; private set; } = -1;

    /// <summary>Dropped while another avatar loads.</summary>
    public void Request(int avatarId, SceneObject? avatar, AvatarRegistry? registry)
    {
        if (_isLoading) return;
        _waitingId = avatarId;
        LoadWhatWaits(avatar, registry);
    }

    /// <summary>A body from the pool may wear the avatar of its former person, or be about to get it.</summary>
    public void BeginPerson(int avatarId, SceneObject? avatar, AvatarRegistry? registry)
    {
        if (avatar != null && avatarId != LoadedId) WearPlain(avatar);
        _waitingId = avatarId;
        LoadWhatWaits(avatar, registry);
    }

    /// <summary>Once a frame.</summary>
    public void LoadWhatWaits(SceneObject? avatar, AvatarRegistry? registry)
    {
        if (_waitingId is not { } avatarId || _isLoading || Time.UnscaledNow < _pauseEndsAt) return;
        _waitingId = null;
        if (avatarId <= 0 || avatarId == LoadedId) return;
        if (avatar == null) Log.Error($"[{logTag}] Avatar is not assigned!");
        else _ = Load(avatarId, avatar, registry);
    }

    private async Task Load(int avatarId, SceneObject avatar, AvatarRegistry? registry)
    {
        _isLoading = true;
        _pauseEndsAt = Time.UnscaledNow + PauseBetweenLoads;
        try
        {
            var result = await ServerAvatarApplicator.ApplyToAvatarAsync(avatarId, avatar, registry, logTag);
            if (!result.Success) return;
            Finish(avatarId, avatar, result.Animator);
            if (_waitingId is { } ofNextPerson && ofNextPerson != avatarId) WearPlain(avatar);
        }
        catch (Exception failure) { Log.Error($"[{logTag}] LoadAvatar exception: {failure}"); }
        finally { _isLoading = false; }
    }

    private void WearPlain(SceneObject avatar)
    {
        if (LoadedId == -1 || Resources.Shipped.Load<Template>(ServerAvatarApplicator.PlainAvatar) is not { } plain) return;
        ServerAvatarApplicator.Transfer(plain, avatar);
        Finish(-1, avatar, hands: null);
    }

    private void Finish(int avatarId, SceneObject avatar, Animator? hands)
    {
        LoadedId = avatarId;
        HeadsetAvatarPostSetup.ApplyRigPose(avatar, logTag);
        HeadsetAvatarPostSetup.RefreshRigPoseOverride(avatar);
        onWorn(hands);
    }
}
