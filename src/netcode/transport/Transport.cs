namespace Kovra.Netcode;

public enum Channel : byte
{
    /// <summary>Arrives once and in order, long ones in pieces: up to <see cref="MessageLimits.LongestReliable"/>.</summary>
    Reliable,
    /// <summary>
    /// May be lost or overtaken, and has to fit into one packet: <see cref="MessageLimits.LongestUnreliable"/>. Where a
    /// link cannot carry every tick, whole ticks are left out.
    /// </summary>
    Unreliable,
}

public static class MessageLimits
{
    public const int LongestUnreliable = 1160;
    public const int LongestReliable = 4 << 20;

    /// <summary>One command or message. What a client sends is often passed on, and all else then waits behind it.</summary>
    public const int LongestFromClient = 64 << 10;

    /// <summary>All that a client may send on a channel until it is admitted.</summary>
    public const int MostBeforeAdmission = 8 << 10;
}

public enum DisconnectReason
{
    ClosedByUs,
    ClosedByPeer,
    NothingHeard,
    Unreachable,
    BadData,
    Full,
    /// <summary>The other end lives, but takes nothing of what it is sent.</summary>
    TooSlow,
    /// <summary>The client sent far more than any honest one does.</summary>
    Flooding,
    /// <summary>The client was not admitted yet, and gave way to a newer one.</summary>
    Displaced,
    /// <summary>The server could not prove that it has the key which the client expects.</summary>
    NotTrusted,
}

/// <summary>
/// Carries messages between one server and its clients. All calls and all notifications happen on the thread that
/// calls <see cref="Receive"/>; nothing that arrives can throw out of it.
/// </summary>
public interface IServerTransport : IDisposable
{
    event Action<int>? Connected;
    event ServerMessageHandler? MessageReceived;
    event Action<int, DisconnectReason>? Disconnected;

    void Start(ushort port, int mostConnections);
    void Stop();

    /// <summary>
    /// Gives the connection one of the server's places; false when all are taken. Until then it may send only
    /// <see cref="MessageLimits.MostBeforeAdmission"/>, and may have to give way to newer ones.
    /// </summary>
    /// <param name="keptPlaces">So many are free but not for this one.</param>
    bool TryAdmit(int connection, int keptPlaces = 0);

    /// <summary>
    /// Reports <see cref="Disconnected"/> before it returns, and nothing of this connection afterwards. Reliable
    /// messages that were sent before still reach the client.
    /// </summary>
    void Disconnect(int connection, DisconnectReason reason = DisconnectReason.ClosedByUs);

    /// <summary>Queues a message; <see cref="Flush"/> packs all messages of a tick into as few packets as it can.</summary>
    void Send(int connection, ReadOnlySpan<byte> message, Channel channel);

    void Receive();
    void Flush();

    ConnectionQuality QualityOf(int connection);
}

public interface IClientTransport : IDisposable
{
    event Action? Connected;
    event ClientMessageHandler? MessageReceived;
    event Action<DisconnectReason>? Disconnected;

    /// <summary>Returns at once. Ends in <see cref="Connected"/> or <see cref="Disconnected"/>.</summary>
    void Connect(string address, ushort port);
    void Disconnect();
    void Send(ReadOnlySpan<byte> message, Channel channel);
    void Receive();
    void Flush();

    ConnectionQuality Quality { get; }
}

public delegate void ServerMessageHandler(int connection, ReadOnlySpan<byte> message, Channel channel);
public delegate void ClientMessageHandler(ReadOnlySpan<byte> message, Channel channel);

/// <summary>
/// Round trip in seconds, and how much it varies; bytes since the connection began; the share of packets that got lost
/// lately, 0 to 1. BytesWaiting are reliable ones that did not arrive yet: where they pile up, send less. SecondsBehind is
/// how much later than the way itself demands a reliable message would arrive that is sent now; SecondsQueued leaves
/// out what is owed to losses. While it IsFull, the last tick of unreliable messages is still waiting to leave.
/// </summary>
public readonly record struct ConnectionQuality(float RoundTrip, float RoundTripVariance, long BytesSent,
    long BytesReceived, float LossShare, int BytesWaiting, float SecondsBehind, float SecondsQueued, bool IsFull);
