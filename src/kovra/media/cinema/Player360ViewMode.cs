using Kovra.Engine;

/// <summary>Takes the room away for a seated player, and shows the film of the cinema all around. Nobody else notices.</summary>
public sealed class Player360ViewMode : Behaviour
{
    private NetworkBasePlayer? _player;
    private Camera? _viewCamera;
    private CameraBackground _savedClearFlags;

    /// <summary>The view is on.</summary>
    public new bool IsActive => ActiveZone != null;
    public bool isActive => IsActive;

    [NotInScenes] public Cinema360Zone? ActiveZone { get; private set; }

    /// <summary>The sky that comes back with the room. Whoever changes the room's sky during the view puts it here.</summary>
    [NotInScenes] public Material? RoomSky { get; set; }

    public bool CanToggle(NetworkSit? seat) => _player is { IsLocalPlayer: true } && seat is { Is360Seat: true, CinemaZone: not null };

    /// <summary>False on a seat of another zone than the one whose view is on.</summary>
    public bool TryToggle(NetworkSit? seat)
    {
        if (!CanToggle(seat) || IsActive && ActiveZone != seat!.CinemaZone) return false;
        if (IsActive) Disable();
        else Enable(seat!.CinemaZone);
        return true;
    }

    public void Enable(Cinema360Zone? zone)
    {
        if (_player is not { IsLocalPlayer: true } || zone == null) return;
        Disable();
        ActiveZone = zone;
        RoomSky = Atmosphere.Current.Sky;
        // Or the room would come back in the light of the film, until it has been measured again.
        Atmosphere.Current.HoldsRoomLight = true;
        zone.SetRoomContentVisible(false);
        _viewCamera = (_player as FirstPersonPlayer)?.playerCamera ?? Camera.Main;
        _savedClearFlags = _viewCamera?.Background ?? default;
        _viewCamera?.Background = CameraBackground.Sky;
        if (zone.VideoController is not { } video) return;
        video.VideoPrepared += OnZoneVideoPrepared;
        video.SetLocalAudioAudible(true);
        video.SetLocalViewActive(true, _viewCamera?.Transform ?? Transform);
        ApplyVideoSkybox(video);
    }

    public void Disable()
    {
        if (ActiveZone is not { } zone) return;
        ActiveZone = null;
        zone.SetRoomContentVisible(true);
        if (zone.VideoController.OrNone() is { } video)
        {
            video.VideoPrepared -= OnZoneVideoPrepared;
            video.SetLocalAudioAudible(false);
            video.SetLocalViewActive(false, null);
        }
        _viewCamera.OrNone()?.Background = _savedClearFlags;
        _viewCamera = null;
        // When the whole room goes, there is no sky to give back.
        if (zone.Exists() && Search.First<Atmosphere>() is { } atmosphere)
        {
            atmosphere.Sky = RoomSky;
            atmosphere.HoldsRoomLight = false;
        }
        RoomSky = null;
    }

    protected override void OnCreated() => _player = Find<NetworkBasePlayer>();

    protected override void OnDisabled() => Disable();

    private void OnZoneVideoPrepared()
    {
        if (ActiveZone?.VideoController is { } video) ApplyVideoSkybox(video);
    }

    private static void ApplyVideoSkybox(Network360VideoController video)
    {
        video.RefreshSkyboxBinding();
        if (video.SkyboxMaterial is { } sky) Atmosphere.Current.Sky = sky;
        Atmosphere.Current.RefreshLight();
    }
}
