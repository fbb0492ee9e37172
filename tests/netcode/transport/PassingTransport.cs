/*
 * Wraps a client transport and forwards each call, event and property to it. A derived class can
 * override Send, the one virtual member, to change or hold back outgoing messages.
 */
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

/// <summary>Hands everything on to another transport, so that a test changes only what it is about.</summary>
public abstract class PassingTransport(IClientTransport inner) : IClientTransport
{
    /// <summary>
    /// Handlers are attached to the inner transport itself, so this class keeps no list of its own
    /// and events do not pass through it.
    /// </summary>
    public event Action? Connected { add => inner.Connected += value; remove => inner.Connected -= value; }
    public event ClientMessageHandler? MessageReceived { add => inner.MessageReceived += value; remove => inner.MessageReceived -= value; }
    public event Action<DisconnectReason>? Disconnected { add => inner.Disconnected += value; remove => inner.Disconnected -= value; }
    public ConnectionQuality Quality => inner.Quality;

    public virtual void Send(ReadOnlySpan<byte> message, Channel channel) => inner.Send(message, channel);
    public void Connect(string address, ushort port) => inner.Connect(address, port);
    public void Disconnect() => inner.Disconnect();
    public void Receive() => inner.Receive();
    public void Flush() => inner.Flush();
    /// <summary>
    /// The wrapper owns the inner transport: disposing one disposes the other.
    /// </summary>
    public void Dispose() => inner.Dispose();
}
