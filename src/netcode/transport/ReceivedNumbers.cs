using System.Buffers.Binary;
using System.Numerics;

namespace Kovra.Netcode;

/// <summary>The replay window and the acks: refuses a packet that comes twice, and tells the sender what it need not repeat.</summary>
sealed class ReceivedNumbers
{
    /// <summary>The most bytes that <see cref="WriteReport"/> needs.</summary>
    public const int LongestReport = 40;

    private const int Remembered = 1024;
    private const int MostReported = Remembered - 64;

    // Seconds. Three packets of one speaker share an ack, and a gap is reported with the next three.
    private const double LongestWait = 0.05;

    // Half a second of acks, so that one of them arrives.
    private const int TimesReported = 32;

    private readonly ulong[] _seen = new ulong[Remembered / 64];
    private long _newest;
    private double _newestAt;
    private double _waitingSince = double.PositiveInfinity;
    private double _gapAt = double.NegativeInfinity;
    private bool _isUrgent;

    // The newest number at each of the last few reports. What all of them have told need not be told again.
    private readonly long[] _reported = new long[TimesReported];
    private int _reports;

    public long Newest => _newest;

    /// <summary>Packets carry the low half of their number; the rest follows from the numbers before.</summary>
    public long Complete(uint lowHalf) => _newest + (int)(lowHalf - (uint)_newest);

    public bool IsNew(long number) => number > _newest || (number > 0 && number > _newest - Remembered && !WasSeen(number));

    public void Add(long number, double now)
    {
        // A gap may be a loss: the sender wants to know at once, and needs to hear of a few later packets to be sure.
        if (number != _newest + 1) _gapAt = now;
        if (now - _gapAt < LongestWait) _isUrgent = true;
        if (number > _newest)
        {
            if (number - _newest >= Remembered) Array.Clear(_seen);
            else for (var skipped = _newest + 1; skipped < number; skipped++) _seen[Word(skipped)] &= ~Bit(skipped);
            _newest = number;
            _newestAt = now;
        }
        _seen[Word(number)] |= Bit(number);
    }

    /// <summary>For packets that carry more than an ack of their own.</summary>
    public void WantReport(double now) => _waitingSince = Math.Min(_waitingSince, now);

    public bool IsReportDue(double now) => double.IsFinite(_waitingSince) && (_isUrgent || now - _waitingSince >= LongestWait);

    /// <summary>
    /// The number of bytes that follow; the newest number; how long ago it came, in milliseconds; and then from there
    /// downwards how many arrived, how many are missing, how many arrived, and so on.
    /// </summary>
    public int WriteReport(Span<byte> target, double now)
    {
        _waitingSince = double.PositiveInfinity;
        _isUrgent = false;
        if (_newest == 0)
        {
            target[0] = 0;
            return 1;
        }
        BinaryPrimitives.WriteUInt32LittleEndian(target[1..], (uint)_newest);
        target[5] = (byte)Math.Clamp((now - _newestAt) * 1000, 0, 255);
        var length = 6;
        var number = _newest;
        ref var oldest = ref _reported[_reports++ % _reported.Length];
        var last = Math.Max(oldest, _newest - MostReported);
        oldest = _newest;
        for (var arrived = true; number > last && length <= LongestReport - 3; arrived = !arrived)
        {
            var run = CountRun(number, last, arrived);
            var size = VarInt.SizeOf((ulong)run);
            VarInt.Write(target.Slice(length, size), (ulong)run);
            length += size;
            number -= run;
        }
        target[0] = (byte)(length - 1);
        return length;
    }

    private int CountRun(long number, long last, bool arrived)
    {
        var run = 0;
        while (number - run > last)
        {
            var bits = SeenUpTo(number - run);
            var same = BitOperations.LeadingZeroCount(arrived ? ~bits : bits);
            run += same;
            if (same < 64) break;
        }
        return (int)Math.Min(run, number - last);
    }

    // 64 flags, the highest bit for the given number.
    private ulong SeenUpTo(long number)
    {
        var place = (int)(number & 63);
        var word = _seen[Word(number)] << (63 - place);
        return place == 63 ? word : word | _seen[Word(number - 64)] >> (place + 1);
    }

    private bool WasSeen(long number) => (_seen[Word(number)] & Bit(number)) != 0;
    private static int Word(long number) => (int)(number & (Remembered - 1)) >> 6;
    private static ulong Bit(long number) => 1ul << (int)(number & 63);
}
