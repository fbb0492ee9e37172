using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Plays one clip at a time, from the place of its object or flat. While the source or its object is off it is silent;
/// a looping clip goes on afterwards, any other is over.
/// </summary>
[OpenToPacks]
public sealed class SoundSource : Behaviour
{
    // Faster than anything in a room: the source or the listener was put elsewhere.
    private const float JumpSpeed = 100;

    private Voice? _voice;
    private bool _isPaused;
    private bool _reachesListener;
    private float? _lastDistance;
    private float _speedNearer;

    /// <summary>Another clip stops the one that plays.</summary>
    public SoundClip? Clip
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            Stop();
        }
    }

    /// <summary>Plays by itself whenever the source is switched on.</summary>
    public bool PlayOnStart { get; set; }
    public bool Loop { get; set; }
    public bool Mute { get; set; }

    /// <summary>0 to 1.</summary>
    public float Volume { get; set => field = Math.Clamp(value, 0, 1); } = 1;

    /// <summary>Speed and height together: 2 is twice as fast and an octave higher.</summary>
    public float Pitch { get; set => field = Math.Clamp(value, 0, 4); } = 1;

    /// <summary>0 is the most important. When too much plays at once, the highest numbers fall silent first.</summary>
    public int Priority { get; set; } = 128;

    /// <summary>0 sounds the same everywhere, 1 comes from the place of the object.</summary>
    public float SpatialBlend { get; set => field = Math.Clamp(value, 0, 1); }

    /// <summary>Metres; up to here a sound in space is at full strength.</summary>
    public float MinDistance { get; set => field = Math.Max(value, 0); } = 1;

    /// <summary>Metres; from here on a sound in space is silent. With an infinite one it is heard everywhere.</summary>
    public float MaxDistance { get; set => field = Math.Clamp(value, 0, float.MaxValue); } = 20;
    public RollOff RollOff { get; set; }

    /// <summary>Degrees: 0 comes from one point, 180 from all around.</summary>
    public float Spread { get; set => field = Math.Clamp(value, 0, 360); }

    /// <summary>How strongly movement changes the pitch: 0 not at all, 1 as in nature.</summary>
    public float DopplerLevel { get; set => field = Math.Clamp(value, 0, 5); } = 1;

    /// <summary>Leaves out the reverb filter of the object.</summary>
    public bool BypassEffects { get; set; }

    /// <summary>True exactly as long as something plays, also when it is muted or too far away to be heard.</summary>
    [NotInScenes] public bool IsPlaying => _voice is { HasEnded: false } && !_isPaused && IsActive && Clip.Exists();

    /// <summary>It plays, and was loud enough at the listener in the last frame to be heard at all.</summary>
    internal bool IsHeard => IsPlaying && _reachesListener;

    /// <summary>The place in the clip in seconds. Can be set while it plays.</summary>
    [NotInScenes]
    public float PlayedSeconds
    {
        get => _voice is { HasEnded: false } voice && Clip.Exists() ? (float)voice.Playhead / Clip.Rate : 0;
        set
        {
            if (_voice is { HasEnded: false } && Clip.Exists() && float.IsFinite(value))
                _voice = new Voice(Clip, (int)Math.Clamp(value * Clip.Rate, 0, Clip.Frames));
        }
    }

    /// <summary>Plays the clip from its start.</summary>
    public void Play()
    {
        Stop();
        if (Clip.Exists() && (IsActive || Loop)) _voice = new Voice(Clip);
    }

    public void Stop() => (_voice, _isPaused) = (null, false);
    public void Pause() => _isPaused = _voice != null;
    public void Resume() => _isPaused = false;

    protected override void OnEnabled()
    {
        SoundStage.Of(SceneObject.World).Sources.Add(this);
        if (PlayOnStart && _voice == null) Play();
    }

    protected override void OnDisabled()
    {
        SoundStage.Of(SceneObject.World).Sources.Remove(this);
        if (!Loop) Stop();
    }

    /// <summary>Puts what plays into the plan, as the listener hears it now.</summary>
    internal void AddTo(MixPlan plan, SoundListener? listener, float seconds)
    {
        if (_voice is { Failure: { } failure })
        {
            Log.Error($"{this}: the stream {Clip?.Name} failed and was stopped. {failure}");
            Stop();
        }
        if (!IsPlaying)
        {
            _lastDistance = null;
            return;
        }
        var voice = new VoicePlan
        {
            Voice = _voice!,
            Width = 1 - SpatialBlend,
            Pitch = Pitch,
            Loop = Loop,
            Priority = Priority,
            Reverb = !BypassEffects && SceneObject.Find<ReverbFilter>() is { IsActive: true } filter ? filter.Reverb : null,
        };
        var (loudness, side) = (Mute ? 0 : Volume, 0f);
        if (SpatialBlend > 0)
        {
            var reaches = 0f;
            if (listener != null)
            {
                var fromListener = Transform.Position - listener.Transform.Position;
                reaches = Hearing.Loudness(RollOff, MinDistance, MaxDistance, fromListener.Length());
                side = Hearing.Side(fromListener, listener.Transform.Right, Spread) * SpatialBlend;
                voice.Pitch *= Hearing.Doppler(SpeedNearer(fromListener.Length(), seconds), DopplerLevel * SpatialBlend);
            }
            loudness *= 1 + (reaches - 1) * SpatialBlend;
        }
        (voice.Left, voice.Right) = Hearing.Ears(side);
        voice.Left *= loudness;
        voice.Right *= loudness;
        _reachesListener = loudness * plan.Volume > 0;
        plan.Add(voice);
    }

    private float SpeedNearer(float distance, float seconds)
    {
        var speed = _lastDistance is { } last && seconds > 0 ? (last - distance) / seconds : 0;
        _lastDistance = distance;
        // Also when the source was at no place at all, or its pitch would never be a number again.
        if (!(MathF.Abs(speed) <= JumpSpeed)) speed = 0;
        // Frames are uneven, ears notice it; a tenth of a second evens them out.
        return _speedNearer += (speed - _speedNearer) * Math.Min(seconds * 10, 1);
    }
}
