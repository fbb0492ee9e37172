/*
 * Checks networked things that belong to the scene and are not spawned from a template. MakeScene
 * builds the same shelf of lamps in each world; a client keeps them inactive until the server
 * shows them, while the server has them active from the start. Active lists the active ones in the
 * order of the shelf, so a lamp on the server can be matched with its counterpart by place. The
 * tests change lamps before a client joins, end and restart sessions, and load the scene without
 * any network.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Objects;

public sealed class SceneObjectsTest
{
    private static void MakeScene()
    {
        var shelf = new SceneObject("Shelf").Transform;
        for (var i = 0; i < 3; i++) MakeLamp("Lamp", shelf);
        // Inactive by its own setting, so a session must not wake it: wherever the shelf is fully
        // shown, 3 lamps are counted and not 4.
        MakeLamp("Spare lamp", shelf).ActiveSelf = false;
    }

    private static SceneObject MakeLamp(string name, Transform parent)
    {
        var thing = new SceneObject(name, parent);
        thing.Add<NetworkObject>();
        thing.Add<NetworkTransform>();
        thing.Add<Lamp>();
        return thing;
    }

    /// <summary>
    /// Searches inactive things too, as a waiting client has no active lamp to start from, and then
    /// goes over the shelf's children to get a fixed order.
    /// </summary>
    private static List<Lamp> Active(TestPeers.Peer peer) => peer.Do(
        () => Search.First<Lamp>(alsoInactive: true)!.Transform.Parent!.Children
        .Select(static child => child.Find<Lamp>()!).Where(static lamp => lamp.SceneObject.Active).ToList());

    [Fact]
    public void They_wait_inactive_on_clients_until_the_server_shows_them_as_they_are()
    {
        using var room = new TestPeers(scene: MakeScene);
        var lamps = Active(room.Server);
        Assert.Equal(3, lamps.Count);
        // All of this happens before anybody joins, so the newcomer has to learn it from the state
        // and not from the changes.
        room.Server.Do(() =>
        {
            NetworkServer.Destroy(lamps[0].NetworkObject!);
            lamps[1].switches["left"] = true;
            lamps[2].Transform.Position = new Vector3(3, 0, 0);
        });

        var client = room.Join();
        // No frame has passed since the join: the scene is there, but the server has not shown
        // anything yet.
        Assert.Empty(Active(client));
        Assert.All(client.Do(() => Search.All<Lamp>(alsoInactive: true)), static lamp => Assert.Empty(lamp.Told));
        room.Frames(5);
        var seen = Active(client);
        Assert.Equal(2, seen.Count); // The destroyed one never appears for who comes later.
        // With lamps[0] gone the places move up by one: seen[0] is lamps[1], and seen[1] is
        // lamps[2].
        Assert.True(seen[0].switches["left"]);
        Assert.Equal(new Vector3(3, 0, 0), seen[1].Transform.Position);
        Assert.Same(seen[1], client.Copy(lamps[2]));
    }

    [Fact]
    public void They_survive_the_end_of_a_session_and_come_back_with_the_next()
    {
        using var room = new TestPeers(clients: 1, MakeScene);
        var client = room.Clients[0];
        var seen = Active(client);
        client.Do(client.Manager.StopClient);
        // The end of a session switches them off without destroying them, since nothing but the
        // scene could bring them back.
        Assert.Empty(Active(client));
        Assert.All(seen, static lamp => Assert.True(lamp.Exists()));

        client.Do(client.Manager.StartClient);
        room.Frames(5);
        // The same lamps as before, not new ones in their place.
        Assert.Equal(seen, Active(client));

        // Stop and start happen within one call, with no frame in between, so both must take
        // effect at once.
        room.Server.Do(() =>
        {
            room.Server.Manager.StopServer();
            Assert.Empty(Active(room.Server));
            room.Server.Manager.StartServer();
            Assert.Equal(3, Active(room.Server).Count);
        });
    }

    [Fact]
    public void Without_a_manager_they_are_ordinary_objects()
    {
        using var world = new World();
        // No manager and no session here: loading alone must leave the lamps active, apart from
        // the spare one.
        world.Scenes.LoadNow("Still life", static _ => MakeScene());
        Assert.Equal(3, Search.All<Lamp>().Count);
    }

    [Fact]
    public void A_newcomer_finds_all_things_in_place_before_the_first_value_is_told()
    {
        using var room = new TestPeers(scene: MakeScene);
        var lamps = Active(room.Server);
        // The first lamp tells of a later one, and of a guest that appears later still.
        room.Join();
        room.Frames(5);
        // The lamp now refers to the first guest's player, which is not part of the scene.
        room.Server.Do(() => lamps[0].Use(NetworkServer.Connections[0].Player));
        room.Frames(5);

        var second = room.Join();
        room.Frames(5);
        // The hook names the guest at its first call. Had the values been told while things were
        // still being set up, the user would not have been found yet.
        Assert.Equal(["lit True by Guest", "user nobody>Guest"], second.Copy(lamps[0])!.Told);
    }
}
