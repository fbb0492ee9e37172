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

    /// <summary>Pulls out all simulated microphones, or plugs them in again.</summary>
    public static void SimulateUnplugged(bool unplugged) =>
        (Recorder.Of(World.Current).Microphones as SimulatedMicrophones)?.AreUnplugged = unplugged;
}
