/*
 * Starts a world's recordings and, in the receive step of a frame, has the listed ones take in new
 * samples. Start fills the list that TakeIn works through; a stopped recording leaves it there,
 * not when it stops. Dispose stops those still listed.
 */
namespace Kovra.Engine;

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

    public static Recorder Of(World world) => world.Service(static world => new Recorder(world, MicrophonesOf(world)));

    private static IMicrophones MicrophonesOf(World world) => world.Settings.Microphones switch
    {
        "" => new SystemMicrophones(),
        "none" => new SimulatedMicrophones([], world.Clock),
        var simulated => SimulatedMicrophones.Parse(simulated, world.Clock),
    };

    public IMicrophones Microphones { get; set; }

    public Recording? Start(string name, float seconds, int rate)
    {
        // A listed microphone may still give null, as a simulated one does at a rate it lacks.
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
            // The old value is read before the new one is stored: from 0 to 1 gives true once,
            // then false.
            devicesChanged = _state != (_state = Microphones.State);
        }
        // Backwards, so that RemoveAt shifts only entries already visited.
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
