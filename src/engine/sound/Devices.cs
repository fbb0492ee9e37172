namespace Kovra.Engine;

/// <summary>Where sound can leave the machine.</summary>
internal interface IOutputs
{
    /// <summary>Another number than before when devices came or went. Cheap enough to be asked all the time.</summary>
    int State { get; }
    IReadOnlyList<string> Names { get; }

    /// <summary>
    /// Another number once the device was pulled out and plugged in anew. What was opened before stays silent. Under an empty name
    /// the system follows the devices by itself, unless its whole sound was started anew.
    /// </summary>
    uint PlugOf(string name) => 0;

    /// <summary>Takes blocks from the mixer until disposed. An empty name leaves the choice to the system; null when it failed.</summary>
    IDisposable? Open(string name, Mixer mixer);
}

/// <summary>Where sound can enter the machine.</summary>
internal interface IMicrophones
{
    int State { get; }
    IReadOnlyList<string> Names { get; }

    /// <summary>As <see cref="IOutputs.PlugOf"/>.</summary>
    uint PlugOf(string name) => 0;

    /// <summary>Null when the microphone does not take to the rate, or failed.</summary>
    ICapture? Open(string name, int rate);
}

/// <summary>A running microphone, one channel.</summary>
internal interface ICapture : IDisposable
{
    /// <summary>May differ from the rate that was wished for.</summary>
    int Rate { get; }

    /// <summary>Writes what came since the last time, as far as it fits, and tells how much.</summary>
    int Take(Span<float> samples);
}
