using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>The clip in play below one object, and for a while those that it takes over from.</summary>
internal sealed class ClipMix(Transform root)
{
    // A struct, since in a full room somebody starts or stops walking in every frame.
    private struct Playing(ClipState state, AnimationClip? clip, AnimatedValue?[] values)
    {
        public readonly ClipState State = state;
        public readonly AnimationClip? Clip = clip;
        public readonly AnimatedValue?[] Values = values;

        /// <summary>Seconds of the clip, counted on through all its repetitions.</summary>
        public double Time;
        public float Weight, WeightBeforeFade;
    }

    private const float Hair = 1e-5f; // Frame times are sums of rounded numbers, and would miss the end by this.
    private const float Unseen = 0.01f;

    private readonly AnimatedValues _animated = new(root);
    private readonly List<Playing> _playing = [];
    private readonly List<ClipState> _ended = [];
    private float _fadeLength, _faded;

    private Span<Playing> All => CollectionsMarshal.AsSpan(_playing);

    /// <summary>Null when nothing plays.</summary>
    public ClipState? Current => _playing.Count > 0 ? _playing[^1].State : null;

    public bool IsFading => _playing.Count > 0 && _faded < _fadeLength - Hair;

    /// <summary>Seconds since the current clip began, counted on through its repetitions.</summary>
    public double Time
    {
        get => _playing.Count > 0 ? _playing[^1].Time : 0;
        set
        {
            if (_playing.Count > 0) All[^1].Time = value;
        }
    }

    /// <summary>Of the current clip, in its own time; 0 once it has come to its end.</summary>
    public double SecondsLeft => _playing.Count > 0 ? SecondsLeftOf(_playing[^1].State, Time) : 0;

    public void Start(ClipState state, double time, float fadeSeconds)
    {
        if (fadeSeconds <= 0) _playing.Clear();
        if (_playing.Count == 0) _animated.BeginAnew();
        // Who changes to and fro faster than a fade takes never ends one, and would gather clips for ever.
        for (; _playing.Count > 1 && All[0].Weight < Unseen; _playing.RemoveAt(0)) All[1].Weight += All[0].Weight;
        foreach (ref var playing in All) playing.WeightBeforeFade = playing.Weight;
        var clip = state.Clip.OrNone();
        _playing.Add(new Playing(state, clip, clip == null ? [] : _animated.Find(clip)) { Time = time, Weight = fadeSeconds <= 0 ? 1 : 0 });
        (_fadeLength, _faded) = (fadeSeconds, 0);
    }

    public void Stop() => _playing.Clear();

    public void Advance(float seconds, float speed)
    {
        foreach (ref var playing in All)
        {
            if (!playing.State.RunsByClock) continue;
            var before = playing.Time;
            playing.Time += seconds * speed * playing.State.Speed;
            if (Ends(playing, before) && playing.State.Ended.ListenerCount > 0) _ended.Add(playing.State);
        }
        if (_playing.Count == 0) return;
        _faded += seconds;
        var share = IsFading ? _faded / _fadeLength : 1;
        if (share == 1) _playing.RemoveRange(0, _playing.Count - 1);
        foreach (ref var playing in All) playing.Weight = playing.WeightBeforeFade * (1 - share);
        All[^1].Weight = share;
    }

    /// <summary>Puts everything where the clips have it now.</summary>
    public void Pose()
    {
        foreach (var playing in _playing)
        {
            if (playing.Clip is not { IsDestroyed: false } clip || playing.Weight == 0) continue;
            var time = PlaceIn(clip, playing);
            for (var i = 0; i < playing.Values.Length; i++) playing.Values[i]?.Add(clip.Tracks[i].At(time), playing.Weight);
        }
        _animated.Write();
    }

    /// <summary>Stops, and puts everything back to where it was before any clip moved it.</summary>
    public void Restore()
    {
        Stop();
        _animated.Restore();
    }

    /// <summary>Comes last in a frame, since listeners may start other clips.</summary>
    public void TellEnded()
    {
        if (_ended.Count == 0) return;
        var ended = _ended.ToArray();
        _ended.Clear();
        foreach (var state in ended) state.Ended.Invoke();
    }

    private static float PlaceIn(AnimationClip clip, Playing playing)
    {
        if (clip.Length == 0) return 0;
        if (!playing.State.Loop && SecondsLeftOf(playing.State, playing.Time) == 0) return playing.State.Speed < 0 ? 0 : clip.Length;
        if (!playing.State.Loop) return (float)Math.Clamp(playing.Time, 0, clip.Length);
        return (float)(playing.Time - Math.Floor(playing.Time / clip.Length) * clip.Length);
    }

    private static bool Ends(Playing playing, double before)
    {
        var length = playing.State.ClipLength;
        if (!playing.State.Loop || length == 0)
            return SecondsLeftOf(playing.State, playing.Time) == 0 && SecondsLeftOf(playing.State, before) > 0;
        return Math.Floor(playing.Time / length) != Math.Floor(before / length);
    }

    private static double SecondsLeftOf(ClipState state, double time)
    {
        var left = state.Speed < 0 ? time : state.ClipLength - time;
        return left > Hair ? left : 0;
    }
}
