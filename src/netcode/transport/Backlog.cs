namespace Kovra.Netcode;

/// <summary>
/// How far the peer is behind with the reliable stream. On a narrow link that is foreseen from what queues, for by the time
/// it shows, too much has piled up. On one that loses packets or is dark, it shows in how long an ack is overdue.
/// </summary>
sealed class Backlog(ReliableSender stream, CongestionControl congestion)
{
    // Seconds. Short enough to follow a line that changes, and long enough for several round trips.
    private const double SecondsOfAverage = 0.5;

    // Where a link is full, poses and the stream take turns with its packets.
    private const int TurnsOfTicks = 2;

    // Bytes a second, half of a line of 500 kbit/s. A stream that had little to do must not take one long message for a backlog.
    private const double SmallestRate = 35_000;

    private double _updatedAt = double.NaN;
    private long _delivered;
    private double _bytesPerSecond;
    private long _awaited;
    private double _awaitedSince;
    private double _tookAt;

    public double Seconds { get; private set; }

    /// <summary>The part that sending less would avoid.</summary>
    public double SecondsQueued { get; private set; }

    /// <summary>For how long the peer has taken nothing, though something waits for it.</summary>
    public double SecondsStuck { get; private set; }

    public void Update(double now)
    {
        if (stream.Delivered > _delivered || stream.Waiting == 0 || double.IsNaN(_updatedAt)) _tookAt = now;
        SecondsStuck = now - _tookAt;
        MeasureRate(now);
        if (stream.Delivered >= _awaited)
        {
            _awaited = stream.Delivered + stream.Waiting;
            _awaitedSince = now;
        }
        // A single loss costs a second round trip, and that is no backlog.
        var overdue = now - _awaitedSince - 2 * congestion.RoundTrip;

        // What arrived lately tells what a link can carry only while packets queue on it. Otherwise it just had little to do.
        SecondsQueued = Math.Max(0, congestion.RoundTrip - congestion.BaseRoundTrip > CongestionControl.LongestFrameDelay
            ? stream.Waiting / Math.Max(_bytesPerSecond, SmallestRate) - congestion.BaseRoundTrip
            : TurnsOfTicks * stream.Unsent / congestion.BytesPerSecond);
        Seconds = Math.Max(SecondsQueued, overdue);
    }

    private void MeasureRate(double now)
    {
        if (now > _updatedAt) _bytesPerSecond *= Math.Exp((_updatedAt - now) / SecondsOfAverage);
        _bytesPerSecond += (stream.Delivered - _delivered) / SecondsOfAverage;
        _delivered = stream.Delivered;
        _updatedAt = now;
    }
}
