using System.Buffers.Binary;
using System.Collections.Concurrent;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>
/// One ffmpeg that decodes a video from some moment on, and the thread that reads its raw pictures and sound from an AVI stream.
/// It stays a little ahead of the playhead; there its buffers are full, and ffmpeg waits at no cost. It cannot seek.
/// </summary>
internal sealed class VideoDecoder : IDisposable
{
    private const int PicturesAhead = 8;

    /// <summary>Seconds. The rest of the ring keeps what has just been heard, for small steps back.</summary>
    private const double SoundAhead = SoundRing.Seconds - 1;

    private readonly VideoRelay _relay;
    private readonly VideoFormat _format;
    private readonly PixelSize _size;
    private readonly ConcurrentQueue<byte[]> _spare;
    private readonly CancellationTokenSource _closing = new();
    private readonly Queue<(double Time, byte[] Pixels)> _pictures = new(PicturesAhead);
    private readonly SoundRing? _sound;

    // Guards the queue and the playhead, and is pulsed when they change.
    private readonly object _gate = new();
    private double _playhead;
    private long _pictureCount;
    private volatile bool _isSoundFull;
    private volatile VideoException? _end;

    /// <param name="spare">Picture buffers of this size that nobody uses; shared with the decoders before and after it.</param>
    public VideoDecoder(VideoRelay relay, VideoFormat format, PixelSize size, double start, ConcurrentQueue<byte[]> spare)
    {
        _relay = relay;
        _format = format;
        _size = size;
        _spare = spare;
        _sound = format.HasSound ? new SoundRing() : null;
        Start = _playhead = start;
        new Thread(Run) { IsBackground = true, Name = "Video" }.Start();
    }

    public double Start { get; }

    /// <summary>Up to this moment of the video there are pictures or sound.</summary>
    public double Reached => Start + Math.Max(Volatile.Read(ref _pictureCount) / _format.FrameRate, SoundSeconds);

    /// <summary>There is something to show, or to hear until the pictures begin.</summary>
    public bool HasBegun => Volatile.Read(ref _pictureCount) > 0 || _isSoundFull;

    /// <summary>Set when nothing more comes: what to say if that was too early.</summary>
    public VideoException? End => _end;

    private double SoundSeconds => (_sound?.Written ?? 0) / (double)Sound.Rate;

    /// <summary>Moves the playhead, and puts the newest picture that is due there into the target.</summary>
    public void Show(double time, Picture target)
    {
        // Half a picture early is as near as half a picture late.
        var due = Math.Max(time, Start) + 0.5 / _format.FrameRate;
        lock (_gate)
        {
            if (time == _playhead && !(_pictures.TryPeek(out var first) && first.Time <= due)) return;
            _playhead = time;
            while (_pictures.TryPeek(out var next) && next.Time <= due) _spare.Enqueue(target.Exchange(_pictures.Dequeue().Pixels));
            Monitor.Pulse(_gate);
        }
    }

    /// <summary>For the sound thread.</summary>
    /// <param name="frame">Counted from the beginning of the video.</param>
    public void ReadSound(long frame, Span<float> samples)
    {
        if (_sound != null) _sound.Read(frame - (long)(Start * Sound.Rate), samples);
        else samples.Clear();
    }

    public void Dispose()
    {
        _closing.Cancel();
        lock (_gate)
        {
            while (_pictures.TryDequeue(out var picture)) _spare.Enqueue(picture.Pixels);
            Monitor.Pulse(_gate);
        }
    }

    private void Run()
    {
        try
        {
            using var ffmpeg = new Ffmpeg("ffmpeg", Arguments(), _relay, _closing.Token);
            ReadChunks(ffmpeg);
            _end = _relay.Failure ?? new VideoException(VideoErrors.CutOff, ffmpeg.End());
        }
        catch (VideoException failure) { _end = failure; }
        catch (IOException failure) { _end = new VideoException(VideoErrors.CutOff, failure.Message); }
    }

    private string Arguments()
    {
        var input = FormattableString.Invariant($"{Ffmpeg.Guards} -threads 2 -ss {Start:F4} -i {_relay.Address}");
        // A decoder gives a picture only once it has read the next ones. Slides would lag far behind the voice, unless they are
        // read by themselves; and after a seek, the one that stands there may have begun long before.
        var inputs = _format.IsSlideShow ? $"-noaccurate_seek {input} {input} -map 0:V:0 -map 1:a:0?" : $"{input} -map 0:V:0 -map 0:a:0?";
        // In many files sound and picture lie up to a second apart; ffmpeg has to hold back that much to interleave them.
        return FormattableString.Invariant($"""
            -nostdin {inputs} -map_metadata -1 -filter_threads 1
            -vf fps={_format.FrameRate}:start_time=0,scale={_size.Width}:{_size.Height}:flags=fast_bilinear,format=rgba -c:v rawvideo
            -threads 1 -af aresample={Sound.Rate}:async=1:first_pts=0 -ac {SoundRing.Channels} -c:a pcm_f32le
            -max_interleave_delta 1200000 -f avi pipe:1
            """).ReplaceLineEndings(" ");
    }

    /// <summary>A chunk is a name of four letters, a length, and so many bytes, padded to an even number.</summary>
    private void ReadChunks(Ffmpeg ffmpeg)
    {
        Span<byte> head = stackalloc byte[8];
        var piece = new byte[1 << 15];
        while (!_closing.IsCancellationRequested && ffmpeg.Read(head) == head.Length)
        {
            var name = head[..4];
            long length = BinaryPrimitives.ReadUInt32LittleEndian(head[4..]);
            // A list has a second name, and then further chunks.
            if (name.SequenceEqual("RIFF"u8) || name.SequenceEqual("LIST"u8)) length = 4;
            if (name.SequenceEqual("00dc"u8))
            {
                if (!ReadPicture(ffmpeg, length)) return;
                continue;
            }
            for (var left = length + length % 2; left > 0; left -= piece.Length)
            {
                var bytes = piece.AsSpan(0, (int)Math.Min(left, piece.Length));
                if (ffmpeg.Read(bytes) < bytes.Length) return;
                if (name.SequenceEqual("01wb"u8)) KeepSound(MemoryMarshal.Cast<byte, float>(bytes));
            }
        }
    }

    /// <param name="length">0 repeats the last one.</param>
    private bool ReadPicture(Ffmpeg ffmpeg, long length)
    {
        if (length > 0)
        {
            if (length != _size.Width * _size.Height * 4) return false;
            var pixels = _spare.TryDequeue(out var spare) ? spare : new byte[length];
            if (ffmpeg.Read(pixels) < length) return false;
            lock (_gate)
            {
                while (_pictures.Count == PicturesAhead && !_closing.IsCancellationRequested)
                {
                    // Behind the playhead, as after a seek, it catches up without waiting for the main loop's frames.
                    if (_pictures.Peek().Time + 1 / _format.FrameRate < _playhead) _spare.Enqueue(_pictures.Dequeue().Pixels);
                    else Monitor.Wait(_gate);
                }
                _pictures.Enqueue((Start + _pictureCount / _format.FrameRate, pixels));
            }
        }
        Volatile.Write(ref _pictureCount, _pictureCount + 1);
        return true;
    }

    private void KeepSound(ReadOnlySpan<float> samples)
    {
        lock (_gate)
            while (Start + SoundSeconds > _playhead + SoundAhead && !_closing.IsCancellationRequested)
            {
                _isSoundFull = true;
                Monitor.Wait(_gate);
            }
        _sound?.Write(samples);
    }
}
