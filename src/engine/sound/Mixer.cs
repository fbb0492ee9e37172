namespace Kovra.Engine;

/// <summary>
/// Adds up all voices of a world, block by block. Whoever brings the sound to the ear calls <see cref="Mix"/> on one
/// thread at a time, which neither allocates nor waits. What to play comes from the main thread as a whole plan.
/// </summary>
public sealed class Mixer
{
    private readonly Latest<MixPlan> _plans = new(new MixPlan(), new MixPlan(), new MixPlan());
    private readonly float[] _left = new float[Sound.BlockFrames], _right = new float[Sound.BlockFrames];
    private readonly Scratch _scratch = new();
    private readonly Limiter _limiter = new();
    private readonly MixList<Voice> _voices = new();
    private readonly MixList<Reverb> _reverbs = new();
    private int _planNumber;
    private float _volume = 1, _wantedVolume = 1;

    internal Mixer() { }

    /// <summary>For the main thread: what stands here counts once it is sent.</summary>
    internal MixPlan NextPlan => _plans.Next;
    internal void SendPlan() => _plans.Send();

    /// <summary>Writes the next <see cref="Sound.BlockFrames"/> frames, left and right alternating.</summary>
    public void Mix(Span<float> block)
    {
        if (block.Length != 2 * Sound.BlockFrames)
            throw new ArgumentException($"A block holds {2 * Sound.BlockFrames} samples, not {block.Length}.", nameof(block));
        TakePlan();
        Array.Clear(_left);
        Array.Clear(_right);
        for (var voice = _voices.First; voice != null; voice = voice.Following)
        {
            try { voice.Mix(_left, _right, _scratch); }
            catch (Exception failure) { voice.Fail(failure); }
            if (voice.Reverb is { } reverb) _reverbs.Join(reverb);
        }
        for (var reverb = _reverbs.First; reverb != null; reverb = reverb.Following) reverb.Mix(_left, _right);
        DropWhatIsOver();

        var volumeStep = (_wantedVolume - _volume) / Sound.BlockFrames;
        for (var i = 0; i < Sound.BlockFrames; i++)
        {
            var volume = _volume + volumeStep * i;
            block[2 * i] = _left[i] * volume;
            block[2 * i + 1] = _right[i] * volume;
        }
        _volume = _wantedVolume;
        _limiter.Apply(block);
    }

    /// <summary>Lets time pass for a world that nobody hears, so that clips come to their end there as well.</summary>
    internal void Skip(int frames)
    {
        TakePlan();
        for (var voice = _voices.First; voice != null; voice = voice.Following) voice.Skip(frames);
        DropWhatIsOver();
    }

    private void TakePlan()
    {
        if (_plans.Take() is not { } plan) return;
        _planNumber++;
        _wantedVolume = plan.Volume;
        foreach (ref readonly var planned in plan.Voices)
        {
            var voice = planned.Voice;
            if (voice.HasEnded) continue;
            voice.Follow(planned);
            voice.PlanNumber = _planNumber;
            _voices.Join(voice);
        }
        for (var voice = _voices.First; voice != null; voice = voice.Following)
            if (voice.PlanNumber != _planNumber) voice.Leave();
    }

    private void DropWhatIsOver()
    {
        _voices.DropWhatIsOver();
        _reverbs.DropWhatIsOver();
    }
}
