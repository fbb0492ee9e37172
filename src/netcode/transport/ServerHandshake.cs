using System.Buffers.Binary;
using System.Net;

namespace Kovra.Netcode;

/// <summary>Answers those who say hello: first with a cookie, then, once they bring it back, with a welcome.</summary>
/// <param name="lastingKey">Signs every welcome, if there is one.</param>
sealed class ServerHandshake(IDatagramPort port, ServerKey? lastingKey, WaitingLinks waiting)
{
    // Making and signing keys takes half a millisecond; whoever gets no answer now asks again.
    private const int MostWelcomesAtOnce = 32;

    private readonly Cookies _cookies = new();
    private readonly MessageWriter _answer = new();
    private readonly Dictionary<UInt128, byte[]> _welcomes = [];
    private readonly Queue<(UInt128 Client, double At)> _welcomed = new();
    private int _welcomesLeft;

    public void BeginFrame(double now)
    {
        _welcomesLeft = MostWelcomesAtOnce;
        while (_welcomed.TryPeek(out var oldest) && now - oldest.At > Cookies.LongestFresh) _welcomes.Remove(_welcomed.Dequeue().Client);
    }

    /// <summary>False when the packet is no hello of ours.</summary>
    /// <param name="newId">For the link, if this becomes one.</param>
    /// <param name="seal">The keys of a new link.</param>
    public bool TryRead(ReadOnlySpan<byte> packet, SocketAddress from, uint newId, bool isFull, double now, out PacketSeal? seal)
    {
        seal = null;
        var hello = new MessageReader(packet);
        var kind = (PacketKind)hello.ReadByte();
        var version = hello.ReadRaw(Packet.Version.Length);
        var key = hello.ReadRaw(KeyExchange.PublicSize);
        var cookie = hello.ReadRaw(Cookies.Size);
        if (hello.Failed || kind != PacketKind.Hello || !version.SequenceEqual(Packet.Version)) return false;

        if (!_cookies.IsGood(cookie, from, key, now))
        {
            Span<byte> fresh = stackalloc byte[Cookies.Size];
            _cookies.Bake(fresh, from, key, now);
            Answer(PacketKind.Cookie, cookie, from, fresh);
        }
        // The same client again: our welcome got lost, or crossed a newer cookie. A second link would take a second place.
        else if (_welcomes.TryGetValue(_cookies.NameOf(from, key), out var welcome)) Answer(PacketKind.Welcome, cookie, from, welcome);
        else if (isFull) Answer(PacketKind.Refusal, cookie, from);
        else if (_welcomesLeft > 0 && waiting.HasRoomFor(from, now)) seal = Welcome(key, cookie, from, newId, now);
        return true;
    }

    private PacketSeal? Welcome(ReadOnlySpan<byte> key, ReadOnlySpan<byte> cookie, SocketAddress to, uint id, double now)
    {
        _welcomesLeft--;
        using var keys = new KeyExchange();
        if (keys.Agree(key, asServer: true) is not { } seal) return null;
        byte[] rest = [0, 0, 0, 0, .. keys.Public, .. lastingKey?.Sign(key, keys.Public) ?? []];
        BinaryPrimitives.WriteUInt32LittleEndian(rest, id);
        Answer(PacketKind.Welcome, cookie, to, rest);

        var client = _cookies.NameOf(to, key);
        _welcomes[client] = rest;
        _welcomed.Enqueue((client, now));
        return seal;
    }

    // Every answer repeats the cookie of the hello: by that the client knows that it comes from somebody who got the hello.
    private void Answer(PacketKind kind, ReadOnlySpan<byte> cookie, SocketAddress to, ReadOnlySpan<byte> rest = default)
    {
        _answer.Clear();
        _answer.WriteByte((byte)kind);
        _answer.WriteRaw(cookie);
        _answer.WriteRaw(rest);
        port.Send(to, _answer.Written);
    }
}
