using Kovra.Engine;

/// <summary>A running microphone, cut into frames of 20 ms.</summary>
public sealed class VoiceCapture
{
    // Longer than any device takes between two deliveries.
    private const double SecondsUntilLost = 1;

    private readonly Recording _recording;
    private readonly FloatRingBuffer _ring;
    private readonly float[] _chunk;
    private int _readPosition;
    private double _lastDelivery = Time.UnscaledNow;

    private VoiceCapture(Recording recording)
    {
        _recording = recording;
        _ring = new FloatRingBuffer(2 * recording.Rate);
        Frame = new float[VoiceOpusCodec.FrameSizeForSampleRate(recording.Rate)];
        _chunk = new float[4 * Frame.Length];
    }

    public int SampleRate => _recording.Rate;

    /// <summary>What <see cref="NextFrame"/> read last.</summary>
    public float[] Frame { get; }

    /// <summary>False while the microphone is pulled out and no other has taken its place.</summary>
    public bool IsDelivering => Time.UnscaledNow - _lastDelivery < SecondsUntilLost;

    /// <summary>At the best rate that both the device and the codec support; null when there is none.</summary>
    public static VoiceCapture? Start(string device, int clipSeconds)
    {
        foreach (var rate in VoiceOpusCodec.SupportedSampleRates)
        {
            if (Microphones.Start(device, clipSeconds, rate) is not { } recording) continue;
            if (VoiceOpusCodec.IsSupportedSampleRate(recording.Rate)) return new VoiceCapture(recording);
            recording.Stop();
        }
        return null;
    }

    public void PollMicrophone()
    {
        while (_readPosition != _recording.Position)
        {
            var end = _recording.Position > _readPosition ? _recording.Position : _recording.Length;
            var chunk = _chunk.AsSpan(0, Math.Min(end - _readPosition, _chunk.Length));
            _recording.Read(chunk, _readPosition);
            _ring.Write(chunk);
            _readPosition = (_readPosition + chunk.Length) % _recording.Length;
            _lastDelivery = Time.UnscaledNow;
        }
    }

    public bool NextFrame()
    {
        if (_ring.Count < Frame.Length) return false;
        _ring.Read(Frame);
        return true;
    }

    public void Stop()
    {
        _recording.Stop();
        _ring.Clear();
    }
}
