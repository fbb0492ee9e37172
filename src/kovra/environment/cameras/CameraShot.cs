using Kovra.Engine;

/// <summary>Moves its camera along a way that takes a set time: once, over and over, or there and back.</summary>
public abstract class CameraShot : Behaviour
{
    private protected const float ShortestDuration = 0.0001f;

    /// <summary>Seconds from one end to the other.</summary>
    public float duration;
    public bool playOnStart = true;

    /// <summary>Goes on at its own pace while the room's time is slowed down or stands still.</summary>
    public bool useUnscaledTime;

    private float _elapsed;
    private bool _playing;
    private bool _pingPongForward = true;

    /// <summary>A single run has reached its end.</summary>
    public event Action? Finished;

    [NotInScenes] public bool IsPlaying => _playing;
    [NotInScenes] public float Duration => duration;
    [NotInScenes] public float NormalizedTime => duration > ShortestDuration ? Math.Clamp(_elapsed / duration, 0, 1) : 1;

    public void Play()
    {
        if (!CanMove) return;
        (_elapsed, _playing, _pingPongForward) = (0, true, true);
    }

    /// <summary>The camera stays where it is.</summary>
    public void Stop() => _playing = false;

    public void Pause() => _playing = false;

    public void Resume()
    {
        if (CanMove) _playing = true;
    }

    public void ResetToStart()
    {
        (_elapsed, _pingPongForward) = (0, true);
        if (CanMove) ApplyPose(0, 0);
    }

    /// <summary>0 to 1, along the way as time goes.</summary>
    public void SetProgress(float t)
    {
        t = Math.Clamp(t, 0, 1);
        _elapsed = t * duration;
        if (CanMove) ApplyPose(t, 0);
    }

    /// <summary>A single run from the start, which somebody else begins.</summary>
    public void PrepareForSequence()
    {
        playOnStart = false;
        PlaysOnlyOnce();
        _playing = false;
        ResetToStart();
    }

    private protected enum Repeat { Once, Loop, PingPong }

    private protected abstract Repeat Repeats { get; }

    private protected abstract void PlaysOnlyOnce();

    private protected virtual bool CanMove => true;

    /// <summary>Without time the camera turns at once; otherwise it may take some.</summary>
    private protected abstract void ApplyPose(float rawT, float dt);

    protected override void LateTick()
    {
        if (!_playing || duration <= ShortestDuration || !CanMove) return;
        var dt = useUnscaledTime ? Time.UnscaledDelta : Time.Delta;
        _elapsed += _pingPongForward ? dt : -dt;
        switch (Repeats)
        {
            case Repeat.PingPong when _elapsed >= duration:
                (_elapsed, _pingPongForward) = (duration, false);
                break;
            case Repeat.PingPong when _elapsed <= 0:
                (_elapsed, _pingPongForward) = (0, true);
                break;
            case Repeat.Loop when _elapsed >= duration:
                _elapsed -= duration;
                break;
            case Repeat.Once when _elapsed >= duration:
                (_elapsed, _playing) = (duration, false);
                ApplyPose(1, 0);
                Finished?.Invoke();
                return;
        }
        ApplyPose(NormalizedTime, dt);
    }

    private protected static float Ease(int kind, float t)
    {
        t = Math.Clamp(t, 0, 1);
        return kind switch
        {
            1 => Scalars.SmoothStep(t),
            2 => t < 0.5f ? 4 * t * t * t : 1 - MathF.Pow(2 - 2 * t, 3) / 2,
            _ => t,
        };
    }
}
