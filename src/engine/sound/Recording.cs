namespace Kovra.Engine;

/// <summary>
/// What a microphone hears, kept in a circle: once it is full, new samples take the place of the oldest. One channel.
/// New samples come in at the start of each frame.
/// </summary>
public sealed class Recording
{
    private readonly float[] _circle;
    private readonly IMicrophones _microphones;
    private ICapture? _capture;
    private string _connected;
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

    public bool IsRunning => _capture != null;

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
        if (_capture == null) return;
        var wanted = _microphones.Names.Contains(Microphone) ? Microphone : "";
        var plug = wanted == "" ? 0 : _microphones.PlugOf(wanted);
        if ((wanted, plug) == (_connected, _plug) || _microphones.Open(wanted, Rate) is not { } next) return;
        if (next.Rate != Rate)
        {
            next.Dispose();
            return;
        }
        _capture.Dispose();
        (_capture, _connected, _plug) = (next, wanted, plug);
        Log.Warning(wanted == ""
            ? $"The microphone {Microphone} is gone; the one that the system prefers takes its place."
            : $"The microphone {Microphone} is back.");
    }
}
