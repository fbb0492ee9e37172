using System.Diagnostics;
using System.Net;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>What reaches every tenth of the people in a room. Where it is not clean, only they are asked what they noticed.</summary>
enum Line { Clean, Lossy, Narrow }

/// <summary>A client's port that loses 5 % both ways, or lets in 500 kbit/s behind a queue of a quarter second.</summary>
sealed class BadLine(IDatagramPort port, Line line) : IDatagramPort
{
    private const double Loss = 0.05, BitsPerSecond = 500_000, LongestQueue = 0.25;
    private const int HeaderBytes = 28;

    private readonly Queue<(double Due, byte[] Packet)> _queue = new();
    private readonly Stopwatch _clock = Stopwatch.StartNew();
    private double _busyUntil;

    public IPEndPoint Address => port.Address;
    public SocketAddress From => port.From;
    public bool CanSendFromManyThreads => false;

    private bool LosesNext => line == Line.Lossy && Random.Shared.NextDouble() < Loss;

    public static ClientTransport NewTransport(Line line) => line == Line.Clean
        ? new ClientTransport()
        : new ClientTransport((address, number) => new BadLine(new UdpPort(address, number), line), TimeProvider.System);

    public SocketAddress Reach(IPEndPoint peer) => port.Reach(peer);

    public void Send(SocketAddress to, ReadOnlySpan<byte> packets)
    {
        if (!LosesNext) port.Send(to, packets);
    }

    public bool TryReceive(out Span<byte> packet)
    {
        var now = _clock.Elapsed.TotalSeconds;
        while (port.TryReceive(out var incoming))
        {
            if (LosesNext || _busyUntil - now > LongestQueue) continue;
            if (line == Line.Narrow) _busyUntil = Math.Max(_busyUntil, now) + 8 * (incoming.Length + HeaderBytes) / BitsPerSecond;
            _queue.Enqueue((_busyUntil, incoming.ToArray()));
        }
        var isDue = _queue.TryPeek(out var next) && next.Due <= now;
        packet = isDue ? _queue.Dequeue().Packet : default;
        return isDue;
    }

    public void Dispose() => port.Dispose();
}
