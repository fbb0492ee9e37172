using Kovra.Engine;

/// <summary>
/// Dresses one avatar object of a player, one load at a time. Whatever fails, it keeps what it wore. How an avatar is got, and what is
/// done for it afterwards, depends on the device.
/// </summary>
internal abstract class AvatarLoader
{
    // Or a guest who names ever new ids would have everybody else ask the backend many times a second.
    private const float PauseBetweenLoads = 1;

    private int? _waitingId;
    private double _pauseEndsAt;

    /// <summary>Counts the people whom a copy has stood for, so that a late model does not dress the next one.</summary>
    private int _person;

    /// <summary>The avatar that is worn; -1 for that of the template.</summary>
    public int LoadedId { get; private set; } = -1;
    public bool IsLoading { get; private set; }

    /// <summary>Stands in brackets before each line of the log.</summary>
    protected abstract string LogTag { get; }

    /// <summary>Dropped while another avatar loads.</summary>
    public void Request(int avatarId, SceneObject? avatar, AvatarRegistry? registry)
    {
        if (IsLoading) return;
        _waitingId = avatarId;
        LoadWhatWaits(avatar, registry);
    }

    /// <summary>Once a frame.</summary>
    public void LoadWhatWaits(SceneObject? avatar, AvatarRegistry? registry)
    {
        if (_waitingId is not { } avatarId || IsLoading || Time.UnscaledNow < _pauseEndsAt) return;
        _waitingId = null;
        if (avatarId > 0 && avatarId != LoadedId) _ = LoadAsync(avatarId, avatar, registry);
    }

    public async Task LoadAsync(int avatarId, SceneObject? avatar, AvatarRegistry? registry)
    {
        var person = _person;
        IsLoading = true;
        _pauseEndsAt = Time.UnscaledNow + PauseBetweenLoads;
        try
        {
            if (avatar == null) Log.Error($"[{LogTag}] Avatar is not assigned!");
            else await Dress(avatarId, avatar, registry, isWanted: () => person == _person && !avatar.IsDestroyed);
        }
        catch (Exception failure) { Log.Error($"[{LogTag}] LoadAvatar exception: {failure}"); }
        finally
        {
            if (person == _person) IsLoading = false;
        }
    }

    /// <summary>A body from the pool may wear the avatar of its former person, or be about to get it.</summary>
    public void BeginPerson(int avatarId, SceneObject? avatar, AvatarRegistry? registry)
    {
        _person++;
        IsLoading = false;
        _pauseEndsAt = 0;
        if (avatar != null && LoadedId != -1 && LoadedId != avatarId) WearPlain(avatar);
        Request(avatarId, avatar, registry);
    }

    /// <summary>Calls <see cref="Wear"/> when the avatar, or whoever stands in for it, has been put on.</summary>
    /// <param name="isWanted">Asked after each wait: the player may have left.</param>
    protected abstract Task Dress(int avatarId, SceneObject avatar, AvatarRegistry? registry, Func<bool> isWanted);

    /// <summary>After every change of clothes.</summary>
    protected abstract void OnWorn(int avatarId, SceneObject avatar);

    protected void Wear(int avatarId, SceneObject avatar)
    {
        LoadedId = avatarId;
        OnWorn(avatarId, avatar);
    }

    private void WearPlain(SceneObject avatar)
    {
        if (Resources.Shipped.Load<Template>(ServerAvatarApplicator.PlainAvatar) is not { } plain) return;
        if (ServerAvatarApplicator.Transfer(plain, avatar) > 0) Wear(-1, avatar);
    }
}
