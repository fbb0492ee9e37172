/*
 * Ties a video player and its sound to the controls on a panel. A subclass calls BindUIEvents once
 * when created, then sets the player's source and calls BeginPreparing; the player answers through
 * ShowPrepared or ShowFailure. ShowPlayback is the one place that draws icon, slider and current
 * time, from Tick and after each change. User actions change the own player first and then call
 * the subclass through OnPlayToggled, OnSought or OnVolumeChanged.
 */
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>What the two video players share: a picture, play and pause, a time slider that seeks when it is let go, and volume.</summary>
[Requires(typeof(VideoPlayer)), Requires(typeof(SoundSource))]
public abstract class VideoPanel : Behaviour
{
    /// <summary>The slider moves in so many steps, since each draws it anew.</summary>
    private const int SliderSteps = 300;

    public TextureImage? displayScreen;
    public Label? titleText, currentTimeText, totalTimeText;
    public SceneObject? loadingSpinner, volumeContainer;
    public Button? playPauseButton, volumeButton;
    public Image? playPauseIcon;
    public Picture? playIcon, pauseIcon;
    public Slider? timeSlider, volumeSlider;

    /// <summary>Says why a video does not play.</summary>
    public Label? errorText;

    private bool _isDraggingSlider;
    /// <summary>
    /// The whole second now in currentTimeText. It starts at -1, which differs from second 0, so
    /// the first call writes the text.
    /// </summary>
    private int _shownSecond = -1;

    protected VideoPlayer Player => Find<VideoPlayer>()!;
    protected SoundSource Audio => Find<SoundSource>()!;
    /// <summary>
    /// Ended in OnDestroyed, so an override there has to call the base.
    /// </summary>
    protected Listening Controls { get; } = new();

    public void OnBeginDrag() => _isDraggingSlider = true;

    public void OnEndDrag()
    {
        // Cleared before seeking, because ShowPlayback leaves slider and time alone during a drag.
        _isDraggingSlider = false;
        SeekToSliderPosition();
    }

    protected abstract string TimeText(double seconds);
    protected abstract void OnVideoPrepared();
    protected abstract void OnVolumeChanged(float value);

    /// <summary>The user has pressed play or pause, and the own player has followed.</summary>
    protected virtual void OnPlayToggled() { }

    protected virtual void OnSought() { }

    protected void BindUIEvents()
    {
        Player.SoundSource = Audio;
        Player.SeeksFreely = true;
        Player.Prepared += ShowPrepared;
        Player.Ended += OnVideoFinished;
        Player.Failed += ShowFailure;
        Controls.To(playPauseButton?.Clicked, OnPlayPauseClicked);
        Controls.To(volumeButton?.Clicked, OnVolumeButtonClicked);
        Controls.To(volumeSlider?.ValueChanged, OnVolumeChanged);
        var pointer = timeSlider?.SceneObject.FindOrAdd<PointerEvents>();
        Controls.To(pointer?.Pressed, _ => OnBeginDrag());
        Controls.To(pointer?.Released, _ => OnEndDrag());
        volumeContainer?.ActiveSelf = false;
        loadingSpinner?.ActiveSelf = false;
        totalTimeText?.Text = ShownTime(0);
        ShowPlayback();
    }

    protected void BeginPreparing()
    {
        loadingSpinner?.ActiveSelf = true;
        errorText?.Text = "";
        totalTimeText?.Text = ShownTime(0);
        // Hidden until ShowPrepared has assigned the new texture, so the last video's picture does
        // not stay.
        displayScreen?.Enabled = false;
        Player.Prepare();
        ShowPlayback();
    }

    protected void ShowPlayback()
    {
        playPauseIcon?.Picture = Player.IsPlaying ? pauseIcon : playIcon;
        if (_isDraggingSlider) return;
        // Rounded to whole steps: 10 s of 90 is 33.3 steps, so 33 / 300 = 0.11. A length of 0, as
        // before preparing, gives 0 instead of a division by zero.
        timeSlider?.SetQuietly(Player.Length > 0 ? (float)Math.Round(Player.Time / Player.Length * SliderSteps) / SliderSteps : 0);
        // Spares making the same text in each frame: 7.2 and 7.9 both show second 7.
        if (_shownSecond == (int)Player.Time) return;
        _shownSecond = (int)Player.Time;
        currentTimeText?.Text = ShownTime(Player.Time);
    }

    protected override void Tick()
    {
        if (Player.IsPrepared) ShowPlayback();
    }

    /// <summary>
    /// The release may not arrive once the panel is hidden, and a flag left set would freeze slider
    /// and time.
    /// </summary>
    protected override void OnDisabled() => _isDraggingSlider = false;

    protected override void OnDestroyed() => Controls.End();

    private string ShownTime(double seconds) => Texts.InOwnDigits(TimeText(seconds));

    private void ShowPrepared(VideoPlayer player)
    {
        loadingSpinner?.ActiveSelf = false;
        displayScreen?.Texture = player.Texture;
        displayScreen?.Enabled = true;
        totalTimeText?.Text = ShownTime(player.Length);
        // Before ShowPlayback, since the subclass may seek or start the video here.
        OnVideoPrepared();
        ShowPlayback();
    }

    private void OnVideoFinished(VideoPlayer player) => ShowPlayback();

    private void ShowFailure(VideoPlayer player)
    {
        loadingSpinner?.ActiveSelf = false;
        displayScreen?.Enabled = false;
        errorText?.Text = Texts.Of(player.Error!);
        ShowPlayback();
    }

    private void OnPlayPauseClicked()
    {
        if (!Player.IsPrepared) return;
        if (Player.IsPlaying) Player.Pause();
        else Player.Play();
        ShowPlayback();
        OnPlayToggled();
    }

    private void OnVolumeButtonClicked() => volumeContainer?.ActiveSelf = !volumeContainer.ActiveSelf;

    private void SeekToSliderPosition()
    {
        if (timeSlider != null && Player is { IsPrepared: true, Length: > 0 })
        {
            // The slider holds a share of the length: 0.25 of 200 s seeks to 50 s.
            Player.Time = Player.Length * timeSlider.Value;
            OnSought();
        }
        // Also without a seek, so that a slider dragged on an unready video goes back to the real
        // position.
        ShowPlayback();
    }
}
