namespace Kovra.Netcode;

/// <summary>
/// How much a line carries, measured while packets queue on it, by the time at which they reached the other end: acks may be held
/// back there. The longer the queue lasts, the less it matters that both ends look only once a frame.
/// </summary>
sealed class FullLine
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
