namespace Kovra.Engine;

/// <summary>How one playing sound shall be heard.</summary>
internal struct VoicePlan
{
    public Voice Voice;

    /// <summary>Loudness in each ear; 1 leaves the samples as they are.</summary>
    public float Left, Right;

    /// <summary>1 keeps the channels of a stereo clip apart, 0 brings them together in one point.</summary>
    public float Width;

    /// <summary>1 plays the clip as it was recorded, 2 twice as fast and an octave higher.</summary>
    public float Pitch;
    public bool Loop;
    public int Priority;
    public Reverb? Reverb;
}

/// <summary>
/// Everything that shall be heard now. The world writes one each frame and the sound thread follows the newest: what is
/// new in it fades in, what is missing fades out.
/// </summary>
internal sealed class MixPlan
{
    private VoicePlan[] _voices = new VoicePlan[64];
    private int _count;

    public float Volume;

    public ReadOnlySpan<VoicePlan> Voices => _voices.AsSpan(0, _count);

    public void Clear()
    {
        Array.Clear(_voices, 0, _count);
        _count = 0;
    }

    public void Add(in VoicePlan voice)
    {
        if (_count == _voices.Length) Array.Resize(ref _voices, _count * 2);
        _voices[_count] = voice;
        // An object at no place at all is not heard.
        if (!float.IsFinite(voice.Left + voice.Right + voice.Pitch))
        {
            _voices[_count].Left = 0;
            _voices[_count].Right = 0;
            _voices[_count].Pitch = 1;
        }
        _count++;
    }

    /// <summary>Lets the least important voices, and among equals the quietest, run on unheard.</summary>
    public void Limit(int mostHeard)
    {
        if (_count <= mostHeard) return;
        _voices.AsSpan(0, _count).Sort(static (one, other) =>
        {
            var (oneLoudness, otherLoudness) = (one.Left + one.Right, other.Left + other.Right);
            if (oneLoudness > 0 != otherLoudness > 0) return oneLoudness > 0 ? -1 : 1;
            return one.Priority != other.Priority ? one.Priority.CompareTo(other.Priority) : otherLoudness.CompareTo(oneLoudness);
        });
        foreach (ref var voice in _voices.AsSpan(mostHeard, _count - mostHeard)) voice.Left = voice.Right = 0;
    }
}
