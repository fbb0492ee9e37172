namespace Kovra.Netcode;

/// <summary>
/// How much may leave twice, in case it gets lost: nothing while the line loses nothing; and with all else no more than the
/// line has just taken without a queue, and a little. So its limit is found before anybody has to wait.
/// </summary>
sealed class RepeatAllowance
{
    private const double SecondsToRepeat = 30;
    private const double LongestBurst = 0.05;

    // Bytes a second, with all that leaves once.
    private double _rate = Pace.SmallestRate;
    private double _room;
    private double _lostAt = double.NegativeInfinity;

    /// <summary>In bytes.</summary>
    public int RoomAt(double now) => now - _lostAt < SecondsToRepeat ? (int)_room : 0;

    public void NoteLoss(double now) => _lostAt = now;

    public void Left(int size) => _room = Math.Max(_room - size, -LongestBurst * _rate);

    public void Refill(double seconds, double mostBytesPerSecond)
    {
        var rate = Math.Min(_rate, mostBytesPerSecond);
        _room = Math.Min(_room + seconds * rate, Math.Max(seconds, LongestBurst) * rate);
    }

    /// <summary>The line has taken so much without a queue.</summary>
    /// <param name="boldness">0 soon after a queue, 1 long after it.</param>
    public void Grow(double bytesPerSecond, double boldness) => _rate = Math.Max(_rate, (0.92 + 0.2 * boldness) * bytesPerSecond);

    /// <summary>Packets have queued, and so much has arrived meanwhile.</summary>
    public void Shrink(double bytesPerSecond) => _rate = Math.Min(_rate, Math.Max(0.85 * bytesPerSecond, 0.7 * _rate));
}
