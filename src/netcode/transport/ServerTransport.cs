/*
 * Serves many clients through one UDP port, between Start and Stop, on calls to Receive and Flush.
 * Receive gives hello packets to the handshake, whose seal opens a Link; other packets find their
 * link by the id they carry. A link is in _links and _byId from Open to End, but in _byNumber only
 * from its first packet that opens until it is disconnected, so links that get no further than the
 * hello raise no event. TryAdmit moves a link from _waiting to _admitted, which is what counts
 * against the places.
 */
using System.Buffers.Binary;
using System.Net;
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

    /// <summary>
    /// The crew finds its links by their index here, so the list must not change while it works.
    /// </summary>
    private readonly List<Link> _links = [];
    private readonly Dictionary<int, Link> _byNumber = [];
    private readonly Dictionary<uint, Link> _byId = [];
    private readonly HashSet<Link> _admitted = [];

    private WaitingLinks _waiting = new();
    private ServerKey? _key;
    private IDatagramPort? _port;
    private PacketTrain? _train;
    private ServerHandshake? _handshake;
    private Crew<PacketTrain>? _flushing;
    private double _flushedAt;
    private Heartbeat? _heartbeat;
    private int _mostConnections;
    private int _lastNumber;

    /// <param name="settings">May ask for a bad network, for one address to listen at, and name the server's key.</param>
    public ServerTransport(LaunchSettings? settings = null) : this(UdpPort.In(LinkConditions.Of(settings)), TimeProvider.System)
    {
        KeyFile = settings?.ServerKeyFile ?? "";
        if (settings is null or { NetAddress: "" }) return;
        if (IPAddress.TryParse(settings.NetAddress, out var address)) BindAddress = address;
        else Log.Warning("KOVRA_NET_ADDRESS is no address such as 127.0.0.1; the server listens at all addresses of this machine.");
    }

    internal ServerTransport(OpenPort open, TimeProvider time) => (_open, _time) = (open, time);

    public event Action<int>? Connected;
    public event ServerMessageHandler? MessageReceived;
    public event Action<int, DisconnectReason>? Disconnected;

    /// <summary>Where clients can reach the server; null means at every address of this machine.</summary>
    public IPAddress? BindAddress { get; set; }

    /// <summary>The PEM file with the private key by which clients know this server; empty for none.</summary>
    public string KeyFile { get; init; } = "";

    /// <summary>The port that is really open, also when 0 was asked for.</summary>
    public ushort Port => (ushort)(_port?.Address.Port ?? 0);

    /// <summary>Packets that were forged, repeated, damaged, or for nobody here.</summary>
    public long PacketsRefused { get; private set; }

    public void Start(ushort port, int mostConnections)
    {
        if (_port != null) throw new InvalidOperationException("This server is running. Call Stop first.");
        // Read before the port is opened: when the key file is no good this throws with _port
        // still null, and Start can be called again.
        _key = KeyFile == "" ? null : ServerKey.ReadPrivate(KeyFile);
        _port = _open(BindAddress, port);
        // Stop does not empty the old set. The new one has to exist before the handshake, which
        // shares it with Open and End.
        _waiting = new WaitingLinks();
        _train = new PacketTrain(_port);
        _handshake = new ServerHandshake(_port, _key, _waiting);
        // Sealing and sending is most of what a full room costs.
        _flushing = new Crew<PacketTrain>(() => new PacketTrain(_port), (train, link) => _links[link].Flush(_flushedAt, train),
            isAlone: !_port.CanSendFromManyThreads);
        _heartbeat = new Heartbeat(_port, _time);
        _mostConnections = mostConnections;
    }

    public void Stop()
    {
        // A copy, because a handler of Disconnected may disconnect others meanwhile; their numbers
        // are then gone and the call returns at once.
        foreach (var number in _byNumber.Keys.ToArray()) Disconnect(number);
        _heartbeat?.Dispose();
        foreach (var link in _links)
        {
            // What is still queued goes out before the farewell, and both before the port closes.
            // Without a Start there are no links, so _train is not touched.
            link.Flush(Now, _train!);
            link.SayFarewell(_train!);
            link.Dispose();
        }
        _links.Clear();
        _byId.Clear();
        _port?.Dispose();
        // Lets Start run again, and ends the loop in Receive when a handler stops the server in
        // the middle of it.
        _port = null;
        _flushing = null;
        _key?.Dispose();
    }

    public bool TryAdmit(int connection, int keptPlaces = 0)
    {
        // With 64 places of which 2 are kept, 62 can be admitted: at the next one 62 + 2 >= 64
        // holds and it is refused.
        if (!_byNumber.TryGetValue(connection, out var link) || _admitted.Count + keptPlaces >= _mostConnections) return false;
        _waiting.Remove(link);
        _admitted.Add(link);
        link.MostBytes = long.MaxValue;
        return true;
    }

    /// <summary>
    /// Frees the place and the number at once, but leaves the link in _links and _byId, so that it
    /// can still deliver what was sent before. EndIfOver removes it later; End then finds no number
    /// and does not report it twice.
    /// </summary>
    public void Disconnect(int connection, DisconnectReason reason = DisconnectReason.ClosedByUs)
    {
        if (!_byNumber.Remove(connection, out var link)) return;
        _admitted.Remove(link);
        link.BeginClose(Now, asFull: reason == DisconnectReason.Full);
        Disconnected?.Invoke(connection, reason);
    }

    public void Send(int connection, ReadOnlySpan<byte> message, Channel channel)
    {
        if (_byNumber.TryGetValue(connection, out var link)) link.Send(message, channel);
    }

    public void Receive()
    {
        var now = Now;
        _handshake?.BeginFrame(now);
        for (var i = 0; i < MostPacketsAtOnce && _port != null && _port.TryReceive(out var packet); i++) Read(packet, now);
        // Backwards, so that the removal in End shifts only links that were already looked at.
        for (var i = _links.Count - 1; i >= 0; i--)
            if (i < _links.Count) EndIfOver(i, now); // Whoever hears of an end may stop the whole server.
    }

    public void Flush()
    {
        // Set before the work begins, since the crew reads it for each link.
        _flushedAt = Now;
        _flushing?.Work(_links.Count);
        _heartbeat?.NoteFlush();
    }

    public ConnectionQuality QualityOf(int connection) => _byNumber.TryGetValue(connection, out var link) ? link.Quality : default;

    public void Dispose() => Stop();

    /// <summary>
    /// Seconds from an arbitrary start; only differences between two readings mean anything.
    /// </summary>
    private double Now => _time.GetTimestamp() / (double)_time.TimestampFrequency;

    private void Read(Span<byte> packet, double now)
    {
        if (packet.Length <= Packet.HeaderSize) PacketsRefused++;
        else if ((PacketKind)packet[0] == PacketKind.Hello)
        {
            var id = NewLinkId();
            // True without a seal means that the hello was dealt with but opens no link; the new
            // id is then simply dropped.
            if (!_handshake!.TryRead(packet, _port!.From, id, IsFull, now, out var seal)) PacketsRefused++;
            else if (seal != null) Open(id, seal, now);
        }
        else if (_byId.TryGetValue(Packet.ConnectionOf(packet), out var link) && link.TryOpen(packet, now, out var body))
        {
            // Reached only after TryOpen accepted the packet, so a stranger who merely knows the
            // id changes nothing. Report comes before Read, so that Connected is raised before the
            // first message.
            link.FollowSender(packet, _port!.From);
            if (link.Number == 0) Report(link);
            link.Read((PacketKind)packet[0], body, now);
        }
        else PacketsRefused++;
    }

    private bool IsFull => _admitted.Count >= _mostConnections;

    private void Open(uint id, PacketSeal seal, double now)
    {
        Link link = null!;
        // The handler captures the variable, not the number, which is still 0 here and is set by
        // Report. The address is copied because the port overwrites From with each packet it
        // receives.
        link = new Link(id, seal, _port!.From.Copy(), (message, channel) => MessageReceived?.Invoke(link.Number, message, channel), now);
        link.MostBytes = MessageLimits.MostBeforeAdmission;
        _links.Add(link);
        _heartbeat!.Add(link);
        _byId.Add(id, link);
        _waiting.Add(link, now);
        // The link just added may be the 257th where 256 can wait. The one that gives way may
        // already be known to the game, and End then reports it.
        if (_waiting.Surplus is { } oldest) End(_links.IndexOf(oldest), DisconnectReason.Displaced);
    }

    private void Report(Link link)
    {
        // Counts from 1, so that 0 can mean a link that was not reported yet.
        link.Number = ++_lastNumber;
        _byNumber.Add(link.Number, link);
        Connected?.Invoke(link.Number);
    }

    private void EndIfOver(int index, double now)
    {
        var link = _links[index];
        // Between our welcome and its first packet a client may be busy, as with the first frames of a room.
        var patience = link.Number == 0 ? Cookies.LongestFresh : Link.LongestSilence;
        // What the link itself gives as its end goes before silence; a link that merely finished
        // closing counts as closed by us.
        var reason = link.End ?? (link.IsSilent(now, patience) ? DisconnectReason.NothingHeard : null);
        if (reason != null || link.HasClosed(now)) End(index, reason ?? DisconnectReason.ClosedByUs);
    }

    /// <summary>
    /// Takes the link out of all tables before it raises Disconnected, so a handler finds nothing
    /// of it left.
    /// </summary>
    private void End(int index, DisconnectReason reason)
    {
        var link = _links[index];
        _links.RemoveAt(index);
        _waiting.Remove(link);
        _admitted.Remove(link);
        _byId.Remove(link.Id);
        _heartbeat!.Remove(link);
        if (reason != DisconnectReason.ClosedByPeer) link.SayFarewell(_train!);
        link.Dispose();
        // False for a link that was never reported, and for one whose end Disconnect has already
        // reported.
        if (!_byNumber.Remove(link.Number)) return;
        if (reason == DisconnectReason.BadData) Log.Warning($"Connection {link.Number} sent data that makes no sense and was closed.");
        Disconnected?.Invoke(link.Number, reason);
    }

    private uint NewLinkId()
    {
        Span<byte> id = stackalloc byte[4];
        // Drawn again while a link has the same id, since _byId.Add would throw on a duplicate.
        do RandomNumberGenerator.Fill(id); while (_byId.ContainsKey(BinaryPrimitives.ReadUInt32LittleEndian(id)));
        return BinaryPrimitives.ReadUInt32LittleEndian(id);
    }
}
