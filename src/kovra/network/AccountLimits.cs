using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>At the door: how many places one account has in the room, and how often it may come.</summary>
public sealed class AccountLimits
{
    /// <summary>Two devices, and one whose line is gone before the server knows.</summary>
    public const int Places = 3;

    /// <summary>Each arrival stays in the audit for long. A bad line brings somebody back every few seconds.</summary>
    public const int ArrivalsAtOnce = 20, SecondsPerArrival = 10;

    // A client that is refused tries again after 5 s.
    private const double SecondsRemembered = 4;

    private readonly GuestAllowance _arrivals = new(ArrivalsAtOnce, 1.0 / SecondsPerArrival);
    private readonly Dictionary<string, (string Reason, double Until)> _refusals = [];

    /// <summary>Null for who may come in.</summary>
    public string? FindReasonAgainst(NetworkConnection newcomer, string token)
    {
        var places = NetworkServer.Connections.Count(other => other.IsAuthenticated && other.Guest == newcomer.Guest);
        if (places >= Places) return Remember(token, TokenAuthenticator.NoFurtherPlace);
        return _arrivals.TryTake(newcomer) ? null : Remember(token, TokenAuthenticator.TooManyArrivals);
    }

    /// <summary>Why the token was refused a moment ago. Who hammers at the door makes no work for the backend.</summary>
    public string? FindFreshRefusal(string token) =>
        _refusals.TryGetValue(token, out var refusal) && Time.UnscaledNow < refusal.Until ? refusal.Reason : null;

    private string Remember(string token, string reason)
    {
        foreach (var (old, refusal) in _refusals)
            if (refusal.Until <= Time.UnscaledNow) _refusals.Remove(old);
        _refusals[token] = (reason, Time.UnscaledNow + SecondsRemembered);
        return reason;
    }
}
