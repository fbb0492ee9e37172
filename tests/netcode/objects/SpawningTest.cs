/*
 * Checks how spawned things get from a server to a client, in a room of test peers that run in one
 * process. Server code runs through Do, Frames lets both sides work, and Copy finds the client's
 * counterpart of a server object. One test gives the server's object components that the client's
 * copy lacks. The other puts a pool behind the client's spawn handlers and reads it after a
 * despawn and after the client stops.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Objects;

public sealed class SpawningTest
{
    [Fact]
    public void Parts_that_only_the_server_has_disturb_nobody()
    {
        using var room = new TestPeers(clients: 1);
        var (bot, parts) = room.Server.Do(() =>
        {
            var thing = Templates.Guest.Instantiate();
            // The template brings two network components of its own, so these 70 make the 72
            // asserted below.
            var parts = Enumerable.Range(0, 70).Select(i => new SceneObject($"Bone {i}", thing.Transform).Add<NetworkTransform>()).ToList();
            NetworkServer.Spawn(thing);
            return (thing.Find<Guest>()!, parts);
        });
        Assert.Equal(72, bot.NetworkObject!.Components.Count);
        room.Frames(3);
        var copy = room.Clients[0].Copy(bot)!;
        for (var i = 0; i < 30; i++)
        {
            // The parts move in the same frames as the body, so their data travels beside poses
            // the client can apply.
            foreach (var part in parts) part.Transform.LocalPosition += Vector3.UnitY;
            bot.Transform.Position += Vector3.UnitX;
            room.Frames();
        }
        room.Server.Do(() => bot.RpcWave(7));
        room.Seconds(0.5f);
        Assert.Equal(new Vector3(30, 0, 0), copy.Transform.Position);
        Assert.Equal(["client ", "wave 7"], copy.Told);
    }

    [Fact]
    public void A_pool_gets_back_what_leaves_and_gives_it_out_as_new()
    {
        using var room = new TestPeers(clients: 1);
        var pool = new Stack<SceneObject>();
        var client = room.Clients[0];
        client.Do(() => NetworkClient.RegisterSpawnHandler(NetworkObject.AssetIdOf(Templates.Lamp), message =>
        {
            if (!pool.TryPop(out var thing)) thing = Templates.Lamp.Instantiate();
            // A thing from the pool still has its former pose and is inactive, so both are set
            // here.
            thing.Transform.SetPose(message.Position, message.Rotation);
            thing.ActiveSelf = true;
            return thing;
        }, thing =>
        {
            thing.ActiveSelf = false;
            pool.Push(thing);
        }));

        Lamp Spawn(bool isOn) => room.Server.Do(() =>
        {
            var lamp = Templates.Lamp.Instantiate(new Vector3(1, 2, 3), Quaternion.Identity).Find<Lamp>()!;
            // Set before Spawn, so that the state is there when the lamp is first described to
            // clients.
            lamp.switches["on"] = isOn;
            NetworkServer.Spawn(lamp.SceneObject);
            return lamp;
        });
        var first = Spawn(isOn: true);
        room.Frames(2);
        var copy = client.Copy(first)!;
        room.Server.Do(() => NetworkServer.Destroy(first.NetworkObject!));
        room.Frames(2);
        Assert.Same(copy.SceneObject, Assert.Single(pool));

        var second = Spawn(isOn: false);
        room.Frames(2);
        Assert.Same(copy, client.Copy(second));
        // The same copy was switched on in its former life, so an entry left over from then would
        // show here.
        Assert.False(copy.switches["on"]);
        Assert.Equal(new Vector3(1, 2, 3), copy.Transform.Position);
        client.Do(client.Manager.StopClient);
        // The second spawn had emptied the pool, so one thing in it means that stopping the client
        // also runs the unspawn handler.
        Assert.Single(pool);
    }
}
