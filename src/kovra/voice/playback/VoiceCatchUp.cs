using Kovra.Engine;

/// <summary>
/// Wins back the delay that a bad line has left in a listener's buffer. What lay there unused for some seconds is not needed:
/// speech is shortened until it is gone, by its pauses and by single periods of the voice.
/// </summary>
/// <param name="frameSize">In samples, as all numbers here.</param>
/// <param name="reserve">What a good line leaves in the buffer.</param>
internal sealed class VoiceCatchUp(int frameSize, int reserve)
{
    private const float PauseRms = 0.004f;

    // Five seconds. A line that has just used the reserve will do so again.
    private const int FramesUntilUnused = 250;

    // Somebody then speaks a tenth faster, which is not noticed. A line that is still bad needs most of its delay.
    private const int FramesPerPeriod = 3, FramesPerPeriodOnBadLine = 6;
    private const float LeastLikeness = 0.9f;

    private int _framesAboveReserve, _framesSincePeriod;

    /// <summary>For each frame that arrives, how much of it is to be left out.</summary>
    /// <param name="isTooMuch">The buffer holds more than it may, and cannot wait for a good line or a clear voice.</param>
    public int SamplesToLeaveOut(ReadOnlySpan<float> frame, int queued, bool isTooMuch)
    {
        // The buffer is at its lowest just before something arrives.
        _framesAboveReserve = queued > reserve ? _framesAboveReserve + 1 : 0;
        _framesSincePeriod++;
        var isUnused = _framesAboveReserve >= FramesUntilUnused;
        // The rest is for blending its ends: the next word may have begun in the last samples.
        if (isUnused && SoundSamples.ComputeRms(frame) < PauseRms) return frame.Length * 3 / 4;

        // Only a changed client sends longer frames, and the search through them would take long.
        if (!isUnused && !isTooMuch || frame.Length != frameSize) return 0;
        if (_framesSincePeriod < (isUnused ? FramesPerPeriod : FramesPerPeriodOnBadLine)) return 0;
        var period = VoicePeriod.Find(frame, isTooMuch ? 0 : LeastLikeness);
        if (period > 0) _framesSincePeriod = 0;
        return period;
    }
}
