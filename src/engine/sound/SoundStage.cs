namespace Kovra.Engine;

/// <summary>
/// All sound of one world. Once a frame it looks where everything stands and tells the mixer; who hears the mixer is
/// another matter, and on a server nobody does.
/// </summary>
internal sealed class SoundStage : IDisposable
{
    // People talk, a video runs, things rattle: beyond this number nobody can tell sounds apart.
    private const int MostHeard = 64;

    private readonly World _world;
    private double _nextCheck;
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

    /// <summary>What takes blocks from the mixer, if anything does.</summary>
    public Loudspeaker? Loudspeaker { get; private set; }

    /// <summary>The name of the device that the user chose, kept also while nothing is connected.</summary>
    public string Output
    {
        get;
        set
        {
            field = value;
            Loudspeaker?.Choose(value);
        }
    } = "";

    /// <summary>Somebody else takes blocks from the mixer.</summary>
    public bool IsMixedByHand { get; private set; }

    /// <summary>False where no sound goes anywhere, as on a server.</summary>
    public bool IsMixed => Loudspeaker != null || IsMixedByHand;

    public void Connect(IOutputs outputs)
    {
        Loudspeaker?.Dispose();
        (Loudspeaker, IsMixedByHand) = (new Loudspeaker(outputs, Mixer, Output), false);
    }

    public void MixByHand()
    {
        Loudspeaker?.Dispose();
        (Loudspeaker, IsMixedByHand) = (null, true);
    }

    public void Dispose() => Loudspeaker?.Dispose();

    private void TellMixer()
    {
        var plan = Mixer.NextPlan;
        plan.Clear();
        plan.Volume = Volume;
        var listener = Listeners.Count > 0 ? Listeners[^1] : null;
        foreach (var source in Sources) source.AddTo(plan, listener, _world.Clock.UnscaledDelta);
        plan.Limit(MostHeard);
        Mixer.SendPlan();
        if (Loudspeaker != null) CheckDevices(Loudspeaker);
        else if (!IsMixedByHand) PassUnheard();
    }

    private void CheckDevices(Loudspeaker loudspeaker)
    {
        if (_world.Clock.UnscaledNow < _nextCheck) return;
        _nextCheck = _world.Clock.UnscaledNow + 1;
        loudspeaker.Check();
    }

    /// <summary>Where nobody takes blocks, clips come to their end all the same.</summary>
    private void PassUnheard()
    {
        _unheardFrames += (double)_world.Clock.UnscaledDelta * Sound.Rate;
        var whole = (int)_unheardFrames;
        _unheardFrames -= whole;
        Mixer.Skip(whole);
    }
}
