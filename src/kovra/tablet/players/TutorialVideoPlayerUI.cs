/*
 * Plays a single clip on a panel, with no network and no memory of its own beyond the player's.
 * OnEnabled, SetClip and StopVideo all get it ready through PrepareVideo, and VideoPanel then runs
 * the controls. It does not start by itself: the user has to press play.
 */
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Plays one video that comes with the program or the room, for this user alone.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class TutorialVideoPlayerUI : VideoPanel
{
    public VideoClip? tutorialClip;
    public string tutorialTitle = "Tutorial";
    public Image? volumeIcon;
    public Picture? volumeOnSprite, volumeOffSprite;
    public bool loopVideo;
    public float defaultVolume = 0.75f;

    /// <summary>
    /// Hours appear only from one hour on: 125 s gives "02:05" and 3725 s gives "1:02:05".
    /// </summary>
    public static string FormatTime(double seconds) => TimeSpan.FromSeconds(seconds) is var time && time.TotalHours >= 1
        ? $"{(int)time.TotalHours:D1}:{time.Minutes:D2}:{time.Seconds:D2}"
        : $"{time.Minutes:D2}:{time.Seconds:D2}";

    public void SetClip(VideoClip? clip, string? title)
    {
        tutorialClip = clip;
        // An empty title keeps the former one, while the clip is replaced in either case.
        if (!string.IsNullOrEmpty(title))
        {
            tutorialTitle = title;
            titleText?.Text = Texts.Of(title);
        }
        PrepareVideo();
    }

    /// <summary>Back at the first picture. A hidden panel gets ready when it is next shown.</summary>
    public void StopVideo()
    {
        Player.Stop();
        loadingSpinner?.ActiveSelf = false;
        // Called by hand because Tick leaves the controls alone while the player is not prepared.
        // The play button ignores presses in that state too, hence the new preparing below.
        ShowPlayback();
        if (IsActive && tutorialClip != null) PrepareVideo();
    }

    protected override string TimeText(double seconds) => FormatTime(seconds);

    protected override void OnCreated()
    {
        Player.Loop = loopVideo;
        Audio.Volume = defaultVolume;
        volumeSlider?.SetQuietly(defaultVolume);
        titleText?.Text = Texts.Of(tutorialTitle);
        BindUIEvents();
    }

    protected override void OnEnabled()
    {
        // A clip that is still prepared was only paused by OnDisabled, so it keeps its position.
        if (tutorialClip != null && !Player.IsPrepared) PrepareVideo();
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Find<VideoPlayer>()?.Pause();
    }

    protected override void OnVideoPrepared() => Log.Info($"🎬 [TutorialVideoPlayer] Ready — Duration: {FormatTime(Player.Length)}");

    protected override void OnVolumeChanged(float value)
    {
        Audio.Volume = value;
        // At 0.01 or below the sound counts as off. Unless both pictures are set, the icon stays
        // as it is.
        if (volumeOnSprite != null && volumeOffSprite != null) volumeIcon?.Picture = value > 0.01f ? volumeOnSprite : volumeOffSprite;
    }

    private void PrepareVideo()
    {
        // Assigned before the test, so that a null clip also replaces the former one in the
        // player.
        Player.Clip = tutorialClip;
        if (tutorialClip == null)
        {
            Log.Warning("🎬 [TutorialVideoPlayer] No tutorial clip assigned!");
            return;
        }
        BeginPreparing();
        Log.Info($"🎬 [TutorialVideoPlayer] Preparing: {tutorialClip.Name}");
    }
}
