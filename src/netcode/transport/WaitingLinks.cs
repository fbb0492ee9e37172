using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;

namespace Kovra.Netcode;

/// <summary>
/// The links that are not admitted yet. Anybody can open one, so their number is bounded: the oldest gives way, of the host
/// that has most. Whoever opens them by the thousand thus pushes out only their own.
/// </summary>
sealed class WaitingLinks
{
    public const int Most = 256;

    // A crowd behind one router must not push each other out while the backend is asked who they are.
    private const double ShortestStay = 1;

    private readonly Dictionary<ulong, List<(Link Link, double Since)>> _byHost = [];
    private readonly Dictionary<Link, ulong> _hosts = [];

    /// <summary>The link that has to go, when there is one too many.</summary>
    public Link? Surplus => _hosts.Count > Most ? OfBusiestHost()[0].Link : null;

    public bool HasRoomFor(SocketAddress address, double now)
    {
        if (_hosts.Count < Most) return true;
        var busiest = OfBusiestHost();
        var own = _byHost.GetValueOrDefault(HostOf(address))?.Count ?? 0;
        return own + 1 < busiest.Count || now - busiest[0].Since >= ShortestStay;
    }

    public void Add(Link link, double now)
    {
        var host = HostOf(link.Peer);
        _hosts.Add(link, host);
        if (!_byHost.TryGetValue(host, out var links)) _byHost.Add(host, links = []);
        links.Add((link, now));
    }

    public void Remove(Link link)
    {
        if (!_hosts.Remove(link, out var host)) return;
        var links = _byHost[host];
        links.RemoveAll(waiting => waiting.Link == link);
        if (links.Count == 0) _byHost.Remove(host);
    }

    private List<(Link Link, double Since)> OfBusiestHost()
    {
        List<(Link Link, double Since)>? busiest = null;
        foreach (var links in _byHost.Values)
            if (busiest == null || links.Count > busiest.Count || links.Count == busiest.Count && links[0].Since < busiest[0].Since)
                busiest = links;
        return busiest!;
    }

    // With IPv6 one household has a whole /64 to choose from.
    private static ulong HostOf(SocketAddress address)
    {
        var bytes = address.Buffer.Span;
        if (address.Family == AddressFamily.InterNetwork) return BinaryPrimitives.ReadUInt32BigEndian(bytes[4..]);
        var prefix = BinaryPrimitives.ReadUInt64BigEndian(bytes[8..]);
        return prefix != 0 ? prefix : BinaryPrimitives.ReadUInt64BigEndian(bytes[16..]); // An IPv4 address, mapped.
    }
}
