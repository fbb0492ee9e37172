using System.Buffers.Binary;

namespace Kovra.Netcode;

/// <summary>
/// The packets in flight to the peer. Its acks say what arrived. A packet counts as lost when one of a later flush has arrived, or when
/// nobody answers; then its piece of the reliable stream leaves again.
/// </summary>
sealed class SentPackets(ReliableSender reliable, CongestionControl congestion)
{
    // The peer may hold back its ack for 50 ms to send it with data, and both ends add two frames.
    private const double PeersOwnTime = 0.12;
    private const double LongestPatience = 1;

    private struct Entry
    {
        public double At;
        public long Position;
        public int PieceSize;
        public int Size;
        public bool IsInFlight;
        public bool IsGivenUp;
    }

    private Entry[] _entries = new Entry[64];
    private long _oldest = 1;
    private long _newestGivenUp;
    private double _backOff = 1;

    /// <summary>The number of the next packet. None is ever used twice.</summary>
    public long Next { get; private set; } = 1;

    /// <param name="isAwaited">False for a mere ack, which nobody acks in turn.</param>
    public void Add(double now, int size, long position, int pieceSize, bool isAwaited)
    {
        if (Next - _oldest == _entries.Length) Grow();
        this[Next++] = new Entry { At = now, Size = size, Position = position, PieceSize = pieceSize, IsInFlight = isAwaited };
        if (isAwaited) congestion.Left(size);
    }

    /// <summary>Reads what <see cref="ReceivedNumbers.WriteReport"/> wrote. False when it makes no sense.</summary>
    public bool TryReadReport(ref MessageReader packet, double now)
    {
        var length = packet.ReadByte();
        if (length == 0) return !packet.Failed;
        var report = new MessageReader(packet.ReadRaw(length));
        var low = report.ReadRaw(4);
        var delay = report.ReadByte() / 1000.0;
        if (report.Failed) return false;

        var newest = Next + (int)(BinaryPrimitives.ReadUInt32LittleEndian(low) - (uint)Next);
        if (newest >= Next || newest <= 0) return false;
        // What was given up may only have been overtaken, or the other end was busy.
        var oldest = _newestGivenUp > Next - _entries.Length ? Math.Max(1, Next - _entries.Length) : _oldest;
        if (newest < oldest) return true;
        var newestAt = this[newest].At;
        if (this[newest].IsInFlight || this[newest].IsGivenUp) congestion.Measured(Math.Max(0.0001, now - newestAt - delay));

        var number = newest;
        for (var arrived = true; report.Remaining > 0 && number >= oldest; arrived = !arrived)
        {
            var run = report.ReadUInt();
            if (report.Failed || run == 0 || run > number) return false;
            var last = Math.Max(number - run + 1, oldest);
            if (arrived) for (var i = number; i >= last; i--) Arrived(ref this[i]);
            number -= run;
        }
        congestion.ArrivedBy(now - delay);
        if (GiveUpBefore(newestAt, newest) is > 0 and var lost) congestion.NoteLoss(now, lost);
        return true;
    }

    /// <summary>Nothing tells of a loss when everything is lost; only the clock does.</summary>
    public void GiveUpUnanswered(double now)
    {
        if (congestion.InFlight == 0) return;
        var patience = Math.Min(LongestPatience, (congestion.RoundTrip + 4 * congestion.Variance + PeersOwnTime) * _backOff);
        if (GiveUpBefore(now - patience, Next) > 0) _backOff *= 2;
    }

    /// <summary>Gives the bytes of all that counts as lost now.</summary>
    private int GiveUpBefore(double time, long end)
    {
        var lost = 0;
        for (; _oldest < end; _oldest++)
        {
            ref var entry = ref this[_oldest];
            if (!entry.IsInFlight) continue;
            if (entry.At >= time) break;
            lost += entry.Size;
            entry.IsInFlight = false;
            entry.IsGivenUp = true;
            _newestGivenUp = _oldest;
            congestion.Lost(entry.Size);
            reliable.SendAgain(entry.Position, entry.PieceSize);
        }
        return lost;
    }

    private void Arrived(ref Entry entry)
    {
        if (entry.IsGivenUp) congestion.ArrivedAfterAll(entry.Size);
        else if (entry.IsInFlight) congestion.Arrived(entry.Size);
        else return;
        if (entry.IsInFlight) _backOff = 1;
        entry.IsInFlight = entry.IsGivenUp = false;
        if (entry.PieceSize > 0) reliable.Arrived(entry.Position, entry.PieceSize);
    }

    private ref Entry this[long number] => ref _entries[number & (_entries.Length - 1)];

    private void Grow()
    {
        var old = _entries;
        _entries = new Entry[old.Length * 2];
        for (var number = _oldest; number < Next; number++) this[number] = old[number & (old.Length - 1)];
    }
}
