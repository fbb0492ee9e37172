namespace Kovra.Netcode;

/// <summary>
/// Decides how much may leave, so that packets do not queue at the bottleneck. A round trip that stays longer
/// than usual shows a queue; then less may leave than has arrived lately. A few losses show nothing, since wireless links lose
/// packets without being full.
/// </summary>
sealed class CongestionControl
{
    /// <summary>Bytes a second. One speaker needs so much, with two or three messages in a packet.</summary>
    public const double SmallestRate = 5_500;

    /// <summary>Seconds. Who flushes 20 times a second can still use the whole rate.</summary>
    public const double LongestBurst = 0.05;

    /// <summary>Seconds, three frames: both ends work in frames, which makes a round trip so much longer though nothing queues.</summary>
    public const double LongestFrameDelay = 0.05;

    // An ordinary line at home, 5 Mbit/s. On a faster one, the rate doubles in each round trip.
    private const double FirstRate = 600_000;

    // Seconds. Twice the shortest queue that can be noticed: more packets in flight would only wait.
    private const double LongestQueue = 2 * LongestFrameDelay;

    // Fifteen packets of one speaker. Among fewer, all may have been late by chance.
    private const double SampleSeconds = 0.3;
    private const double SecondsToForget = 10 * SampleSeconds;

    // After a queue, until the rate may double again. With a shorter time, it fills a narrow line again and again.
    private const double SecondsUntilDoubling = 30;

    // The rest is for movements, which on a narrow line would hardly get through beside the copies.
    private const double ShareWithCopies = 0.85;

    // Wireless links lose less than this, and full queues more.
    private const double HeavyLoss = 0.1;

    // Bytes. So many can get lost by chance, and one speaker has so many in flight on the longest route.
    private const int FewPackets = 4 * Packet.Size;

    // Unless losses are heavy, hardly one message in a minute gets lost with all of these.
    private const int UsualCopies = 3;

    // Two seconds of one speaker's packets.
    private const double PacketsInLossShare = 128;

    private readonly RoundTrips _trips = new();
    private readonly RepeatAllowance _repeats = new();
    private readonly Bottleneck _bottleneck = new();
    private double _rate = FirstRate;
    private double _rateBeforeQueue;
    private bool _isQueueing;
    private double _queuedAt = double.NegativeInfinity;
    private int _delayedSamples;
    private double _allowedAt;
    private double _allowance;

    // Since the last sample.
    private double _sampledAt;
    private int _sent;
    private int _arrived;
    private int _lost;
    private bool _wasFull;

    // Bytes a second that have arrived: in the last sample, at most, and at most since the route was last forgotten.
    private double _arrivalRate;
    private double _bestArrivalRate;
    private double _bestArrivalRateLately;
    private double _forgotAt;

    public double RoundTrip => _trips.Average;
    public double Variance => _trips.Variance;

    /// <summary>The round trip while nothing queues.</summary>
    public double BaseRoundTrip => _trips.Base;

    public double LossShare { get; private set; }

    /// <summary>Bytes that are neither acked nor given up.</summary>
    public int InFlight { get; private set; }

    /// <summary>What leaves while there is more to send than allowed.</summary>
    public double BytesPerSecond => _rate;

    public void Measured(double roundTrip) => _trips.Add(roundTrip);

    /// <summary>The newest of all packets that are known to have arrived was there at this time.</summary>
    public void ArrivedBy(double time) => _bottleneck.ArrivedBy(time);

    public void Left(int size)
    {
        InFlight += size;
        _sent += size;
        _allowance -= size;
        _repeats.Left(size);
    }

    public void Arrived(int size)
    {
        InFlight -= size;
        _arrived += size;
        _bottleneck.Arrived(size);
        LossShare -= LossShare / PacketsInLossShare;
    }

    public void Lost(int size)
    {
        InFlight -= size;
        LossShare += (1 - LossShare) / PacketsInLossShare;
    }

    /// <summary>A packet that counted as lost had only been overtaken.</summary>
    public void ArrivedAfterAll(int size)
    {
        _arrived += size;
        _bottleneck.Arrived(size);
        _lost = Math.Max(0, _lost - size);
        LossShare = Math.Max(0, LossShare - 1 / PacketsInLossShare);
    }

    /// <summary>A later packet has arrived, so the other end was not just busy.</summary>
    public void NoteLoss(double now, int size)
    {
        _repeats.NoteLoss(now);
        _lost += size;
    }

    /// <summary>Most lines that lose packets do so in both directions.</summary>
    public void NoteLossOfPeer(double now) => _repeats.NoteLoss(now);

    /// <summary>How many later packets carry a copy of each message.</summary>
    public int Copies => LossShare > HeavyLoss ? ReliableSender.MostCopies : UsualCopies;

    /// <summary>How many bytes may leave once more.</summary>
    public int RoomToRepeat(double now) => _repeats.RoomAt(now);

    /// <summary>The same for those that have left twice already.</summary>
    public int SpareRoomToRepeat(double now) => _repeats.SpareRoomAt(now);

    /// <summary>Only without some of the headers there is room for copies.</summary>
    public bool WantsFewerPackets(double now) => _repeats.IsTight(now);

    /// <summary>There was more to send than allowed.</summary>
    public void WasFull() => _wasFull = true;

    /// <summary>How many bytes may leave now.</summary>
    public int Allow(double now)
    {
        // Until something has queued, the rate is a guess, and somebody may wait for a whole room.
        var sampleSeconds = double.IsFinite(_queuedAt) ? SampleSeconds : 0;
        if (_trips.IsDelayKnown && now - _sampledAt >= Math.Max(sampleSeconds, RoundTrip)) AdaptRate(now);
        var seconds = now - _allowedAt;
        _allowedAt = now;
        _allowance = Math.Min(_allowance + seconds * _rate, Math.Max(seconds, LongestBurst) * _rate);
        _repeats.Refill(seconds, ShareWithCopies * _rate);
        return (int)Math.Min(_allowance, Math.Max(FewPackets, _rate * (BaseRoundTrip + LongestQueue)) - InFlight);
    }

    private void AdaptRate(double now)
    {
        var seconds = now - _sampledAt;
        var arrivalRate = (_arrivalRate + _arrived / seconds) / 2;
        _arrivalRate = _arrived / seconds;
        _bestArrivalRate = Math.Max(_bestArrivalRate, arrivalRate);
        _bestArrivalRateLately = Math.Max(_bestArrivalRateLately, arrivalRate);

        // Where delays vary, even the shortest of a few may be long.
        var delay = _trips.TakeDelay() - Math.Max(_trips.Variance, 2 * _trips.Jitter);
        _delayedSamples = delay > LongestFrameDelay ? _delayedSamples + 1 : 0;
        var isLosing = _lost > FewPackets && _lost > HeavyLoss * (_lost + _arrived);
        // One late sample may come from a busy machine. A queue is still there at the next one.
        if (_delayedSamples > 1)
        {
            if (!_isQueueing) _rateBeforeQueue = _rate;
            _isQueueing = true;
            _queuedAt = now;
            _repeats.NoteQueue(now, _bottleneck.BytesPerSecond);
            // A little less than the line takes, so that the queue gets shorter. Without heavy losses there may be none.
            LimitRate(0.8 * (isLosing ? _arrivalRate : _bestArrivalRate));
        }
        else if (_delayedSamples == 0)
        {
            _isQueueing = false;
            _bottleneck.NoteNoQueue();
            _repeats.NoteNoQueue(now, _sent / seconds, delay);
            if (_wasFull) _rate *= 1 + Math.Min(1, Math.Pow((now - _queuedAt) / SecondsUntilDoubling, 2));
            // A queue so short that it drops packets before they are late.
            if (isLosing) LimitRate(1.3 * arrivalRate);
        }
        if (now - _forgotAt > SecondsToForget) ForgetRoute(now);

        _sampledAt = now;
        (_sent, _arrived, _lost, _wasFull) = (0, 0, 0, false);
    }

    private void LimitRate(double most) => _rate = Math.Min(_rate, Math.Max(SmallestRate, most));

    private void ForgetRoute(double now)
    {
        // Sending less has not helped, so there is no queue: the route has become longer.
        if (_trips.Forget() > LongestFrameDelay && now - _queuedAt < SecondsToForget)
        {
            _rate = _rateBeforeQueue;
            _queuedAt = double.NegativeInfinity;
            _repeats.ForgetQueue();
        }
        // Who never uses the whole rate never learns that the line takes more.
        else if (!_isQueueing && !_wasFull) _rate = Math.Max(_rate, Math.Min(FirstRate, 1.1 * _rate));
        _bestArrivalRate = _bestArrivalRateLately;
        _bestArrivalRateLately = 0;
        _forgotAt = now;
    }
}
