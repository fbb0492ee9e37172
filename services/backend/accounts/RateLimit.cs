using System.Net.Sockets;

namespace Kovra.Backend;

/// <summary>
/// Lets nobody search for passwords and codes, or have messages sent, without end. Each account may do so a few times at once, and then
/// now and then. So may each address, but oftener: a whole office can share it.
/// </summary>
/// <param name="forEach">How long an account has to wait for one more.</param>
/// <param name="refusal">What the user reads.</param>
public sealed class RateLimit(int atOnceForAccount, TimeSpan forEach, string refusal)
{
    private const int AtOnceForAddress = 100;
    private const int MostKept = 10_000;
    private static readonly TimeSpan ForEachOfAddress = TimeSpan.FromSeconds(10);

    // Until when each account and address has used up what it may.
    private readonly Dictionary<string, DateTime> _usedUntil = [];

    /// <summary>A filter for members who enter a code. It counts for their account, wherever they are, and only if it was wrong.</summary>
    public ValueTask<object?> Limit(EndpointFilterInvocationContext asked, EndpointFilterDelegate next) =>
        Limit(asked, next, $"{asked.Arguments.OfType<Person>().Single().Id}", alsoRight: false);

    /// <summary>One for strangers, who name an account in this field.</summary>
    /// <param name="alsoRight">Counts what was right, too, where nobody shall learn what that was.</param>
    public Func<EndpointFilterInvocationContext, EndpointFilterDelegate, ValueTask<object?>> LimitFor(
        string field, bool alsoRight = false) => (asked, next) =>
            LimitFrom(asked, next, asked.Arguments.OfType<Fields>().Single()[field], alsoRight);

    /// <summary>One for members who have something sent to this number or address, which several accounts may name.</summary>
    public Func<EndpointFilterInvocationContext, EndpointFilterDelegate, ValueTask<object?>> LimitTo(Func<Person, string?> receiver) =>
        (asked, next) => LimitFrom(asked, next, receiver(asked.Arguments.OfType<Person>().Single()) ?? "", alsoRight: true);

    /// <summary>Counts for this name from the asker's address alone, or strangers could keep its owner out.</summary>
    private ValueTask<object?> LimitFrom(
        EndpointFilterInvocationContext asked, EndpointFilterDelegate next, string name, bool alsoRight)
    {
        // A name can have any length, its hash has not.
        var account = StringComparer.OrdinalIgnoreCase.GetHashCode(name);
        return Limit(asked, next, $"{account} from {Household(asked.HttpContext)}", alsoRight);
    }

    private async ValueTask<object?> Limit(
        EndpointFilterInvocationContext asked, EndpointFilterDelegate next, string account, bool alsoRight)
    {
        var who = (account, Household(asked.HttpContext));
        // Counted before the answer is known, or a thousand guesses at once would count as one.
        if (!TryTake(who)) return Answer.Refusal(StatusCodes.Status429TooManyRequests, refusal);
        var answer = await next(asked);
        if (alsoRight) return answer;
        if (answer is not IStatusCodeHttpResult { StatusCode: >= StatusCodes.Status400BadRequest }) GiveBack(who);
        return answer;
    }

    private bool TryTake((string Account, string Address) who)
    {
        lock (_usedUntil)
        {
            var now = DateTime.UtcNow;
            if (_usedUntil.Count > MostKept)
                foreach (var (one, until) in _usedUntil) if (until < now) _usedUntil.Remove(one);

            var (account, address) = (UsedBy(who.Account), UsedBy(who.Address));
            if (account > now + (atOnceForAccount - 1) * forEach || address > now + (AtOnceForAddress - 1) * ForEachOfAddress) return false;
            _usedUntil[who.Account] = account + forEach;
            _usedUntil[who.Address] = address + ForEachOfAddress;
            return true;

            DateTime UsedBy(string one) => _usedUntil.TryGetValue(one, out var until) && until > now ? until : now;
        }
    }

    private void GiveBack((string Account, string Address) who)
    {
        lock (_usedUntil)
        {
            if (_usedUntil.ContainsKey(who.Account)) _usedUntil[who.Account] -= forEach;
            if (_usedUntil.ContainsKey(who.Address)) _usedUntil[who.Address] -= ForEachOfAddress;
        }
    }

    /// <summary>One machine may have 2^64 addresses of IPv6, which share their first half.</summary>
    public static string Household(HttpContext asked)
    {
        var address = asked.Connection.RemoteIpAddress!;
        return address is { AddressFamily: AddressFamily.InterNetworkV6, IsIPv4MappedToIPv6: false }
            ? Convert.ToHexString(address.GetAddressBytes().AsSpan(0, 8))
            : address.MapToIPv4().ToString();
    }
}
