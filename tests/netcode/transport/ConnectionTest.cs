/*
 * Tests how connections begin, end and survive between the server and client transports on a
 * simulated network. The helpers Server and Client subscribe to the events of both ends and write
 * them as short texts into one list, so a test can compare what happened and in which order across
 * the ends. Time passes when the network is stepped. Connection numbers start at 1 in each test,
 * since each has its own network and server. One test speaks raw packets instead, to reach the
 * handshake itself.
 */
using System.Text;
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

public sealed class ConnectionTest : IDisposable
{
    private readonly TestNetwork _network = new();
    /// <summary>
    /// Shared by both ends; a test that clears it drops what happened while connecting.
    /// </summary>
    private readonly List<string> _seen = [];

    public void Dispose() => _network.Dispose();

    [Fact]
    public void Both_ends_connect_talk_and_part()
    {
        var server = Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        client.Send("hello"u8, Channel.Reliable);
        server.Send(1, "welcome"u8, Channel.Unreliable);
        _network.Step(0.2);
        client.Disconnect();
        _network.Step(0.2);
        // The list also fixes the order across the ends: who leaves says ClosedByUs, the other one
        // ClosedByPeer.
        Assert.Equal(["mina connected", "1 connected", "mina got welcome", "1 sent hello", "mina ClosedByUs", "1 ClosedByPeer"], _seen);
    }

    [Fact]
    public void Who_leaves_over_a_slow_line_is_gone_for_the_server_at_once()
    {
        _network.Conditions = new(0, TimeSpan.FromMilliseconds(100));
        Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        _network.Step(1);
        client.Disconnect();
        // The line delays by 0.1 seconds, so within 0.2 the server must have heard the farewell
        // and can't have waited for a timeout.
        _network.Step(0.2);
        Assert.Equal(["mina connected", "1 connected", "mina ClosedByUs", "1 ClosedByPeer"], _seen);
    }

    [Fact]
    public void The_last_word_before_leaving_arrives_also_where_words_share_packets()
    {
        // A narrow line, on which the 70 bytes of each step amount to 3,500 bytes a second before
        // overhead.
        _network.BytesPerSecond = 8_000;
        Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        // One step in fifty is lost, so the sender also has losses to reckon with.
        for (var said = 1; said <= 1000; said++) Speak(isLost: said % 50 == 0);
        // What comes next would wait for one more word.
        for (var sent = client.Quality.BytesSent; client.Quality.BytesSent == sent;) Speak();
        // The loop above stopped just when bytes had left, so this word would be held back to
        // share a packet. Disconnect must send it along before the farewell.
        client.Send("goodbye"u8, Channel.Reliable);
        client.Disconnect();
        _network.Step(0.5);
        Assert.Equal(["1 sent goodbye", "1 ClosedByPeer"], _seen.TakeLast(2));

        void Speak(bool isLost = false)
        {
            client.Send(new byte[70], Channel.Reliable);
            _network.IsCut = isLost;
            _network.Step();
            _network.IsCut = false;
        }
    }

    [Fact]
    public void After_the_end_nothing_more_is_heard_from_a_connection()
    {
        var server = Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        _seen.Clear();
        // Each end hangs up from within its own handler, on the first message it hears. The three
        // messages behind it may already be there and must still not be reported.
        server.MessageReceived += (number, _, _) => server.Disconnect(number);
        client.MessageReceived += (_, _) => client.Disconnect();
        foreach (var channel in new[] { Channel.Reliable, Channel.Unreliable, Channel.Reliable, Channel.Unreliable })
        {
            server.Send(1, "notice"u8, channel);
            client.Send("question"u8, channel);
        }
        _network.Step(0.2);
        Assert.Equal(["mina got notice", "mina ClosedByUs", "1 sent question", "1 ClosedByUs"], _seen);
    }

    [Fact]
    public void Who_is_sent_away_still_learns_why()
    {
        _network.Conditions = new(0.2, TimeSpan.FromMilliseconds(40));
        var server = Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        _network.Until(() => _seen.Contains("1 connected"), 3, "both ends were connected");
        _seen.Clear();
        // A fifth of the packets is lost, so both this message and the end of the connection have
        // to survive a loss.
        server.Send(1, "wrong ticket"u8, Channel.Reliable);
        server.Disconnect(1);
        // Sent after the end on this side, so it must not show up at the client.
        server.Send(1, "nobody gets this"u8, Channel.Reliable);
        _network.Step(2);
        // The server reports the end at once, while the client first gets the message and then
        // learns that it was closed.
        Assert.Equal(["1 ClosedByUs", "mina got wrong ticket", "mina ClosedByPeer"], _seen);
    }

    [Fact]
    public void A_dead_link_is_noticed_by_both_ends_and_can_be_made_again()
    {
        Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        // Thirty quiet seconds without a message from the test must not count as a dead link.
        _network.Step(30);
        Assert.Equal(2, _seen.Count);
        _network.IsCut = true;
        _network.Step(4);
        Assert.Equal(2, _seen.Count);
        // Now 6.2 seconds have passed since the cut. The link has to outlive 4 seconds of silence
        // and be given up by this point.
        _network.Step(2.2);
        // Which end notices first is left open, so the two are sorted.
        Assert.Equal(["1 NothingHeard", "mina NothingHeard"], _seen.Skip(2).Order());
        _network.IsCut = false;
        client.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        // The client connects again with the same transport, and the server gives it the next
        // number instead of using 1 again.
        Assert.Equal(["mina connected", "2 connected"], _seen.Skip(4));
    }

    [Fact]
    public void Who_hears_nothing_more_but_is_heard_gives_up_the_place_as_well()
    {
        Server();
        Client("mina").Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        // Chokes the way to the client, while the client's own packets still get through.
        _network.NarrowLastPort(0);
        _network.Until(() => _seen.Count > 2, 7, "somebody gave up");
        // The server has been hearing the client all along, so its own silence limit can't explain
        // its report 0.04 seconds later. It learns of the end from the client.
        _network.Step(0.04);
        Assert.Equal(["mina NothingHeard", "1 NothingHeard"], _seen.Skip(2));
    }

    [Fact]
    public void Who_loads_a_room_for_long_keeps_the_connection_but_who_hangs_loses_it()
    {
        var server = Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        foreach (var busy in new IDisposable[] { client, server })
        {
            _network.Busy = busy;
            // Twenty seconds are far more than the silence that ends a dead link, so a busy end
            // has to be told from a lost one.
            _network.Step(20);
            _network.Busy = null;
            _network.Step(10);
            Assert.Equal(2, _seen.Count);
        }
        _network.Busy = client;
        _network.Step(70);
        // After 70 seconds the server gives up the hanging client. The client is still busy and
        // has reported nothing itself.
        Assert.Equal(["1 NothingHeard"], _seen.Skip(2));
    }

    [Fact]
    public void Nobody_home_is_an_answer_within_five_seconds()
    {
        // No server is made in this test, so nothing answers.
        Client("mina").Connect("127.0.0.1", 7777);
        _network.Step(4.9);
        Assert.Equal(["mina Unreachable"], _seen);
    }

    /// <summary>
    /// The number of steps decides how far the handshake has come when the stall begins.
    /// </summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    public void Who_stalls_while_connecting_does_not_blame_the_server(int framesBefore)
    {
        Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        for (var i = 0; i < framesBefore; i++) _network.Step();
        _network.Busy = client;
        // Six seconds are more than the five within which a missing server is reported. The
        // client's own pause must not be counted as the server's silence.
        _network.Step(6);
        _network.Busy = null;
        _network.Step(0.5);
        Assert.Equal(["mina connected", "1 connected"], _seen);
    }

    [Fact]
    public void Who_got_two_cookies_takes_one_place_all_the_same()
    {
        Server(mostConnections: 1);
        var client = new RawClient(_network);
        // Empties the port first, so that what it returns answers this hello and no earlier one.
        // The bytes are copied out of the received span.
        byte[] AnswerTo(byte[] cookie)
        {
            while (client.Port.TryReceive(out _)) { }
            client.SendHello(cookie);
            _network.Step();
            Assert.True(client.Port.TryReceive(out var answer));
            return answer.ToArray();
        }
        var former = RawClient.CookieIn(AnswerTo(new byte[Cookies.Size]));
        // Ten seconds later the server hands out another cookie, while the former one still has to
        // be accepted below.
        _network.Step(10);
        var newer = RawClient.CookieIn(AnswerTo(new byte[Cookies.Size]));
        Assert.NotEqual(former, newer);

        var welcome = AnswerTo(former);
        // After the kind and the cookie, the second welcome must repeat the first byte for byte.
        // So the newer cookie leads to the same place, although the server has just one, and is
        // not turned away as full.
        Assert.Equal([(byte)PacketKind.Welcome, .. newer, .. welcome[(1 + Cookies.Size)..]], AnswerTo(newer));
    }

    [Fact]
    public void A_full_server_says_so_and_takes_the_next_when_one_leaves()
    {
        Server(mostConnections: 1);
        var first = Client("mina");
        first.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        var second = Client("jonas");
        second.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        Assert.Equal("jonas Full", _seen[^1]);
        first.Disconnect();
        // A single step is enough for the farewell to free the place.
        _network.Step();
        second.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        // The number is 2, so the attempt that was refused has used up none.
        Assert.Equal("2 connected", _seen[^1]);
    }

    [Fact]
    public void A_client_whose_address_changes_goes_on_at_once()
    {
        var server = Server();
        var client = Client("mina");
        client.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        _seen.Clear();
        foreach (var port in (int[])[40_001, 40_002])
        {
            _network.RenumberLastPort(port);
            // The client has to speak first from its new port: that is how the server learns where
            // to send its hello.
            client.Send("here"u8, Channel.Unreliable);
            _network.Step(0.04);
            server.Send(1, "hello"u8, Channel.Unreliable);
            // Long enough for a connection lost by the change to be reported as silent, as in the
            // dead link test.
            _network.Step(6);
        }
        // Nothing about connecting or ending is in the list, so the connection went on as number 1
        // both times.
        Assert.Equal(["1 sent here", "mina got hello", "1 sent here", "mina got hello"], _seen);
    }

    [Fact]
    public void A_stopped_server_tells_its_clients()
    {
        var server = Server();
        Client("mina").Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        server.Stop();
        _network.Step();
        // Stopping ends the connection on the server's side with an event of its own, and the
        // client hears of it within one step.
        Assert.Equal(["1 ClosedByUs", "mina ClosedByPeer"], _seen.Skip(2));
    }

    /// <summary>
    /// Writes the server's events with the connection's number in front, as in "1 sent hello" or "1
    /// ClosedByPeer".
    /// </summary>
    private ServerTransport Server(int mostConnections = 100)
    {
        var server = _network.Server(mostConnections);
        server.Connected += number => _seen.Add($"{number} connected");
        server.MessageReceived += (number, message, _) => _seen.Add($"{number} sent {Encoding.UTF8.GetString(message)}");
        server.Disconnected += (number, reason) => _seen.Add($"{number} {reason}");
        return server;
    }

    /// <summary>
    /// Writes the client's events under the given name. The handlers are attached before the test
    /// calls Connect, so the first event is caught.
    /// </summary>
    private ClientTransport Client(string name)
    {
        var client = _network.Client();
        client.Connected += () => _seen.Add($"{name} connected");
        client.MessageReceived += (message, _) => _seen.Add($"{name} got {Encoding.UTF8.GetString(message)}");
        client.Disconnected += reason => _seen.Add($"{name} {reason}");
        return client;
    }
}
