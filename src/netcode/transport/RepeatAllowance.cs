namespace Kovra.Netcode;

/// <summary>
/// Lets messages leave again before anybody knows whether they got lost: on a line that loses packets, and as far as it has room.
/// How much room there is, is found by small steps. After a queue they are tried rarely, and taken back at the first delay.
/// </summary>
sealed class RepeatAllowance
{
    // Losses come in bursts, with quiet times between them.
    private const double SecondsToRepeat = 30;

    // A packet of one speaker, kept so that each message leaves twice before any leaves three times.
    private const double SecondsInReserve = 0.025;

    // What one speaker takes whose messages leave twice, each in a packet of its own.
    private const double RateWithCopies = 9_800;

    // A speaker's first messages can leave twice.
    private const double FirstRate = 2 * CongestionControl.SmallestRate;

    // Times what leaves already. After a queue, larger steps would fill a narrow line again and again.
    private const double FirstSteps = 1.12, StepsAfterQueue = 1.02;

    // Times the rate before the first step: the line has really become wider.
    private const double ClearSuccess = 1.3;

    // Seconds. Less than a frame: a queue is noticed before it delays a voice.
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

    /// <summary>The line loses packets, and is too narrow to take the messages of one speaker twice, each in a packet of its own.</summary>
    public bool IsTight(double now) => LosesPackets(now) && double.IsFinite(_pausedUntil) && _rate < RateWithCopies;

    /// <summary>In bytes.</summary>
    public int RoomAt(double now) => LosesPackets(now) ? (int)_room : 0;

    /// <summary>In bytes, for what has left twice already.</summary>
    public int SpareRoomAt(double now) => RoomAt(now) - (int)(SecondsInReserve * _rate);

    public void NoteLoss(double now) => _lostAt = now;

    public void Left(int size) => _room = Math.Max(_room - size, -CongestionControl.LongestBurst * _rate);

    public void Refill(double seconds, double mostBytesPerSecond)
    {
        var rate = Math.Min(_rate, mostBytesPerSecond);
        _room = Math.Min(_room + seconds * rate, (seconds + CongestionControl.LongestBurst) * rate);
    }

    /// <summary>The line has taken so much, and at most a short queue has formed.</summary>
    /// <param name="delay">Seconds that even the fastest packet has waited in it.</param>
    public void NoteNoQueue(double now, double bytesPerSecond, double delay)
    {
        if (delay < FirstSign) _isQueueing = false;
        if (_isTrying && delay > FirstSign)
        {
            _rate = _rateBeforeQueue = _rateBeforeTry;
            _isQueueing = true;
            Pause(now);
        }
        else if (double.IsNegativeInfinity(_pausedUntil)) _rate = Math.Max(_rate, FirstSteps * bytesPerSecond);
        else if (now >= _pausedUntil && StepsAfterQueue * bytesPerSecond > _rate) Try(StepsAfterQueue * bytesPerSecond);
    }

    /// <param name="bytesPerSecond">What the bottleneck takes. The longer the queue lasts, the better this is known.</param>
    public void NoteQueue(double now, double bytesPerSecond)
    {
        if (!_isQueueing) _rateBeforeQueue = _rate;
        _isQueueing = true;
        Pause(now);
        // A little less, so that the queue gets shorter.
        _rate = Math.Min(_rateBeforeQueue, 0.97 * bytesPerSecond);
    }

    /// <summary>There was none: the route has become longer.</summary>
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
