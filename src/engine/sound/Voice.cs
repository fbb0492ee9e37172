namespace Kovra.Engine;

/// <summary>
/// One playing of a clip. The main thread makes it and puts it into the plan; only the sound thread moves it on.
/// </summary>
internal sealed class Voice
{
    /// <summary>5 ms: too short to be heard as a fade, long enough not to click.</summary>
    public const int FadeFrames = Sound.Rate / 200;

    private const float FastestPace = 16;

    // The frames around the playhead: one behind it and two ahead, as the interpolation needs them.
    private const int Kept = 4;

    private readonly SoundClip _clip;
    private readonly float[] _keptLeft = new float[Kept], _keptRight = new float[Kept];
    private readonly float[]? _stream;
    private int _streamRead;
    private bool _hasBegun;
    private int _next;
    private float _phase;
    private VoicePlan _plan;
    private float _left, _right, _width;
    private float _fade;
    private bool _isLeaving;
    private volatile bool _hasEnded;
    private volatile int _playhead;

    public Voice(SoundClip clip, int fromFrame = 0)
    {
        _clip = clip;
        _next = _playhead = Math.Clamp(fromFrame, 0, clip.Frames);
        // As much as the mixer takes in one block, so that a stream is asked once for each.
        if (clip.Fill != null)
        {
            _stream = new float[(clip.Rate * Sound.BlockFrames + Sound.Rate - 1) / Sound.Rate * clip.Channels];
            _streamRead = _stream.Length;
        }
        else Fetch(_keptLeft.AsSpan(1), _keptRight.AsSpan(1));
    }

    /// <summary>The clip is over. A voice that merely left the plan can come back and go on.</summary>
    public bool HasEnded => _hasEnded;

    /// <summary>The frame of the clip that is heard next.</summary>
    public int Playhead => _playhead;

    /// <summary>What a stream threw; the voice has ended with it.</summary>
    public Exception? Failure { get; private set; }

    /// <summary>The main thread has reported the failure.</summary>
    public bool IsReported;

    // ---- for the mixer, on the sound thread ----

    public Voice? Following;
    public bool IsMixed;
    public int PlanNumber;

    public Reverb? Reverb => _plan.Reverb;
    public bool IsGone => _hasEnded || _isLeaving && _fade <= 0;

    public void Follow(in VoicePlan plan)
    {
        _plan = plan;
        _isLeaving = false;
        if (!IsMixed) (_left, _right, _width, _fade) = (plan.Left, plan.Right, plan.Width, 0);
    }

    public void Fail(Exception failure)
    {
        Failure = failure;
        _hasEnded = true;
    }

    public void Leave() => _isLeaving = true;

    /// <summary>Adds the next frames to the mix. The scratch arrays hold what the clip gives for them.</summary>
    public void Mix(Span<float> left, Span<float> right, float[] scratchLeft, float[] scratchRight)
    {
        // A voice that leaves goes no further than its fade, so that it can come back at this very point.
        var count = _isLeaving ? Math.Min(left.Length, (int)MathF.Ceiling(_fade * FadeFrames)) : left.Length;
        if (count == 0) return;

        var pace = Pace;
        var end = _phase + (double)pace * count;
        var whole = (int)end;
        _keptLeft.CopyTo(scratchLeft, 0);
        _keptRight.CopyTo(scratchRight, 0);
        Fetch(scratchLeft.AsSpan(Kept, whole), scratchRight.AsSpan(Kept, whole));
        if (_left != 0 || _right != 0 || _plan.Left != 0 || _plan.Right != 0) Add(left[..count], right[..count], scratchLeft, scratchRight, pace);
        scratchLeft.AsSpan(whole, Kept).CopyTo(_keptLeft);
        scratchRight.AsSpan(whole, Kept).CopyTo(_keptRight);

        (_left, _right, _width) = (_plan.Left, _plan.Right, _plan.Width);
        _fade = Math.Clamp(_fade + (float)count / FadeFrames * (_isLeaving ? -1 : 1), 0, 1);
        MoveTo((float)(end - whole));
    }

    /// <summary>Lets time pass where nothing is heard. Streams are not asked for anything.</summary>
    public void Skip(int frames)
    {
        var end = _phase + (double)Pace * frames;
        _next += (int)end;
        if (_next >= _clip.Frames && _plan.Loop && _clip.Frames > 0) _next %= _clip.Frames;
        MoveTo((float)(end - (int)end));
        if (_isLeaving) _fade = 0;
    }

    public static int MostFetched(int frames) => (int)(frames * FastestPace) + 1 + Kept;

    private float Pace => Math.Min(_plan.Pitch * _clip.Rate / Sound.Rate, FastestPace);

    private void MoveTo(float phase)
    {
        _phase = phase;
        // The fetched frames run ahead of the one that is heard.
        var heard = _next - (Kept - 1);
        if (heard >= _clip.Frames && !_plan.Loop) _hasEnded = true;
        _playhead = heard >= 0 ? Math.Min(heard, _clip.Frames) : _plan.Loop ? Math.Max(heard + _clip.Frames, 0) : 0;
    }

    private void Add(Span<float> left, Span<float> right, float[] fromLeft, float[] fromRight, float pace)
    {
        var count = left.Length;
        var (leftStep, rightStep, widthStep) = ((_plan.Left - _left) / count, (_plan.Right - _right) / count, (_plan.Width - _width) / count);
        var fadeStep = (_isLeaving ? -1f : 1f) / FadeFrames;
        var reverb = _plan.Reverb;
        for (var i = 0; i < count; i++)
        {
            var place = _phase + (double)pace * i;
            var at = (int)place;
            var between = (float)(place - at);
            var one = Between(fromLeft, at, between);
            var other = Between(fromRight, at, between);
            // One broken number would stay in the echoes for ever.
            if (!float.IsFinite(one + other)) continue;

            var middle = (one + other) / 2;
            var side = (one - other) / 2 * (_width + widthStep * i);
            var fade = Math.Clamp(_fade + fadeStep * i, 0, 1);
            var heardLeft = (middle + side) * (_left + leftStep * i) * fade;
            var heardRight = (middle - side) * (_right + rightStep * i) * fade;
            left[i] += heardLeft;
            right[i] += heardRight;
            reverb?.Feed(i, heardLeft + heardRight);
        }
    }

    // A smooth curve through four neighbours: at a whole frame exactly that frame.
    private static float Between(float[] samples, int at, float part)
    {
        var (before, here, next, after) = (samples[at], samples[at + 1], samples[at + 2], samples[at + 3]);
        var bend = 1.5f * (here - next) + 0.5f * (after - before);
        var lift = before - 2.5f * here + 2 * next - 0.5f * after;
        return ((bend * part + lift) * part + 0.5f * (next - before)) * part + here;
    }

    /// <summary>Takes the clip's next frames, silence after its end.</summary>
    private void Fetch(Span<float> left, Span<float> right)
    {
        for (var done = 0; done < left.Length;)
        {
            if (_next >= _clip.Frames && _plan.Loop && _clip.Frames > 0)
            {
                _next = 0;
                _clip.Moved?.Invoke(0);
            }
            var wanted = left.Length - done;
            var available = 0;
            var samples = _stream ?? _clip.Samples;
            if (_next < _clip.Frames && samples != null && (_stream == null || Refill()))
            {
                var read = _stream == null ? _next * _clip.Channels : _streamRead;
                available = Math.Min(Math.Min(wanted, _clip.Frames - _next), (samples.Length - read) / _clip.Channels);
                Split(samples.AsSpan(read, available * _clip.Channels), left.Slice(done, available), right.Slice(done, available));
                _streamRead += available * _clip.Channels;
            }
            if (available == 0)
            {
                left[done..].Clear();
                right[done..].Clear();
                available = wanted;
            }
            _next += available;
            done += available;
        }
    }

    private bool Refill()
    {
        if (_streamRead < _stream!.Length) return true;
        if (_clip.Fill is not { } fill) return false;
        if (!_hasBegun) _clip.Moved?.Invoke(_next);
        _hasBegun = true;
        fill(_stream);
        _streamRead = 0;
        return true;
    }

    private void Split(ReadOnlySpan<float> samples, Span<float> left, Span<float> right)
    {
        switch (_clip.Channels)
        {
            case 1:
                samples.CopyTo(left);
                samples.CopyTo(right);
                break;
            case 2:
                for (var i = 0; i < left.Length; i++) (left[i], right[i]) = (samples[2 * i], samples[2 * i + 1]);
                break;
            default:
                for (var i = 0; i < left.Length; i++)
                {
                    var sum = 0f;
                    foreach (var sample in samples.Slice(i * _clip.Channels, _clip.Channels)) sum += sample;
                    left[i] = right[i] = sum / _clip.Channels;
                }
                break;
        }
    }
}
