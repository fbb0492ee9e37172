using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The server's connections over UDP. protocol.md tells what travels.</summary>
public sealed class ServerTransport : IServerTransport
{
    // In one call of Receive, so that a flood cannot stop the frame.
    private const int MostPacketsAtOnce = 20_000;

    private readonly OpenPort _open;
    private readonly TimeProvider _time;
    private readonly byte[] _packet = new byte[2048];

    private readonly List<Guest> _guests = [];
    private readonly Dictionary<int, Guest> _byNumber = [];
    private readonly Dictionary<uint, Guest> _byLinkId = [];

    private IDatagramPort? _port;
    private PacketTrain? _train;
    private ServerHandshake? _handshake;
    private SocketAddress _from = new(AddressFamily.InterNetworkV6);
    private int _mostConnections;
    private int _lastNumber;

    public ServerTransport() : this(UdpPort.Open, TimeProvider.System) { }

    internal ServerTransport(OpenPort open, TimeProvider time) => (_open, _time) = (open, time);

    public event Action<int>? Connected;
    public event ServerMessageHandler? MessageReceived;
    public event Action<int, DisconnectReason>? Disconnected;

    /// <summary>Where clients can reach the server; none means at every address of this machine.</summary>
    public IPAddress? BindAddress { get; set; }

    /// <summary>The port that is really open, also when 0 was asked for.</summary>
    public ushort Port => (ushort)(_port?.Address.Port ?? 0);

    /// <summary>Packets that were forged, repeated, damaged, or for nobody here.</summary>
    public long PacketsRefused { get; private set; }

    public void Start(ushort port, int mostConnections)
    {
        if (_port != null) throw new InvalidOperationException("This server is running. Call Stop first.");
        _port = _open(BindAddress, port);
        _train = new PacketTrain(_port);
        _handshake = new ServerHandshake(_port);
        _from = new SocketAddress(AddressFamily.InterNetworkV6);
        _mostConnections = mostConnections;
    }

    public void Stop()
    {
        foreach (var number in _byNumber.Keys.ToArray()) Disconnect(number);
        foreach (var guest in _guests)
        {
            guest.Link.Flush(Now, _train!);
            guest.Link.SayFarewell(_train!);
            guest.Link.Dispose();
        }
        _guests.Clear();
        _byLinkId.Clear();
        _port?.Dispose();
        _port = null;
    }

    public void Disconnect(int connection, DisconnectReason reason = DisconnectReason.ClosedByUs)
    {
        if (!_byNumber.Remove(connection, out var guest)) return;
        guest.Link.BeginClose(Now);
        Disconnected?.Invoke(connection, reason);
    }

    public void Send(int connection, ReadOnlySpan<byte> message, Channel channel)
    {
        if (_byNumber.TryGetValue(connection, out var guest)) guest.Link.Send(message, channel);
    }

    public void Receive()
    {
        var now = Now;
        _handshake?.BeginFrame(now);
        for (var i = 0; i < MostPacketsAtOnce && _port?.Receive(_packet, _from) is >= 0 and var length; i++) Read(_packet.AsSpan(0, length), now);
        for (var i = _guests.Count - 1; i >= 0; i--)
            if (i < _guests.Count) EndIfOver(i, now); // Whoever hears of an end may stop the whole server.
    }

    public void Flush()
    {
        var now = Now;
        foreach (var guest in _guests) guest.Link.Flush(now, _train!);
    }

    public ConnectionQuality QualityOf(int connection) => _byNumber.TryGetValue(connection, out var guest) ? guest.Link.Quality : default;

    public void Dispose() => Stop();

    private double Now => _time.GetTimestamp() / (double)_time.TimestampFrequency;

    private void Read(Span<byte> packet, double now)
    {
        if (packet.Length <= Packet.HeaderSize) PacketsRefused++;
        else if ((PacketKind)packet[0] == PacketKind.Hello)
        {
            var id = NewLinkId();
            if (!_handshake!.TryRead(packet, _from, id, IsFull, now, out var seal)) PacketsRefused++;
            else if (seal != null) Admit(id, seal, now);
        }
        else if (_byLinkId.TryGetValue(BinaryPrimitives.ReadUInt32LittleEndian(packet[1..]), out var guest) && guest.Link.TryOpen(packet, now, out var body))
        {
            if (guest.Number == 0) Report(guest);
            guest.Link.Read((PacketKind)packet[0], body, now);
        }
        else PacketsRefused++;
    }

    private bool IsFull
    {
        get
        {
            var open = 0;
            foreach (var guest in _guests) if (guest.Link.IsOpen) open++;
            return open >= _mostConnections;
        }
    }

    private void Admit(uint id, PacketSeal seal, double now)
    {
        var guest = new Guest();
        guest.Link = new Link(id, seal, _from.Copy(), (message, channel) => MessageReceived?.Invoke(guest.Number, message, channel), now);
        _guests.Add(guest);
        _byLinkId.Add(id, guest);
    }

    private void Report(Guest guest)
    {
        guest.Number = ++_lastNumber;
        _byNumber.Add(guest.Number, guest);
        Connected?.Invoke(guest.Number);
    }

    private void EndIfOver(int index, double now)
    {
        var guest = _guests[index];
        var reason = guest.Link.End ?? (guest.Link.IsSilent(now) ? DisconnectReason.NothingHeard : null);
        if (reason == null && !guest.Link.HasClosed(now)) return;

        _guests.RemoveAt(index);
        _byLinkId.Remove(guest.Link.Id);
        if (reason != DisconnectReason.ClosedByPeer) guest.Link.SayFarewell(_train!);
        guest.Link.Dispose();
        if (!_byNumber.Remove(guest.Number)) return;
        if (reason == DisconnectReason.BadData) Log.Warning($"Connection {guest.Number} sent data that makes no sense and was closed.");
        Disconnected?.Invoke(guest.Number, reason!.Value);
    }

    private uint NewLinkId()
    {
        Span<byte> id = stackalloc byte[4];
        do RandomNumberGenerator.Fill(id); while (_byLinkId.ContainsKey(BinaryPrimitives.ReadUInt32LittleEndian(id)));
        return BinaryPrimitives.ReadUInt32LittleEndian(id);
    }

    /// <summary>Someone who was welcomed. Has a number only once the first sealed packet came: until then nobody hears of it.</summary>
    private sealed class Guest
    {
        public Link Link { get; set; } = null!;
        public int Number { get; set; }
    }
}
