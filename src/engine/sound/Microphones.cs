namespace Kovra.Engine;

/// <summary>The microphones of this machine, or the simulated ones that stand in for them.</summary>
public static class Microphones
{
    /// <summary>In the order of the system; empty when there are none.</summary>
    public static IReadOnlyList<string> Names => Recorder.Of(World.Current).Microphones.Names;

    /// <summary>
    /// Records into a circle of so many seconds. Null when there is no such microphone or it does not take to the rate.
    /// </summary>
    public static Recording? Start(string name, float seconds, int rate) => Recorder.Of(World.Current).Start(name, seconds, rate);

    /// <summary>
    /// Lets simulated ones stand in for those of the machine: <c>Desk=voice.wav;Headset=440@16000,8000;Old=300@44100!</c>
    /// names three with a file or a tone in hertz, then the rates that each takes to, with a "!" when it records at that
    /// rate whatever is wished for.
    /// </summary>
    public static void Simulate(string microphones)
    {
        var world = World.Current;
        Recorder.Of(world).Microphones = SimulatedMicrophones.Parse(microphones, world.Clock);
    }
}

/// <summary>Keeps the recordings of one world running.</summary>
internal sealed class Recorder : IDisposable
{
    private readonly List<Recording> _recordings = [];
    private readonly World _world;
    private int _state;
    private double _nextCheck;

    private Recorder(World world, IMicrophones microphones)
    {
        (_world, Microphones) = (world, microphones);
        world.On(FrameStep.Receive, TakeIn);
    }

    public static Recorder Of(World world) => world.Service(static world => new Recorder(world, new SystemMicrophones()));

    public IMicrophones Microphones { get; set; }

    public Recording? Start(string name, float seconds, int rate)
    {
        if (!Microphones.Names.Contains(name) || Microphones.Open(name, rate) is not { } capture) return null;
        var recording = new Recording(Microphones, name, capture, seconds);
        _recordings.Add(recording);
        return recording;
    }

    private void TakeIn()
    {
        if (_recordings.Count == 0) return;
        var devicesChanged = false;
        if (_world.Clock.UnscaledNow >= _nextCheck)
        {
            _nextCheck = _world.Clock.UnscaledNow + 1;
            devicesChanged = _state != (_state = Microphones.State);
        }
        for (var i = _recordings.Count - 1; i >= 0; i--)
        {
            if (devicesChanged) _recordings[i].FollowDevices();
            _recordings[i].TakeIn();
            if (!_recordings[i].IsRunning) _recordings.RemoveAt(i);
        }
    }

    public void Dispose()
    {
        foreach (var recording in _recordings) recording.Stop();
    }
}
