/*
 * Checks that a client's NetworkClock agrees with the server's, and that it measures the way
 * between them. Both tests make the two clocks differ first, by a late join or by a pause of the
 * client, then let time pass and compare the two readings.
 */
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Timing;

public sealed class NetworkClockTest
{
    [Fact]
    public void A_client_that_came_later_learns_the_servers_time_and_how_long_and_uneven_the_way_is()
    {
        // No loss, 100 ms of delay and 40 ms of jitter. Two ways of 100 ms give the 0.2 seconds at
        // which the accepted round trip begins.
        using var network = new TestNetwork { Conditions = new(0, TimeSpan.FromMilliseconds(100), TimeSpan.FromMilliseconds(40)) };
        using var room = new TestPeers(network: network);
        // The server is 100 seconds old before anybody joins, so a client that counted from its
        // own start would be far off.
        room.Seconds(100);
        var client = room.Join();
        room.Seconds(30);
        Assert.Equal(room.Server.Do(() => NetworkClock.Now), client.Do(() => NetworkClock.Now), tolerance: 0.03);
        Assert.InRange(client.Do(() => NetworkClock.RoundTrip), 0.2f, 0.32f);
        Assert.InRange(client.Do(() => NetworkClock.RoundTripVariance), 0.002f, 0.04f);
        // Nothing is lost on this line, so the client has received nearly what was sent; the rest
        // may still be under way.
        Assert.InRange(client.Do(() => NetworkClient.BytesReceived) / (double)room.Server.Do(() => NetworkServer.BytesSent), 0.95, 1);
    }

    [Fact]
    public void A_client_that_slept_for_some_seconds_knows_the_time_again_at_once()
    {
        using var room = new TestPeers(clients: 1);
        room.Seconds(3);
        // Steps the server's world alone, 200 times 0.02 or four seconds, while the client stands
        // still.
        for (var frame = 0; frame < 200; frame++) room.Server.World.Step(0.02f);
        room.Seconds(1);
        Assert.Equal(room.Server.Do(() => NetworkClock.Now), room.Clients[0].Do(() => NetworkClock.Now), tolerance: 0.05);
    }
}
