/*
 * Checks which clients get a copy of a networked object, and what happens to that copy when the
 * rules change. ByName ties visibility to an object's name, so a test steers it with Rename.
 * Actions on either side run inside Do, and room.Frames(2) then lets their effects cross before
 * copies are compared. Clients[0] is connection 1 and Clients[1] is connection 2, which is what
 * the names "For 1" and "For 2" rely on.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Visibility;

public sealed class InterestTest
{
    /// <summary>Lamps are seen by those whose name they carry, and by all when they are called "Lamp".</summary>
    private sealed class ByName : InterestManagement
    {
        /// <summary>
        /// "Hidden" suits nobody, "For 2" only connection 2, and a name without either form suits
        /// everyone.
        /// </summary>
        public override bool CanObserve(NetworkObject thing, NetworkConnection connection) =>
            thing.Name != "Hidden" && (!thing.Name.StartsWith("For ", StringComparison.Ordinal) || thing.Name == $"For {connection.Id}");

        /// <summary>
        /// Asks CanObserve for each connection, so that both ways of asking give the same answer.
        /// </summary>
        public override void FindObservers(NetworkObject thing, ICollection<NetworkConnection> observers)
        {
            foreach (var connection in NetworkServer.Connections)
                if (CanObserve(thing, connection)) observers.Add(connection);
        }
    }

    /// <summary>
    /// The rebuild has to come after the new name is set, because CanObserve reads the name at that
    /// moment.
    /// </summary>
    private static void Rename(TestPeers room, Lamp lamp, string name) => room.Server.Do(() =>
    {
        lamp.Name = name;
        NetworkServer.RebuildObservers(lamp.NetworkObject!);
    });

    [Fact]
    public void Things_go_out_of_view_and_come_back_with_what_happened_meanwhile()
    {
        using var room = new TestPeers(clients: 2, prepareManager: static place => place.Add<ByName>());
        var lamp = room.SpawnLamp("For 1");
        room.Frames(2);
        var seen = room.Clients[0].Copy(lamp)!;
        Assert.Null(room.Clients[1].Copy(lamp));

        Rename(room, lamp, "For 2");
        room.Frames(2);
        Assert.False(seen.Exists());
        Assert.NotNull(room.Clients[1].Copy(lamp));

        // Only the second client sees the lamp now. The first has to find the switch in the state
        // its new copy starts with, while the second gets it as a change.
        room.Server.Do(() => lamp.switches["left"] = true);
        Rename(room, lamp, "Lamp");
        room.Frames(2);
        Assert.True(room.Clients[0].Copy(lamp)!.switches["left"]);
        Assert.True(room.Clients[1].Copy(lamp)!.switches["left"]);
    }

    [Fact]
    public void What_a_client_has_destroyed_for_itself_does_not_come_back_into_its_view()
    {
        using var room = new TestPeers(clients: 1, prepareManager: static place => place.Add<ByName>(), scene: static () =>
        {
            var thing = new SceneObject("Lamp");
            thing.Add<NetworkObject>();
            thing.Add<Lamp>();
        });
        var lamp = room.Server.Do(() => Search.First<Lamp>()!);
        // Only the client's own object goes; the server still has its lamp and isn't told.
        room.Clients[0].Do(() => Search.First<Lamp>()!.SceneObject.Destroy());
        // The first name takes the lamp out of view and the second brings it back, which is when
        // the client might list its destroyed object again.
        foreach (var name in (string[])["Hidden", "Lamp"])
        {
            Rename(room, lamp, name);
            room.Frames(2);
        }
        Assert.All(room.Clients[0].Do(() => NetworkClient.Spawned.Values.ToArray()), static thing => Assert.False(thing.IsDestroyed));
    }

    [Fact]
    public void An_owner_sees_what_is_in_its_hands_whatever_the_rules_say()
    {
        using var room = new TestPeers(clients: 2, prepareManager: static place => place.Add<ByName>());
        // The rule refuses "Hidden" to everyone, so ownership alone can explain the copy that the
        // first client gets.
        var lamp = room.SpawnLamp("Hidden", room.Server.Do(() => NetworkServer.Connections[0]));
        room.Frames(2);
        Assert.True(room.Clients[0].Copy(lamp)!.IsOwned);
        room.Server.Do(() => lamp.NetworkObject!.GiveTo(NetworkServer.Connections[1]));
        room.Frames(2);
        Assert.Null(room.Clients[0].Copy(lamp));
        Assert.True(room.Clients[1].Copy(lamp)!.IsOwned);
    }

    [Fact]
    public void Rules_can_come_and_go_while_the_room_is_open()
    {
        using var room = new TestPeers(clients: 1);
        var lamp = room.SpawnLamp("Hidden");
        room.Frames(2);
        Assert.NotNull(room.Clients[0].Copy(lamp));
        // Nothing calls RebuildObservers in this test: adding the rules, and later disabling them,
        // has to take effect by itself within two frames.
        var rules = room.Server.Do(() => room.Server.Manager.SceneObject.Add<ByName>());
        room.Frames(2);
        Assert.Null(room.Clients[0].Copy(lamp));
        room.Server.Do(() => rules.Enabled = false);
        room.Frames(2);
        Assert.NotNull(room.Clients[0].Copy(lamp));
    }

    [Fact]
    public void What_is_said_reaches_only_those_who_see_the_speaker()
    {
        using var room = new TestPeers(clients: 2, prepareManager: static place => place.Add<ByName>());
        var speaker = room.Server.Do(() =>
        {
            var thing = Templates.Guest.Instantiate();
            // The name is set before Spawn, so the second client is left out from the beginning.
            thing.Name = "For 1";
            NetworkServer.Spawn(thing);
            return thing.Find<Guest>()!;
        });
        room.Frames(2);
        // Taken after the spawning has crossed, so that the difference below covers only the call
        // and the little traffic around it.
        var before = Received();
        room.Server.Do(() => speaker.RpcHear(new byte[10_000]));
        room.Frames(2);
        // A client that does not know the speaker would not run the call: what counts is that it never comes.
        Assert.Equal([true, false], Received().Zip(before, static (now, old) => now - old > 10_000));

        long[] Received() => [.. room.Clients.Select(static client => client.Do(static () => NetworkClient.BytesReceived))];
    }

    [Fact]
    public void A_thing_that_has_gone_out_of_view_cannot_be_commanded()
    {
        using var room = new TestPeers(clients: 2, prepareManager: static place => place.Add<ByName>());
        var lamp = room.SpawnLamp();
        room.Frames(2);
        var seen = room.Clients[1].Copy(lamp)!;
        // No frame runs between the renaming and the command, so the client still holds its copy
        // while the server has already taken it out of view.
        Rename(room, lamp, "For 1");
        room.Clients[1].Do(() => seen.CmdSwitch(true)); // Under way while the lamp goes out of view.
        room.Frames(2);
        Assert.False(lamp.lit);
        Assert.Contains(room.Logged,
            static line => line.Contains("Refused from connection 2: CmdSwitch on an object that is not in its view"));
    }
}
