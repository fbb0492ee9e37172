using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>
/// Plays a video into a texture and a sound source. Its own clock leads: it never waits for the decoder, so players that were
/// set to the same time stay together. On a server it is plain data, and never becomes prepared.
/// </summary>
[OpenToPacks]
public sealed class VideoPlayer : Behaviour
{
    /// <summary>Seconds unseen and unheard after which ffmpeg is ended. A glance aside should not cost a new start.</summary>
    private const double SleepAfter = 3;

    /// <summary>
    /// Each start of ffmpeg fetches megabytes, and who seeks without end causes it for everybody in the room. So there are a few
    /// at once, and then one in so many seconds; after a failure the next has to wait as long.
    /// </summary>
    private const double StartsAtOnce = 8, SecondsPerStart = 3;

    private readonly TokenBucket _starts = new(StartsAtOnce, 1 / SecondsPerStart);
    private string _url = "";
    private VideoClip? _clip;
    private VideoSound? _sound;
    private CancellationTokenSource? _closing;
    private Task<VideoPlayback>? _opening;
    private VideoPlayback? _playback;
    private bool _isPreparing;
    private bool _shallPlay;
    private double _time;
    private double _opensFrom = double.NegativeInfinity;
    private double _noticedAt;

    /// <summary>Length, size and the first picture are there. Comes once for each <see cref="Prepare"/>, in a later frame.</summary>
    public event Action<VideoPlayer>? Prepared;

    /// <summary>The end is reached; in a loop, each time.</summary>
    public event Action<VideoPlayer>? Ended;

    /// <summary>The player has stopped, and <see cref="Error"/> says why.</summary>
    public event Action<VideoPlayer>? Failed;

    /// <summary>An https address, http to this machine, or the name of a shipped video. Setting it stops the player.</summary>
    public string Url { get => _url; set => Choose(value ?? "", null); }

    /// <summary>In place of an address. Setting it stops the player.</summary>
    public VideoClip? Clip { get => _clip; set => Choose("", value); }

    /// <summary>Plays the sound, with its own volume and place. Without one the video is silent.</summary>
    public SoundSource? SoundSource { get; set; }

    public bool Mute { get; set; }
    public bool Loop { get; set; }

    /// <summary>Pixels. A video with a longer side is scaled down; holds from the next one on.</summary>
    public int LongestSide { get; set => field = Math.Clamp(value, 16, Picture.LongestSide); } = 1920;

    /// <summary>In place of <see cref="LongestSide"/>: the size of the texture for that of a video. Asked on another thread.</summary>
    [NotInScenes] public Func<PixelSize, PixelSize>? TextureSize { get; set; }

    /// <summary>Decodes also while nobody sees or hears it: for code that reads the pixels of <see cref="Texture"/> itself.</summary>
    public bool NeverSleeps { get; set; }

    /// <summary>For a film in which one user seeks, and for nobody else: then each seek may fetch it anew.</summary>
    [NotInScenes] public bool SeeksFreely { get; set; }

    /// <summary>For a material or a <see cref="TextureImage"/>. It can be another one whenever <see cref="Prepared"/> comes.</summary>
    [NotInScenes] public Picture? Texture { get; private set; }

    [NotInScenes] public bool IsPrepared { get; private set; }
    [NotInScenes] public bool IsPlaying => IsPrepared && _shallPlay;

    /// <summary>One of <see cref="VideoErrors"/> after a failure, until the next attempt or stop; else null.</summary>
    [NotInScenes] public string? Error { get; private set; }

    /// <summary>Seconds; 0 while it is unknown.</summary>
    [NotInScenes] public double Length => _playback?.Length ?? 0;

    /// <summary>Of the video itself, upright; 0 while it is unknown.</summary>
    [NotInScenes] public PixelSize Size => _playback?.Format.Size ?? default;

    [NotInScenes] public bool HasSound => _playback is { Format.HasSound: true };

    /// <summary>Seconds from the beginning. Setting it seeks: it reads so at once, and the picture follows.</summary>
    [NotInScenes]
    public double Time
    {
        get => _time;
        set
        {
            if (!double.IsFinite(value)) return;
            _time = Math.Clamp(value, 0, Length > 0 ? Length : VideoFormat.LongestLength);
            _playback?.Seek(_time);
            _sound?.JumpTo(_time);
        }
    }

    internal VideoDecoder? Decoder => _playback?.Decoder;

    private double Now => SceneObject.World.Clock.UnscaledNow;

    /// <summary>Opens the video in the background. <see cref="Prepared"/> or <see cref="Failed"/> follows.</summary>
    public void Prepare()
    {
        Error = null;
        _isPreparing = (_url != "" || _clip != null) && SceneObject.World.Settings.Device != DeviceKind.Server;
    }

    /// <summary>Prepares first if need be. At the end, it begins again.</summary>
    public void Play()
    {
        if (!IsPrepared) Prepare();
        else if (Length > 0 && _time >= Length) Time = 0;
        _shallPlay = true;
    }

    public void Pause()
    {
        _shallPlay = false;
        _sound?.Stop();
    }

    /// <summary>Closes the video. The texture stays, and turns black.</summary>
    public void Stop()
    {
        Pause();
        _closing?.Cancel();
        _closing = null;
        _opening = null;
        _playback?.Sleep();
        if (_playback != null) Blacken();
        _playback = null;
        _isPreparing = false;
        _time = 0;
        IsPrepared = false;
        Error = null;
    }

    protected override void Tick()
    {
        if (!_isPreparing && !IsPrepared) return;
        var hasEnded = IsPlaying && Advance();
        try
        {
            _playback ??= Open();
            if (_playback != null) Follow(_playback);
        }
        catch (VideoException failure)
        {
            Fail(failure);
            return;
        }
        catch (Exception failure)
        {
            // A program or a file that behaves as none before. Trying again with every frame would not help.
            Log.Error($"{this} cannot go on. {failure}");
            Fail(new VideoException(VideoErrors.Unreadable, failure.Message));
            return;
        }

        // Last, since listeners may stop the player or give it another video.
        if (hasEnded) Ended?.Invoke(this);
        if (!_isPreparing || !IsPrepared) return;
        _isPreparing = false;
        Prepared?.Invoke(this);
    }

    /// <summary>The clock stands still meanwhile.</summary>
    protected override void OnDisabled()
    {
        _sound?.Stop();
        _playback?.Sleep();
    }

    protected override void OnDestroyed()
    {
        Stop();
        _sound?.Dispose();
        Texture?.Destroy();
    }

    private void Choose(string url, VideoClip? clip)
    {
        Stop();
        _url = url;
        _clip = clip;
    }

    /// <summary>True when it has come to the end.</summary>
    private bool Advance()
    {
        _time += SceneObject.World.Clock.UnscaledDelta;
        if (Length == 0 || _time < Length) return false;
        if (Loop) Time = _time % Length;
        else
        {
            _time = Length;
            Pause();
        }
        return true;
    }

    /// <summary>Null until ffprobe has answered.</summary>
    private VideoPlayback? Open()
    {
        if (_opening != null) return _opening.IsCompleted ? _opening.GetAwaiter().GetResult() : null;
        if (Now < _opensFrom) return null;

        _opensFrom = Now + VideoPlayback.StartInterval;
        _closing = new CancellationTokenSource();
        var source = _clip != null ? new VideoSource(_clip) : VideoSource.Of(_url);
        _opening = VideoPlayback.Open(source, LongestSide, TextureSize, _starts, SeeksFreely, _closing.Token);
        return null;
    }

    private void Follow(VideoPlayback playback)
    {
        var isSeen = Texture is { WasDrawn: true };
        Texture?.WasDrawn = false;
        if (isSeen || _sound is { IsHeard: true } || NeverSleeps || !IsPrepared) _noticedAt = Now;
        if (Now - _noticedAt < SleepAfter) playback.Follow(_time, Now, Loop && IsPlaying);
        else playback.Sleep();

        if (!IsPrepared && playback.Decoder is { HasBegun: true } or { End: not null })
        {
            if (playback.Decoder is { HasBegun: false, Start: 0, End: { } end }) throw end;
            FitTexture(playback.Size);
            IsPrepared = true;
        }
        if (IsPrepared) playback.Decoder?.Show(_time, Texture!);

        // Also while it sleeps: only a source that plays can tell that somebody has come near enough to hear it.
        if (IsPlaying && HasSound && !Mute && SoundSource.OrNone() is { IsActive: true } source)
            (_sound ??= new VideoSound()).Follow(source, playback.Decoder, _time);
        else _sound?.Stop();
    }

    private void FitTexture(PixelSize size)
    {
        if (Texture != null && size == new PixelSize(Texture.Width, Texture.Height)) return;
        Texture?.Destroy();
        Texture = new Picture(size.Width, size.Height) { Name = "Video", IsLive = true, Wrap = TextureWrap.Clamp };
        Blacken();
    }

    private void Blacken()
    {
        const uint OpaqueBlack = 0xFF000000;
        if (Texture == null) return;
        MemoryMarshal.Cast<byte, uint>(Texture.Pixels.AsSpan()).Fill(OpaqueBlack);
        Texture.MarkChanged();
    }

    private void Fail(VideoException failure)
    {
        // Before the first picture nothing can break off.
        var error = failure.Error == VideoErrors.CutOff && !IsPrepared ? VideoErrors.Unreadable : failure.Error;
        Stop();
        Error = error;
        _opensFrom = Now + SecondsPerStart;
        Log.Warning($"{this}: {error} {failure.Message}");
        Failed?.Invoke(this);
    }
}
