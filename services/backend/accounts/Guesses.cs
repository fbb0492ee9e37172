using System.Net.Sockets;

namespace Kovra.Backend;

/// <summary>
/// Lets nobody search for passwords and codes. For each account one may be wrong a few times at once, and then now and then. So may each
/// address, but oftener: a whole office can share it. What was right does not count.
/// </summary>
public sealed class Guesses
{
    private const int AtOnceForAccount = 20, AtOnceForAddress = 100;
    private const int MostKept = 10_000;
    private static readonly TimeSpan ForEach = TimeSpan.FromSeconds(10);

    // Until when each account and address has used up what it may.
    private readonly Dictionary<string, DateTime> _usedUntil = [];

    /// <summary>A filter for members who enter a code. It counts for their account, wherever they are.</summary>
    public ValueTask<object?> Limit(EndpointFilterInvocationContext asked, EndpointFilterDelegate next) =>
        Limit(asked, next, $"{asked.Arguments.OfType<Person>().Single().Id}", alsoRight: false);

    /// <summary>
    /// One for strangers, who name an account in this field. It counts for that account from their address alone, or they could keep its
    /// owner out.
    /// </summary>
    /// <param name="alsoRight">Counts what was right, too, where nobody shall learn what that was.</param>
    public Func<EndpointFilterInvocationContext, EndpointFilterDelegate, ValueTask<object?>> LimitFor(
        string field, bool alsoRight = false) => (asked, next) =>
    {
        // A name can have any length, its hash has not.
        var account = StringComparer.OrdinalIgnoreCase.GetHashCode(asked.Arguments.OfType<Fields>().Single()[field]);
        return Limit(asked, next, $"{account} from {Household(asked)}", alsoRight);
    };

    private async ValueTask<object?> Limit(
        EndpointFilterInvocationContext asked, EndpointFilterDelegate next, string account, bool alsoRight)
    {
        var who = (account, Household(asked));
        // Counted before the answer is known, or a thousand guesses at once would count as one.
        if (!TryTake(who))
            return Answer.Refusal(StatusCodes.Status429TooManyRequests, "Too many wrong tries. Wait a minute, and try again.");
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
            if (account > now + (AtOnceForAccount - 1) * ForEach || address > now + (AtOnceForAddress - 1) * ForEach) return false;
            _usedUntil[who.Account] = account + ForEach;
            _usedUntil[who.Address] = address + ForEach;
            return true;

            DateTime UsedBy(string one) => _usedUntil.TryGetValue(one, out var until) && until > now ? until : now;
        }
    }

    private void GiveBack((string Account, string Address) who)
    {
        lock (_usedUntil)
            foreach (var one in (string[])[who.Account, who.Address])
                if (_usedUntil.TryGetValue(one, out var used)) _usedUntil[one] = used - ForEach;
    }

    /// <summary>One machine may have 2^64 addresses of IPv6, which share their first half.</summary>
    private static string Household(EndpointFilterInvocationContext asked)
    {
        var address = asked.HttpContext.Connection.RemoteIpAddress!;
        return address is { AddressFamily: AddressFamily.InterNetworkV6, IsIPv4MappedToIPv6: false }
            ? Convert.ToHexString(address.GetAddressBytes().AsSpan(0, 8))
            : address.MapToIPv4().ToString();
    }
}
