/*
 * Runs a server and a client in one world and checks that they share each object instead of
 * holding two copies. TestPeers builds the peers, Frames moves them on, and Do runs code as one
 * peer, which the static NetworkServer and NetworkClient calls here rely on. Guest and Lamp write
 * down their callbacks in Told, so most checks compare that list, and its order counts. NotLamps
 * is a rule of sight that a test switches while the room runs.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Manager;

public sealed class HostTest
{
    [Fact]
    public void A_host_is_server_and_client_with_one_copy_of_everything()
    {
        using var room = new TestPeers(scene: static () =>
        {
            var thing = new SceneObject("Lamp");
            thing.Add<NetworkObject>();
            thing.Add<Lamp>();
        }, asHost: true);
        room.Frames(5);
        var mine = room.Server.Player!.SceneObject.Find<Guest>()!;
        // One object gets the callbacks of both roles, the server's before the client's. Two
        // copies would share them out, and the count of guests below would be 2.
        Assert.Equal(["server", "client ", "local"], mine.Told);
        Assert.Equal(1, room.Server.Do(() => Search.All<Guest>().Count));
        Assert.True(room.Server.Do(() => NetworkServer.LocalConnection)!.IsLocal);

        var guest = room.Join();
        room.Frames(5);
        // The host's own view of the guest, which is also the server's object.
        var theirs = room.Server.Copy(guest.Player!.SceneObject.Find<Guest>()!)!;
        Assert.False(theirs.IsLocalPlayer);
        // Forgets the callbacks of the start, so that the exact lists below hold just the name and
        // the wave.
        mine.Told.Clear();
        room.Server.Do(() => mine.CmdSetName("Mina"));
        room.Frames(3);
        room.Server.Do(() => mine.RpcWave(1));
        room.Frames(3);
        Assert.Equal(["name >Mina", "wave 1"], mine.Told);
        Assert.Equal(["client ", "name >Mina", "wave 1"], guest.Copy(mine)!.Told);

        // Who sits at the host's screen sees others move as smoothly as everybody does.
        guest.Player!.Transform.Position = new Vector3(1, 0, 0);
        // Gathers distinct places: a guest that jumped from 0 to 1 would leave two at most, so
        // more than two proves steps in between.
        var places = new HashSet<float>();
        for (var i = 0; i < 30; i++)
        {
            room.Frames();
            places.Add(theirs.Transform.Position.X);
        }
        Assert.True(places.Count > 2);
        Assert.Equal(1, theirs.Transform.Position.X);

        // Stopping the host must end both roles and leave no active lamp, although the lamp
        // belongs to the scene.
        room.Server.Do(room.Server.Manager.StopHost);
        Assert.False(room.Server.Do(() => NetworkServer.Active || NetworkClient.Active));
        Assert.Empty(room.Server.Do(() => Search.All<Lamp>()));
        room.Frames(3);
        Assert.Contains("disconnected", guest.Manager.Notices);
    }

    [Fact]
    public void Hooks_of_values_set_before_the_host_sees_a_thing_run_when_it_does()
    {
        using var room = new TestPeers(asHost: true);
        room.Frames(5);
        var lamp = room.Server.Do(() =>
        {
            var thing = Templates.Lamp.Instantiate().Find<Lamp>()!;
            thing.Use(NetworkClient.LocalPlayer);
            // The values are already set, but the hooks wait until the host's client side sees the
            // lamp, which takes the Spawn and the frames below.
            Assert.Empty(thing.Told);
            NetworkServer.Spawn(thing.SceneObject);
            return thing;
        });
        room.Frames(2);
        Assert.Equal(["lit True by Guest", "user nobody>Guest"], lamp.Told);
        room.Server.Do(() => lamp.Use(null));
        // Entries 0 and 1 came with the spawn, so the first hook of this call is entry 2. The lamp
        // is live now, and the hook needs no further frame.
        Assert.Equal("lit False by Guest", lamp.Told[2]);
    }

    private sealed class NotLamps : InterestManagement
    {
        /// <summary>
        /// Setting this changes nothing by itself; a test calls RebuildObservers afterwards to have
        /// a spawned thing judged anew.
        /// </summary>
        public bool ShowsLamps;
        public override bool CanObserve(NetworkObject thing, NetworkConnection connection) =>
            ShowsLamps || thing.SceneObject.Find<Lamp>() == null;

        public override void FindObservers(NetworkObject thing, ICollection<NetworkConnection> observers)
        {
            foreach (var connection in NetworkServer.Connections)
                if (CanObserve(thing, connection)) observers.Add(connection);
        }
    }

    [Fact]
    public void What_the_host_may_not_see_is_only_switched_invisible()
    {
        // Filled in by prepareManager while the room is built, so it must not be used before the
        // constructor has returned.
        NotLamps rules = null!;
        using var room = new TestPeers(asHost: true, prepareManager: place => rules = place.Add<NotLamps>());
        room.Frames(5);
        rules.ShowsLamps = true;
        var (lamp, shown, off) = room.Server.Do(() =>
        {
            var thing = Templates.Lamp.Instantiate();
            // Two renderers, one of them off from the start, to tell "hidden by the rules" from
            // "switched off by its user".
            var (shown, off) = (thing.Add<MeshRenderer>(), thing.Add<MeshRenderer>());
            off.Enabled = false;
            NetworkServer.Spawn(thing);
            return (thing.Find<NetworkObject>()!, shown, off);
        });
        room.Frames(2);
        Assert.True(shown.Enabled);

        rules.ShowsLamps = false;
        room.Server.Do(() => NetworkServer.RebuildObservers(lamp));
        room.Frames(2);
        // The server works with this same object, so hiding it must not deactivate it; the
        // renderers alone go off.
        Assert.True(lamp.SceneObject.Active);
        Assert.False(shown.Enabled);
        rules.ShowsLamps = true;
        room.Server.Do(() => NetworkServer.RebuildObservers(lamp));
        room.Frames(2);
        Assert.True(shown.Enabled);
        // Showing the lamp again restores what was on before and must not switch on a renderer
        // that was off.
        Assert.False(off.Enabled);
    }
}
