/*
 * Sends a real server what a hostile or broken client could send, and checks what the server tells
 * its owner, what it logs and what it answers. Raw clients build the packets, and the
 * constructor's handlers write connections, messages and endings into one list, so a test compares
 * their order as well. Nothing arrives until the network is stepped, so packets sent before a step
 * are handled together. Connections are numbered from 1 in the order in which they are made.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

public sealed class HostilePacketsTest : IDisposable
{
    private readonly TestNetwork _network = new();
    private readonly ServerTransport _server;
    private readonly List<string> _seen = [];
    private readonly List<string> _log = [];

    public HostilePacketsTest()
    {
        _server = _network.Server();
        _server.Connected += number => _seen.Add($"{number} connected");
        _server.MessageReceived += (number, message, _) => _seen.Add($"{number} sent {Convert.ToHexString(message)}");
        _server.Disconnected += (number, reason) => _seen.Add($"{number} {reason}");
        // The event is static and outlives the test, so Dispose must take the handler off again,
        // or later log lines would still land in this instance.
        Log.Written += Note;
    }

    public void Dispose()
    {
        Log.Written -= Note;
        _network.Dispose();
    }

    /// <summary>
    /// A body begins with the length of its report, then come messages, each behind its own length;
    /// a length of 0 introduces a piece of the reliable stream. So "00 05 AABB" has no report and
    /// promises five bytes where two follow.
    /// </summary>
    [Theory]
    [InlineData("06 0F000000 00 01", "a report about packets that were never sent")]
    [InlineData("06 0100", "a report that is cut off")]
    [InlineData("00 05 AABB", "a message that is cut off")]
    [InlineData("00 FFFFFFFFFFFFFFFFFF", "a message of impossible length")]
    [InlineData("00 00 0100 00000000 00", "a reliable message without content")]
    [InlineData("00 00 0500 00000000 FBFFFFFF7F", "a reliable message of impossible length")]
    [InlineData("00 00 0100 00000010 AA", "a piece from far ahead")]
    [InlineData("00 00 0100 00000080 AA", "a piece from before the beginning")]
    [InlineData("00 00 FF00 00000000 AA", "a piece that is cut off")]
    public void Nonsense_under_a_good_seal_ends_that_connection_with_one_line(string body, string what)
    {
        var good = new RawClient(_network);
        good.Connect();
        var bad = new RawClient(_network);
        bad.Connect();
        _network.Step();
        // Drops the two lines about connecting, so that only what the nonsense causes is compared.
        _seen.Clear();

        bad.Send(Convert.FromHexString(body.Replace(" ", "")));
        // This message is well formed but comes after the nonsense, so EE must not show up. The
        // other client's message must, and it is listed before the ending although it was sent
        // later.
        bad.Send([0, 1, 0xEE]);
        good.Send([0, 1, 0xAA]);
        _network.Step();
        Assert.True(_seen.SequenceEqual(["1 sent AA", "2 BadData"]), $"After {what}: {string.Join(", ", _seen)}");
        Assert.Contains("Connection 2", Assert.Single(_log));
    }

    [Fact]
    public void Packets_that_were_changed_repeated_or_made_up_are_dropped_and_counted()
    {
        var client = new RawClient(_network);
        client.Connect();
        var packet = client.Send([0, 1, 0xAA]);
        client.SendAgain(packet);
        for (var place = 0; place < packet.Length; place++)
        {
            var changed = packet.ToArray();
            changed[place] ^= 1;
            // The two flips use different bits, so at place 7 they do not cancel each other out.
            changed[7] ^= 2; // The number, or the server would not even look at it.
            client.SendAgain(changed);
        }
        client.SendAgain([]);
        client.SendAgain([1, 2, 3]);
        client.Send([0, 1, 0xBB]);
        _network.Step();
        Assert.Equal(["1 connected", "1 sent AA", "1 sent BB"], _seen);
        // Counted are the repeated packet, one changed copy for each byte, and the three stray
        // bytes. The empty packet is not: the network in memory cuts what it is given into
        // packets, and nothing yields none.
        Assert.Equal(packet.Length + 2, _server.PacketsRefused);
        Assert.Empty(_log);
    }

    [Fact]
    public void An_old_or_repeated_packet_from_elsewhere_does_not_draw_the_answers_there()
    {
        var client = new RawClient(_network);
        client.Connect();
        // Sealed first but held back, so it is genuine and still unseen when it arrives, yet has a
        // lower number than the newest. Neither it nor the repeat may move the connection to the
        // thief's address.
        var overtaken = client.Seal([0]);
        var newest = client.Send([0]);
        var thief = new RawClient(_network);
        thief.SendAgain(overtaken);
        thief.SendAgain(newest);
        // Two seconds are a hundred frames, time enough for the server to answer somewhere.
        _network.Step(2);
        Assert.False(thief.Port.TryReceive(out _));
    }

    [Fact]
    public void Who_cannot_be_reached_at_its_address_gets_no_connection()
    {
        var liar = new RawClient(_network);
        var victim = new RawClient(_network);
        victim.SendHello(new byte[Cookies.Size]);
        _network.Step();
        Assert.True(victim.Port.TryReceive(out var cookie));
        // The cookie is a real one, but was given to another address. The liar gets a cookie in
        // return and no welcome.
        liar.SendHello(RawClient.CookieIn(cookie));
        _network.Step();
        Assert.True(liar.Port.TryReceive(out var answer));
        Assert.Equal(PacketKind.Cookie, (PacketKind)answer[0]);
        Assert.True(answer.Length < 1 + 4 + KeyExchange.PublicSize,
            "An answer longer than the question would help those who flood others.");
    }

    [Theory]
    [InlineData(0x00)]
    [InlineData(0xFF)]
    [InlineData(0x42)]
    public void A_key_that_is_none_gets_no_connection(byte filling)
    {
        var key = Enumerable.Repeat(filling, KeyExchange.PublicSize).ToArray();
        var client = new RawClient(_network);
        client.SendHello(new byte[Cookies.Size], key);
        _network.Step();
        // The first hello is answered whatever its key is; only the second, with a good cookie,
        // brings the key into play and then meets silence.
        Assert.True(client.Port.TryReceive(out var cookie));
        client.SendHello(RawClient.CookieIn(cookie), key);
        _network.Step();
        Assert.False(client.Port.TryReceive(out _));
        Assert.Empty(_log);
    }

    [Fact]
    public void Who_talks_but_takes_nothing_of_what_waits_is_given_up()
    {
        var client = new RawClient(_network);
        client.Connect();
        _network.Step();
        _seen.Clear();
        _server.Send(1, "hello"u8, Channel.Reliable);
        for (var second = 0; second < 80; second++)
        {
            // An empty report confirms nothing, so the reliable message stays waiting although the
            // client is heard every second. That is why the end is TooSlow.
            client.Send([0]);
            _network.Step(1);
            // A client that loads a room may keep the server waiting for a minute.
            if (second == 65) Assert.Empty(_seen);
        }
        Assert.Equal(["1 TooSlow"], _seen);
    }

    [Fact]
    public void A_handler_that_fails_costs_only_its_message()
    {
        // Runs after the constructor's handler, which is why AA is noted before the exception. BB
        // travels in the same packet and must still be delivered.
        _server.MessageReceived += (_, message, _) => { if (message[0] == 0xAA) throw new InvalidOperationException("On purpose."); };
        var client = new RawClient(_network);
        client.Connect();
        client.Send([0, 1, 0xAA, 1, 0xBB]);
        _network.Step();
        Assert.Equal(["1 connected", "1 sent AA", "1 sent BB"], _seen);
        Assert.Contains("On purpose.", Assert.Single(_log));
    }

    private void Note(LogLevel level, string text) => _log.Add(text);
}
