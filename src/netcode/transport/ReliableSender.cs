using System.Numerics;

namespace Kovra.Netcode;

/// <summary>
/// The reliable messages to one peer, as one stream of bytes: each message after its length. A packet carries any piece
/// of the stream; pieces that got lost are sent again, in whatever packets have room.
/// </summary>
sealed class ReliableSender
{
    /// <summary>So many later packets can carry a message again.</summary>
    public const int MostCopies = 4;

    private const int SmallestArray = 1024;

    // The voices of twenty people in one tick. What is longer is a big transfer, which can wait for its acks.
    private const int LongestRepeat = 1500;

    // Ticks of a full room differ a lot in size, and must not make the array grow and shrink in turn.
    private const int LargestKept = 64 << 10;

    private byte[] _bytes = new byte[SmallestArray];
    private int _head;
    private readonly ByteRanges _arrived = new();
    private readonly ByteRanges _lost = new();

    // Where the new bytes began at the last few calls of RepeatLatest, the oldest first.
    private readonly long[] _latest = new long[MostCopies];

    // Positions in the stream: all before the first has arrived, all before the second was sent at least once.
    private long _start;
    private long _fresh;
    private long _end;

    /// <summary>Bytes that the peer does not have yet, as far as we know.</summary>
    public int Waiting => (int)(_end - _start);

    /// <summary>Bytes that have not left even once.</summary>
    public int Unsent => (int)(_end - _fresh);

    /// <summary>Something has got lost and has not left again.</summary>
    public bool IsLate => _lost.Count > 0;

    /// <summary>How many bytes of the stream the peer has, without a gap.</summary>
    public long Delivered => _start;

    /// <summary>What could leave now in one piece: what was lost, with all that is new when it follows at once.</summary>
    public int Ready
    {
        get
        {
            var end = Math.Min(_end, ReliableWindow.EndAfter(_start));
            if (_lost.Count == 0) return (int)(end - _fresh);
            return (int)((_lost[0].End == _fresh ? end : _lost[0].End) - _lost[0].Start);
        }
    }

    public void Add(ReadOnlySpan<byte> message)
    {
        var sizeOfLength = VarInt.SizeOf((ulong)message.Length);
        var target = Extend(sizeOfLength + message.Length);
        VarInt.Write(target[..sizeOfLength], (ulong)message.Length);
        message.CopyTo(target[sizeOfLength..]);
    }

    /// <summary>The next piece, what was lost before what is new.</summary>
    public int Take(Span<byte> target, out long position)
    {
        var size = Math.Min(Ready, target.Length);
        position = _lost.Count > 0 ? _lost[0].Start : _fresh;
        _lost.Remove(position, position + size);
        _fresh = Math.Max(_fresh, position + size);
        _bytes.AsSpan(_head + (int)(position - _start), size).CopyTo(target);
        return size;
    }

    /// <summary>
    /// Lets what was new in the last few packets leave again with the next one, before anybody knows whether it got lost. So a single
    /// loss delays nothing.
    /// </summary>
    /// <param name="copies">How many packets count as the last few.</param>
    /// <param name="room">In bytes.</param>
    /// <param name="spareRoom">The same for what has left twice already.</param>
    public void RepeatLatest(int copies, int room, int spareRoom)
    {
        var first = MostCopies - copies;
        while (first < MostCopies && _fresh - _latest[first] > MostBytes(first)) first++;
        if (first < MostCopies) SendAgain(_latest[first], (int)(_fresh - _latest[first]));
        Array.Copy(_latest, 1, _latest, 0, MostCopies - 1);
        _latest[^1] = _fresh;

        int MostBytes(int packet) => Math.Min(packet == MostCopies - 1 ? room : spareRoom, LongestRepeat);
    }

    public void Arrived(long position, int size)
    {
        _lost.Remove(position, position + size);
        _arrived.Add(Math.Max(position, _start), position + size);
        if (_arrived.Count == 0 || _arrived[0].Start > _start) return;
        var end = _arrived[0].End;
        _arrived.Remove(_start, end);
        _head += (int)(end - _start);
        _start = end;
        if (_start == _end) _head = 0;
    }

    /// <summary>This is to leave again, as far as it has not arrived.</summary>
    public void SendAgain(long position, int size)
    {
        _lost.Add(Math.Max(position, _start), position + size);
        for (var i = 0; i < _arrived.Count; i++) _lost.Remove(_arrived[i].Start, _arrived[i].End);
    }

    private Span<byte> Extend(int size)
    {
        var used = Waiting;
        if (_head + used + size > _bytes.Length)
        {
            // At least half is free after this, so bytes are moved once on average; and a big burst does not leave a big array.
            var wanted = (int)BitOperations.RoundUpToPowerOf2((uint)(2 * (used + size)));
            var fits = _bytes.Length >= wanted && _bytes.Length <= Math.Max(4 * wanted, LargestKept);
            var target = fits ? _bytes : new byte[Math.Max(wanted, SmallestArray)];
            _bytes.AsSpan(_head, used).CopyTo(target);
            _bytes = target;
            _head = 0;
        }
        _end += size;
        return _bytes.AsSpan(_head + used, size);
    }
}
