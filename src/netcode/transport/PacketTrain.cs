using System.Net;

namespace Kovra.Netcode;

/// <summary>A batched send: collects packets for one peer, so that they leave in one call. One instance serves all peers in turn.</summary>
sealed class PacketTrain(IDatagramPort port)
{
    // What one UDP datagram can hold, which is the most that the kernel cuts.
    private const int MostPackets = 65_000 / Packet.Size;

    private readonly byte[] _bytes = new byte[MostPackets * Packet.Size];
    private int _length;

    /// <summary>Room for the next packet.</summary>
    public Span<byte> Next => _bytes.AsSpan(_length, Packet.Size);

    /// <summary>All packets of a batch have the same length, except the last: so a short one ends the batch.</summary>
    public void Add(int size, SocketAddress to)
    {
        _length += size;
        if (size < Packet.Size || _length == _bytes.Length) Leave(to);
    }

    public void Leave(SocketAddress to)
    {
        if (_length > 0) port.Send(to, _bytes.AsSpan(0, _length));
        _length = 0;
    }
}
