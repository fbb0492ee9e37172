namespace Kovra.Engine;

/// <summary>
/// What a microphone hears, kept in a circle: once it is full, new samples take the place of the oldest. One channel.
/// New samples come in at the start of each frame.
/// </summary>
public sealed class Recording
{
    private readonly float[] _circle;
    private readonly IMicrophones _microphones;

    /// <summary>Null while there is no microphone at all, and after the end.</summary>
    private ICapture? _capture;
    private string? _connected;
    private uint _plug;

    internal Recording(IMicrophones microphones, string microphone, ICapture capture, float seconds)
    {
        _microphones = microphones;
        _capture = capture;
        Rate = capture.Rate;
        Microphone = microphone;
        _connected = microphone;
        _plug = microphones.PlugOf(microphone);
        _circle = new float[Math.Max((int)(seconds * Rate), 1)];
    }

    public string Microphone { get; }

    /// <summary>Samples a second; may differ from the rate that was wished for.</summary>
    public int Rate { get; }

    /// <summary>How many samples the circle holds.</summary>
    public int Length => _circle.Length;

    /// <summary>Where the next sample will be written, below <see cref="Length"/>.</summary>
    public int Position { get; private set; }

    public bool IsRunning { get; private set; } = true;

    /// <summary>Reads from a place on, past the end of the circle from its start. False when it does not hold as many.</summary>
    public bool Read(Span<float> samples, int from)
    {
        if (samples.Length > Length || from < 0 || from >= Length) return false;
        var first = Math.Min(samples.Length, Length - from);
        _circle.AsSpan(from, first).CopyTo(samples);
        _circle.AsSpan(0, samples.Length - first).CopyTo(samples[first..]);
        return true;
    }

    /// <summary>What was recorded stays readable.</summary>
    public void Stop()
    {
        IsRunning = false;
        _capture?.Dispose();
        _capture = null;
    }

    internal void TakeIn()
    {
        while (_capture?.Take(_circle.AsSpan(Position)) is > 0 and var count) Position = (Position + count) % Length;
    }

    /// <summary>While its microphone is unplugged the one that the system prefers takes its place.</summary>
    internal void FollowDevices()
    {
        if (!IsRunning) return;
        var names = _microphones.Names;
        // Without any, the system still prefers something, such as what the speakers play: the room would hear itself.
        var wanted = names.Contains(Microphone) ? Microphone : names.Count > 0 ? "" : null;
        var plug = wanted == null ? 0 : _microphones.PlugOf(wanted);
        if ((wanted, plug) == (_connected, _plug)) return;
        var next = wanted == null ? null : _microphones.Open(wanted, Rate);
        if (wanted != null && next?.Rate != Rate)
        {
            next?.Dispose();
            return;
        }
        _capture?.Dispose();
        (_capture, _connected, _plug) = (next, wanted, plug);
        Log.Warning($"The microphone {Microphone} is " + wanted switch
        {
            null => "gone, and there is no other.",
            "" => "gone; the one that the system prefers takes its place.",
            _ => "back.",
        });
    }
}
