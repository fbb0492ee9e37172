namespace Kovra.Engine;

/// <summary>A rate limit for somebody who might ask without end: so much at once, and so much a second for ever.</summary>
public sealed class TokenBucket(double atOnce, double perSecond)
{
    private double _left = atOnce;
    private double _refilledAt;

    public double AtOnce { get; set; } = atOnce;

    /// <param name="now">Seconds, always on the same clock.</param>
    public bool TryTake(double now, double amount = 1)
    {
        Refill(now);
        if (_left < amount) return false;
        _left -= amount;
        return true;
    }

    /// <summary>Gives as long as anything is left, also more than that. The rest is paid off before anybody gets more.</summary>
    public bool TryTakeOnCredit(double now, double amount)
    {
        Refill(now);
        if (_left <= 0) return false;
        _left -= amount;
        return true;
    }

    public double LeftAt(double now)
    {
        Refill(now);
        return _left;
    }

    private void Refill(double now)
    {
        _left = Math.Min(AtOnce, _left + (now - _refilledAt) * perSecond);
        _refilledAt = now;
    }
}
