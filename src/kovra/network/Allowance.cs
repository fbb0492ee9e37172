using Kovra.Engine;

namespace Kovra.Network;

/// <summary>A token bucket: so much at once, and so much a second for ever.</summary>
internal sealed class Allowance(Clock clock, double atOnce, double perSecond)
{
    private double _used;
    private double _time;

    public bool TryTake(double amount)
    {
        _used = Math.Max(0, _used - (clock.UnscaledNow - _time) * perSecond);
        _time = clock.UnscaledNow;
        if (_used + amount > atOnce) return false;
        _used += amount;
        return true;
    }
}
