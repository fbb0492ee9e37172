/*
 * Keeps one video in step on all clients without sending its position all the time. The server
 * holds the address, the length and two times, from which anyone can work out the position by the
 * network clock. Commands change that state; play, pause, seek and volume also mark a due call,
 * which LateTick sends. On a client, hooks and calls lead to ShowWhatIsCast,
 * ApplySyncedPlaybackState or MoveTo, which bring the local player in line. A new address is
 * loaded first, and OnVideoPrepared then shows the picture and applies the state. A routine on the
 * server corrects drift and pauses a video that has ended.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>
/// The video side of a TV. The server keeps the address and the moment at which the video began on the network clock; each
/// client fetches the video itself and works out the position.
/// </summary>
[OpenToScripts, OpenToPacks]
public sealed partial class NetworkVideoController : TvController
{
    /// <summary>Seconds before the end from which playing begins anew.</summary>
    private const float RewindMargin = 0.1f;

    /// <summary>However fast commands come, clients are told of them only once in so many seconds.</summary>
    private const double CallInterval = 0.1;

    [ClosedToScripts] public VideoPlayer? videoPlayer;
    [ClosedToScripts] public SoundSource? audioSource;

    /// <summary>The object that shows the picture when neither target is set.</summary>
    [ClosedToScripts] public string autoFindTargetName = "GlobalTV";
    [ClosedToScripts] public TextureImage? targetImage;
    [ClosedToScripts] public Renderer? targetRenderer;

    /// <summary>Seconds between the server's corrections, and the drift that a client leaves alone.</summary>
    [ClosedToScripts] public float videoSyncInterval = 2, syncThreshold = 2;

    /// <summary>
    /// Gathers what clients must still be told. Ten seeks within one interval set the same flag and
    /// cost one call.
    /// </summary>
    private Calls _dueCalls;
    /// <summary>
    /// Negative infinity lets the first due call go out without a wait.
    /// </summary>
    private double _calledAt = double.NegativeInfinity;
    private Routine? _corrections;

    [Flags]
    private enum Calls { None = 0, PlayOrPause = 1, Seek = 2, Volume = 4 }

    /// <summary>Seconds, by the caster's word; 0 when no length was given.</summary>
    [Synced] public partial double serverVideoDuration { get; private set; }
    /// <summary>
    /// The clock time at which position 0 would have been; it counts only while playing. Playing
    /// from 30 s at clock 100 stores 70, so at clock 110 the position is 40.
    /// </summary>
    [Synced] private partial double syncedStartTime { get; set; }
    /// <summary>
    /// The position in seconds; it counts only while not playing, and goes stale during play.
    /// </summary>
    [Synced] private partial double syncedPauseTime { get; set; }
    [ClosedToScripts, Synced(Hook = nameof(OnUrlChanged))] public partial string? videoUrl { get; private set; }
    [Synced(Hook = nameof(OnIsPlayingChanged))] public partial bool isPlaying { get; private set; }
    [Synced] public partial float currentVolume { get; private set; } = 1;

    internal override string? Address => videoUrl;

    protected override (TextureImage?, TextureImage?, Renderer?) Displays => (targetImage, null, targetRenderer);

    /// <summary>
    /// Null until the video is prepared, and while this client may not play it.
    /// </summary>
    private VideoPlayer? PreparedPlayer => CanApplyLocalPlayback && videoPlayer is { IsPrepared: true } ? videoPlayer : null;

    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdSetUrl(string? url, double duration);
    [Command(FromAnyone = true)] public partial void CmdPlay();
    [Command(FromAnyone = true)] public partial void CmdPause();
    [Command(FromAnyone = true)] public partial void CmdSeek(float time);
    [Command(FromAnyone = true)] public partial void CmdSetVolume(float volume);
    [Command(FromAnyone = true)] public partial void CmdStop();

    [ClientCall] private partial void RpcPlay();
    [ClientCall] private partial void RpcPause();
    [ClientCall] private partial void RpcStop();
    [ClientCall] private partial void RpcSeek(float time);
    [ClientCall] private partial void RpcSetVolume(float volume);
    [ClientCall] private partial void RpcSyncTime(float serverTime);

    /// <summary>Puts a video on. A TV that was playing plays it, a paused one shows its first picture.</summary>
    [ClosedToScripts]
    public void Initialize(string? url, double duration)
    {
        if (IsServer) InternalSetUrl(url, duration);
        else CmdSetUrl(SharedAddress.ForOthers(url), duration);
    }

    /// <summary>
    /// On the server a claimed length above 0 wins. Elsewhere the player's own length wins once it
    /// is known, and the claimed one fills in until then.
    /// </summary>
    public double GetVideoLength() =>
        IsServer && serverVideoDuration > 0 || videoPlayer is not { Length: > 0 } ? serverVideoDuration : videoPlayer.Length;

    public double GetCurrentPlaybackTime()
    {
        // A start time that lies ahead of the clock would give a negative position, which counts
        // as 0. The upper bound applies only when a length is known.
        var position = Math.Max(0, isPlaying ? NetworkClock.Now - syncedStartTime : syncedPauseTime);
        return GetVideoLength() is > 0 and var length ? Math.Min(position, length) : position;
    }

    public override void ServerReset()
    {
        if (IsServer) InternalStop();
    }

    /// <summary>
    /// Can be called repeatedly: with the same address and no error it only applies the state
    /// again. A player that has failed loads its video anew.
    /// </summary>
    protected override void ShowWhatIsCast()
    {
        if (!CanApplyLocalPlayback || string.IsNullOrEmpty(videoUrl)) ClearLocalDisplay();
        else if (videoPlayer?.Url != videoUrl || videoPlayer.Error != null) LoadVideo(videoUrl);
        else ApplySyncedPlaybackState();
    }

    protected override void OnCreated()
    {
        base.OnCreated();
        videoPlayer ??= Find<VideoPlayer>();
        audioSource ??= Find<SoundSource>();
        videoPlayer?.SoundSource = audioSource;
        videoPlayer?.Prepared += OnVideoPrepared;
        videoPlayer?.Failed += OnVideoFailed;
        FindTargetScreen();
    }

    private void FindTargetScreen()
    {
        // Targets set in the scene win over the search by name. On the object found, an image is
        // preferred and the renderer is only the second choice.
        if (targetImage != null || targetRenderer != null || Search.ByName(autoFindTargetName) is not { } screen) return;
        targetImage = screen.Find<TextureImage>();
        if (targetImage == null) targetRenderer = screen.Find<Renderer>();
    }

    // ---- on the server ----

    protected override void OnStartServer()
    {
        base.OnStartServer();
        // Ends the loop of an earlier start, so that no two of them send corrections side by side.
        StopRoutine(_corrections);
        _corrections = StartRoutine(PeriodicSyncRoutine());
    }

    protected override void LateTick()
    {
        // Calls that come too early stay marked and go out in a later tick.
        if (_dueCalls == Calls.None || !IsServer || NetworkClock.Now - _calledAt < CallInterval) return;
        // Play and pause share a flag and the present state decides, so a play that is followed by
        // a pause within the interval sends only the pause.
        if (_dueCalls.HasFlag(Calls.PlayOrPause) && isPlaying) RpcPlay();
        if (_dueCalls.HasFlag(Calls.PlayOrPause) && !isPlaying) RpcPause();
        // The position is read now, not when the command came, so the last of several seeks
        // counts.
        if (_dueCalls.HasFlag(Calls.Seek)) RpcSeek((float)GetCurrentPlaybackTime());
        if (_dueCalls.HasFlag(Calls.Volume)) RpcSetVolume(currentVolume);
        _dueCalls = Calls.None;
        _calledAt = NetworkClock.Now;
    }

    private void RunCmdSetUrl(string? url, double duration)
    {
        if (SenderCanControl && Admits(Sender, Casts)) InternalSetUrl(url, duration);
    }

    private void RunCmdPlay()
    {
        if (SenderCanControl) InternalPlay();
    }

    private void RunCmdPause()
    {
        if (SenderCanControl) InternalPause();
    }

    private void RunCmdSeek(float time)
    {
        if (!SenderCanControl) return;
        // Sets the position for both states, so a playing video plays on from there and a paused
        // one stays paused.
        SetPosition(time);
        _dueCalls |= Calls.Seek;
    }

    private void RunCmdSetVolume(float volume)
    {
        if (!SenderCanControl) return;
        // The synced field has no hook: clients already here hear of a change through the due
        // call, while a player that is prepared later reads the field.
        currentVolume = volume;
        _dueCalls |= Calls.Volume;
    }

    private void RunCmdStop()
    {
        if (SenderCanControl) InternalStop();
    }

    private void InternalSetUrl(string? url, double duration)
    {
        // A length that is not a number or is infinite drops the whole request, and the former
        // video stays on.
        if (!double.IsFinite(duration)) return;
        // An address that is not fit for others becomes empty, which takes the former video off.
        videoUrl = SharedAddress.ForOthers(url) ?? "";
        serverVideoDuration = duration;
        // On a playing TV the time runs from here on, even while clients are still loading.
        SetPosition(0);
        if (videoUrl != "") StopOthersOnThisTv();
    }

    private void InternalPlay()
    {
        // While playing, the pause time is stale; going on would throw the video back to it.
        if (isPlaying) return;
        // With a length of 60 s, a video paused at 59.95 s starts again at 0, and one paused at 40
        // s goes on from 40. Without a known length it goes on from where it was.
        var isAtEnd = GetVideoLength() is > 0 and var length && syncedPauseTime >= length - RewindMargin;
        SetPosition(isAtEnd ? 0 : syncedPauseTime);
        isPlaying = true;
        _dueCalls |= Calls.PlayOrPause;
    }

    private void InternalPause()
    {
        // While paused, the clock runs on but the start time stays, so a second pause would move
        // the position forward.
        if (!isPlaying) return;
        isPlaying = false;
        syncedPauseTime = NetworkClock.Now - syncedStartTime;
        _dueCalls |= Calls.PlayOrPause;
    }

    private void InternalStop()
    {
        // Read before the address is cleared below. The stop is sent at once, not through the due
        // calls, and only if there was a video.
        var hadVideo = !string.IsNullOrEmpty(videoUrl);
        isPlaying = false;
        SetPosition(0);
        serverVideoDuration = 0;
        videoUrl = "";
        if (hadVideo) RpcStop();
    }

    /// <summary>
    /// Writes both times, so that the position is the same whether the video plays or not: 20 s at
    /// clock 500 gives a start of 480 and a pause time of 20.
    /// </summary>
    private void SetPosition(double seconds)
    {
        syncedStartTime = NetworkClock.Now - seconds;
        syncedPauseTime = seconds;
    }

    private IEnumerator<Wait> PeriodicSyncRoutine()
    {
        while (true)
        {
            yield return Wait.Seconds(videoSyncInterval);
            // Skips this round but keeps the loop alive for the next play.
            if (!IsServer || !isPlaying) continue;
            var elapsed = NetworkClock.Now - syncedStartTime;
            // The end is found by the clock alone. At 61 s of a 60 s video the pause time becomes
            // about 61, so the next play starts at 0.
            if (GetVideoLength() is > 0 and var length && elapsed >= length)
            {
                Log.Info("Video ended on server (simulated time). Stopping.");
                InternalPause();
            }
            else RpcSyncTime((float)elapsed);
        }
    }

    // ---- on a client ----

    private void OnUrlChanged(string? before, string? now) => OnAddressChanged();

    private void OnIsPlayingChanged(bool before, bool now) => ApplySyncedPlaybackState();

    private void RunRpcPlay() => ApplySyncedPlaybackState();

    private void RunRpcPause() => ApplySyncedPlaybackState();

    private void RunRpcStop() => ClearLocalDisplay();

    /// <summary>
    /// While playing, the position comes from the clock and the sent time is left aside; while
    /// paused, the sent time is taken.
    /// </summary>
    private void RunRpcSeek(float time)
    {
        // A video that broke off gets another chance at another place.
        if (videoPlayer?.Error != null) ShowWhatIsCast();
        else MoveTo(isPlaying ? GetCurrentPlaybackTime() : time);
    }

    private void RunRpcSetVolume(float volume)
    {
        if (CanApplyLocalPlayback) audioSource?.Volume = volume;
    }

    private void RunRpcSyncTime(float serverTime)
    {
        // The one who controls the TV is not corrected.
        if (IsControllingUser || PreparedPlayer is not { } player) return;
        // The server's time has aged on its way; the clock has not.
        var position = GetCurrentPlaybackTime();
        // A player that stands still in mid-video is set going again, even if its drift is still
        // small.
        var hasStalled = isPlaying && !player.IsPlaying && !IsAtEnd(player, position);
        // With a threshold of 2, a player at 41.5 s is left alone when 40 s is due, and one at 43
        // s is moved. The sent time serves only the log.
        if (Math.Abs(player.Time - position) <= syncThreshold && !hasStalled) return;
        Log.Info($"⏱️ Resyncing video time. Local: {player.Time}, Server: {serverTime}");
        MoveTo(position);
    }

    private void LoadVideo(string url)
    {
        if (videoPlayer == null) return;
        Log.Info($"🎥 Loading network video: {url}");
        ClearDisplays();
        status?.ShowBusy(this, "Loading the video…");
        // The address must be set before the player prepares. Picture, sound and playing follow in
        // OnVideoPrepared.
        videoPlayer.Url = url;
        videoPlayer.Prepare();
        // So that a latecomer's decoder begins at the right place.
        videoPlayer.Time = GetCurrentPlaybackTime();
    }

    private void OnVideoPrepared(VideoPlayer player)
    {
        ShowOnDisplays(player.Texture!);
        ApplySyncedPlaybackState();
    }

    private void OnVideoFailed(VideoPlayer player) => ShowTrouble(player.Error!);

    private void ApplySyncedPlaybackState()
    {
        if (PreparedPlayer == null) return;
        // Takes back the mute that ClearLocalDisplay has set.
        audioSource?.Mute = false;
        audioSource?.Volume = currentVolume;
        var position = GetCurrentPlaybackTime();
        MoveTo(position);
        Log.Info($"🎥 [NetworkVideoController] Synced playback to {position:F2}s (playing={isPlaying}) realm={tvRealmId}");
    }

    private void MoveTo(double position)
    {
        if (!CanApplyLocalPlayback || videoPlayer is not { } player) return;
        // Also of one that still waits for its turn, so that it opens at the right place.
        player.Time = position;
        // Playing or pausing waits until OnVideoPrepared comes through here again.
        if (!player.IsPrepared) return;
        // A player that is told to play at the end would begin again, alone.
        if (isPlaying && !IsAtEnd(player, position)) player.Play();
        else player.Pause();
    }

    /// <summary>
    /// With an unknown length of 0, no position counts as the end.
    /// </summary>
    private static bool IsAtEnd(VideoPlayer player, double position) => player.Length > 0 && position >= player.Length;

    protected override void ClearLocalDisplay()
    {
        // Without its address the player no longer matches the synced one, so ShowWhatIsCast loads
        // even the same video anew.
        videoPlayer.OrNone()?.Url = "";
        audioSource.OrNone()?.Mute = true;
        ClearDisplays();
    }
}
