using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

/// <summary>
/// The playlist of a 360 cinema. The server says which film is on and keeps its clock; every client plays it, and jumps when it
/// has drifted. The other half of this class is what a client does.
/// </summary>
[OpenToScripts, OpenToPacks]
public sealed partial class Network360VideoController : BoundedComponent
{
    /// <summary>Seconds before the end from which playing begins anew.</summary>
    private const float RewindMargin = 0.1f;

    /// <summary>Stands in for a playlist without any rows.</summary>
    [ClosedToScripts] public string? defaultVideoUrl;
    [ClosedToScripts] public Video360Entry[] videoPlaylist = [];
    [ClosedToScripts] public int defaultVideoIndex;

    /// <summary>At the end of a film: with <see cref="repeatPlaylist"/> the next one; else, with this, the same again.</summary>
    [ClosedToScripts] public bool loopVideo = true;
    [ClosedToScripts] public bool repeatPlaylist = true;

    /// <summary>Seconds between the server's time messages, and the drift that a client leaves alone.</summary>
    [ClosedToScripts] public float videoSyncInterval = 2, syncThreshold = 2;

    // Anybody may work the cinema, and each choice makes everybody load a film.
    private readonly GuestAllowance _choices = new(atOnce: 8, perSecond: 1);
    private double _serverStartTime, _serverPauseTime;
    private Routine? _timeMessages;

    /// <summary>Counts valid entries only; -1 while none is chosen.</summary>
    [Synced(Hook = nameof(OnVideoIndexChanged))] private partial int currentVideoIndex { get; set; } = -1;
    [Synced(Hook = nameof(OnIsPlayingChanged))] public partial bool isPlaying { get; private set; }
    [Synced] private partial float currentVolume { get; set; } = 1;
    [Synced] private partial double serverVideoDuration { get; set; }

    public int VideoCount => Entries.Length;
    public int CurrentVideoIndex => currentVideoIndex;
    [ClosedToScripts] public string CurrentVideoTitle => GetVideoTitle(currentVideoIndex);

    private Video360Entry[] Entries => field ??= videoPlaylist is { Length: > 0 }
        ? Array.FindAll(videoPlaylist, static entry => entry is { IsValid: true })
        : Array.FindAll([new Video360Entry { title = "Default", url = defaultVideoUrl }], static entry => entry.IsValid);

    private bool LoopsOneVideo => loopVideo && !repeatPlaylist;
    private double Elapsed => NetworkClock.Now - _serverStartTime;

    /// <summary>0 on a room server, which loads no film, unless somebody has told it.</summary>
    private double VideoLength =>
        IsServer && serverVideoDuration > 0 || videoPlayer is not { Length: > 0 } ? serverVideoDuration : videoPlayer.Length;

    [Command(FromAnyone = true)] public partial void CmdSelectVideo(int index);
    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdSetUrl(string? url, double duration);
    [Command(FromAnyone = true)] public partial void CmdPlay();
    [Command(FromAnyone = true)] public partial void CmdPause();
    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdVideoFinished();

    [ClientCall] private partial void RpcPlay();
    [ClientCall] private partial void RpcPause();
    [ClientCall] private partial void RpcSyncTime(float serverTime);
    [ClientCall] private partial void RpcRestartCurrentVideo();

    /// <summary>Closed to scripts, as is the title of the current film: one without a title goes by its address.</summary>
    [ClosedToScripts] public string GetVideoTitle(int index) => Entries.ElementAtOrDefault(index)?.DisplayName ?? "";

    public void RequestSelectVideo(int index)
    {
        if (index < 0 || index >= VideoCount) return;
        if (IsServer) InternalSelectVideo(index, autoplay: true);
        else CmdSelectVideo(index);
    }

    public void RequestNextVideo()
    {
        if (VideoCount > 1) RequestSelectVideo((currentVideoIndex + 1) % VideoCount);
    }

    public void RequestPreviousVideo()
    {
        if (VideoCount > 1) RequestSelectVideo((Math.Max(currentVideoIndex, 0) + VideoCount - 1) % VideoCount);
    }

    protected override void OnStartServer()
    {
        if (currentVideoIndex < 0 && VideoCount > 0) InternalSelectVideo(Math.Clamp(defaultVideoIndex, 0, VideoCount - 1), autoplay: true);
        StopRoutine(_timeMessages);
        _timeMessages = StartRoutine(SendTimeMessages());
    }

    private void RunCmdSelectVideo(int index)
    {
        if (Admits(Sender, _choices)) InternalSelectVideo(index, autoplay: true);
    }

    private void RunCmdSetUrl(string? url, double duration)
    {
        if (!Admits(Sender, _choices)) return;
        var index = FindIndexByUrl(url);
        if (index < 0)
        {
            Log.Warning($"[Network360VideoController] URL not in playlist: {PeerText.OneLine(url)}");
            return;
        }
        InternalSelectVideo(index, autoplay: true);
        serverVideoDuration = duration;
    }

    private void RunCmdPlay()
    {
        if (isPlaying || !Admits(Sender, _choices)) return;
        if (!LoopsOneVideo && VideoLength > 0 && _serverPauseTime >= VideoLength - RewindMargin) _serverPauseTime = 0;
        isPlaying = true;
        _serverStartTime = NetworkClock.Now - _serverPauseTime;
        RpcPlay();
    }

    private void RunCmdPause()
    {
        if (isPlaying && Admits(Sender, _choices)) InternalPauseViaServer();
    }

    /// <summary>Every client reports the same end. Those who come after the first find a film that has only just begun.</summary>
    private void RunCmdVideoFinished()
    {
        if (isPlaying && repeatPlaylist && Elapsed >= syncThreshold + 1) InternalAdvancePlaylist();
    }

    private int FindIndexByUrl(string? url) =>
        Array.FindIndex(Entries, entry => string.Equals(entry.url, url, StringComparison.OrdinalIgnoreCase));

    private void InternalSelectVideo(int index, bool autoplay)
    {
        if (!NetworkServer.RunsFor(typeof(Network360VideoController)) || index < 0 || index >= VideoCount) return;
        currentVideoIndex = index;
        serverVideoDuration = 0;
        RestartClock();
        if (autoplay) isPlaying = true;
        Log.Info($"[Network360VideoController] Selected [{index + 1}/{VideoCount}] {GetVideoTitle(index)}");
    }

    private void InternalPauseViaServer()
    {
        if (!NetworkServer.RunsFor(typeof(Network360VideoController)) || !isPlaying) return;
        isPlaying = false;
        _serverPauseTime = Elapsed;
        RpcPause();
    }

    private void InternalAdvancePlaylist()
    {
        if (!NetworkServer.RunsFor(typeof(Network360VideoController)) || VideoCount == 0) return;
        var next = (currentVideoIndex + 1) % VideoCount;
        if (next != currentVideoIndex)
        {
            InternalSelectVideo(next, autoplay: true);
            return;
        }
        RestartClock();
        isPlaying = true;
        RpcRestartCurrentVideo();
    }

    private void RestartClock()
    {
        _serverPauseTime = 0;
        _serverStartTime = NetworkClock.Now;
    }

    private IEnumerator<Wait> SendTimeMessages()
    {
        var interval = Wait.Seconds(videoSyncInterval);
        while (true)
        {
            yield return interval;
            if (!IsServer || !isPlaying) continue;
            // In a loop each client finds its place in the round: only it knows the true length, and anybody can tell the server one.
            if (LoopsOneVideo || VideoLength <= 0 || Elapsed < VideoLength) RpcSyncTime((float)Elapsed);
            else if (repeatPlaylist) InternalAdvancePlaylist();
            else InternalPauseViaServer();
        }
    }
}
