using System.Buffers;
using System.Net;
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

/// <summary>
/// A network in memory. Its time stands still until <see cref="Step"/> moves it, and the same steps give the same losses,
/// so minutes on a bad link pass in a moment and end the same way each time.
/// </summary>
public sealed class TestNetwork : TimeProvider, IDisposable
{
    private readonly Dictionary<int, Port> _ports = [];
    private readonly List<(IDisposable End, Action Receive, Action Flush)> _ends = [];
    private readonly List<Timer> _timers = [];
    private readonly Random _random = new(1);
    private Port? _lastPort;
    private int _portsOpened;
    private long _now = TimeSpan.TicksPerDay;

    public override long TimestampFrequency => TimeSpan.TicksPerSecond;
    public override long GetTimestamp() => _now;

    /// <summary>In seconds.</summary>
    public double Now => _now / (double)TimeSpan.TicksPerSecond;

    public override ITimer CreateTimer(TimerCallback callback, object? state, TimeSpan dueTime, TimeSpan period) =>
        new Timer(this, callback, state, period);

    /// <summary>Of the ends that are made from now on.</summary>
    internal LinkConditions Conditions { get; set; }

    /// <summary>Nothing arrives any more.</summary>
    public bool IsCut { get; set; }

    /// <summary>An end whose program does something else for a while. Its timers run on.</summary>
    public IDisposable? Busy { get; set; }

    /// <summary>What each port can receive; more waits for up to a fifth of a second, and is lost after that.</summary>
    public double BytesPerSecond { get; set; } = double.PositiveInfinity;

    /// <summary>The same for the port that was opened last, alone.</summary>
    public void NarrowLastPort(double bytesPerSecond) => _lastPort!.BytesPerSecond = bytesPerSecond;

    /// <summary>As a router does that gives out a new port: the one that was opened last is no longer reached at its old number.</summary>
    public void RenumberLastPort(int number)
    {
        _ports.Remove(_lastPort!.Address.Port);
        _lastPort.Renumber(number);
        _ports[number] = _lastPort;
    }

    /// <param name="admits">Every connection at once, as a server without an authenticator does.</param>
    public ServerTransport Server(int mostConnections = 100, bool admits = true, string keyFile = "", ushort port = 7777)
    {
        var server = new ServerTransport(Open, this) { KeyFile = keyFile };
        if (admits) server.Connected += number => server.TryAdmit(number);
        server.Start(port, mostConnections);
        _ends.Add((server, server.Receive, server.Flush));
        return server;
    }

    public ClientTransport Client(string serverPublicKey = "", IPAddress? address = null)
    {
        var client = new ClientTransport((_, port) => Open(address, port), this) { ServerPublicKey = serverPublicKey };
        _ends.Add((client, client.Receive, client.Flush));
        return client;
    }

    /// <summary>Every end receives, and every end flushes, once in each fiftieth of a second.</summary>
    public void Step(double seconds = 0.02)
    {
        for (var frame = Math.Round(seconds / 0.02); frame > 0; frame--)
        {
            Advance(TimeSpan.FromMilliseconds(20));
            foreach (var (end, receive, flush) in _ends)
            {
                if (end == Busy) continue;
                receive();
                flush();
            }
        }
    }

    /// <summary>Only moves the time, for ends that their worlds step.</summary>
    public void Advance(TimeSpan time)
    {
        _now += time.Ticks;
        foreach (var timer in _timers.ToArray()) timer.RunIfDue();
    }

    public void Until(Func<bool> condition, double mostSeconds, string what)
    {
        for (var end = _now + mostSeconds * TimeSpan.TicksPerSecond; !condition(); Step())
            Assert.True(_now < end, $"It took more than {mostSeconds} s until {what}.");
    }

    public void Dispose() => _ends.ForEach(one => one.End.Dispose());

    internal IDatagramPort Open(IPAddress? address, ushort number)
    {
        var port = new Port(this, new IPEndPoint(address ?? IPAddress.Loopback, number != 0 ? number : 50_000 + _portsOpened));
        _portsOpened++;
        _ports[port.Address.Port] = port;
        _lastPort = port;
        return Conditions == default ? port : new SimulatedPort(port, Conditions, this, _random);
    }

    private sealed class Timer : ITimer
    {
        private readonly TestNetwork _network;
        private readonly Action _call;
        private readonly TimeSpan _period;
        private long _due;

        public Timer(TestNetwork network, TimerCallback callback, object? state, TimeSpan period)
        {
            _network = network;
            _call = () => callback(state);
            _period = period;
            _due = network._now + period.Ticks;
            network._timers.Add(this);
        }

        public void RunIfDue()
        {
            if (_network._now < _due) return;
            _due += _period.Ticks;
            _call();
        }

        public bool Change(TimeSpan dueTime, TimeSpan period) => throw new NotSupportedException("Nobody changes a timer yet.");
        public void Dispose() => _network._timers.Remove(this);

        public ValueTask DisposeAsync()
        {
            Dispose();
            return default;
        }
    }

    private sealed class Port(TestNetwork network, IPEndPoint address) : IDatagramPort
    {
        private readonly Queue<(SocketAddress From, byte[] Buffer, int Size, double At)> _arriving = new();
        private readonly byte[] _received = new byte[Packet.Size];
        private SocketAddress _from = address.Serialize();
        private double _busyUntil;

        public IPEndPoint Address => address;
        public SocketAddress From { get; private set; } = null!;
        public double? BytesPerSecond { get; set; }
        public bool CanSendFromManyThreads => false;
        public SocketAddress Reach(IPEndPoint peer) => peer.Serialize();

        public void Send(SocketAddress to, ReadOnlySpan<byte> packets)
        {
            if (network.IsCut || !network._ports.TryGetValue(to[2] << 8 | to[3], out var target)) return;
            for (var start = 0; start < packets.Length; start += Packet.Size)
                target.Take(_from, packets[start..Math.Min(start + Packet.Size, packets.Length)]);
        }

        public bool TryReceive(out Span<byte> packet)
        {
            packet = default;
            if (!_arriving.TryPeek(out var next) || next.At > network.Now) return false;
            _arriving.Dequeue();
            From = next.From;
            packet = _received.AsSpan(0, next.Size);
            next.Buffer.AsSpan(0, next.Size).CopyTo(packet);
            ArrayPool<byte>.Shared.Return(next.Buffer);
            return true;
        }

        public void Renumber(int number)
        {
            address.Port = number;
            _from = address.Serialize();
        }

        public void Dispose() => network._ports.Remove(address.Port);

        private void Take(SocketAddress from, ReadOnlySpan<byte> packet)
        {
            if (_busyUntil > network.Now + 0.2) return;
            _busyUntil = Math.Max(_busyUntil, network.Now) + packet.Length / (BytesPerSecond ?? network.BytesPerSecond);
            // Pooled, so that a test can count what a frame allocates while packets come and go.
            var buffer = ArrayPool<byte>.Shared.Rent(Packet.Size);
            packet.CopyTo(buffer);
            _arriving.Enqueue((from, buffer, packet.Length, _busyUntil));
        }
    }
}
