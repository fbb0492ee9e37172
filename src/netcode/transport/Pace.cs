namespace Kovra.Netcode;

/// <summary>
/// Learns how long an answer takes and how much may be under way at once. A growing delay means that packets queue
/// somewhere, and heavy loss that a queue is full: then less is sent. A little loss is usual in the air and changes nothing.
/// </summary>
sealed class Pace
{
    private const int SmallestWindow = 24 * Packet.Size;
    private const int LargestWindow = 2 << 20;
    private const double SmallestRate = 100_000; // bytes a second; no room works below that
    private const double ShortestRound = 0.05;
    private const double HeavyLoss = 0.1;
    private const double LongDelay = 0.05;
    private const double SecondsToForget = 10;

    private double _window = 2 * SmallestWindow;
    private bool _isProbing = true;
    private bool _isMeasured;

    private double _lowest = double.PositiveInfinity;
    private double _lowestLately = double.PositiveInfinity;
    private double _forgotAt;

    private double _roundStart;
    private double _lowestInRound = double.PositiveInfinity;
    private int _arrivedInRound;
    private int _lostInRound;
    private bool _wasFull;
    private double _lastAllowance;

    public double RoundTrip { get; private set; } = 0.1;
    public double Variance { get; private set; } = 0.05;
    public double LossShare { get; private set; }

    public void Measured(double roundTrip)
    {
        if (!_isMeasured) (RoundTrip, Variance, _isMeasured) = (roundTrip, roundTrip / 2, true);
        Variance += (Math.Abs(roundTrip - RoundTrip) - Variance) / 4;
        RoundTrip += (roundTrip - RoundTrip) / 8;
        _lowestInRound = Math.Min(_lowestInRound, roundTrip);
        _lowestLately = Math.Min(_lowestLately, roundTrip);
        _lowest = Math.Min(_lowest, roundTrip);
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

    /// <summary>How many bytes may leave now. Long answers spread what is allowed over several calls.</summary>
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
        var queued = _lowestInRound - _lowest > LongDelay + _lowest / 2 && double.IsFinite(_lowestInRound);
        if (queued || (_lostInRound > 2 && _lostInRound > HeavyLoss * (_lostInRound + _arrivedInRound)))
        {
            _isProbing = false;
            _window *= 0.8;
        }
        else if (_wasFull)
        {
            _window *= _isProbing ? 2 : 1.08;
        }
        _window = Math.Clamp(_window, Math.Max(SmallestWindow, SmallestRate * RoundTrip), LargestWindow);

        _roundStart = now;
        (_arrivedInRound, _lostInRound, _wasFull, _lowestInRound) = (0, 0, false, double.PositiveInfinity);
        if (now - _forgotAt < SecondsToForget) return;
        _forgotAt = now;
        if (double.IsFinite(_lowestLately)) _lowest = _lowestLately;
        _lowestLately = double.PositiveInfinity;
    }
}
