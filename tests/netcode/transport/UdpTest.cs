/*
 * Runs server and client transports over real UDP sockets within one process. Each test starts the
 * server on port 0, so that the system picks a free one, and hands server.Port to the clients. The
 * loops in Patience.Until then call Flush and Receive on both ends, round after round, until the
 * awaited state is reached. The event handlers must be in place before those loops begin, because
 * they gather what the conditions look at.
 */
using System.Net;
using System.Net.Sockets;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

/// <summary>Real sockets on this machine, in real time.</summary>
public sealed class UdpTest
{
    [Theory]
    [InlineData("127.0.0.1", "127.0.0.1", true)]
    [InlineData("127.0.0.1", "localhost", false)]
    [InlineData("::1", "::1", true)]
    [InlineData("::", "127.0.0.1", false)]
    public void Messages_of_all_lengths_cross_real_sockets(string listening, string called, bool useKernel)
    {
        // Only IPv6 addresses contain a colon, so a machine without IPv6 skips the rows listening
        // on "::1" and "::" and still runs the others.
        Assert.SkipUnless(Socket.OSSupportsIPv6 || !listening.Contains(':'), "This machine has no IPv6.");
        OpenPort open = (address, port) => new UdpPort(address, port, useKernel);
        using var server = new ServerTransport(open, TimeProvider.System) { BindAddress = IPAddress.Parse(listening) };
        using var client = new ClientTransport(open, TimeProvider.System);
        var longMessage = new byte[200_000];
        // The fixed seed gives the same bytes in each run, and their irregular pattern makes a
        // misplaced piece show up in the final comparison.
        new Random(4).NextBytes(longMessage);
        var (echoes, last) = (0, Array.Empty<byte>());
        server.Connected += number => server.TryAdmit(number);
        server.MessageReceived += (number, message, channel) => server.Send(number, message, channel);
        client.MessageReceived += (message, _) =>
        {
            echoes++;
            last = message.ToArray();
        };
        client.Connected += () =>
        {
            // These are 50 messages of 20 to 1000 bytes. The long one after them exceeds what a
            // single UDP datagram can hold, so it has to travel in pieces.
            for (var i = 1; i <= 50; i++) client.Send(new byte[i * 20], Channel.Unreliable);
            client.Send(longMessage, Channel.Reliable);
        };

        server.Start(0, 10);
        client.Connect(called, server.Port);
        Patience.Until(() => last.Length == longMessage.Length, () =>
        {
            client.Flush();
            server.Receive();
            server.Flush();
            client.Receive();
        }, "the long message has come back", () => $"{echoes} messages have, the last one with {last.Length} bytes.");
        Assert.Equal(longMessage, last);
        // The upper end is the 50 short messages plus the long one.
        Assert.InRange(echoes, 40, 51); // Unreliable ones may get lost, but hardly here.
    }

    [Fact]
    public void A_crowd_is_served_by_several_threads_and_everyone_gets_everything_in_order()
    {
        using var server = new ServerTransport { BindAddress = IPAddress.Loopback };
        server.Start(0, 250);
        // Holds for each client the number it expects next. A gap or a swap stops that client's
        // count for good, so the loop would never see 50.
        var next = new byte[250];
        // A busy machine is late to answer the last of so many, who would give up after four seconds.
        var patient = new LaunchSettings { NetConnectTimeout = (float)Patience.Limit.TotalSeconds };
        var clients = next.Select(_ => new ClientTransport(patient)).ToArray();
        for (var i = 0; i < clients.Length; i++)
        {
            // A lambda shares the loop's own variable, which ends at 250, so each handler needs
            // its own copy to index next.
            var number = i;
            clients[i].MessageReceived += (message, _) => { if (message[0] == next[number]) next[number]++; };
            clients[i].Connect("127.0.0.1", server.Port);
        }
        var connected = new List<int>();
        server.Connected += connected.Add;
        byte tick = 0;
        Patience.Until(() => next.Min() == 50, () =>
        {
            foreach (var client in clients)
            {
                client.Flush();
                client.Receive();
            }
            server.Receive();
            // Sending waits until everybody is connected, so that nobody misses number 0. One
            // number goes out per round, 0 to 49, which leaves next at 50.
            if (connected.Count == clients.Length && tick < 50)
            {
                var message = new byte[2000];
                message[0] = tick++;
                foreach (var connection in connected) server.Send(connection, message, Channel.Reliable);
            }
            server.Flush();
        }, "everyone has got 50 messages", () => $"{connected.Count} connected, the last got {next.Min()}.");
        foreach (var client in clients) client.Dispose();
    }

    [Fact]
    public void A_port_that_is_taken_is_named()
    {
        using var first = new ServerTransport { BindAddress = IPAddress.Loopback };
        first.Start(0, 1);
        using var second = new ServerTransport { BindAddress = IPAddress.Loopback };
        Assert.Contains($"UDP port {first.Port}", Assert.Throws<IOException>(() => second.Start(first.Port, 1)).Message);
    }
}
