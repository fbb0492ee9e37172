using System.Buffers.Binary;
using System.Net;
using System.Security.Cryptography;

namespace Kovra.Netcode;

/// <summary>The client's way to a link: says hello to every address that the server's name has, until one answers.</summary>
sealed class ClientHandshake : IDisposable
{
    public const double LongestWait = 4;
    private const double SecondsBetween = 0.25;

    private readonly IDatagramPort _port;
    private readonly KeyExchange _keys = new();

    // Until the server gives a better one, something that nobody can guess.
    private readonly byte[] _cookie = RandomNumberGenerator.GetBytes(Cookies.Size);

    private readonly MessageWriter _hello = new();
    private SocketAddress[] _addresses;
    private double _sentAt = double.NegativeInfinity;

    public ClientHandshake(IDatagramPort port, IEnumerable<IPEndPoint> addresses)
    {
        _port = port;
        _addresses = [.. addresses.Select(port.Reach)];
    }

    public bool IsRefused { get; private set; }

    public void Flush(double now)
    {
        if (now - _sentAt < SecondsBetween) return;
        _sentAt = now;
        _hello.Clear();
        _hello.WriteByte((byte)PacketKind.Hello);
        _hello.WriteRaw(Packet.Version);
        _hello.WriteRaw(_keys.Public);
        _hello.WriteRaw(_cookie);
        foreach (var address in _addresses) _port.Send(address, _hello.Written);
    }

    /// <summary>The finished link, once the server has welcomed us.</summary>
    public Link? Read(ReadOnlySpan<byte> packet, SocketAddress from, Link.MessageHandler handle, double now)
    {
        var answer = new MessageReader(packet);
        var kind = (PacketKind)answer.ReadByte();
        var cookie = answer.ReadRaw(Cookies.Size);
        if (answer.Failed) return null;
        if (kind == PacketKind.Cookie)
        {
            cookie.CopyTo(_cookie);
            _addresses = [from.Copy()];
            _sentAt = double.NegativeInfinity;
            return null;
        }
        if (!cookie.SequenceEqual(_cookie)) return null;
        if (kind == PacketKind.Refusal) IsRefused = true;
        if (kind != PacketKind.Welcome) return null;

        var id = answer.ReadRaw(4);
        var key = answer.ReadRaw(KeyExchange.PublicSize);
        return !answer.Failed && _keys.Agree(key, asServer: false) is { } seal
            ? new Link(BinaryPrimitives.ReadUInt32LittleEndian(id), seal, from.Copy(), handle, now)
            : null;
    }

    public void Dispose() => _keys.Dispose();
}
