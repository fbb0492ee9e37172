namespace Kovra.Engine;

/// <summary>The sound of the current world as a whole.</summary>
public static class Sound
{
    /// <summary>Frames a second of everything that is mixed.</summary>
    public const int Rate = 48_000;

    /// <summary>The mixer works in pieces of so many frames, some 21 ms.</summary>
    public const int BlockFrames = 1024;

    /// <summary>Of all that the listener hears: 0 is silent, 1 as it is, 2 twice as strong.</summary>
    public static float Volume
    {
        get => Stage.Volume;
        set => Stage.Volume = value;
    }

    /// <summary>
    /// Lets this world be heard, where its launch settings say. A world that is never opened, such as a server's, mixes
    /// nothing.
    /// </summary>
    public static void Open() => Stage.Connect(World.Current.Settings.Sound switch
    {
        "device" => new SystemOutputs(),
        "none" => new SimulatedOutputs(),
        var file => new SimulatedOutputs(file),
    });

    /// <summary>The devices that sound can go to.</summary>
    public static IReadOnlyList<string> Outputs => Stage.Loudspeaker?.Names ?? [];

    /// <summary>
    /// The device that the user chose; empty for the system's choice, which also takes over while the chosen one is missing.
    /// </summary>
    public static string Output
    {
        get => Stage.Output;
        set => Stage.Output = value;
    }

    /// <summary>
    /// Lets the caller pull the sound of this world block by block, instead of a device: for tests and recordings.
    /// </summary>
    public static Mixer MixByHand()
    {
        Stage.MixByHand();
        return Stage.Mixer;
    }

    private static SoundStage Stage => SoundStage.Of(World.Current);
}
