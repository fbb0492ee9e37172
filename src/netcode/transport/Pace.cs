namespace Kovra.Netcode;

/// <summary>
/// Congestion control: learns how much the line carries, and never lets more leave. A delay that has grown and stays means
/// that packets queue somewhere, and heavy loss that a queue is full: then less is sent than has arrived lately. A little
/// loss is usual on wireless links, and a short delay on a busy machine: they change nothing.
/// </summary>
sealed class Pace
{
    /// <summary>Bytes a second: one speaker, in packets of two or three words.</summary>
    public const double SmallestRate = 5_500;

    /// <summary>In seconds: what a pause has saved up leaves at once.</summary>
    public const double LongestBurst = 0.05;

    private const double FirstRate = 600_000;
    private const double LargestRate = 20_000_000;

    private const int FirstWindow = 64 * Packet.Size;
    private const double LongestQueue = 0.15;
    private const double LongestPause = 0.25;

    private const double SecondsToWatch = 0.3;
    private const double SecondsToGuess = 0.1;
    private const double SecondsToForget = 3;
    private const double LongDelay = 0.09;

    // Both ends work in frames, and a few of those pass as well.
    private const double ShortDelay = 0.05;
    private const double SecondsUntilBold = 30;
    private const double ShareWithRepeats = 0.85;
    private const double HeavyLoss = 0.1;
    private const int UsualRepeats = 3;
    private const int FewLost = 5_000;

    private readonly RoundTrips _trips = new();
    private readonly RepeatAllowance _repeats = new();
    private readonly FullLine _fullLine = new();
    private double _rate = FirstRate;
    private double _rateBeforeQueue;
    private bool _isQueueing;
    private double _queuedAt = double.NegativeInfinity;

    // In a row. A queue stays, and a busy moment is over by the next look.
    private int _lateLooks;
    private double _allowedAt;
    private double _allowance;

    // Since the last look at the line.
    private double _watchedSince;
    private int _sent;
    private int _arrived;
    private int _lost;
    private bool _wasFull;

    // Bytes a second that have arrived: during the last look, at most, and at most since ways were last forgotten.
    private double _carried;
    private double _mostCarried;
    private double _mostCarriedLately;
    private double _forgotAt;

    public double RoundTrip => _trips.Average;
    public double Variance => _trips.Variance;

    /// <summary>The round trip without any queue on the way.</summary>
    public double BaseRoundTrip => _trips.Base;

    public double LossShare { get; private set; }

    /// <summary>Bytes in flight: neither acked nor given up.</summary>
    public int UnderWay { get; private set; }

    /// <summary>What leaves while there is more to send than allowed.</summary>
    public double BytesPerSecond => _rate;

    public void Measured(double roundTrip) => _trips.Add(roundTrip);

    /// <summary>The newest of all packets that are known to have arrived was there at this time.</summary>
    public void ArrivedBy(double time) => _fullLine.ArrivedBy(time);

    public void Left(int size)
    {
        UnderWay += size;
        _sent += size;
        _allowance -= size;
        _repeats.Left(size);
    }

    public void Arrived(int size)
    {
        UnderWay -= size;
        _arrived += size;
        _fullLine.Arrived(size);
        LossShare -= LossShare / 128;
    }

    public void Lost(int size)
    {
        UnderWay -= size;
        LossShare += (1 - LossShare) / 128;
    }

    /// <summary>A packet that counted as lost had only been overtaken.</summary>
    public void ArrivedAfterAll(int size)
    {
        _arrived += size;
        _fullLine.Arrived(size);
        _lost = Math.Max(0, _lost - size);
        LossShare = Math.Max(0, LossShare - 1.0 / 128);
    }

    /// <summary>A later packet has arrived, so this was no stall of the other end.</summary>
    public void NoteLoss(double now, int size)
    {
        _repeats.NoteLoss(now);
        _lost += size;
    }

    /// <summary>Most lines that lose packets do so both ways.</summary>
    public void NoteLossOnWayBack(double now) => _repeats.NoteLoss(now);

    /// <summary>
    /// How many later packets carry a word again, lost or not. So it happens hardly once in a minute that none of them arrives.
    /// </summary>
    public int Repeats => LossShare > HeavyLoss ? ReliableSender.MostRepeats : UsualRepeats;

    /// <summary>How many bytes may leave once more.</summary>
    public int RoomToRepeat(double now) => _repeats.RoomAt(now);

    /// <summary>The same for those that have left twice already.</summary>
    public int SpareRoomToRepeat(double now) => _repeats.SpareRoomAt(now);

    /// <summary>Words that share packets save headers, and only so there is room for them to leave twice.</summary>
    public bool WantsSharedPackets(double now) => _repeats.IsTight(now);

    /// <summary>There was more to send than allowed.</summary>
    public void WasFull() => _wasFull = true;

    /// <summary>How many bytes may leave now.</summary>
    public int Allow(double now)
    {
        // Until something has queued, the limit is only a guess, and somebody may wait for a whole room.
        var patience = double.IsFinite(_queuedAt) ? SecondsToWatch : SecondsToGuess;
        if (_trips.IsDelayKnown && now - _watchedSince >= Math.Max(patience, RoundTrip)) LookAtLine(now);
        var seconds = Math.Min(now - _allowedAt, LongestPause);
        var most = Math.Max(seconds, LongestBurst) * _rate;
        _allowedAt = now;
        _allowance = Math.Min(_allowance + seconds * _rate, most);
        _repeats.Refill(seconds, ShareWithRepeats * _rate);
        return (int)Math.Min(_allowance, Math.Max(FirstWindow, _rate * (BaseRoundTrip + LongestQueue)) - UnderWay);
    }

    private void LookAtLine(double now)
    {
        var seconds = now - _watchedSince;
        var sent = _sent / seconds;
        var carried = (_carried + _arrived / seconds) / 2;
        _carried = _arrived / seconds;
        _mostCarried = Math.Max(_mostCarried, carried);
        _mostCarriedLately = Math.Max(_mostCarriedLately, carried);

        // Where some packets always take longer, even the fastest of a few may have done so.
        var waited = _trips.TakeDelay();
        var delay = waited - Math.Max(_trips.Variance, 2 * _trips.Jitter);
        _lateLooks = delay > ShortDelay ? _lateLooks + 1 : 0;
        var isLosing = _lost > FewLost && _lost > HeavyLoss * (_lost + _arrived);
        // Who sends no more than the line has carried before has hardly filled it: then only a delay that stays counts.
        var isLong = delay > Math.Max(LongDelay, BaseRoundTrip / 2) && (_wasFull || isLosing || sent > 1.03 * _mostCarried);
        if (isLong || _lateLooks > 1)
        {
            if (!_isQueueing) _rateBeforeQueue = _rate;
            _isQueueing = true;
            _queuedAt = now;
            _repeats.NoteQueue(now, _fullLine.BytesPerSecond);
            // Without heavy losses this may be a false alarm, and most of what has just arrived would still do so.
            var fits = isLosing ? 0.8 * _carried : Math.Max(0.8 * carried, 0.75 * _mostCarried);
            _rate = Math.Min(_rate, Math.Max(SmallestRate, fits));
        }
        else if (_lateLooks == 0)
        {
            // The longer all goes well, the bolder.
            var boldness = Math.Min(1, Math.Pow((now - _queuedAt) / SecondsUntilBold, 2));
            _isQueueing = false;
            _fullLine.NoteNoQueue();
            _repeats.NoteCalm(now, sent, waited - _trips.Variance);
            if (_wasFull) _rate = Math.Min(LargestRate, _rate * (1 + boldness));
            if (isLosing) _rate = Math.Min(_rate, Math.Max(SmallestRate, 1.3 * carried));
        }
        if (now - _forgotAt > SecondsToForget) Forget(now);

        _watchedSince = now;
        (_sent, _arrived, _lost, _wasFull) = (0, 0, 0, false);
    }

    private void Forget(double now)
    {
        // Where sending less has not helped, the way itself has become longer.
        if (_trips.Forget() > ShortDelay && now - _queuedAt < SecondsToForget)
        {
            _rate = _rateBeforeQueue;
            _queuedAt = double.NegativeInfinity;
            _repeats.ForgetQueue();
        }
        else if (!_isQueueing && !_wasFull) _rate = Math.Max(_rate, Math.Min(FirstRate, 1.1 * _rate));
        _mostCarried = _mostCarriedLately;
        _mostCarriedLately = 0;
        _forgotAt = now;
    }
}
