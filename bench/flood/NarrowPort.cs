using System.Diagnostics;
using System.Net;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>Receives no faster than a link of the given width. What would queue for more than a fifth of a second is lost.</summary>
internal sealed class NarrowPort(IDatagramPort port, double bytesPerSecond) : IDatagramPort
{
    private const double LongestQueue = 0.2;

    private readonly Stopwatch _clock = Stopwatch.StartNew();
    private readonly Queue<(byte[] Packet, double Due)> _arriving = new();
    private double _busyUntil;

    public IPEndPoint Address => port.Address;
    public SocketAddress From => port.From;
    public bool CanSendFromManyThreads => false;
    public SocketAddress Reach(IPEndPoint peer) => port.Reach(peer);
    public void Send(SocketAddress to, ReadOnlySpan<byte> packets) => port.Send(to, packets);
    public void Dispose() => port.Dispose();

    public bool TryReceive(out Span<byte> packet)
    {
        var now = _clock.Elapsed.TotalSeconds;
        while (port.TryReceive(out var incoming))
        {
            if (_busyUntil > now + LongestQueue) continue;
            // The first packet on an idle link has crossed it while the frame went by.
            var due = Math.Max(_busyUntil, now);
            _busyUntil = due + incoming.Length / bytesPerSecond;
            _arriving.Enqueue((incoming.ToArray(), due));
        }
        var hasOne = _arriving.TryPeek(out var next) && next.Due <= now;
        packet = hasOne ? _arriving.Dequeue().Packet : default;
        return hasOne;
    }
}
