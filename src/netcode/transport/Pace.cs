namespace Kovra.Netcode;

/// <summary>
/// Congestion control: learns the round-trip time and how much may be in flight at once. A delay that has grown and
/// stays means that packets queue somewhere, and heavy loss that a queue is full: then less is sent. A little loss is
/// usual on wireless links, and a short delay on a busy machine: they change nothing.
/// </summary>
sealed class Pace
{
    private const int SmallestWindow = 12 * Packet.Size;
    private const int FirstWindow = 64 * Packet.Size;
    private const int LargestWindow = 2 << 20;
    private const double SmallestRate = 50_000; // Bytes a second. No room works below that.
    private const double ShortestRound = 0.05;
    private const double HeavyLoss = 0.1;
    private const int FewLost = 8;
    private const double LongDelay = 0.1;
    private const double SecondsToWatchDelay = 0.4;
    private const double SecondsToForget = 10;

    private double _window = FirstWindow;
    private bool _isProbing = true;
    private bool _isMeasured;

    private double _lowest = double.PositiveInfinity;
    private double _lowestLately = double.PositiveInfinity;
    private double _forgotAt;
    private double _lowestNow = double.PositiveInfinity;
    private double _watchedSince;

    private double _roundStart;
    private int _arrivedInRound;
    private int _lostInRound;
    private bool _wasFull;
    private double _lastAllowance;

    public double RoundTrip { get; private set; } = 0.1;
    public double Variance { get; private set; } = 0.05;
    public double LossShare { get; private set; }

    /// <summary>What leaves while there is more to send than allowed.</summary>
    public double BytesPerSecond => _window / RoundTrip;

    /// <summary>The round trip without any queue on the way.</summary>
    public double BaseRoundTrip => Math.Min(Math.Min(_lowest, _lowestNow), RoundTrip);

    public void Measured(double roundTrip)
    {
        if (!_isMeasured)
        {
            RoundTrip = roundTrip;
            Variance = roundTrip / 2;
            _isMeasured = true;
        }
        Variance += (Math.Abs(roundTrip - RoundTrip) - Variance) / 4;
        RoundTrip += (roundTrip - RoundTrip) / 8;
        _lowestNow = Math.Min(_lowestNow, roundTrip);
    }

    public void Arrived()
    {
        _arrivedInRound++;
        LossShare -= LossShare / 128;
    }

    public void Lost()
    {
        _lostInRound++;
        LossShare += (1 - LossShare) / 128;
    }

    /// <summary>How many bytes may leave now. On a long way, what is allowed is spread over several calls.</summary>
    public int Allow(double now, int underWay)
    {
        if (now - _roundStart >= Math.Max(RoundTrip, ShortestRound)) EndRound(now);
        var share = _window * 1.5 * (now - _lastAllowance) / RoundTrip;
        _lastAllowance = now;
        return (int)Math.Min(_window - underWay, Math.Max(SmallestWindow, share));
    }

    /// <summary>There was more to send than allowed.</summary>
    public void WasFull() => _wasFull = true;

    private void EndRound(double now)
    {
        var lost = _lostInRound > FewLost ? _lostInRound / (double)(_lostInRound + _arrivedInRound) : 0;
        if (IsQueueing(now) || lost > HeavyLoss)
        {
            _isProbing = false;
            _window *= Math.Clamp(1 - lost, 0.5, 0.8);
        }
        else if (_wasFull) _window *= _isProbing ? 2 : 1.08;
        _window = Math.Clamp(_window, Math.Max(SmallestWindow, SmallestRate * RoundTrip), LargestWindow);
        _roundStart = now;
        _arrivedInRound = 0;
        _lostInRound = 0;
        _wasFull = false;
    }

    // Looks at the best answer of a while: on a busy machine single ones are late for reasons of their own.
    private bool IsQueueing(double now)
    {
        if (now - _watchedSince < SecondsToWatchDelay || double.IsPositiveInfinity(_lowestNow)) return false;
        var isQueueing = _lowestNow - _lowest > LongDelay + _lowest / 2;
        _lowest = Math.Min(_lowest, _lowestNow);
        _lowestLately = Math.Min(_lowestLately, _lowestNow);
        if (now - _forgotAt > SecondsToForget)
        {
            _lowest = _lowestLately;
            _lowestLately = double.PositiveInfinity;
            _forgotAt = now;
        }
        (_lowestNow, _watchedSince) = (double.PositiveInfinity, now);
        return isQueueing;
    }
}
