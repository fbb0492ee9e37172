/*
 * Runs whole rooms over a simulated network that loses, delays, reorders or cuts, and checks that
 * the peers agree afterwards. The tests first wait until the clients have players, then change
 * things on both sides while simulated time passes, and allow a quiet spell before comparing.
 * Server changes are compared with the copies on the clients, and the players' own poses with the
 * copies on the server. The network object is declared before the room, so it is disposed after
 * it.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Manager;

public sealed class BadNetworkTest
{
    [Fact]
    public void Eight_people_agree_after_minutes_on_a_link_that_loses_every_fifth_packet()
    {
        using var network = new TestNetwork
        {
            Conditions = new(0.2, TimeSpan.FromMilliseconds(150), TimeSpan.FromMilliseconds(40)),
        };
        using var room = new TestPeers(clients: 8, network: network);
        room.Until(() => room.Clients.TrueForAll(static client => client.Player != null));
        room.Seconds(5);

        // The fixed seed repeats the same choices in each run. Clients and server draw from this
        // one source, so an added draw changes the ones that follow.
        var random = new Random(3);
        var lamps = new List<Lamp>();
        var waves = 0;
        for (var second = 0; second < 180; second++)
        {
            foreach (var client in room.Clients) client.Do(() => Live(client.Player!, second, random));
            room.Server.Do(() =>
            {
                // Lamps come in seconds 0, 4, 8 and so on, and one goes in seconds 9, 19, 29. By
                // second 9 three exist, so the list is never empty when one is picked below; 45
                // come and 18 go, which leaves 27.
                if (second % 4 == 0) lamps.Add(room.SpawnLamp());
                if (second % 10 == 9)
                {
                    NetworkServer.Destroy(lamps[0].NetworkObject!);
                    // A destroyed lamp must leave the list too, or later steps would use it and
                    // the comparison would look for its copies.
                    lamps.RemoveAt(0);
                }
                var lamp = lamps[random.Next(lamps.Count)];
                // One time in three nobody uses the lamp, otherwise one of eight guests. The index
                // counts on eight connections, so a client that dropped out can make this line
                // throw.
                lamp.Use(random.Next(3) == 0 ? null : NetworkServer.Connections[random.Next(8)].Player);
                lamp.switches[$"{random.Next(5)}"] = random.Next(2) == 0;
                lamp.Transform.Position = new Vector3(random.NextSingle(), 2, 3);
                foreach (var guest in Search.All<Guest>()) guest.RpcWave(waves);
                waves++;
            });
            room.Seconds(1);
        }
        // Time for lost packets to be sent again; comparing at once would find values still on
        // their way.
        room.Seconds(5);

        foreach (var client in room.Clients)
        {
            Assert.Equal(room.Server.Do(() => NetworkServer.Spawned.Keys), client.Do(() => NetworkClient.Spawned.Keys));
            foreach (var lamp in lamps)
            {
                var copy = client.Copy(lamp)!;
                Assert.Equal(lamp.lit, copy.lit);
                // Sorted on both sides because the contents must agree, not the order in which
                // entries came.
                Assert.Equal(lamp.switches.OrderBy(static entry => entry.Key), copy.switches.OrderBy(static entry => entry.Key));
                Assert.Equal(lamp.Transform.Position, copy.Transform.Position);
            }
            foreach (var guest in room.Server.Do(() => Search.All<Guest>()))
            {
                var copy = client.Copy(guest)!;
                Assert.Equal(guest.guestName, copy.guestName);
                Assert.Equal(guest.speed, copy.speed);
                Assert.Equal(guest.Transform.Position, copy.Transform.Position);
                // The waves are numbered 0 to 179, so this finds a lost, doubled or swapped call,
                // and not just a wrong last state.
                Assert.Equal(Enumerable.Range(0, waves).Select(static wave => $"wave {wave}"),
                    copy.Told.Where(static told => told.StartsWith("wave", StringComparison.Ordinal)));
            }
        }
        // The other direction: a client moves its own player, and the server's copy must have
        // followed.
        foreach (var client in room.Clients)
            Assert.Equal(client.Player!.Transform.Position, room.Server.Copy(client.Player.SceneObject.Find<Guest>()!)!.Transform.Position);
    }

    /// <summary>
    /// One second in the life of a client: a small step, a name and a speed. It has to run in the
    /// client's own world, which the caller sees to with Do.
    /// </summary>
    private static void Live(NetworkObject player, int second, Random random)
    {
        player.Transform.Position += new Vector3(random.NextSingle(), 0, random.NextSingle());
        player.SceneObject.Find<Guest>()!.CmdSetName($"{second}");
        player.SceneObject.Find<Guest>()!.CmdSetSpeed(random.NextSingle());
    }

    [Fact]
    public void A_pose_that_was_overtaken_on_the_way_moves_nobody_back()
    {
        // Nothing is lost, but the delay varies by far more than the 20 ms it starts from, so
        // packets sent in neighbouring frames can change places.
        using var network = new TestNetwork { Conditions = new(0, TimeSpan.FromMilliseconds(20), TimeSpan.FromMilliseconds(400)) };
        using var room = new TestPeers(clients: 2, network: network);
        room.Until(() => room.Clients.TrueForAll(static client => client.Player != null));
        var mine = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        for (var stop = 1; stop <= 20; stop++)
        {
            for (var step = 0; step < 5; step++)
            {
                mine.Transform.Position += Vector3.UnitX;
                room.Frames();
            }
            // Longer than the slowest packet takes, so that late poses have arrived too. If one of
            // them were taken, the third stop could show 14 instead of 15.
            room.Seconds(1.5f);
            Assert.Equal(5 * stop, room.Server.Copy(mine)!.Transform.Position.X);
            Assert.Equal(5 * stop, room.Clients[1].Copy(mine)!.Transform.Position.X);
        }
    }

    [Fact]
    public void Whoever_loses_the_link_finds_the_room_again_and_nobody_sees_a_ghost()
    {
        using var network = new TestNetwork();
        using var room = new TestPeers(clients: 2, network: network);
        room.Until(() => room.Clients.TrueForAll(static client => client.Player != null));
        network.IsCut = true;
        // Long enough for both sides to give the link up; the server must then have removed the
        // guests.
        room.Seconds(6);
        Assert.All(room.Clients, static client => Assert.Equal("disconnected", client.Manager.Notices[^1]));
        Assert.Empty(room.Server.Do(() => Search.All<Guest>()));

        network.IsCut = false;
        foreach (var client in room.Clients) client.Do(client.Manager.StartClient);
        room.Seconds(1);
        // Two guests at each peer. One left over from before the cut would make it three.
        foreach (var peer in room.Clients.Append(room.Server)) Assert.Equal(2, peer.Do(() => Search.All<Guest>().Count));
    }

    [Fact]
    public void Two_thousand_things_spawned_in_one_frame_reach_everybody()
    {
        using var network = new TestNetwork { BytesPerSecond = 2_000_000 };
        using var room = new TestPeers(clients: 2, network: network);
        room.Until(() => room.Clients.TrueForAll(static client => client.Player != null));
        for (var i = 0; i < 2000; i++) room.SpawnLamp();
        // 2000 lamps and the players of the two clients.
        room.Until(() => room.Clients.TrueForAll(static client => client.Do(() => NetworkClient.Spawned.Count) == 2002));
        // The burst must not have cost anybody the connection, even on a link of limited width.
        Assert.Equal(2, room.Server.Do(() => NetworkServer.Connections.Count));
    }
}
