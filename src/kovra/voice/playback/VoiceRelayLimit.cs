/// <summary>
/// A token bucket for one speaker on the server. Every relayed packet is copied to the whole room and decoded by everybody,
/// so nobody gets to send much more than a microphone can.
/// </summary>
/// <param name="packetsPerSecond">A little above what an honest client sends.</param>
public sealed class VoiceRelayLimit(double packetsPerSecond)
{
    // What a stalled link may deliver at once.
    private const double SecondsOfBurst = 2;

    private double _paidUntil = double.NegativeInfinity;

    public bool TryPass(double now)
    {
        var paidUntil = Math.Max(_paidUntil, now - SecondsOfBurst) + 1 / packetsPerSecond;
        if (paidUntil > now) return false;
        _paidUntil = paidUntil;
        return true;
    }
}
