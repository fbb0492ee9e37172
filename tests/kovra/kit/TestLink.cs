using System.Buffers;
using System.Net;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests;

/// <summary>The network between one client and the server. It is perfect until a test says otherwise, which it may at any time.</summary>
public sealed class TestLink(TestNetwork network, ushort port)
{
    public Direction ToServer { get; } = new(network, seed: port);
    public Direction FromServer { get; } = new(network, seed: port + 10_000);

    /// <summary>Of what the client sends, every unreliable message is lost and every reliable one arrives.</summary>
    public bool DropsUnreliable { get; set; }

    /// <summary>Sets both directions; without arguments the link is perfect again.</summary>
    public void Set(double loss = 0, double delaySeconds = 0, double jitterSeconds = 0)
    {
        foreach (var direction in (Direction[])[ToServer, FromServer])
        {
            direction.Loss = loss;
            direction.DelaySeconds = delaySeconds;
            direction.JitterSeconds = jitterSeconds;
        }
    }

    internal IClientTransport NewTransport() =>
        new Filter(new ClientTransport((address, _) => new Port(network.Open(address, port), this), network), this);

    /// <summary>The same steps lose the same packets.</summary>
    public sealed class Direction(TimeProvider time, int seed)
    {
        private readonly PriorityQueue<(byte[] Buffer, int Size), (long Due, long Order)> _inFlight = new();
        private readonly Random _random = new(seed);
        private readonly byte[] _arrived = new byte[Packet.Size];
        private double _busyUntil;

        /// <summary>The share of packets that are lost, 0 to 1.</summary>
        public double Loss { get; set; }
        public double DelaySeconds { get; set; }

        /// <summary>Up to so much is added to the delay, so that packets overtake each other.</summary>
        public double JitterSeconds { get; set; }

        /// <summary>Of a narrow link, which queues a quarter of a second and drops the rest; 0 for no limit.</summary>
        public double BitsPerSecond { get; set; }

        /// <summary>Of all packets so far, the lost ones too.</summary>
        public long Bytes { get; private set; }

        internal void Add(ReadOnlySpan<byte> packet)
        {
            Bytes += packet.Length;
            if (_random.NextDouble() < Loss || Queue(packet.Length) is not { } queued) return;
            var buffer = ArrayPool<byte>.Shared.Rent(Packet.Size);
            packet.CopyTo(buffer);
            var delay = queued + DelaySeconds + JitterSeconds * _random.NextDouble();
            _inFlight.Enqueue((buffer, packet.Length), (time.GetTimestamp() + (long)(delay * time.TimestampFrequency), Bytes));
        }

        internal bool TryTake(out Span<byte> packet)
        {
            packet = default;
            if (!_inFlight.TryPeek(out var next, out var when) || when.Due > time.GetTimestamp()) return false;
            _inFlight.Dequeue();
            packet = _arrived.AsSpan(0, next.Size);
            next.Buffer.AsSpan(0, next.Size).CopyTo(packet);
            ArrayPool<byte>.Shared.Return(next.Buffer);
            return true;
        }

        /// <summary>Seconds until the packet is through; null when the queue is full.</summary>
        private double? Queue(int bytes)
        {
            const int HeaderBytes = 28;
            if (BitsPerSecond == 0) return 0;
            var now = (double)time.GetTimestamp() / time.TimestampFrequency;
            if (_busyUntil - now > 0.25) return null;
            _busyUntil = Math.Max(_busyUntil, now) + 8 * (bytes + HeaderBytes) / BitsPerSecond;
            return _busyUntil - now;
        }
    }

    private sealed class Port(IDatagramPort inner, TestLink link) : IDatagramPort
    {
        private SocketAddress? _server;

        public IPEndPoint Address => inner.Address;
        public SocketAddress From => _server!;
        public bool CanSendFromManyThreads => false;
        public SocketAddress Reach(IPEndPoint peer) => _server = inner.Reach(peer);

        public void Send(SocketAddress to, ReadOnlySpan<byte> packets)
        {
            for (var start = 0; start < packets.Length; start += Packet.Size)
                link.ToServer.Add(packets[start..Math.Min(start + Packet.Size, packets.Length)]);
            SendDue();
        }

        public bool TryReceive(out Span<byte> packet)
        {
            SendDue();
            while (inner.TryReceive(out var incoming)) link.FromServer.Add(incoming);
            return link.FromServer.TryTake(out packet);
        }

        public void Dispose() => inner.Dispose();

        private void SendDue()
        {
            while (_server != null && link.ToServer.TryTake(out var packet)) inner.Send(_server, packet);
        }
    }

    private sealed class Filter(IClientTransport inner, TestLink link) : PassingTransport(inner)
    {
        public override void Send(ReadOnlySpan<byte> message, Channel channel)
        {
            if (channel == Channel.Reliable || !link.DropsUnreliable) base.Send(message, channel);
        }
    }
}
