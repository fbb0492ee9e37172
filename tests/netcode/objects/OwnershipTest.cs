/*
 * Checks who may move and command a spawned thing, and what becomes of it when its owner changes
 * or leaves. The server hands things out with GiveTo and takes them back with TakeBack; clients
 * learn of it some frames later through their own copies. The tests count on Connections[0] and
 * Connections[1] belonging to the first and second client. The Told lists record gains and losses
 * of ownership as well as targeted calls.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Objects;

public sealed class OwnershipTest
{
    [Fact]
    public void A_thing_goes_from_hand_to_hand_and_outlives_the_holder()
    {
        using var room = new TestPeers(clients: 2);
        var lamp = room.SpawnLamp();
        room.Frames(2);
        var (first, second) = (room.Clients[0].Copy(lamp)!, room.Clients[1].Copy(lamp)!);

        room.Server.Do(() => lamp.NetworkObject!.GiveTo(NetworkServer.Connections[0]));
        room.Frames(2);
        Assert.True(first.IsOwned);
        // Given on without being taken back first: the former holder must still be told that it
        // has lost the lamp.
        room.Server.Do(() => lamp.NetworkObject!.GiveTo(NetworkServer.Connections[1]));
        room.Frames(2);
        Assert.Equal(["mine", "not mine"], first.Told);
        Assert.Equal(["mine"], second.Told);

        // The holder itself leaves. Its player goes with it, while the lamp was merely lent and
        // stays on the server without an owner.
        room.Clients[1].Do(room.Clients[1].Manager.StopClient);
        room.Frames(3);
        Assert.Null(lamp.Owner);
        Assert.True(lamp.IsServer);
        // Of the two guests the one who stayed is left.
        Assert.Single(room.Server.Do(() => NetworkServer.Spawned.Values.Where(static thing => thing.SceneObject.Find<Guest>() != null)));
        Assert.Contains("connection 2 left 1", room.Server.Manager.Notices);
    }

    [Fact]
    public void What_is_taken_out_of_a_moving_hand_ends_in_one_place_for_all()
    {
        // With 150 ms on the way, a client's move is still travelling when the server acts in the
        // same moment.
        using var network = new TestNetwork { Conditions = new(0, TimeSpan.FromMilliseconds(150)) };
        using var room = new TestPeers(clients: 2, network: network);
        room.Seconds(1);
        // The client owns the lamp from the spawn on, so it may move its copy without asking.
        var lamp = room.SpawnLamp(owner: room.Server.Do(() => NetworkServer.Connections[0]));
        room.Seconds(1);
        var held = room.Clients[0].Copy(lamp)!;

        room.Clients[0].Do(() => held.Transform.Position = Vector3.UnitX);
        room.Server.Do(() => lamp.NetworkObject!.TakeBack()); // The move is still on its way.
        room.Seconds(2);
        // The move comes from somebody who is no longer the owner when it arrives. The server must
        // not apply it, and the former holder must go back from 1 to 0.
        Assert.Equal([Vector3.Zero, Vector3.Zero, Vector3.Zero],
            room.Clients.Select(client => client.Copy(lamp)!.Transform.Position).Prepend(lamp.Transform.Position));
    }

    [Fact]
    public void Only_the_owner_commands_what_is_not_open_to_all()
    {
        using var room = new TestPeers(clients: 2);
        var mine = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        var theirs = room.Clients[1].Copy(mine)!;
        // Stopped on the sending side, as the log line shows, so the name on the server stays
        // empty.
        room.Clients[1].Do(() => theirs.CmdSetName("Thief"));
        room.Frames(2);
        Assert.Equal("", room.Server.Copy(mine)!.guestName);
        Assert.Contains(room.Logged, static line => line.Contains("CmdSetName was not sent, only the owner may command it."));

        var lamp = room.SpawnLamp();
        room.Frames(2);
        // The lamp has no owner, yet this command goes through, since it is open to all.
        room.Clients[1].Do(() => room.Clients[1].Copy(lamp)!.CmdSwitch(true));
        room.Frames(3);
        Assert.True(lamp.lit);
        // The server takes the player of the connection that sent the command. Each peer resolves
        // the reference to its own copy of that player, hence one comparison per world.
        Assert.Same(room.Server.Do(() => NetworkServer.Connections[1].Player), room.Server.Do(() => lamp.user));
        Assert.Same(room.Clients[1].Player, room.Clients[1].Do(() => room.Clients[1].Copy(lamp)!.user));
    }

    [Fact]
    public void A_call_can_go_to_one_connection_by_name()
    {
        using var room = new TestPeers(clients: 2);
        var lamp = room.SpawnLamp();
        // Names its receiver, as the lamp has no owner to go to. It is called right after the
        // spawn, before any frame, so the lamp must reach the client ahead of the call.
        room.Server.Do(() => lamp.TargetThank(NetworkServer.Connections[1], "a lot"));
        room.Frames(2);
        Assert.Empty(room.Clients[0].Copy(lamp)!.Told);
        Assert.Equal(["thanks a lot"], room.Clients[1].Copy(lamp)!.Told);
    }
}
