using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>What the video side and the PDF side of a TV have in common: its realm, who may work it, and one screen.</summary>
public abstract class TvController(int secondsPerCast = TvController.SecondsPerCast) : BoundedComponent, IRoomTvRealm
{
    /// <summary>Each cast makes everybody download, a document as a whole: so many at once, then one every few seconds.</summary>
    public const int CastsAtOnce = 8, SecondsPerCast = 3, SecondsPerDocument = 15;

    /// <summary>0 takes the realm in which the TV stands.</summary>
    [ClosedToScripts] public int tvRealmId;

    /// <summary>Tells of progress and trouble on the screen. May be left out.</summary>
    [ClosedToScripts] public MediaStatus? status;

    private Texture? _shown;

    public int TvRealmId => tvRealmId;

    /// <summary>Of what it shows.</summary>
    internal abstract string? Address { get; }

    /// <summary>This client casts here, and so ignores corrections of a film's position.</summary>
    [NotInScenes, ClosedToScripts] public bool IsControllingUser { get; set; }

    protected bool CanApplyLocalPlayback => IsClient && IsActive && RoomTvCastHelper.LocalPlayerCanViewTv(tvRealmId);
    protected bool SenderCanControl => RoomTvCastHelper.ConnectionCanControlTv(Sender, tvRealmId);

    protected abstract (TextureImage? First, TextureImage? Second, Renderer? Renderer) Displays { get; }

    /// <summary>On the server.</summary>
    private protected GuestAllowance Casts { get; } = new(CastsAtOnce, 1.0 / secondsPerCast);

    /// <summary>On a client whose user has gone to another realm.</summary>
    [ClosedToScripts] public void RefreshRealmVisibility() => ShowWhatIsCast();

    /// <summary>On the server: stops what is shown.</summary>
    public abstract void ServerReset();

    /// <summary>On a client: shows what the TV has, or nothing to somebody in another realm.</summary>
    protected abstract void ShowWhatIsCast();

    /// <summary>Also frees all that was fetched.</summary>
    protected abstract void ClearLocalDisplay();

    /// <summary>On the server. Two people who cast at the same moment must not leave the sound of one behind the other's slides.</summary>
    protected void StopOthersOnThisTv()
    {
        foreach (var other in SceneObject.FindAllInChildren<TvController>())
            if (other != this) other.ServerReset();
    }

    protected void ShowOnDisplays(Texture texture)
    {
        var (first, second, renderer) = Displays;
        _shown = texture;
        first?.Texture = texture;
        second?.Texture = texture;
        renderer?.Material?.SetTexture(Material.MainTexture, texture);
        status?.ShowContent(this);
    }

    /// <summary>Leaves alone what the other side of the TV has put up meanwhile.</summary>
    protected void ClearDisplays()
    {
        status.OrNone()?.Clear(this);
        if (_shown == null) return;
        var (first, second, renderer) = Displays;
        if (first.OrNone()?.Texture == _shown) first!.Texture = null;
        if (second.OrNone()?.Texture == _shown) second!.Texture = null;
        if (renderer.OrNone()?.SharedMaterial is { } material && material.GetTexture(Material.MainTexture) == _shown)
            material.SetTexture(Material.MainTexture, null);
        _shown = null;
    }

    protected void ShowTrouble(string line)
    {
        ClearDisplays();
        status?.ShowTrouble(this, line);
    }

    protected void OnAddressChanged()
    {
        ShowWhatIsCast();
        // Whoever has cast it waits for this with all that is to follow.
        RoomTvCastHelper.CastAvailabilityChanged.Invoke();
    }

    protected override void OnCreated() => ResolveTvRealmId();

    protected override void OnEnabled()
    {
        RoomTvCastHelper.InvalidateCache();
        ShowWhatIsCast();
    }

    protected override void OnDisabled()
    {
        RoomTvCastHelper.InvalidateCache();
        ClearLocalDisplay();
    }

    protected override void OnStartServer()
    {
        ResolveTvRealmId();
        RoomTvCastHelper.InvalidateCache();
        if (tvRealmId > 0 && RealmRoomSettings.IsActive) RealmInterestManagement.Active?.OnRealmChanged(NetworkObject, 0, tvRealmId);
    }

    protected override void OnStartClient()
    {
        // A client that comes later than the room's zones has not placed the TV yet.
        ResolveTvRealmId();
        RoomTvCastHelper.InvalidateCache();
        OnAddressChanged();
    }

    protected override void OnStopClient()
    {
        ClearLocalDisplay();
        RoomTvCastHelper.InvalidateCache();
    }

    private void ResolveTvRealmId()
    {
        if (tvRealmId > 0) return;
        var realm = Find<NetworkRealm>()?.RealmId ?? 0;
        if (realm <= 0 && RealmRoomSettings.IsActive)
        {
            var zones = RealmZoneManager.Instance is { Zones.Count: > 0 } manager ? manager.Zones : Search.All<RealmZone>();
            realm = RealmZone.ResolveRealmIdAtPosition(Transform.Position, zones);
        }
        if (realm > 0) tvRealmId = realm;
    }
}
