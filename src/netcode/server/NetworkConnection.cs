using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>One client, as the server knows it.</summary>
public sealed class NetworkConnection
{
    private readonly ServerSession _session;
    private readonly HashSet<string> _noted = [];

    internal NetworkConnection(ServerSession session, IServerTransport transport, int number, int id, int place)
    {
        _session = session;
        Transport = transport;
        Number = number;
        Id = id;
        Place = place;
        Guest = new NetworkGuest(ToString());
        Inbox = new Inbox(this, session.Clock);
        DeferredMessages = new DeferredMessages(session);
    }

    /// <summary>Never used again while the server runs.</summary>
    public int Id { get; }

    public bool IsOpen { get; internal set; } = true;
    public bool IsAuthenticated { get; internal set; }

    /// <summary>The client has its scene and wants to see what is in it.</summary>
    public bool IsReady { get; internal set; }

    /// <summary>The client in this very process, when a host runs.</summary>
    public bool IsLocal => Id == 0;

    /// <summary>The same for all connections of somebody whom the authenticator knows.</summary>
    public NetworkGuest Guest { get; internal set; }

    /// <summary>Free for the authenticator.</summary>
    public object? AuthenticationData { get; set; }

    /// <summary>The object that stands for the person, if there is one.</summary>
    public NetworkObject? Player { get => field.OrNone(); internal set; }

    public ConnectionQuality Quality => IsOpen ? Transport.QualityOf(Number) : default;

    public void Send<T>(T message, Channel channel = Channel.Reliable) where T : struct, INetworkMessage<T>
    {
        using var writer = MessageWriter.Rent();
        writer.WriteUShort(T.WireId);
        message.Write(writer);
        _session.Outbox.Send(this, writer.Written, channel);
    }

    /// <summary>What was sent before still leaves.</summary>
    public void Disconnect() => _session.Close(this, DisconnectReason.ClosedByUs);

    public override string ToString() => $"connection {Id}";

    /// <summary>Hands bytes to the transport at once. Everything else goes through the outbox, which keeps the order.</summary>
    internal void Pass(ReadOnlySpan<byte> bytes, Channel channel)
    {
        _session.CountSent(bytes.Length);
        Transport.Send(Number, bytes, channel);
    }

    internal IServerTransport Transport { get; }

    /// <summary>The transport's own number for it.</summary>
    internal int Number { get; }

    /// <summary>Small and used again: the bit in every <see cref="Audience"/>.</summary>
    internal int Place { get; }

    /// <summary>Which of its guest's connections it is. Used again, too.</summary>
    internal int Slot { get; set; }

    internal TickTurns Turns { get; } = new();

    /// <summary>Of this tick; null when the client gets nothing of it.</summary>
    internal Viewpoint? View { get; set; }

    /// <summary>What this client may command and move, its player included.</summary>
    internal HashSet<NetworkObject> OwnedObjects { get; } = [];
    internal OwnMessages Messages { get; } = new();
    internal DeferredMessages DeferredMessages { get; }
    internal Inbox Inbox { get; }

    /// <summary>Changes of the scene whose news is still on its way to the client.</summary>
    internal int ScenesBehind { get; set; }

    /// <summary>Notes a refusal that an honest client can run into; the same one is not noted again.</summary>
    internal void NoteRefusal(string what)
    {
        if (_noted.Count < 20 && _noted.Add(what)) Log.Warning($"Refused from {this}: {what}");
    }
}
