using System.Diagnostics;

namespace Kovra.Engine;

/// <summary>Stands in for the sound devices of the machine. What is played can be read in a WAV file.</summary>
internal sealed class SimulatedOutputs(string file = "") : IOutputs
{
    public int State => 0;
    public IReadOnlyList<string> Names { get; } = file == "" ? [] : [file];

    public IDisposable? Open(string name, Mixer mixer)
    {
        try { return new ClockOutput(mixer, new WavWriter(file, 2, Sound.Rate)); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"The sound cannot be written down. {failure.Message}");
            return null;
        }
    }
}

/// <summary>
/// Stands in for a sound device: takes blocks from the mixer as fast as they would be heard, and can write them down.
/// </summary>
internal sealed class ClockOutput : IDisposable
{
    private static readonly TimeSpan BlockTime = TimeSpan.FromSeconds((double)Sound.BlockFrames / Sound.Rate);
    private readonly Mixer _mixer;
    private readonly WavWriter? _file;
    private readonly Thread _thread;
    private readonly ManualResetEventSlim _ended = new();
    private bool _isCutOff;

    public ClockOutput(Mixer mixer, WavWriter? file = null)
    {
        (_mixer, _file) = (mixer, file);
        _thread = new Thread(Run) { Name = "Sound", IsBackground = true, Priority = ThreadPriority.AboveNormal };
        _thread.Start();
    }

    private void Run()
    {
        var block = new float[2 * Sound.BlockFrames];
        var clock = Stopwatch.StartNew();
        var due = TimeSpan.Zero;
        while (!_ended.IsSet)
        {
            _mixer.Mix(block);
            if (_file != null && !_isCutOff) WriteDown(() => _file.Write(block));
            due += BlockTime;
            var wait = due - clock.Elapsed;
            if (wait > TimeSpan.Zero) _ended.Wait(wait);
            // A machine that slept does not make up for the night.
            else if (wait < -TimeSpan.FromSeconds(1)) due = clock.Elapsed;
        }
    }

    public void Dispose()
    {
        _ended.Set();
        _thread.Join();
        if (_file != null) WriteDown(_file.Dispose);
        _ended.Dispose();
    }

    /// <summary>A full disk ends the file, and neither the sound nor the program.</summary>
    private void WriteDown(Action write)
    {
        try { write(); }
        catch (Exception failure) when (DiskTrouble.Is(failure))
        {
            if (!_isCutOff) Log.Warning($"The rest of the sound is not written down. {failure.Message}");
            _isCutOff = true;
        }
    }
}
