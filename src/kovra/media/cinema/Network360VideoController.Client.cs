using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

// What a client does: it plays the server's film at the server's time, and shows it to its own player in the 360 view.
public sealed partial class Network360VideoController
{
    /// <summary>Seconds between the reports of a client whose film stands at its end.</summary>
    private const double ReportInterval = 1;

    [ClosedToScripts] public VideoPlayer? videoPlayer;
    [ClosedToScripts] public SoundSource? audioSource;
    [ClosedToScripts] public bool playAudioOnlyIn360View = true;

    /// <summary>Without one, the plain panoramic sky.</summary>
    [ClosedToScripts] public Material? skyboxMaterialTemplate;

    /// <summary>
    /// Gets the film, too, stretched to its size: for any surface of the room that shows this texture. The film is then decoded for
    /// everybody in the room, and not only for those in the 360 view.
    /// </summary>
    [ClosedToScripts] public RenderTexture? renderTexture;
    [ClosedToScripts] public Video360RenderTextureFit.FitMode renderTextureFitMode;
    [ClosedToScripts] public int textureWidth = 3840, textureHeight = 1920, maxTextureWidth = 4096, maxTextureHeight = 2048;
    [ClosedToScripts] public bool useInteriorSphere = true;
    [ClosedToScripts] public float interiorSphereRadius = 48;

    /// <summary>A sign for whoever is in the view while no film can be shown. May be left out.</summary>
    [ClosedToScripts] public MediaStatus? status;

    private Video360Surface? _surface;
    private bool _localAudioAudible, _localViewActive;
    private double _reportedAt;

    /// <summary>The moment of this client's own clock at which the film began, as far as the server has told.</summary>
    private double? _startedAt;

    public event Action? VideoPrepared;
    public event Action<int>? VideoIndexChanged;

    [ClosedToScripts] public Material? SkyboxMaterial => _surface?.Sky;
    [ClosedToScripts] public Texture? VideoRenderTexture => videoPlayer?.Texture;
    public bool IsPrepared => videoPlayer is { IsPrepared: true };
    [NotInScenes] public int LastVideoWidth { get; private set; }
    [NotInScenes] public int LastVideoHeight { get; private set; }

    [ClosedToScripts]
    public void SetLocalAudioAudible(bool audible)
    {
        _localAudioAudible = audible;
        ApplyLocalAudioAudible();
    }

    [ClosedToScripts]
    public void SetLocalViewActive(bool active, Transform? viewAnchor)
    {
        _localViewActive = active;
        _surface?.SetViewActive(active, viewAnchor);
        status.OrNone()?.SceneObject.ActiveSelf = active;
        if (active) RefreshSkyboxBinding();
    }

    [ClosedToScripts] public void RefreshSkyboxBinding() => _surface?.Bind(IsPrepared ? VideoRenderTexture : null);

    protected override void OnCreated()
    {
        videoPlayer ??= Find<VideoPlayer>();
        audioSource ??= Find<SoundSource>();
        audioSource?.SpatialBlend = 0;
        audioSource?.BypassEffects = true;
        ApplyLocalAudioAudible();
        // In this seat nobody has a tablet out.
        Refused.AddListener(static reason => RoomNotice.Show(reason));
        _surface = new Video360Surface(SceneObject, skyboxMaterialTemplate, useInteriorSphere ? interiorSphereRadius : null);
        if (videoPlayer == null) return;
        videoPlayer.SoundSource = audioSource;
        videoPlayer.Loop = LoopsOneVideo;
        videoPlayer.TextureSize = FitTexture;
        videoPlayer.Prepared += OnVideoPrepared;
        videoPlayer.Failed += OnVideoFailed;
    }

    protected override void OnStartClient()
    {
        // Whoever arrives has not seen the film begin, and waits for the first time message.
        _startedAt = null;
        if (!HasFilm) LoadVideo(currentVideoIndex);
        ApplyLocalAudioAudible();
    }

    protected override void OnStopClient() => videoPlayer.OrNone()?.Url = "";

    protected override void OnDestroyed() => _surface?.Free();

    protected override void LateTick()
    {
        if (_localViewActive) _surface?.FollowViewer();
        if (VideoRenderTexture is { } picture) renderTexture.OrNone()?.CopyFrom(picture);
        if (!IsClient || !isPlaying || !IsAtEnd || Time.UnscaledNow - _reportedAt < ReportInterval) return;
        _reportedAt = Time.UnscaledNow;
        if (repeatPlaylist) CmdVideoFinished();
        else if (IsServer && !loopVideo) InternalPauseViaServer();
    }

    private bool HasFilm => videoPlayer is { Url: not "" } or { Clip: not null };

    private bool IsAtEnd => videoPlayer is { IsPrepared: true, Length: > 0 } && videoPlayer.Time >= videoPlayer.Length;

    private void OnVideoIndexChanged(int oldIndex, int newIndex)
    {
        _startedAt = Time.UnscaledNow - NetworkClock.RoundTrip / 2;
        LoadVideo(newIndex);
        VideoIndexChanged?.Invoke(newIndex);
    }

    private void OnIsPlayingChanged(bool oldState, bool newState)
    {
        if (newState) RunRpcPlay();
        else RunRpcPause();
    }

    private void RunRpcPlay()
    {
        if (IsPrepared) videoPlayer!.Play();
    }

    private void RunRpcPause()
    {
        _startedAt = null;
        videoPlayer?.Pause();
    }

    private void RunRpcRestartCurrentVideo()
    {
        _startedAt = Time.UnscaledNow - NetworkClock.RoundTrip / 2;
        CorrectDrift();
    }

    private void RunRpcSyncTime(float serverTime)
    {
        _startedAt = Time.UnscaledNow - NetworkClock.RoundTrip / 2 - serverTime;
        CorrectDrift();
    }

    private void CorrectDrift()
    {
        if (!isPlaying || _startedAt == null || videoPlayer is not { IsPrepared: true } player) return;
        var position = Time.UnscaledNow - _startedAt.Value;
        var loops = player is { Loop: true, Length: > 0 };
        if (player.Length > 0) position = loops ? position % player.Length : Math.Min(position, player.Length);
        var drift = Math.Abs(player.Time - position);
        // The end of one round is the beginning of the next.
        if (loops) drift = Math.Min(drift, player.Length - drift);
        if (drift <= syncThreshold && (player.IsPlaying || position > syncThreshold)) return;
        player.Time = position;
        if (!IsAtEnd) player.Play();
    }

    private void LoadVideo(int index)
    {
        if (videoPlayer == null) return;
        var url = VideoPathUtility.ResolvePlaybackUrl(Entries.ElementAtOrDefault(index)?.url ?? "");
        videoPlayer.Url = url;
        if (VideoPathUtility.FindFilmInDataFolder(url) is { } film) videoPlayer.Clip = film;
        RefreshSkyboxBinding();
        if (!HasFilm) return;
        Log.Info($"[Network360VideoController] Loading [{index + 1}/{VideoCount}] {GetVideoTitle(index)}: {url}");
        status?.ShowBusy(this, "Loading the video…");
        videoPlayer.Prepare();
    }

    private PixelSize FitTexture(PixelSize video)
    {
        var size = Video360RenderTextureFit.Calculate(
            video.Width, video.Height, renderTextureFitMode, textureWidth, textureHeight, maxTextureWidth, maxTextureHeight);
        return new PixelSize(size.Width, size.Height);
    }

    private void OnVideoPrepared(VideoPlayer player)
    {
        if (Video360RenderTextureFit.TryGetVideoSize(player, out var width, out var height))
            (LastVideoWidth, LastVideoHeight) = (width, height);
        RefreshSkyboxBinding();
        status?.ShowContent(this);
        if (isPlaying) player.Play();
        CorrectDrift();
        VideoPrepared?.Invoke();
        Log.Info($"[Network360VideoController] Video {LastVideoWidth}x{LastVideoHeight} → "
            + $"RenderTexture {player.Texture!.Width}x{player.Texture.Height} ({renderTextureFitMode})");
    }

    private void OnVideoFailed(VideoPlayer player)
    {
        RefreshSkyboxBinding();
        status?.ShowTrouble(this, player.Error!);
    }

    private void ApplyLocalAudioAudible()
    {
        var audible = !playAudioOnlyIn360View || _localAudioAudible;
        audioSource.OrNone()?.Mute = !audible;
        audioSource.OrNone()?.Volume = audible ? currentVolume : 0;
    }
}
