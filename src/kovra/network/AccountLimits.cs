using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>At the door: a class may share one account, but leaves places to others and does not come and go without end.</summary>
public sealed class AccountLimits
{
    /// <summary>The rest of the places is for accounts that are not in the room yet.</summary>
    public const float ShareForAll = 0.75f;

    /// <summary>Each arrival stays in the audit for long. A bad line brings somebody back every few seconds.</summary>
    public const int ArrivalsAtOnce = 20, SecondsPerArrival = 10;

    // A client that is refused tries again after 5 s.
    private const double SecondsRemembered = 4;

    private readonly GuestAllowance _arrivals = new(ArrivalsAtOnce, 1.0 / SecondsPerArrival);
    private readonly Dictionary<string, (string Reason, double Until)> _refusals = [];

    // Until when they may come back. The token tells them from others who share the account, and would take their places.
    private readonly Dictionary<string, double> _gone = [];

    /// <summary>Who has lost the line, or rejoins, is no newcomer.</summary>
    public void NoteGone(string token) => _gone[token] = Time.UnscaledNow + NetworkGuest.SecondsToReturn;

    /// <summary>Null for who may come in.</summary>
    public string? FindReasonAgainst(NetworkConnection newcomer, string token)
    {
        foreach (var (gone, until) in _gone)
            if (until <= Time.UnscaledNow) _gone.Remove(gone);
        var people = NetworkServer.Connections.Where(static other => other.IsAuthenticated).ToList();
        var ownPlaces = people.Count(other => other.Guest == newcomer.Guest);
        var isCrowded = people.Count + _gone.Count >= NetworkManager.singleton!.MaxConnections * ShareForAll;
        if (ownPlaces > 0 && isCrowded && !_gone.ContainsKey(token)) return Remember(token, TokenAuthenticator.NoFurtherPlace);
        // Each of those who share an account has a line of their own that may be bad, and may come as often as one alone.
        var cost = GuestBudget.Grow(1, ownPlaces + 1) / (ownPlaces + 1);
        if (!_arrivals.TryTake(newcomer, cost)) return Remember(token, TokenAuthenticator.TooManyArrivals);
        _gone.Remove(token);
        return null;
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
