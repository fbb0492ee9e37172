/*
 * Joins a server transport with its clients through queues of actions. Connecting, sending and
 * leaving put an action into the receiver's queue, and its Receive runs them and so raises the
 * events. With one queue per receiver, order holds across channels, and a farewell comes after the
 * messages sent before it. Whether the connection still stands is asked again when a message is
 * taken out. The queues have no locks, so both ends belong on one thread.
 */
namespace Kovra.Netcode;

/// <summary>
/// Carries messages between a server and clients of the same process: for the host's own client, and for tests that
/// step several worlds in turn. What is sent arrives with the receiver's next <see cref="IServerTransport.Receive"/>.
/// </summary>
public sealed class LocalNetwork
{
    private readonly LocalServerTransport _server;

    public LocalNetwork() : this(isHost: false) { }

    private LocalNetwork(bool isHost) => _server = new LocalServerTransport(isHost);

    internal static LocalNetwork OfHost() => new(isHost: true);

    public IServerTransport Server => _server;
    public IClientTransport NewClient() => new LocalClientTransport(_server);
}

internal sealed class LocalServerTransport(bool isHost) : IServerTransport
{
    private readonly Dictionary<int, LocalClientTransport> _clients = [];
    private readonly Queue<Action> _arrived = new();
    /// <summary>
    /// Counts on through Stop and Start, so that a former client's late message is not taken for a
    /// new one's: after clients 1 and 2 and a restart, the next is 3.
    /// </summary>
    private int _last;
    private bool _isOpen;

    public event Action<int>? Connected;
    public event ServerMessageHandler? MessageReceived;
    public event Action<int, DisconnectReason>? Disconnected;

    public bool IsHost => isHost;

    public void Start(ushort port, int mostConnections) => _isOpen = true;

    public void Stop()
    {
        foreach (var connection in _clients.Keys.ToArray()) Disconnect(connection);
        _isOpen = false;
        _arrived.Clear();
    }

    /// <summary>A server that starts again gets this same transport, and must not hear everything twice.</summary>
    public void Dispose()
    {
        // Comes before the events are emptied, so that listeners still hear of the connections it
        // closes.
        Stop();
        Connected = null;
        MessageReceived = null;
        Disconnected = null;
    }

    public bool TryAdmit(int connection, int keptPlaces = 0) => true;

    /// <summary>
    /// The server hears of it within the call, the client in its next Receive. A connection already
    /// gone is not in _clients, so a second call raises nothing.
    /// </summary>
    public void Disconnect(int connection, DisconnectReason reason = DisconnectReason.ClosedByUs)
    {
        if (!_clients.Remove(connection, out var client)) return;
        client.Arrive(() => client.End(DisconnectReason.ClosedByPeer));
        Disconnected?.Invoke(connection, reason);
    }

    public void Send(int connection, ReadOnlySpan<byte> message, Channel channel)
    {
        if (!_clients.TryGetValue(connection, out var client)) return;
        // A lambda cannot hold a span, and the caller may reuse its buffer before the action runs.
        var bytes = message.ToArray();
        client.Arrive(() => client.Read(bytes, channel));
    }

    public void Receive()
    {
        // Runs what waits at the start: with three waiting, a fourth that a handler adds stays for
        // the next call. TryDequeue ends the loop if a handler calls Stop, which empties the
        // queue.
        for (var waiting = _arrived.Count; waiting > 0 && _arrived.TryDequeue(out var arrival); waiting--) arrival();
    }

    public void Flush() { }
    public ConnectionQuality QualityOf(int connection) => default;

    internal bool Accept(LocalClientTransport client)
    {
        if (!_isOpen) return false;
        var number = ++_last;
        client.Number = number;
        _clients.Add(number, client);
        _arrived.Enqueue(() => Connected?.Invoke(number));
        return true;
    }

    internal void Arrive(int connection, byte[] message, Channel channel) => _arrived.Enqueue(() =>
    {
        // Drops what a client had sent before the server disconnected it.
        if (_clients.ContainsKey(connection)) MessageReceived?.Invoke(connection, message, channel);
    });

    /// <summary>
    /// The client stays in _clients until this runs, so its earlier messages still pass the check
    /// in Arrive. If the server closed first, Remove finds nothing and no second Disconnected is
    /// raised.
    /// </summary>
    internal void Leave(int connection) => _arrived.Enqueue(() =>
    {
        if (_clients.Remove(connection)) Disconnected?.Invoke(connection, DisconnectReason.ClosedByPeer);
    });
}

internal sealed class LocalClientTransport(LocalServerTransport server) : IClientTransport
{
    private readonly Queue<Action> _arrived = new();
    private bool _isOpen;

    public event Action? Connected;
    public event ClientMessageHandler? MessageReceived;
    public event Action<DisconnectReason>? Disconnected;

    internal int Number { get; set; }
    public ConnectionQuality Quality => default;

    public void Connect(string address, ushort port)
    {
        // The outcome is known at once but told in the next Receive. A refusal raises Disconnected
        // directly, since End does nothing unless the transport is open.
        _isOpen = server.Accept(this);
        if (_isOpen) Arrive(() => Connected?.Invoke());
        else Arrive(() => Disconnected?.Invoke(DisconnectReason.Unreachable));
    }

    public void Disconnect()
    {
        if (!_isOpen) return;
        server.Leave(Number);
        End(DisconnectReason.ClosedByUs);
    }

    public void Dispose() => Disconnect();

    public void Send(ReadOnlySpan<byte> message, Channel channel)
    {
        if (_isOpen) server.Arrive(Number, message.ToArray(), channel);
    }

    public void Receive()
    {
        for (var waiting = _arrived.Count; waiting > 0 && _arrived.TryDequeue(out var arrival); waiting--) arrival();
    }

    public void Flush() { }

    internal void Arrive(Action arrival) => _arrived.Enqueue(arrival);

    internal void Read(byte[] message, Channel channel)
    {
        if (_isOpen) MessageReceived?.Invoke(message, channel);
    }

    internal void End(DisconnectReason reason)
    {
        if (!_isOpen) return;
        // Closed before the event, since a listener may dispose of this transport in answer, as
        // ClientSession.Lose does. Disconnect then returns at once, and the server gets no Leave.
        _isOpen = false;
        Disconnected?.Invoke(reason);
    }
}
