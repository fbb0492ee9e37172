/*
 * Plays the chosen video on the tablet and, when cast, mutes it there and steers the same video on
 * the TVs. OpenVideo and OnEnabled both lead to PrepareCurrent; once the player is ready,
 * OnVideoPrepared restores position and play state and starts a cast that was waiting. From then
 * on play, seek and volume act on the own player first and reach the TVs through Broadcast. The
 * cast lives in _networkControllers, and ShowCast must follow each change of it, since mute,
 * indicator and button are set from IsCasting.
 */
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>Plays a video on the own tablet. While it casts, it is silent and the remote control of the TVs of the user's realm.</summary>
public sealed class TabletVideoPlayerUI : VideoPanel
{
    public Button? castButton;

    /// <summary>Takes the video off the TVs. The cast button only leaves it paused there, so this one stays until they are empty.</summary>
    public Button? clearScreensButton;
    public SceneObject? castActiveIndicator;

    /// <summary>The one is shown until a video is opened, the others from then on.</summary>
    public SceneObject? emptyPanel;
    public SceneObject[] videoControls = [];

    public Color castingColor = new(0.6784314f, 0.8470589f, 0.9019608f);
    public Color normalColor = Color.White;

    private readonly TabletCast<NetworkVideoController> _networkControllers = new();
    private readonly Listening _whileEnabled = new();
    private string? _currentUrl, _currentTitle;
    /// <summary>
    /// Seconds to resume at when the player is next prepared. OnDisabled fills it and
    /// OnVideoPrepared spends it.
    /// </summary>
    private double _savedTime;
    /// <summary>
    /// _wasPlaying decides whether OnVideoPrepared starts the video by itself. _castsWhenPrepared
    /// keeps a press of the cast button that came too early; PrepareCurrent drops it, so it does
    /// not carry over to the next video.
    /// </summary>
    private bool _wasPlaying, _castsWhenPrepared;

    [NotInScenes] public bool IsCasting => _networkControllers.IsOn;

    public void OpenVideo(string? url, string? title)
    {
        // Ends the cast while the old video is still the current one: the TVs are told to pause,
        // and the new video has to be cast anew.
        StopCast(tv => tv.CmdPause());
        _currentUrl = url;
        _currentTitle = title;
        _savedTime = 0;
        _wasPlaying = true;
        titleText?.Text = title ?? "";
        volumeSlider?.SetQuietly(Audio.Volume);
        PrepareCurrent();
    }

    public void RefreshCastButton() =>
        TabletCastButton.Show(castButton, forVideo: true, IsCasting, IsCasting ? castingColor : normalColor);

    /// <summary>
    /// The fraction is cut off, not rounded: 125.9 becomes 125, which gives 2 minutes and 5
    /// seconds, "02:05".
    /// </summary>
    protected override string TimeText(double seconds) => $"{(int)seconds / 60 % 60:D2}:{(int)seconds % 60:D2}";

    protected override void OnCreated()
    {
        if (TabletOwnership.IsOnForeignTablet(this))
        {
            Log.Info("🎥 [TabletVideoPlayerUI] This tablet belongs to another player - video controls disabled");
            Enabled = false;
            return;
        }
        BindUIEvents();
        Controls.To(castButton?.Clicked, OnCastClicked);
        Controls.To(clearScreensButton?.Clicked, ClearScreens);
        // Bound through Controls and not _whileEnabled, so the cast still hears of a change while
        // the panel is disabled. The button's look can wait, as OnEnabled refreshes it.
        Controls.To(RoomTvCastHelper.CastAvailabilityChanged, _networkControllers.TellMissed);
        ShowCast();
    }

    protected override void OnEnabled()
    {
        _whileEnabled.To(RoomTvCastHelper.CastAvailabilityChanged, RefreshCastButton);
        RefreshCastButton();
        PrepareCurrent();
    }

    protected override void Tick()
    {
        base.Tick();
        clearScreensButton?.SceneObject.ActiveSelf = IsCasting || RoomTvCastHelper.LocalUserCanClearVideo();
        if (!_networkControllers.EndIfTaken()) return;
        // The tablet must not begin to sound over what the room watches now.
        Player.Pause();
        // If the player is not prepared yet, OnVideoPrepared would start it from this flag.
        // ShowCast comes after the pause because it lifts the mute.
        _wasPlaying = false;
        ShowCast();
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        _whileEnabled.End();
        // An unprepared player has no position worth keeping, so the earlier values stay: hidden
        // at 40 s, shown, and hidden again before it is ready, the video still resumes at 40 s.
        // The cast is not ended here.
        if (Find<VideoPlayer>() is not { IsPrepared: true } player) return;
        _savedTime = player.Time;
        _wasPlaying = player.IsPlaying;
        player.Pause();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        // Unlike StopCast, this tells the TVs no last command before the cast is let go.
        _networkControllers.End();
    }

    protected override void OnVideoPrepared()
    {
        // The TVs have played on while the tablet was away.
        if (_networkControllers.Follower is { } tv)
        {
            _savedTime = tv.GetCurrentPlaybackTime();
            _wasPlaying = tv.isPlaying;
        }
        if (_savedTime > 0) Player.Time = _savedTime;
        _savedTime = 0;
        if (_wasPlaying) Player.Play();
        // Last, so that StartCast reads a player that already has its position and play state.
        // OnCastClicked also checks the permission again, which may have changed during the wait.
        if (_castsWhenPrepared) OnCastClicked();
    }

    protected override void OnPlayToggled()
    {
        // The player has already been toggled, so IsPlaying is the new state. Before a play the
        // TVs are sent to the tablet's position; a pause leaves them where they are.
        if (Player.IsPlaying) OnSought();
        Broadcast(tv => SendPlayOrPause(tv, Player.IsPlaying));
    }

    protected override void OnSought() => Broadcast(tv => tv.CmdSeek((float)Player.Time));

    protected override void OnVolumeChanged(float value)
    {
        // Also set while casting, when the mute keeps it from being heard, so the tablet has the
        // same volume once the cast ends.
        Audio.Volume = value;
        Broadcast(tv => tv.CmdSetVolume(value));
    }

    private void PrepareCurrent()
    {
        var hasVideo = !string.IsNullOrEmpty(_currentUrl);
        emptyPanel?.ActiveSelf = !hasVideo;
        foreach (var control in videoControls) control.ActiveSelf = hasVideo;
        Player.Url = _currentUrl ?? "";
        _castsWhenPrepared = false;
        if (hasVideo) BeginPreparing();
    }

    // ---- casting ----

    private void OnCastClicked()
    {
        // Tested before the permission, so a user who has lost the right to cast can still end a
        // running one.
        if (IsCasting) StopCast(tv => tv.CmdPause());
        else if (!RoomTvCastHelper.LocalUserCanCastVideo())
        {
            Log.Warning("[TabletVideoPlayerUI] Cast unavailable (admin only, or no TV for this realm/open room).");
            RefreshCastButton();
        }
        // Before that its length is unknown, and the server would never find its end.
        else if (Player.IsPrepared) StartCast();
        else _castsWhenPrepared = true;
    }

    private void StartCast()
    {
        if (NetworkVideoSpawner.Instance is not { } spawner)
        {
            Log.Error("[TabletVideoPlayerUI] The room has no NetworkVideoSpawner to cast with.");
            TabletNotice.ShowTrouble("There is no screen here to cast to.");
            return;
        }
        // Comes before the other steps, so a refusal stops no PDF and spawns no video.
        if (!_networkControllers.TryBegin(_currentUrl!, RoomTvCastHelper.GetVideoControllersForLocalPlayer())) return;
        foreach (var pdf in _networkControllers.OnOtherTvs(RoomTvCastHelper.GetPdfControllersForLocalPlayer())) pdf.CmdStop();
        // The room would see nothing but the last picture of a film that has run out here.
        if (Player.Length > 0 && Player.Time >= Player.Length) Player.Play();
        spawner.SpawnVideo(_currentUrl, _currentTitle, null, Player.Length);
        // WholeState is taken after the possible restart above, so the TVs are told the state that
        // results from it.
        _networkControllers.Tell(WholeState());
        ShowCast();
    }

    private void ClearScreens()
    {
        if (IsCasting) StopCast(tv => tv.CmdStop());
        else foreach (var tv in RoomTvCastHelper.GetVideoControllersForLocalPlayer()) tv.CmdStop();
    }

    private void StopCast(Action<NetworkVideoController> lastCommand)
    {
        // The command has to go out before End, while there is still a cast to tell it to.
        _networkControllers.Tell(lastCommand);
        _networkControllers.End();
        ShowCast();
    }

    private void ShowCast()
    {
        Audio.Mute = IsCasting;
        castActiveIndicator?.ActiveSelf = IsCasting;
        RefreshCastButton();
    }

    private static void SendPlayOrPause(NetworkVideoController tv, bool isPlaying)
    {
        if (isPlaying) tv.CmdPlay();
        else tv.CmdPause();
    }

    /// <summary>
    /// Sends the whole state along with the single command, since a seek or a volume alone would
    /// not bring a TV that missed earlier commands up to date.
    /// </summary>
    private void Broadcast(Action<NetworkVideoController> command) => _networkControllers.Tell(command, WholeState());

    /// <summary>Brings a TV to where the tablet is now, also later.</summary>
    private Action<NetworkVideoController> WholeState()
    {
        // Fixed when WholeState is called, not when the returned action runs. Before the player is
        // ready, the values meant for OnVideoPrepared stand in.
        var (isPlaying, position) = Player.IsPrepared ? (Player.IsPlaying, Player.Time) : (_wasPlaying, _savedTime);
        var (shownAt, volume) = (NetworkClock.Now, volumeSlider?.Value ?? Audio.Volume);
        return tv =>
        {
            SendPlayOrPause(tv, isPlaying);
            // Adds the time since the state was taken, if the video was playing: taken at 60 s and
            // sent 5 s later, it seeks to 65; paused, it seeks to 60.
            tv.CmdSeek((float)(isPlaying ? position + NetworkClock.Now - shownAt : position));
            tv.CmdSetVolume(volume);
        };
    }
}
