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

    /// <summary>The length of the next datagram, or -1 when none waits.</summary>
    int Receive(Span<byte> target, SocketAddress from);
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
