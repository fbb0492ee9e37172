using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Limits how much a guest may do of one kind. A class may share an account, so an eighth is each connection's own: whoever uses up the
/// rest takes nothing that the others need, and each further connection adds another eighth.
/// </summary>
public sealed class GuestBudget(double atOnce, double perSecond)
{
    // Of the 200 KB a second that one connection may send, a headset that moves and speaks needs 15.
    private const double OwnPart = 1 / 8.0;

    private readonly TokenBucket _shared = new(atOnce * (1 - OwnPart), perSecond * (1 - OwnPart));
    private readonly List<TokenBucket> _own = [];

    /// <param name="alone">What a guest with a single connection may.</param>
    public static double Grow(double alone, int connections) => alone * (1 + OwnPart * (connections - 1));

    /// <param name="now">Seconds, always on the same clock.</param>
    public bool TryTake(NetworkConnection connection, double now, double amount)
    {
        var own = OwnOf(connection);
        var ofOwn = Math.Min(amount, own.LeftAt(now));
        return _shared.TryTake(now, amount - ofOwn) && own.TryTake(now, ofOwn);
    }

    /// <summary>As <see cref="TokenBucket.TryTakeOnCredit"/>.</summary>
    /// <param name="atOnce">In place of what was said at first.</param>
    internal bool TryTakeOnCredit(NetworkConnection connection, double now, double amount, double atOnce)
    {
        var own = OwnOf(connection);
        (own.AtOnce, _shared.AtOnce) = (atOnce * OwnPart, atOnce * (1 - OwnPart));
        return own.TryTakeOnCredit(now, amount) || _shared.TryTakeOnCredit(now, amount);
    }

    // Kept for whoever comes next: coming back gives nothing new.
    private TokenBucket OwnOf(NetworkConnection connection)
    {
        // Where an eighth is less than one thing, it can be saved up.
        while (_own.Count <= connection.Slot)
            _own.Add(new TokenBucket(atOnce * OwnPart, perSecond * OwnPart) { AtOnce = Math.Max(1, atOnce * OwnPart) });
        return _own[connection.Slot];
    }
}
