/*
 * Does the client's side of the handshake by hand and then seals whatever body a test gives it.
 * Connect must come before Send and Seal, as it obtains the id and the seal; hellos and ready-made
 * packets can go out at any time.
 */
using System.Buffers.Binary;
using System.Net;
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

/// <summary>Speaks the protocol by hand, so that it can also speak nonsense.</summary>
sealed class RawClient(TestNetwork network, int serverPort = 7777)
{
    private readonly SocketAddress _server = new IPEndPoint(IPAddress.Loopback, serverPort).Serialize();
    private readonly KeyExchange _keys = new();
    private PacketSeal? _seal;
    private uint _id;
    /// <summary>
    /// The last number used; the first sealed packet gets 1.
    /// </summary>
    private long _number;

    public IDatagramPort Port { get; } = network.Open(null, 0);

    /// <summary>From hello to the first sealed packet.</summary>
    public void Connect()
    {
        SendHello(new byte[Cookies.Size]);
        network.Step();
        Assert.True(Port.TryReceive(out var cookie));
        SendHello(CookieIn(cookie));
        network.Step();
        Assert.True(Port.TryReceive(out var welcome));
        Assert.Equal(PacketKind.Welcome, (PacketKind)welcome[0]);
        _id = BinaryPrimitives.ReadUInt32LittleEndian(welcome[(1 + Cookies.Size)..]);
        _seal = _keys.Agree(welcome[(1 + Cookies.Size + 4)..], asServer: false);
        // Only queued: the server sees this packet at the next step.
        Send([0]);
    }

    /// <summary>
    /// Skips the kind and a first field as long as a cookie. The copy outlives the port's buffer,
    /// which the next packet overwrites.
    /// </summary>
    public static byte[] CookieIn(ReadOnlySpan<byte> answer) => answer[(1 + Cookies.Size)..].ToArray();

    public void SendHello(ReadOnlySpan<byte> cookie) => SendHello(cookie, _keys.Public);

    public void SendHello(ReadOnlySpan<byte> cookie, ReadOnlySpan<byte> key) =>
        Port.Send(_server, [(byte)PacketKind.Hello, .. Packet.Version, .. key, .. cookie]);

    public byte[] Send(ReadOnlySpan<byte> body)
    {
        var packet = Seal(body);
        SendAgain(packet);
        return packet;
    }

    /// <summary>
    /// Uses up a number even if the packet is never sent, so a test can hold one back and let later
    /// ones overtake it.
    /// </summary>
    public byte[] Seal(ReadOnlySpan<byte> body)
    {
        var packet = new byte[Packet.HeaderSize + body.Length + Packet.TagSize];
        body.CopyTo(packet.AsSpan(Packet.HeaderSize));
        Packet.WriteHeader(packet, PacketKind.Cargo, _id, ++_number);
        // Comes last, once header and body are in place, and takes the same number that the header
        // carries.
        _seal!.Close(packet, _number);
        return packet;
    }

    public void SendAgain(byte[] packet) => Port.Send(_server, packet);
}
