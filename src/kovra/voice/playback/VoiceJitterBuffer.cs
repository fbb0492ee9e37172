using Kovra.Engine;

/// <summary>
/// Carries one voice from the main loop to the sound thread. It fades at every start and stop, and keeps the delay bounded.
/// </summary>
public sealed class VoiceJitterBuffer(NetworkVoiceChat settings)
{
    private const int FramesOfSlack = 10, FramesPerSecond = 50;

    private readonly Lock _lock = new();
    private readonly FloatRingBuffer _ring = new(settings.playbackBufferSamples);
    private readonly int _frameSize = settings.frameSize;
    private readonly int _fadeSamples = settings.fadeSamples;
    private readonly int _startSamples = settings.frameSize * settings.startFrames;
    private readonly int _mostSamples = settings.frameSize * (settings.targetJitterFrames + FramesOfSlack);
    private readonly VoiceCatchUp _catchUp = new(settings.frameSize, settings.frameSize * settings.startFrames);
    private bool _isPrimed;
    private int _fadeInRemaining, _fadeOutRemaining;
    private float _lastSample;

    /// <summary>In seconds. A lost packet comes so much later, and is a gap unless the buffer holds as much more.</summary>
    public float RoundTrip { get; set; }

    public int Count => _ring.Count;

    /// <summary>How often the sound thread has asked.</summary>
    public int Reads { get; private set; }

    /// <summary>How often playback ran dry. The end of what somebody says counts too.</summary>
    public int Underruns { get; private set; }

    public void Write(ReadOnlySpan<float> samples)
    {
        var queued = _ring.Count;
        var isTooMuch = queued > _mostSamples + (int)(RoundTrip * FramesPerSecond) * _frameSize;
        var leftOut = _catchUp.SamplesToLeaveOut(samples, queued, isTooMuch);
        lock (_lock)
        {
            _fadeOutRemaining = 0;
            if (leftOut == 0) _ring.Write(samples);
            else VoicePeriod.WriteWithout(leftOut, samples, _ring);
            if (_isPrimed || _ring.Count < _startSamples) return;
            _isPrimed = true;
            _fadeInRemaining = Math.Min(_fadeSamples, _frameSize);
        }
    }

    /// <summary>On the sound thread.</summary>
    public void Read(Span<float> output)
    {
        lock (_lock)
        {
            Reads++;
            if (!_isPrimed) output.Clear();
            else
                foreach (ref var sample in output[CopyUnfaded(output)..]) sample = NextSample();
        }
    }

    /// <summary>At once, without a fade.</summary>
    public void Clear()
    {
        lock (_lock)
        {
            _ring.Clear();
            _fadeOutRemaining = 0;
            BecomeIdle();
        }
    }

    private int CopyUnfaded(Span<float> output)
    {
        if (_fadeInRemaining > 0 || _fadeOutRemaining > 0) return 0;
        var copied = _ring.Read(output);
        if (copied > 0) _lastSample = output[copied - 1];
        return copied;
    }

    private float NextSample()
    {
        if (!_isPrimed) return 0;
        if (_fadeOutRemaining == 0 && _ring.Count > 0)
        {
            _lastSample = _ring.Read();
            if (_fadeInRemaining > 0) _lastSample *= FadeInMultiplier(_fadeInRemaining--);
            return _lastSample;
        }
        if (_fadeOutRemaining == 0)
        {
            _fadeOutRemaining = _fadeSamples;
            Underruns++;
        }
        var faded = _lastSample * FadeOutMultiplier(_fadeOutRemaining--);
        if (_fadeOutRemaining == 0) BecomeIdle();
        return faded;
    }

    private void BecomeIdle()
    {
        _isPrimed = false;
        _fadeInRemaining = 0;
        _lastSample = 0;
    }

    private float FadeInMultiplier(int remaining) => FadeOutMultiplier(_fadeSamples - remaining);

    private float FadeOutMultiplier(int remaining) => MathF.Sin((float)remaining / _fadeSamples * MathF.PI / 2);
}
