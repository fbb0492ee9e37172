using Kovra.Engine;

/// <summary>A running microphone, cut into frames of 20 ms.</summary>
public sealed class VoiceCapture
{
    // Longer than any device takes between two deliveries.
    private const float SecondsUntilLost = 1;

    private readonly Recording _recording;
    private readonly RecordingReader _reader;
    private float _secondsWithout;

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
    public bool IsDelivering => _secondsWithout < SecondsUntilLost;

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

    /// <summary>To be asked in each frame of the game until there is no more.</summary>
    public bool NextFrame()
    {
        if (_reader.Available < Frame.Length)
        {
            // A long frame says nothing about the microphone. Taken for lost, it would start again when its user wants to mute it.
            _secondsWithout += Math.Min(Time.UnscaledDelta, Clock.LongestFrame);
            return false;
        }
        _reader.Read(Frame);
        _secondsWithout = 0;
        return true;
    }

    public void Stop() => _recording.Stop();
}
