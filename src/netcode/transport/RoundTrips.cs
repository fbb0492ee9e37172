namespace Kovra.Netcode;

/// <summary>How long packets and their acks take, and how much longer than on the empty line.</summary>
sealed class RoundTrips
{
    // Where delays vary, even the fastest of fewer packets may be late.
    private const int FewestAnswers = 4;

    private double _shortestLately = double.PositiveInfinity;
    private double _shortestNow = double.PositiveInfinity;
    private int _answers;
    private bool _isMeasured;

    public double Average { get; private set; } = 0.1;
    public double Variance { get; private set; } = 0.05;

    /// <summary>The same as <see cref="Variance"/>, but over some seconds: a queue that forms hardly changes it.</summary>
    public double Jitter { get; private set; }

    /// <summary>While nothing queues.</summary>
    public double Base => Math.Min(Math.Min(Shortest, _shortestNow), Average);

    /// <summary>Enough acks have come since the last call of <see cref="TakeDelay"/>.</summary>
    public bool IsDelayKnown => _answers >= FewestAnswers;

    private double Shortest { get; set; } = double.PositiveInfinity;

    public void Add(double seconds)
    {
        if (!_isMeasured)
        {
            Average = seconds;
            Variance = seconds / 2;
            _isMeasured = true;
        }
        Variance += (Math.Abs(seconds - Average) - Variance) / 4;
        Jitter += (Math.Abs(seconds - Average) - Jitter) / 128;
        Average += (seconds - Average) / 8;
        _shortestNow = Math.Min(_shortestNow, seconds);
        _answers++;
    }

    /// <summary>How long the fastest packet since the last call has queued. Slower ones may have waited for a busy machine.</summary>
    public double TakeDelay()
    {
        Shortest = Math.Min(Shortest, _shortestNow);
        _shortestLately = Math.Min(_shortestLately, _shortestNow);
        var delay = _shortestNow - Shortest;
        _shortestNow = double.PositiveInfinity;
        _answers = 0;
        return delay;
    }

    /// <summary>Routes change. Gives by how many seconds this one has become longer since the last call but one.</summary>
    public double Forget()
    {
        var longer = _shortestLately - Shortest;
        Shortest = _shortestLately;
        _shortestLately = double.PositiveInfinity;
        return longer;
    }
}
