/// <summary>
/// Carries one voice from the main loop to the sound thread. It fades at every start and stop, and keeps the delay bounded.
/// </summary>
public sealed class VoiceJitterBuffer(NetworkVoiceChat settings)
{
    private const int FramesOfSlack = 10, FramesPerSecond = 50;
    private const float PauseRms = 0.004f;

    // Five seconds. A link that has just starved the buffer will do so again, and needs the delay that it has built up.
    private const int FramesUntilTrusted = 250;

    private readonly Lock _lock = new();
    private readonly FloatRingBuffer _ring = new(settings.playbackBufferSamples);
    private readonly int _frameSize = settings.frameSize;
    private readonly int _fadeSamples = settings.fadeSamples;
    private readonly int _startSamples = settings.frameSize * settings.startFrames;
    private readonly int _targetSamples = settings.frameSize * settings.targetJitterFrames;
    private bool _isPrimed;
    private int _fadeInRemaining, _fadeOutRemaining;
    private float _lastSample;
    private int _framesSinceUnderrun = FramesUntilTrusted;

    /// <summary>In seconds. A lost packet comes so much later, and is a gap unless the buffer holds as much more.</summary>
    public float RoundTrip { get; set; }

    public int Count => _ring.Count;

    /// <summary>How often the sound thread has asked.</summary>
    public int Reads { get; private set; }

    /// <summary>How often playback ran dry. The end of what somebody says counts too.</summary>
    public int Underruns { get; private set; }

    public void Write(ReadOnlySpan<float> samples)
    {
        var isPause = settings.catchesUpInPauses && VoiceSamples.ComputeRms(samples) < PauseRms;
        lock (_lock)
        {
            _framesSinceUnderrun = Math.Min(_framesSinceUnderrun + 1, FramesUntilTrusted);
            if (isPause && _framesSinceUnderrun == FramesUntilTrusted && _ring.Count > _startSamples + _frameSize) return;
            _fadeOutRemaining = 0;
            _ring.Write(samples);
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
            var most = _targetSamples + FramesOfSlack * _frameSize + (int)(RoundTrip * FramesPerSecond) * _frameSize;
            if (_ring.Count > most) _ring.Skip(_frameSize / 16);
        }
    }

    /// <summary>At once, without a fade.</summary>
    public void Clear()
    {
        lock (_lock)
        {
            _ring.Clear();
            _fadeOutRemaining = 0;
            _framesSinceUnderrun = FramesUntilTrusted;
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
            _framesSinceUnderrun = 0;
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
