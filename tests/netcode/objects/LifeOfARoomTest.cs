/*
 * Shows the ordinary course of a room with a server and two clients: joining, calls and values,
 * and the list of things each peer can show. Every peer has a world of its own, so a guest exists
 * three times, and Copy finds the counterpart on another peer. Calls are made inside Do on the
 * peer that makes them, and frames must pass before their effect can be seen elsewhere. The Told
 * lists then show which copy was reached and in what order.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Objects;

public sealed class LifeOfARoomTest
{
    [Fact]
    public void A_client_is_let_in_gets_ready_and_gets_its_player()
    {
        using var room = new TestPeers(clients: 2);
        // Leaves out the lines about connection 2, which may fall anywhere between those of
        // connection 1.
        Assert.Equal(["server started", "connection 1 let in", "connection 1 ready", "connection 1 wants a player"],
            room.Server.Manager.Notices.Where(notice => !notice.Contains('2')));
        Assert.Equal(["client started", "connected"], room.Clients[0].Manager.Notices);

        var guest = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        // Three copies, three roles: the owner's is also "local", the other client's is not, and
        // the server's hears "server" alone.
        Assert.Equal(["client ", "local"], guest.Told);
        Assert.Equal(["client "], room.Clients[1].Copy(guest)!.Told);
        Assert.Equal(["server"], room.Server.Copy(guest)!.Told);
    }

    [Fact]
    public void Values_and_calls_reach_those_they_are_meant_for()
    {
        using var room = new TestPeers(clients: 2);
        var mine = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        var theirs = room.Clients[1].Copy(mine)!;
        var servers = room.Server.Copy(mine)!;
        // Drops the callbacks of the start, so that the lists below can be compared as a whole.
        mine.Told.Clear();
        theirs.Told.Clear();

        room.Clients[0].Do(() => mine.CmdSetName("Mina"));
        room.Frames(2);
        Assert.Equal("Mina", servers.guestName);
        // The hook tells the old value before the ">" and the new one after it; the name was empty
        // until now.
        Assert.Equal(["name >Mina"], mine.Told);
        Assert.Equal(["name >Mina"], theirs.Told);

        room.Server.Do(() =>
        {
            servers.RpcWave(3);
            servers.RpcHear([1, 2]);
            servers.TargetTeleport(1, 2, 3);
        });
        room.Frames(2);
        // The owner is left out of RpcHear and is the one whom TargetTeleport reaches. "voice 2"
        // gives the length of the two bytes sent.
        Assert.Equal(["name >Mina", "wave 3", "teleport 1 2 3"], mine.Told);
        Assert.Equal(["name >Mina", "wave 3", "voice 2"], theirs.Told);
    }
    [Fact]
    public void Everybody_lists_the_same_things_with_the_same_values()
    {
        using var room = new TestPeers(clients: 2);
        var mine = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        room.Clients[0].Do(() => mine.CmdSetName("Mina"));
        room.Frames(2);
        // The server's list comes first, then those of the clients in order.
        var lists = room.Clients.Select(Read).Prepend(Read(room.Server)).ToList();
        Assert.Equal(2, lists[0].Count);
        Assert.Equal(["2 1", "2 1"], lists[0].Select(thing => thing.Seen));
        Assert.Equal(["1 1", "1 0"], lists[1].Select(thing => thing.Seen));
        // What belongs to the peer itself is kept apart in Seen; State must agree for all of them,
        // thing by thing.
        Assert.All(lists, list => Assert.Equal(lists[0].Select(thing => thing.State), list.Select(thing => thing.State)));
        // State[2] is words[5]. One guest has been renamed and the other has not, so this proves
        // that the lists carry real values and do not agree merely by being empty.
        Assert.NotEqual(lists[0][0].State[2], lists[0][1].State[2]);

        static List<(string Seen, string[] State)> Read(TestPeers.Peer peer) => peer.Do(() =>
            peer.Manager.Inventory.Select(line => line.Split('\t'))
                .Select(words => ($"{words[2]} {words[3]}", (string[])[words[1], words[4], .. words[5..]])).ToList());
    }
}
