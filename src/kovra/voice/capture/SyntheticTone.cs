/// <summary>What a client sends in place of its microphone during a load test.</summary>
public sealed class SyntheticTone
{
    private const float Amplitude = 0.08f, Hertz = 440;

    private float[] _frame = [];
    private double _due = double.NegativeInfinity;
    private float _phase;

    /// <summary>The next frame, or nothing while none is due. A slow client sends fewer, and never catches up.</summary>
    public ReadOnlySpan<float> NextFrame(double now, int sampleRate)
    {
        if (now < _due) return [];
        var size = VoiceOpusCodec.FrameSizeForSampleRate(sampleRate);
        var seconds = (double)size / sampleRate;
        // Counted from when the last one was due: counted from now, 60 frames a second would give 30 packets instead of 50.
        _due = (now - _due > seconds ? now : _due) + seconds;
        if (_frame.Length != size) _frame = new float[size];
        foreach (ref var sample in _frame.AsSpan())
        {
            sample = Amplitude * MathF.Sin(_phase);
            _phase = (_phase + MathF.Tau * Hertz / sampleRate) % MathF.Tau;
        }
        return _frame;
    }
}
