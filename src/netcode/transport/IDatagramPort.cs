using System.Net;

namespace Kovra.Netcode;

/// <summary>Where datagrams leave and arrive: a socket, or a stand-in for one.</summary>
interface IDatagramPort : IDisposable
{
    IPEndPoint Address { get; }

    /// <summary>The peer's address in the form that <see cref="Send"/> takes.</summary>
    SocketAddress Reach(IPEndPoint peer);

    /// <summary>Packets of <see cref="Packet.Size"/> one after the other; only the last may be shorter. Never waits.</summary>
    void Send(SocketAddress to, ReadOnlySpan<byte> packets);

    bool CanSendFromManyThreads { get; }

    /// <summary>The next packet, if one waits. It may be written to, and ends with the next call.</summary>
    bool TryReceive(out Span<byte> packet);

    /// <summary>Who sent the last one. The next one changes it.</summary>
    SocketAddress From { get; }
}

/// <summary>Opens a port at the address, or at every address of the machine; port number 0 picks a free one.</summary>
delegate IDatagramPort OpenPort(IPAddress? address, ushort port);

static class SocketAddresses
{
    /// <summary>Receiving writes each sender's address into the same object.</summary>
    public static SocketAddress Copy(this SocketAddress address)
    {
        var copy = new SocketAddress(address.Family, address.Size);
        address.Buffer.Span[..address.Size].CopyTo(copy.Buffer.Span);
        return copy;
    }
}
