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
    /// Lets the caller pull the sound of this world block by block, instead of a device: for tests and recordings.
    /// </summary>
    public static Mixer MixByHand()
    {
        Stage.IsHeard = true;
        return Stage.Mixer;
    }

    private static SoundStage Stage => SoundStage.Of(World.Current);
}
