using System.Net;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>A client's connection over UDP. protocol.md tells what travels.</summary>
public sealed class ClientTransport : IClientTransport
{
    // The server cannot be asked again while we are busy, as with the first frames of a room: that time is not its fault.
    private const double LongestCountedFrame = 0.5;

    private readonly OpenPort _open;
    private readonly TimeProvider _time;
    private readonly double _connectTimeout = ClientHandshake.LongestWait;

    // What belongs to the present attempt or connection; in this order, each makes way for the next.
    private Task<IPAddress[]>? _lookUp;
    private ClientHandshake? _handshake;
    private Link? _link;

    private IDatagramPort? _port;
    private PacketTrain? _train;
    private Heartbeat? _heartbeat;
    private ushort _serverPort;
    private double _waited;
    private double _lookedAt;

    /// <param name="settings">May ask for a bad network or more patience, and say which key the server has to have.</param>
    public ClientTransport(LaunchSettings? settings = null) : this(UdpPort.In(LinkConditions.Of(settings)), TimeProvider.System)
    {
        ServerPublicKey = settings?.ServerPublicKey ?? "";
        if (settings?.NetConnectTimeout > 0) _connectTimeout = settings.NetConnectTimeout;
    }

    internal ClientTransport(OpenPort open, TimeProvider time) => (_open, _time) = (open, time);

    public event Action? Connected;
    public event ClientMessageHandler? MessageReceived;
    public event Action<DisconnectReason>? Disconnected;

    /// <summary>In base64. A server that cannot prove to have its private half is sent nothing. Empty trusts any server.</summary>
    public string ServerPublicKey { get; init; } = "";

    public ConnectionQuality Quality => _link?.Quality ?? default;

    public void Connect(string address, ushort port)
    {
        if (_port != null) throw new InvalidOperationException("This client has a connection, or is making one. Call Disconnect first.");
        _port = _open(null, 0);
        _train = new PacketTrain(_port);
        _heartbeat = new Heartbeat(_port, _time);
        _serverPort = port;
        (_waited, _lookedAt) = (0, Now);
        _lookUp = IPAddress.TryParse(address, out var known) ? Task.FromResult<IPAddress[]>([known]) : Dns.GetHostAddressesAsync(address);
    }

    public void Disconnect() => End(DisconnectReason.ClosedByUs);

    public void Send(ReadOnlySpan<byte> message, Channel channel) => _link?.Send(message, channel);

    public void Receive()
    {
        var now = Now;
        while (_port != null && _port.TryReceive(out var packet)) Read(packet, now);
        _waited += Math.Min(now - _lookedAt, LongestCountedFrame);
        _lookedAt = now;

        if (_link?.End is { } reason)
        {
            if (reason == DisconnectReason.BadData) Log.Warning("The server sent data that makes no sense; the connection is closed.");
            End(reason);
        }
        else if (_link?.IsSilent(now) == true) End(DisconnectReason.NothingHeard);
        else if (_handshake?.Failure is { } failure) End(failure);
        else if (_port != null && _link == null && _waited > _connectTimeout) End(DisconnectReason.Unreachable);
    }

    public void Flush()
    {
        if (_lookUp is { IsCompleted: true }) BeginHandshake(_lookUp);
        _handshake?.Flush(Now);
        _link?.Flush(Now, _train!);
        _heartbeat?.NoteFlush();
    }

    public void Dispose() => Disconnect();

    private double Now => _time.GetTimestamp() / (double)_time.TimestampFrequency;

    private void BeginHandshake(Task<IPAddress[]> lookUp)
    {
        _lookUp = null;
        if (lookUp.IsCompletedSuccessfully)
        {
            var addresses = lookUp.Result.Select(address => new IPEndPoint(address, _serverPort));
            _handshake = new ClientHandshake(_port!, addresses, ServerPublicKey);
        }
        else
        {
            Log.Warning($"The server's name has no address: {lookUp.Exception?.InnerException?.Message}");
            _waited = double.PositiveInfinity; // Waiting longer would not help.
        }
    }

    private void Read(Span<byte> packet, double now)
    {
        if (_link != null)
        {
            if (_link.TryOpen(packet, now, out var body)) _link.Read((PacketKind)packet[0], body, now);
            return;
        }
        _link = _handshake?.Read(packet, _port!.From, (message, channel) => MessageReceived?.Invoke(message, channel), now);
        if (_link == null) return;
        _heartbeat!.Add(_link);
        _handshake!.Dispose();
        _handshake = null;
        Connected?.Invoke();
    }

    private void End(DisconnectReason reason)
    {
        if (_port == null) return;
        _link?.BeginClose(Now); // It may be in the middle of a packet with more messages.
        // Also when only our own ears are deaf: the server would refuse us as a second one when we come back.
        if (_link != null && reason is not (DisconnectReason.ClosedByPeer or DisconnectReason.Full))
        {
            _link.Flush(Now, _train!);
            _link.SayFarewell(_train!, afterLoss: reason != DisconnectReason.ClosedByUs);
        }
        _heartbeat?.Dispose();
        _handshake?.Dispose();
        _link?.Dispose();
        _port.Dispose();
        _lookUp = null;
        _handshake = null;
        _link = null;
        _port = null;
        Disconnected?.Invoke(reason);
    }
}
