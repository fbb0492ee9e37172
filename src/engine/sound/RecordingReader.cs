namespace Kovra.Engine;

/// <summary>Takes what a recording hears, in its order and each sample once.</summary>
public sealed class RecordingReader(Recording recording)
{
    private int _next = recording.Position;

    /// <summary>So many samples wait. Whoever waits longer than the recording's circle lasts loses a whole round.</summary>
    public int Available => (recording.Position - _next + recording.Length) % recording.Length;

    /// <summary>As many as wait and fit. Gives their number.</summary>
    public int Read(Span<float> samples)
    {
        var count = Math.Min(samples.Length, Available);
        recording.Read(samples[..count], _next);
        _next = (_next + count) % recording.Length;
        return count;
    }

    /// <summary>Passes over all that waits.</summary>
    public void Skip() => _next = recording.Position;
}
