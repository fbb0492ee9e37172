using Kovra.Engine;

/// <summary>Decides by voice activity whether a frame is worth sending, and fades and filters it. One for each recording.</summary>
public sealed class VoiceGate(NetworkVoiceChat settings, int sampleRate)
{
    private const float ClosedGain = 0.0001f;

    // Silence that is still sent after the fade, so that the listener's decoder comes to rest.
    private const int TailFrames = 4;

    private readonly HighPassFilter _highPass = new(sampleRate, settings.highPassCutoff);
    private readonly LowPassFilter _lowPass = new(sampleRate, settings.lowPassCutoff);
    private readonly float _rampStep = 1 / (settings.gateFadeSeconds * sampleRate);
    private float _gain = settings.useVoiceActivation ? 0 : 1;
    private bool _isOpen;
    private float _secondsAbove, _secondsBelow;
    private int _tailFrames;

    /// <summary>The user's. They can switch on the detection of a voice where the template does not.</summary>
    public MicrophoneLevels Levels { get; set; } = new(MicrophoneLevels.UsualSetting, MicrophoneLevels.UsualSetting);

    private bool DetectsVoice => settings.useVoiceActivation || Levels.Noise > 0;

    /// <summary>Changes the frame in place. True when it should be sent.</summary>
    public bool Process(Span<float> frame)
    {
        if (DetectsVoice) DetectActivity(SoundSamples.ComputeRms(frame), (float)frame.Length / sampleRate);
        var target = _isOpen || !DetectsVoice ? 1 : 0;
        foreach (ref var sample in frame)
        {
            _gain = Scalars.Towards(_gain, target, _rampStep);
            if (settings.useFilters) sample = _lowPass.Process(_highPass.Process(sample));
            sample = Math.Clamp(sample * Levels.Gain * SmoothGate(_gain), -1, 1);
        }
        if (target == 1 || _gain > ClosedGain) return true;
        if (_tailFrames == 0) return false;
        _tailFrames--;
        return true;
    }

    private void DetectActivity(float level, float seconds)
    {
        if (_isOpen)
        {
            _secondsBelow = level > Threshold(settings.vadCloseThreshold, Levels.Noise / 2) ? 0 : _secondsBelow + seconds;
            if (_secondsBelow == 0 || _secondsBelow < settings.vadReleaseSeconds) return;
            _isOpen = false;
            _secondsAbove = 0;
            _tailFrames = TailFrames;
        }
        else
        {
            _secondsAbove = level >= Threshold(settings.vadOpenThreshold, Levels.Noise) ? _secondsAbove + seconds : 0;
            if (_secondsAbove == 0 || _secondsAbove < settings.vadAttackSeconds) return;
            _isOpen = true;
            _secondsBelow = 0;
        }
    }

    private float Threshold(float ofTemplate, float ofUser) => settings.useVoiceActivation ? Math.Max(ofTemplate, ofUser) : ofUser;

    private static float SmoothGate(float gain) => Scalars.SmoothStep(gain);
}
