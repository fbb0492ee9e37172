using System.Numerics;

namespace Kovra.Netcode;

/// <summary>
/// The reliable messages to one peer, as one stream of bytes: each message after its length. A packet carries any piece
/// of the stream; pieces that got lost are sent again, in whatever packets have room.
/// </summary>
sealed class ReliableSender
{
    /// <summary>In so many later packets a word can travel again.</summary>
    public const int MostRepeats = 4;

    private const int SmallestArray = 1024;
    private const int LateRepeats = 3;

    // The words of twenty people in one tick.
    private const int LongestRepeat = 1500;

    // A longer piece fills its packet, as those of a big transfer do.
    private const int LongestShort = 1000;

    // Ticks of a full room differ a lot in size, and must not make the array grow and shrink in turn.
    private const int LargestKept = 64 << 10;

    private byte[] _bytes = new byte[SmallestArray];
    private int _head;
    private readonly Stretches _arrived = new();
    private readonly Stretches _lost = new();

    // Where the new bytes began at the last few calls of RepeatLatest, the oldest first.
    private readonly long[] _latest = new long[MostRepeats];

    // Where the last loss ended, and how often that may still be repeated.
    private long _lateEnd;
    private int _lateRepeats;

    // Positions in the stream: all before the first has arrived, all before the second was sent at least once.
    private long _start;
    private long _fresh;
    private long _end;

    /// <summary>Bytes that the peer does not have yet, as far as we know.</summary>
    public int Waiting => (int)(_end - _start);

    /// <summary>Bytes that have not left even once.</summary>
    public int Unsent => (int)(_end - _fresh);

    /// <summary>Something has got lost and has not left again.</summary>
    public bool IsLate => _lateRepeats == LateRepeats && _lateEnd > _start;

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
    /// Lets what was new in the last few packets leave again with the next one, lost or not, so that a single loss delays
    /// nothing; and before that what did get lost, since it is late already. A big transfer can wait for its acks.
    /// </summary>
    /// <param name="repeats">How many packets count as the last few.</param>
    /// <param name="room">In bytes.</param>
    /// <param name="spareRoom">The same for what has left twice already.</param>
    public void RepeatLatest(int repeats, int room, int spareRoom)
    {
        var late = RepeatLate(room);
        var first = MostRepeats - repeats;
        while (first < MostRepeats && _fresh - _latest[first] > MostBytes(first)) first++;
        if (first < MostRepeats) SendAgain(_latest[first], (int)(_fresh - _latest[first]));
        Array.Copy(_latest, 1, _latest, 0, MostRepeats - 1);
        _latest[^1] = _fresh;

        int MostBytes(int packet) => Math.Min((packet == MostRepeats - 1 ? room : spareRoom) - late, LongestRepeat);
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

    public void Lost(long position, int size)
    {
        SendAgain(position, size);
        if (size is 0 or > LongestShort) return;
        _lateEnd = Math.Max(_lateEnd, position + size);
        _lateRepeats = LateRepeats;
    }

    private int RepeatLate(int room)
    {
        var size = (int)(_lateEnd - _start);
        // Once in any case: somebody waits for it.
        if (_lateRepeats == LateRepeats) room = Math.Max(room, LongestRepeat);
        if (_lateRepeats == 0 || size <= 0 || size > room) return 0;
        _lateRepeats--;
        SendAgain(_start, size);
        return size;
    }

    private void SendAgain(long position, int size)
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
