namespace Kovra.Engine;

/// <summary>
/// All sound of one world. Once a frame it looks where everything stands and tells the mixer; who hears the mixer is
/// another matter, and on a server nobody does.
/// </summary>
internal sealed class SoundStage
{
    // People talk, a video runs, things rattle: beyond this number nobody can tell sounds apart.
    private const int MostHeard = 64;

    private readonly World _world;
    private double _unheardFrames;

    private SoundStage(World world)
    {
        _world = world;
        world.On(FrameStep.Send, TellMixer);
    }

    public static SoundStage Of(World world) => world.Service(static world => new SoundStage(world));

    public Mixer Mixer { get; } = new();
    public List<SoundListener> Listeners { get; } = [];
    public List<SoundSource> Sources { get; } = [];
    public float Volume { get; set => field = Math.Clamp(value, 0, 2); } = 1;

    /// <summary>Somebody takes blocks from the mixer. If not, time passes for the clips by the frame.</summary>
    public bool IsHeard { get; set; }

    private void TellMixer()
    {
        var plan = Mixer.NextPlan;
        plan.Clear();
        plan.Volume = Volume;
        var listener = Listeners.Count > 0 ? Listeners[^1] : null;
        foreach (var source in Sources) source.AddTo(plan, listener, _world.Clock.UnscaledDelta);
        plan.Limit(MostHeard);
        Mixer.SendPlan();
        if (!IsHeard) PassUnheard();
    }

    private void PassUnheard()
    {
        _unheardFrames += (double)_world.Clock.UnscaledDelta * Sound.Rate;
        var whole = (int)_unheardFrames;
        _unheardFrames -= whole;
        Mixer.Skip(whole);
    }
}
