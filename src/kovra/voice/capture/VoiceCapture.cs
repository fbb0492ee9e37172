using Kovra.Engine;

/// <summary>A running microphone, cut into frames of 20 ms.</summary>
public sealed class VoiceCapture
{
    // Longer than any device takes between two deliveries.
    private const double SecondsUntilLost = 1;

    private readonly Recording _recording;
    private readonly RecordingReader _reader;
    private double _lastDelivery = Time.UnscaledNow;

    private VoiceCapture(Recording recording)
    {
        _recording = recording;
        _reader = new RecordingReader(recording);
        Frame = new float[VoiceOpusCodec.FrameSizeForSampleRate(recording.Rate)];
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

    public bool NextFrame()
    {
        if (_reader.Available < Frame.Length) return false;
        _reader.Read(Frame);
        _lastDelivery = Time.UnscaledNow;
        return true;
    }

    public void Stop() => _recording.Stop();
}
