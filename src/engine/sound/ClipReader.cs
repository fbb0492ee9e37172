namespace Kovra.Engine;

/// <summary>Takes a clip's frames one after the other, whatever it is made of, round and round when it loops.</summary>
internal sealed class ClipReader
{
    private readonly SoundClip _clip;
    private readonly float[]? _stream;
    private int _streamRead;

    public ClipReader(SoundClip clip, int fromFrame)
    {
        (_clip, Next) = (clip, fromFrame);
        if (clip.Fill == null) return;
        // As much as the mixer takes in one block, so that a stream is asked once for each.
        _stream = new float[(clip.Rate * Sound.BlockFrames + Sound.Rate - 1) / Sound.Rate * clip.Channels];
        _streamRead = _stream.Length;
    }

    /// <summary>The frame that is read next. Runs on behind the end of a clip that does not loop.</summary>
    public int Next { get; private set; }

    /// <summary>Fills both sides; behind the end of the clip with silence.</summary>
    public void Read(Span<float> left, Span<float> right, bool loop)
    {
        for (var done = 0; done < left.Length;)
        {
            if (loop && Next >= _clip.Frames && _clip.Frames > 0) Next = 0;
            var count = ReadPiece(left[done..], right[done..]);
            if (count == 0)
            {
                left[done..].Clear();
                right[done..].Clear();
                count = left.Length - done;
            }
            Next += count;
            done += count;
        }
    }

    /// <summary>Passes over frames without looking at them. Streams are not asked for anything.</summary>
    public void Skip(int frames, bool loop)
    {
        Next += frames;
        if (loop && Next >= _clip.Frames && _clip.Frames > 0) Next %= _clip.Frames;
    }

    /// <summary>As much as lies in one piece; 0 when there is nothing more.</summary>
    private int ReadPiece(Span<float> left, Span<float> right)
    {
        if (Next >= _clip.Frames || _stream != null && !Refill()) return 0;
        // The clip may be destroyed at any moment; its samples live on as long as they are held here.
        if ((_stream ?? _clip.Samples) is not { } samples) return 0;
        var read = _stream == null ? Next * _clip.Channels : _streamRead;
        var count = Math.Min(Math.Min(left.Length, _clip.Frames - Next), (samples.Length - read) / _clip.Channels);
        Split(samples.AsSpan(read, count * _clip.Channels), left[..count], right[..count]);
        _streamRead += count * _clip.Channels;
        return count;
    }

    private bool Refill()
    {
        if (_streamRead < _stream!.Length) return true;
        if (_clip.Fill is not { } fill) return false;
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
