/*
 * Repeats a hello from Flush until Read gets an answer that settles the attempt. A cookie answer
 * makes the next hello carry the server's cookie, and to that address alone; a welcome yields the
 * Link, whose seal comes from both sides' keys. Failure, once set, makes Read ignore whatever
 * follows. The caller has to drive both methods, stop when a link or a failure appears, and
 * dispose of this object, which owns the key pair.
 */
using System.Buffers.Binary;
using System.Net;
using System.Security.Cryptography;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The client's way to a link: says hello to every address that the server's name has, until one answers.</summary>
sealed class ClientHandshake : IDisposable
{
    /// <summary>
    /// Seconds. Nothing in this class counts them; ClientTransport gives up after so long unless
    /// its settings say otherwise.
    /// </summary>
    public const double LongestWait = 4;
    private const double SecondsBetween = 0.25;

    private readonly IDatagramPort _port;
    private readonly string _serverPublicKey;
    private readonly KeyExchange _keys = new();

    // Until the server gives a better one, something that nobody can guess.
    private readonly byte[] _cookie = RandomNumberGenerator.GetBytes(Cookies.Size);

    private readonly MessageWriter _hello = new();
    private SocketAddress[] _addresses;
    /// <summary>
    /// Negative infinity makes the first Flush send at once.
    /// </summary>
    private double _sentAt = double.NegativeInfinity;

    /// <param name="serverPublicKey">In base64; empty takes whoever answers for the server.</param>
    public ClientHandshake(IDatagramPort port, IEnumerable<IPEndPoint> addresses, string serverPublicKey)
    {
        _port = port;
        _serverPublicKey = serverPublicKey;
        _addresses = [.. addresses.Select(port.Reach)];
    }

    /// <summary>Why there will be no link.</summary>
    public DisconnectReason? Failure { get; private set; }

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
        // An answer has to repeat the cookie of the latest hello. Once one server address has
        // replaced it, late answers to the earlier hello no longer match and are dropped.
        if (answer.Failed || Failure != null || !cookie.SequenceEqual(_cookie)) return null;
        if (kind == PacketKind.Cookie && answer.Remaining == Cookies.Size)
        {
            answer.ReadRaw(Cookies.Size).CopyTo(_cookie);
            _addresses = [from.Copy()];
            // The next Flush answers with the new cookie at once instead of waiting out the rest
            // of SecondsBetween.
            _sentAt = double.NegativeInfinity;
            return null;
        }
        if (kind == PacketKind.Refusal) Failure = DisconnectReason.Full;
        if (kind != PacketKind.Welcome) return null;

        var id = answer.ReadRaw(4);
        var key = answer.ReadRaw(KeyExchange.PublicSize);
        if (answer.Failed) return null;
        // The signature is all that remains of the packet, and is empty if the server sent none.
        if (!IsTrusted(key, signature: answer.ReadRaw(answer.Remaining)))
        {
            Failure = DisconnectReason.NotTrusted;
            return null;
        }
        // If no seal can be agreed on, there is neither link nor failure, and the hellos go on.
        return _keys.Agree(key, asServer: false) is { } seal
            ? new Link(BinaryPrimitives.ReadUInt32LittleEndian(id), seal, from.Copy(), handle, now)
            : null;
    }

    public void Dispose() => _keys.Dispose();

    private bool IsTrusted(ReadOnlySpan<byte> key, ReadOnlySpan<byte> signature)
    {
        if (_serverPublicKey == "") return true;
        using var expected = ServerKey.ParsePublic(_serverPublicKey);
        // The signature has to cover our public key as well as the server's, so one made for
        // another client's key does not pass here.
        if (expected?.Verify(_keys.Public, key, signature) == true) return true;
        var trouble = expected == null ? "KOVRA_SERVER_PUBLIC_KEY is no public P-256 key in base64"
            : signature.IsEmpty ? "it has no key, and KOVRA_SERVER_PUBLIC_KEY asks for one"
            : "its key is not the one in KOVRA_SERVER_PUBLIC_KEY";
        Log.Warning($"The server is not trusted, and nothing was sent to it: {trouble}.");
        return false;
    }
}
