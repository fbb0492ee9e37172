namespace Kovra.Engine;

/// <summary>What to do while no camera sees any of the renderers on and below an object.</summary>
public enum OffScreen
{
    /// <summary>Goes on as if it were seen.</summary>
    Animate,
    /// <summary>Time goes on, but nothing is moved.</summary>
    OnlyTime,
    Sleep,
}

/// <summary>Plays clips on its object and all below it. Switched off, it leaves everything as it stands.</summary>
public abstract class AnimatedBehaviour : Behaviour
{
    private const int FramesBetweenSearches = 32;

    private readonly List<Renderer> _renderers = [];
    private long _searched = long.MinValue / 2;
    private long _movedIn = long.MinValue;

    /// <summary>Counts only where there is something to be seen: a canvas or an invisible platform always moves.</summary>
    public OffScreen WhenOffScreen { get; set; }

    /// <summary>Follows unscaled time, so that it also moves while the game stands still.</summary>
    public bool RealTime { get; set; }

    /// <summary>Stands still to spare the machine. Apart from <see cref="Behaviour.Enabled"/>, which says whether it shall play.</summary>
    [NotInScenes] public bool IsResting { get; set; }

    /// <summary>Whether it has put things in their places since this frame began.</summary>
    [NotInScenes] public bool HasMoved => _movedIn == SceneObject.World.Clock.Frame;

    protected override void OnEnabled() => AnimationLoop.Of(SceneObject.World).Join(this);
    protected override void OnDisabled() => AnimationLoop.Of(SceneObject.World).Leave(this);

    internal void RunFrame(Clock clock)
    {
        if (IsResting) return;
        var seconds = RealTime ? clock.UnscaledDelta : clock.Delta;
        var shown = WhenOffScreen == OffScreen.Animate || IsShown();
        if (shown || WhenOffScreen == OffScreen.OnlyTime) Step(seconds, shown);
    }

    private protected void Step(float seconds, bool shown)
    {
        if (shown) _movedIn = SceneObject.World.Clock.Frame;
        Advance(seconds, shown);
    }

    private protected abstract void Advance(float seconds, bool shown);

    private bool IsShown()
    {
        var frame = SceneObject.World.Clock.Frame;
        if (frame - _searched > FramesBetweenSearches)
        {
            _searched = frame;
            _renderers.Clear();
            SceneObject.FindAllInChildren(_renderers, alsoInactive: true);
        }
        foreach (var renderer in _renderers)
            if (renderer.IsVisible) return true;
        return _renderers.Count == 0;
    }
}

/// <summary>Lets all clips of a world go on once a frame, after the ticks and before lists and canvases are laid out.</summary>
internal sealed class AnimationLoop
{
    private const int BeforeLayout = -10;

    private readonly World _world;
    private readonly List<AnimatedBehaviour?> _playing = [];

    private AnimationLoop(World world)
    {
        _world = world;
        world.On(FrameStep.Animate, Run, BeforeLayout);
    }

    public static AnimationLoop Of(World world) => world.Service(static world => new AnimationLoop(world));

    public void Join(AnimatedBehaviour behaviour) => _playing.Add(behaviour);

    public void Leave(AnimatedBehaviour behaviour) => _playing[_playing.IndexOf(behaviour)] = null;

    private void Run()
    {
        _playing.RemoveAll(static behaviour => behaviour == null);
        for (var i = 0; i < _playing.Count; i++)
        {
            try { _playing[i]?.RunFrame(_world.Clock); }
            catch (Exception failure) { Log.Error($"{_playing[i]}: the animation failed. {failure}"); }
        }
    }
}
