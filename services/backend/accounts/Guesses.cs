using System.Net;
using System.Net.Sockets;

namespace Kovra.Backend;

/// <summary>
/// Lets nobody search for passwords and codes. Each address may be wrong a few times at once, and then now and then; what
/// was right does not count.
/// </summary>
public sealed class Guesses
{
    private const int AtOnce = 20;
    private const int MostAddresses = 10_000;
    private static readonly TimeSpan ForEach = TimeSpan.FromSeconds(10);

    // Until when each address has used up what it may.
    private readonly Dictionary<string, DateTime> _usedUntil = [];

    /// <summary>A filter for endpoints that tell whether something secret is right.</summary>
    public async ValueTask<object?> Limit(EndpointFilterInvocationContext asked, EndpointFilterDelegate next)
    {
        var who = Household(asked.HttpContext.Connection.RemoteIpAddress!);
        // Counted before the answer is known, or a thousand guesses at once would count as one.
        if (!TryTake(who))
            return Answer.Refusal(StatusCodes.Status429TooManyRequests, "Too many wrong tries. Wait a minute, and try again.");
        var answer = await next(asked);
        if (answer is not IStatusCodeHttpResult { StatusCode: >= StatusCodes.Status400BadRequest }) GiveBack(who);
        return answer;
    }

    private bool TryTake(string who)
    {
        lock (_usedUntil)
        {
            var now = DateTime.UtcNow;
            if (_usedUntil.Count > MostAddresses)
                foreach (var (address, until) in _usedUntil) if (until < now) _usedUntil.Remove(address);

            var used = _usedUntil.GetValueOrDefault(who);
            if (used < now) used = now;
            if (used + ForEach > now + AtOnce * ForEach) return false;
            _usedUntil[who] = used + ForEach;
            return true;
        }
    }

    private void GiveBack(string who)
    {
        lock (_usedUntil)
            if (_usedUntil.TryGetValue(who, out var used)) _usedUntil[who] = used - ForEach;
    }

    /// <summary>One machine may have 2^64 addresses of IPv6, which share their first half.</summary>
    private static string Household(IPAddress address) =>
        address is { AddressFamily: AddressFamily.InterNetworkV6, IsIPv4MappedToIPv6: false }
            ? Convert.ToHexString(address.GetAddressBytes().AsSpan(0, 8))
            : address.MapToIPv4().ToString();
}
