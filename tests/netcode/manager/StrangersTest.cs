/*
 * Checks what the server bears from connections that have not been let in: how many may wait, who
 * gives way, how much they may send and what happens when the room is full. Some tests use the
 * bare server transport and collect the ends of connections in _ended; the others run a whole room
 * whose guests pass through KnockAuthenticator. The strangers are plain transport clients that
 * connect and never knock. Both kinds share the simulated network, which has to exist before a
 * server or room is made on it.
 */
using System.Net;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Manager;

/// <summary>Connections that never say who they are.</summary>
public sealed class StrangersTest : IDisposable
{
    private readonly TestNetwork _network = new();
    private readonly List<string> _ended = [];

    public void Dispose() => _network.Dispose();

    [Theory]
    [InlineData(200)]
    [InlineData(600)]
    public void However_many_stay_silent_a_guest_enters_at_the_first_try(int strangers)
    {
        using var room = RoomFor(2);
        // These connect at the level of the transport and send no message, so no authenticator
        // ever hears from them.
        for (var i = 0; i < strangers; i++) _network.Client().Connect("127.0.0.1", 7777);
        room.Seconds(6);
        // The count depends on WaitingLinks.Most and not on the two places of the room: those who
        // wait take no place from a guest.
        Assert.Equal(Math.Min(strangers, WaitingLinks.Most), room.Server.Do(() => NetworkServer.Connections.Count));

        var guest = room.Join();
        room.Seconds(1);
        Assert.NotNull(guest.Player);
        // An exact list: a failed first attempt would have left a "disconnected" in it.
        Assert.Equal(["client started", "connected"], guest.Manager.Notices);
    }

    [Fact]
    public void Who_opens_ever_new_connections_pushes_out_only_their_own()
    {
        var server = Server();
        _network.Client().Connect("127.0.0.1", 7777);
        // Lets the first client connect before the crowd comes, so that it is number 1.
        _network.Step(2);
        // Twice as many as may wait, from one other address, so some have to give way.
        for (var i = 0; i < 2 * WaitingLinks.Most; i++) _network.Client(address: IPAddress.Parse("127.0.0.9")).Connect("127.0.0.1", 7777);
        _network.Step(3);
        Assert.Contains(_ended, static end => end.EndsWith("Displaced", StringComparison.Ordinal));
        // Number 1 came first and from elsewhere. That it can still be admitted shows that it was
        // not the one displaced.
        Assert.True(server.TryAdmit(1));
    }

    /// <summary>
    /// Once a single message of the greatest length, then many small ones, 100 × 100 = 10,000
    /// bytes, on either channel: the sum counts as well as the size.
    /// </summary>
    [Theory]
    [InlineData(Channel.Reliable, MessageLimits.LongestReliable, 1)]
    [InlineData(Channel.Reliable, 100, 100)]
    [InlineData(Channel.Unreliable, 100, 100)]
    public void A_stranger_may_send_only_a_few_kilobytes(Channel channel, int size, int count)
    {
        Server();
        var client = _network.Client();
        client.Connect("127.0.0.1", 7777);
        _network.Step(0.2);
        for (var i = 0; i < count; i++) client.Send(new byte[size], channel);
        _network.Step(0.04);
        // One entry, however many messages were sent: the connection ends once.
        Assert.Equal(["1 BadData"], _ended);
    }

    [Fact]
    public void Of_two_who_wait_for_the_last_place_one_is_told_that_the_room_is_full()
    {
        using var room = RoomFor(1);
        var reasons = new List<DisconnectReason>();
        room.Join();
        var second = room.Join();
        // Subscribed before time moves on, or the refusal could be missed. Both guests have joined
        // by now and neither has been let in.
        second.Manager.Failed += reasons.Add;
        room.Seconds(1);
        Assert.Equal([DisconnectReason.Full], reasons);
        Assert.NotNull(room.Clients[0].Player);
        Assert.Single(room.Server.Do(() => NetworkServer.Connections));
    }

    private ServerTransport Server()
    {
        // Does not admit by itself: connections stay waiting until TryAdmit is called for their
        // number.
        var server = _network.Server(admits: false);
        server.Disconnected += (number, reason) => _ended.Add($"{number} {reason}");
        return server;
    }

    private TestPeers RoomFor(int people) => KnockAuthenticator.RoomFor(people, _network);
}

/// <summary>Lets everybody in who knocks, and takes their word for who they are.</summary>
public sealed partial class KnockAuthenticator : NetworkAuthenticator
{
    [NetworkMessage]
    public partial struct Knock
    {
        public string? who;
    }

    /// <summary>
    /// Null unless a test sets it before the client authenticates; such a guest is let in without
    /// being identified.
    /// </summary>
    public string? Who { get; set; }

    /// <summary>
    /// Sets the limit through prepareManager, so that it holds before the first connection arrives.
    /// </summary>
    public static TestPeers RoomFor(int people, TestNetwork network) => new(network: network, prepareManager: place =>
    {
        place.Find<NetworkManager>()!.MaxConnections = people;
        place.Add<KnockAuthenticator>();
    });

    public override void OnStartServer() => NetworkServer.RegisterHandler<Knock>((from, knock) =>
    {
        // Identifies before it accepts, so the name is known by the time the connection is let in.
        if (knock.who != null) ServerIdentify(from, knock.who);
        ServerAccept(from);
    }, needsAuthentication: false);

    public override void OnServerAuthenticate(NetworkConnection connection) { }

    public override void OnClientAuthenticate()
    {
        // Accepts on its own side at once, without waiting for an answer from the server.
        NetworkClient.Send(new Knock { who = Who });
        ClientAccept();
    }
}
