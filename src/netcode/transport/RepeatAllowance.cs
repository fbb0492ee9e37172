namespace Kovra.Netcode;

/// <summary>
/// How much may leave twice, in case it gets lost: nothing while the line loses nothing; and with all else no more than the
/// line has just taken without a queue, and a little. Once packets have queued, that little is tried rarely, and given up at the
/// first sign of the next queue: the words would have to wait in it.
/// </summary>
sealed class RepeatAllowance
{
    private const double SecondsToRepeat = 30;

    // Kept for the next packet, so that each word can leave a second time before any leaves a third time.
    private const double SecondsInReserve = 0.025;

    // One speaker whose words leave twice, each time in a packet of their own, takes about so much.
    private const double RateWithCopies = 9_800;

    // The first words of one speaker can leave twice.
    private const double FirstRate = 2 * Pace.SmallestRate;
    private const double FirstSteps = 1.12, StepsAfterQueue = 1.02;
    private const double ClearSuccess = 1.3;

    // A queue has to go before more is repeated: on a line that is used nearly to the full, it would stay.
    private const double ShareWhileQueueing = 0.7;

    // Seconds.
    private const double FirstSign = 0.01;
    private const double ShortestPause = 20, LongestPause = 240;

    // Bytes a second, with all that leaves once.
    private double _rate = FirstRate;
    private double _rateBeforeTry;
    private double _rateBeforeQueue;
    private bool _isTrying;
    private bool _isQueueing;
    private double _pause = ShortestPause;
    private double _pausedUntil = double.NegativeInfinity;
    private double _room;
    private double _lostAt = double.NegativeInfinity;

    /// <summary>The line loses packets, and does not take the words of one speaker twice, each in a packet of its own.</summary>
    public bool IsTight(double now) => LosesPackets(now) && double.IsFinite(_pausedUntil) && _rate < RateWithCopies;

    /// <summary>In bytes.</summary>
    public int RoomAt(double now) => LosesPackets(now) ? (int)_room : 0;

    /// <summary>In bytes, for what has left twice already.</summary>
    public int SpareRoomAt(double now) => RoomAt(now) - (int)(SecondsInReserve * _rate);

    public void NoteLoss(double now) => _lostAt = now;

    public void Left(int size) => _room = Math.Max(_room - size, -Pace.LongestBurst * _rate);

    public void Refill(double seconds, double mostBytesPerSecond)
    {
        var rate = Math.Min(_isQueueing ? ShareWhileQueueing * _rate : _rate, mostBytesPerSecond);
        _room = Math.Min(_room + seconds * rate, (seconds + Pace.LongestBurst) * rate);
    }

    /// <summary>The line has taken so much, and at most a short queue has formed.</summary>
    /// <param name="delay">Seconds that even the fastest packet has waited in it.</param>
    public void NoteCalm(double now, double bytesPerSecond, double delay)
    {
        if (delay < FirstSign) _isQueueing = false;
        if (_isTrying && delay > FirstSign)
        {
            _rate = _rateBeforeQueue = _rateBeforeTry;
            _isQueueing = true;
            Pause(now);
        }
        else if (now < _pausedUntil) _rate = Math.Max(_rate, 0.92 * bytesPerSecond);
        else if (double.IsNegativeInfinity(_pausedUntil)) _rate = Math.Max(_rate, FirstSteps * bytesPerSecond);
        else if (StepsAfterQueue * bytesPerSecond > _rate) Try(StepsAfterQueue * bytesPerSecond);
    }

    /// <summary>Packets have queued. A line with no room to spare is used nearly to the full, or too few words leave twice.</summary>
    /// <param name="bytesPerSecond">What the line carries, as far as it is known by now. The longer the queue lasts, the better.</param>
    public void NoteQueue(double now, double bytesPerSecond)
    {
        if (!_isQueueing) _rateBeforeQueue = _rate;
        _isQueueing = true;
        Pause(now);
        var fits = Math.Max(0.85 * bytesPerSecond, Math.Min(0.97 * bytesPerSecond, RateWithCopies));
        _rate = Math.Min(_rateBeforeQueue, Math.Max(fits, 0.7 * _rate));
    }

    /// <summary>It was none: the way itself has become longer.</summary>
    public void ForgetQueue()
    {
        _pausedUntil = double.NegativeInfinity;
        _isQueueing = false;
    }

    private bool LosesPackets(double now) => now - _lostAt < SecondsToRepeat;

    private void Try(double bytesPerSecond)
    {
        if (!_isTrying) _rateBeforeTry = _rate;
        _rate = bytesPerSecond;
        _isTrying = _rate < ClearSuccess * _rateBeforeTry;
        if (!_isTrying) _pause = ShortestPause;
    }

    // A line that has shown its limit again will hardly take more soon.
    private void Pause(double now)
    {
        if (_isTrying) _pause = Math.Min(2 * _pause, LongestPause);
        _isTrying = false;
        _pausedUntil = now + _pause;
    }
}
