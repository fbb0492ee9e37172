namespace Kovra.Engine;

/// <summary>
/// Plays clips by name, one after another or fading into each other. When a clip ends, or the player is stopped or switched
/// off, everything stays as the clip left it.
/// </summary>
[OpenToPacks]
public sealed class ClipPlayer : AnimatedBehaviour
{
    public List<ClipState> Clips { get; } = [];

    /// <summary>Begins with the first clip as soon as it starts.</summary>
    public bool PlaysAtStart { get; set; } = true;

    [NotInScenes] public bool IsPlaying => Mix.Current != null;

    /// <summary>The one that plays, or that others fade into.</summary>
    [NotInScenes] public ClipState? Current => Mix.Current;

    /// <summary>Seconds since the current clip began.</summary>
    [NotInScenes]
    public float Time
    {
        get => (float)Mix.Time;
        set => Mix.Time = value;
    }

    private ClipMix Mix => field ??= new ClipMix(Transform);

    public ClipState? Find(string name)
    {
        foreach (var state in Clips)
            if (state.Name == name) return state;
        return null;
    }

    /// <summary>The present one stays if there is one of this name.</summary>
    public ClipState Add(AnimationClip clip, string? name = null)
    {
        if (Find(name ?? clip.Name) is { } present) return present;
        var state = new ClipState { Clip = clip, Name = name ?? "" };
        Clips.Add(state);
        return state;
    }

    /// <summary>A clip that plays already goes on. False when there is none of this name.</summary>
    public bool Play(string name, float fadeSeconds = 0)
    {
        if (Find(name) is not { } state)
        {
            Log.Warning($"{this} has no clip \"{name}\".{NearestName.Hint(name, Clips.Select(known => known.Name))}");
            return false;
        }
        if (Mix.Current != state) Mix.Start(state, state.Speed < 0 ? state.ClipLength : 0, fadeSeconds);
        return true;
    }

    public void Stop() => Mix.Stop();

    /// <summary>Stops, and puts everything at once where the clip has it at this time. Works while switched off, too.</summary>
    public bool ShowPose(string name, float seconds)
    {
        Stop();
        if (!Play(name)) return false;
        Mix.Time = seconds;
        Mix.Pose();
        Stop();
        return true;
    }

    protected override void OnStarted()
    {
        if (PlaysAtStart && !IsPlaying && Clips.Count > 0) Play(Clips[0].Name);
    }

    private protected override void Advance(float seconds, bool shown)
    {
        Mix.Advance(seconds, 1);
        if (shown) Mix.Pose();
        if (Mix is { SecondsLeft: 0, IsFading: false, Current.Loop: false }) Mix.Stop();
        Mix.TellEnded();
    }
}
