/*
 * Tests the reliable and unreliable channels over a simulated network that loses, delays, reorders
 * or throttles packets. Connect makes one server and one client on that network and returns when
 * the server has seen the client, whose number is then 1. Time passes just when a test steps the
 * network. Say sends a single word in a step of its own and can lose that step's packets, which
 * lets a test choose exactly which word is hit.
 */
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

public sealed class BadLinkTest : IDisposable
{
    private readonly TestNetwork _network = new();

    public void Dispose() => _network.Dispose();

    [Theory]
    [InlineData(0, 0, 0)]
    [InlineData(0.02, 30, 20)]
    [InlineData(0.2, 150, 50)]
    public void Reliable_messages_of_all_lengths_come_once_and_in_order(double loss, int delay, int jitter)
    {
        _network.Conditions = new(loss, TimeSpan.FromMilliseconds(delay), TimeSpan.FromMilliseconds(jitter));
        var (server, client) = Connect();
        // A fixed seed, so that lengths and contents are the same in each run.
        var random = new Random(2);
        var sent = new Queue<byte[]>();
        var arrived = 0;
        client.MessageReceived += (message, _) =>
        {
            // Comparing with the head of the queue checks content, order and number at once: a
            // message that is missing, repeated or early meets the wrong entry or an empty queue.
            Assert.Equal(sent.Dequeue(), message);
            arrived++;
        };
        for (var second = 0; second < 60; second++)
        {
            for (var i = 0; i < 20; i++)
            {
                // About one message in ten may have up to 5,000 bytes, and the first of a second
                // has a one in ten chance of up to 100,000. The others have 1 to 100 bytes, so
                // short ones follow long ones that take many packets.
                var longest = random.Next(10) switch { 0 => 5000, 1 when i == 0 => 100_000, _ => 100 };
                var message = new byte[random.Next(longest) + 1];
                random.NextBytes(message);
                sent.Enqueue(message);
                server.Send(1, message, Channel.Reliable);
                _network.Step(0.04);
            }
        }
        // Sixty rounds of twenty messages make the 1,200.
        _network.Until(() => arrived == 1200, 30, "all had arrived");
        // One more second lets a late duplicate show itself and the last confirmations come back,
        // so that nothing is left waiting.
        _network.Step(1);
        Assert.Equal(0, server.QualityOf(1).BytesWaiting);
    }

    [Fact]
    public void A_slow_link_gets_fewer_ticks_but_whole_and_fresh_ones()
    {
        _network.BytesPerSecond = 150_000;
        var (server, client) = Connect();
        var latest = new byte[300]; // For each of 300 people, the tick of the last pose that came.
        var tick = 0;
        var poses = 0;
        var oldest = 0;
        var words = 0;
        client.MessageReceived += (message, channel) =>
        {
            if (channel == Channel.Reliable) words++;
            else
            {
                poses++;
                // The first two bytes are the person, high byte first: person 299 is sent as 1 and
                // 43, and 1 * 256 + 43 is 299 again.
                latest[message[0] << 8 | message[1]] = message[2];
                // Only the low byte of the tick travels, so the age is taken modulo 256. At tick
                // 258 a pose from tick 257 carries 1; 258 - 1 is 257, which as a byte is 1.
                oldest = Math.Max(oldest, (byte)(tick - message[2]));
            }
        };
        var pose = new byte[40];
        var word = new byte[100];
        // The handler reads tick as well, so it is declared outside the loop. The 1,000 steps are
        // the 20 seconds in the sums below.
        for (; tick < 250 * 4; tick++)
        {
            for (var person = 0; person < latest.Length; person++)
            {
                (pose[0], pose[1], pose[2]) = ((byte)(person >> 8), (byte)person, (byte)tick);
                // 300 poses of 40 bytes are 12,000 bytes a tick or 600,000 a second, four times
                // what the link carries. Most poses have to be dropped.
                server.Send(1, pose, Channel.Unreliable);
            }
            server.Send(1, word, Channel.Reliable);
            _network.Step();
        }
        // Reliable words must come through in spite of the crush; up to twenty may still be on
        // their way.
        Assert.InRange(words, tick - 20, tick);
        // Counts 41 bytes for a pose of 40. Poses must fill at least 60 percent of the link, and
        // can't exceed it.
        Assert.InRange(poses * 41, 0.6 * 20 * 150_000, 20 * 150_000);
        Assert.InRange(oldest, 1, 30);
        // Nobody is starved: for each person the last pose that came is at most 30 ticks old.
        Assert.All(latest, last => Assert.InRange((byte)(tick - last), 0, 30));
    }

    [Fact]
    public void On_a_line_that_loses_packets_the_last_word_before_a_silence_is_said_twice()
    {
        var (server, client) = Connect();
        var words = 0;
        client.MessageReceived += (_, _) => words++;
        Say(server, isLost: false);
        // Losing the middle word shows the server that this line loses packets, which the second
        // half of the test builds on.
        Say(server, isLost: true);
        Say(server, isLost: false);
        _network.Step(1);
        Assert.Equal(3, words);

        Say(server, isLost: true);
        // No further word follows to reveal the loss, so within 0.06 seconds the sender must have
        // repeated the word by itself.
        _network.Step(0.06);
        Assert.Equal(4, words);
    }

    [Fact]
    public void Where_every_fifth_packet_is_lost_a_word_is_rarely_late()
    {
        _network.Conditions = new(0.2, TimeSpan.FromMilliseconds(30));
        var (server, client) = Connect();
        var (said, heard, late) = (0, 0, 0);
        client.MessageReceived += (_, _) =>
        {
            // Compares how many were said with how many came before this one. With 30 said and 20
            // heard earlier the gap is 10, which is over 8 and counts as late.
            if (said - heard++ > 8) late++;
        };
        // 30,000 words, one a step; with a fifth of the packets lost, 100 late ones are the limit.
        for (; said < 50 * 600; said++) Say(server, isLost: false);
        Assert.InRange(late, 0, 100);
    }

    [Fact]
    public void Already_the_first_words_leave_twice_where_one_got_lost()
    {
        var (server, client) = Connect();
        var (heard, late) = (0, 0);
        client.MessageReceived += (_, _) => heard++;
        for (var said = 1; said <= 100; said++)
        {
            var isLost = said % 10 == 0;
            Say(server, isLost);
            // Word 30 is lost, for example, so when word 31 has been said, both must have come, or
            // it counts as late. The first twenty words are left for the sender to notice the
            // losses.
            if (said > 20 && !isLost && heard < said) late++;
        }
        Assert.Equal(0, late);
    }

    [Fact]
    public void Packets_that_are_only_overtaken_do_not_count_as_lost()
    {
        // The jitter is several times the step between two words, so later packets often overtake
        // earlier ones while none is lost.
        _network.Conditions = new(0, TimeSpan.FromMilliseconds(50), Jitter: TimeSpan.FromMilliseconds(150));
        var (server, _) = Connect();
        for (var i = 0; i < 500; i++) Say(server, isLost: false);
        Assert.InRange(server.QualityOf(1).LossShare, 0, 0.05f);
    }

    [Fact]
    public void A_big_transfer_is_not_repeated_for_a_few_losses()
    {
        _network.Conditions = new(0.03, TimeSpan.FromMilliseconds(30));
        var (server, client) = Connect();
        const int Length = 1_000_000;
        var hasCome = false;
        client.MessageReceived += (message, _) => hasCome = message.Length == Length;
        // These words let the server experience the loss first, as repeating small words is what
        // such a line calls for. The byte count is read after them.
        for (var i = 0; i < 100; i++) Say(server, isLost: false);
        var before = server.QualityOf(1).BytesSent;
        server.Send(1, new byte[Length], Channel.Reliable);
        _network.Until(() => hasCome, 10, "the transfer had arrived");
        // With three percent lost, the repeats and all overhead together may add a tenth at most,
        // so the transfer can't have been sent twice.
        Assert.InRange(server.QualityOf(1).BytesSent - before, Length, Length * 1.1);
    }

    private void Say(ServerTransport server, bool isLost)
    {
        server.Send(1, new byte[70], Channel.Reliable);
        // The cut lasts for this one step, so it hits what is sent now and not the words around
        // it.
        _network.IsCut = isLost;
        _network.Step();
        _network.IsCut = false;
    }

    private (ServerTransport, ClientTransport) Connect()
    {
        var server = _network.Server();
        var client = _network.Client();
        var connected = false;
        // Subscribed before connecting, so that the event cannot be missed.
        server.Connected += _ => connected = true;
        client.Connect("127.0.0.1", 7777);
        _network.Until(() => connected, 4, "they were connected");
        return (server, client);
    }
}
