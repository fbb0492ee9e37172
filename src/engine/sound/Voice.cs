namespace Kovra.Engine;

/// <summary>
/// One playing instance of a clip in the mixer; it has nothing to do with voice chat. The main thread makes it and puts
/// it into the plan; only the sound thread moves it on.
/// </summary>
internal sealed class Voice : Mixed<Voice>
{
    /// <summary>5 ms: too short to be heard as a fade, long enough not to click.</summary>
    public const int FadeFrames = Sound.Rate / 200;

    private const int FastestPace = 16;

    // The frames around the playhead: one behind it and two ahead, as the interpolation needs them.
    private const int Kept = 4;
    public const int MostFetched = FastestPace * Sound.BlockFrames + 1 + Kept;

    private readonly SoundClip _clip;
    private readonly ClipReader _reader;
    private readonly float[] _keptLeft = new float[Kept], _keptRight = new float[Kept];
    private float _phase;
    private VoicePlan _plan;
    private float _left, _right, _width;
    private float _fade;
    private Reverb? _reverb;
    private float _toReverb;
    private bool _isLeaving;
    private volatile bool _hasEnded;
    private volatile int _playhead;

    public Voice(SoundClip clip, int fromFrame = 0)
    {
        _clip = clip;
        _playhead = Math.Clamp(fromFrame, 0, clip.Frames);
        _reader = new ClipReader(clip, _playhead);
        // A stream may only be asked on the sound thread; it starts behind three frames of silence.
        if (clip.Fill == null) _reader.Read(_keptLeft.AsSpan(1), _keptRight.AsSpan(1), loop: false);
    }

    /// <summary>The clip is over. A voice that merely left the plan can come back and go on.</summary>
    public bool HasEnded => _hasEnded;

    /// <summary>The frame of the clip that is heard next.</summary>
    public int Playhead => _playhead;

    /// <summary>What a stream threw; the voice has ended with it.</summary>
    public Exception? Failure { get; private set; }

    // ---- for the mixer, on the sound thread ----

    public int PlanNumber;

    public Reverb? Reverb => _reverb;
    public override bool IsOver => _hasEnded || _isLeaving && _fade <= 0;

    public void Follow(in VoicePlan plan)
    {
        _plan = plan;
        _isLeaving = false;
        if (!IsMixed)
        {
            _left = plan.Left;
            _right = plan.Right;
            _width = plan.Width;
            _fade = 0;
            _reverb = plan.Reverb;
            _toReverb = 1;
        }
    }

    public void Fail(Exception failure)
    {
        Failure = failure;
        _hasEnded = true;
    }

    public void Leave() => _isLeaving = true;

    /// <summary>Adds the next frames to the mix.</summary>
    public void Mix(Span<float> left, Span<float> right, Scratch scratch)
    {
        // A voice that leaves goes no further than its fade, so that it can come back at this very point.
        var count = _isLeaving ? Math.Min(left.Length, (int)MathF.Ceiling(_fade * FadeFrames)) : left.Length;
        if (count == 0) return;

        var pace = Pace;
        var end = _phase + (double)pace * count;
        var whole = (int)end;
        var fetchedLeft = scratch.FetchedLeft.AsSpan(0, whole + Kept);
        var fetchedRight = scratch.FetchedRight.AsSpan(0, whole + Kept);
        _keptLeft.CopyTo(fetchedLeft);
        _keptRight.CopyTo(fetchedRight);
        _reader.Read(fetchedLeft[Kept..], fetchedRight[Kept..], _plan.Loop);
        fetchedLeft[whole..].CopyTo(_keptLeft);
        fetchedRight[whole..].CopyTo(_keptRight);

        // Another echo comes in only after the former was led out, or both would click.
        if (_toReverb == 0) _reverb = _plan.Reverb;
        var toReverb = _reverb == _plan.Reverb ? 1f : 0;
        if (_left != 0 || _right != 0 || _plan.Left != 0 || _plan.Right != 0)
        {
            var one = Interpolate(fetchedLeft, scratch.Left.AsSpan(0, count), pace);
            var other = _clip.Channels == 2 ? Interpolate(fetchedRight, scratch.Right.AsSpan(0, count), pace) : one;
            Add(one, other, left[..count], right[..count], toReverb);
        }
        _left = _plan.Left;
        _right = _plan.Right;
        _width = _plan.Width;
        _toReverb = toReverb;
        _fade = Math.Clamp(_fade + (float)count / FadeFrames * (_isLeaving ? -1 : 1), 0, 1);
        MoveTo((float)(end - whole));
    }

    /// <summary>Lets time pass where nothing is heard. Streams are not asked for anything.</summary>
    public void Skip(int frames)
    {
        var end = _phase + (double)Pace * frames;
        _reader.Skip((int)end, _plan.Loop);
        MoveTo((float)(end - (int)end));
        if (_isLeaving) _fade = 0;
    }

    private float Pace => Math.Min(_plan.Pitch * _clip.Rate / Sound.Rate, FastestPace);

    private void MoveTo(float phase)
    {
        _phase = phase;
        // The fetched frames run ahead of the one that is heard.
        var heard = _reader.Next - (Kept - 1);
        if (heard >= _clip.Frames && !_plan.Loop) _hasEnded = true;
        _playhead = heard >= 0 ? Math.Min(heard, _clip.Frames) : _plan.Loop ? Math.Max(heard + _clip.Frames, 0) : 0;
    }

    /// <summary>The samples at the places that the pace leads to, on a smooth curve through four neighbours each.</summary>
    private ReadOnlySpan<float> Interpolate(ReadOnlySpan<float> fetched, Span<float> result, float pace)
    {
        if (pace == 1 && _phase == 0) return fetched.Slice(1, result.Length);
        for (var i = 0; i < result.Length; i++)
        {
            var place = _phase + (double)pace * i;
            var at = (int)place;
            var part = (float)(place - at);
            var (before, here, next, after) = (fetched[at], fetched[at + 1], fetched[at + 2], fetched[at + 3]);
            var bend = 1.5f * (here - next) + 0.5f * (after - before);
            var lift = before - 2.5f * here + 2 * next - 0.5f * after;
            result[i] = ((bend * part + lift) * part + 0.5f * (next - before)) * part + here;
        }
        return result;
    }

    private void Add(ReadOnlySpan<float> one, ReadOnlySpan<float> other, Span<float> left, Span<float> right, float toReverb)
    {
        var count = left.Length;
        var leftStep = (_plan.Left - _left) / count;
        var rightStep = (_plan.Right - _right) / count;
        var widthStep = (_plan.Width - _width) / count;
        var fadeStep = (_isLeaving ? -1f : 1f) / FadeFrames;
        var reverbStep = (toReverb - _toReverb) / count;
        for (var i = 0; i < count; i++)
        {
            var middle = (one[i] + other[i]) / 2;
            // One broken number would stay in the echoes for ever.
            if (!float.IsFinite(middle)) continue;
            var side = (one[i] - other[i]) / 2 * (_width + widthStep * i);
            var fade = Math.Clamp(_fade + fadeStep * i, 0, 1);
            var heardLeft = (middle + side) * (_left + leftStep * i) * fade;
            var heardRight = (middle - side) * (_right + rightStep * i) * fade;
            left[i] += heardLeft;
            right[i] += heardRight;
            _reverb?.Feed(i, (heardLeft + heardRight) * (_toReverb + reverbStep * i));
        }
    }
}

/// <summary>Room to work in that all voices use in turn.</summary>
internal sealed class Scratch
{
    public readonly float[] FetchedLeft = new float[Voice.MostFetched], FetchedRight = new float[Voice.MostFetched];
    public readonly float[] Left = new float[Sound.BlockFrames], Right = new float[Sound.BlockFrames];
}
