using System.Collections.Concurrent;

namespace Kovra.Engine;

/// <summary>One opened video. It keeps a decoder at whatever moment the player asks for, by starting and ending them.</summary>
/// <param name="starts">Limits how often it may start one.</param>
/// <param name="seeksFreely">Then only the tries on a lost line are limited.</param>
internal sealed class VideoPlayback(VideoRelay relay, VideoFormat format, PixelSize size, TokenBucket starts, bool seeksFreely)
{
    // All in seconds.

    /// <summary>Between two starts of ffmpeg, however often somebody seeks.</summary>
    public const double StartInterval = 0.25;

    /// <summary>Seeks as small as these keep the decoder: the picture is near enough, or soon there.</summary>
    private const double SmallStepBack = 0.15, SmallStepAhead = 1;

    /// <summary>A decoder that falls so far behind, on a slow line or machine, gives way to one further on.</summary>
    private const double MostLag = 3;

    /// <summary>Files often claim to be a little longer than they are.</summary>
    private const double EndTolerance = 1;

    /// <summary>A line that fails in the middle of a video gets so long to come back.</summary>
    private const double PatienceWithLine = 30;

    /// <summary>So long before the end of a loop, the next round is made ready.</summary>
    private const double LoopLead = 1.5;

    private readonly ConcurrentQueue<byte[]> _spare = new();
    private VideoDecoder? _nextRound;
    private double _startedAt = double.NegativeInfinity;
    private double _furthest;
    private double? _firstLag, _lineLostAt;
    private bool _hasBegun;

    public VideoFormat Format => format;
    public PixelSize Size => size;

    /// <summary>0 while it is unknown.</summary>
    public double Length { get; private set; } = format.Length;

    public VideoDecoder? Decoder { get; private set; }

    /// <summary>Its relay lasts until the cancellation. Fails with a <see cref="VideoException"/>.</summary>
    public static Task<VideoPlayback> Open(VideoSource source, int longestSide, Func<PixelSize, PixelSize>? textureSize,
        TokenBucket starts, bool seeksFreely, CancellationToken closing) => Task.Factory.StartNew(() =>
    {
        var relay = new VideoRelay(source, closing);
        var format = VideoFormat.Probe(relay, closing);
        var (width, height) = textureSize?.Invoke(format.Size) ?? format.FittedInto(longestSide);
        return new VideoPlayback(relay, format, new PixelSize(VideoFormat.Side(width), VideoFormat.Side(height)), starts, seeksFreely);
    }, CancellationToken.None, TaskCreationOptions.LongRunning, TaskScheduler.Default);

    /// <summary>Once a frame while the video is wanted. Throws a <see cref="VideoException"/> where it cannot go on.</summary>
    /// <param name="time">In the video.</param>
    /// <param name="now">Of the world.</param>
    public void Follow(double time, double now, bool loops)
    {
        if (Decoder != null && !Serves(Decoder, time, now)) DropDecoder();
        if (Decoder == null && _nextRound != null && time < SmallStepAhead) (Decoder, _nextRound) = (_nextRound, null);
        if (now - _startedAt >= StartInterval)
        {
            // At the very end there would be no picture left to show.
            if (Decoder == null && (seeksFreely && _lineLostAt == null || starts.TryTake(now)))
                Decoder = StartAt(Length > 0 ? Math.Clamp(Length - SmallStepBack, 0, time) : time, now);
            else if (Decoder != null && loops && Length > 0 && Length - time < LoopLead) _nextRound ??= StartAt(0, now);
        }
        _furthest = Decoder == null ? 0 : Math.Max(_furthest, time);
    }

    /// <summary>The player's clock has jumped.</summary>
    public void Seek(double time)
    {
        if (time < _furthest - SmallStepBack || time > _furthest + SmallStepAhead) DropDecoder();
    }

    /// <summary>Ends ffmpeg and frees the buffers, until it is followed again.</summary>
    public void Sleep()
    {
        DropDecoder();
        _nextRound?.Dispose();
        _nextRound = null;
        _lineLostAt = null;
        if (!_spare.IsEmpty) _spare.Clear(); // Clearing allocates, and this comes in every frame.
    }

    private bool Serves(VideoDecoder decoder, double time, double now)
    {
        var end = decoder.End;
        var lag = time - decoder.Reached;
        if (end == null)
        {
            if (decoder.HasBegun) _firstLag ??= Math.Max(lag, 0);
            return !(lag > _firstLag + MostLag);
        }

        // Whoever comes when it is over learns only that it is not longer than this.
        if (format.Length == 0 && decoder.Reached > 0 && end.Error == VideoErrors.CutOff)
            Length = Length == 0 ? decoder.Reached : Math.Min(Length, decoder.Reached);
        var isComplete = Length > 0 && decoder.Reached >= Length - EndTolerance;
        if (isComplete || decoder.HasBegun && lag < 0) return true;
        // A service may hang up on a video that was paused for long. Only when a fresh start gets nowhere is the file to blame.
        if (decoder.Reached - decoder.Start > EndTolerance) return false;
        var isInMiddle = _hasBegun || decoder.HasBegun;
        if (isInMiddle && end.Error == VideoErrors.NotFetched && now - (_lineLostAt ??= now) < PatienceWithLine) return false;
        throw end;
    }

    private VideoDecoder StartAt(double time, double now)
    {
        _startedAt = now;
        return new VideoDecoder(relay, format, size, time, _spare);
    }

    private void DropDecoder()
    {
        if (Decoder is { HasBegun: true }) (_hasBegun, _lineLostAt) = (true, null);
        Decoder?.Dispose();
        Decoder = null;
        _firstLag = null;
        _furthest = 0;
    }
}
