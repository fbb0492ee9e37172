namespace Kovra.Netcode;

/// <summary>
/// The bandwidth of the narrowest part of the route, measured while packets queue there. What counts is when they reached the
/// other end, for that may hold its acks back. Both ends work in frames, so a longer queue gives a better result.
/// </summary>
sealed class Bottleneck
{
    private long _arrived;
    private (long Bytes, double At) _newest, _beforeQueue;

    public double BytesPerSecond => (_newest.Bytes - _beforeQueue.Bytes) / Math.Max(_newest.At - _beforeQueue.At, 0.001);

    public void Arrived(int size) => _arrived += size;

    /// <summary>All that has arrived so far was there at this time.</summary>
    public void ArrivedBy(double time)
    {
        if (time > _newest.At) _newest = (_arrived, time);
    }

    public void NoteNoQueue() => _beforeQueue = _newest;
}
