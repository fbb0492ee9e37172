/*
 * Checks how synced values travel from the server to the copies that clients hold. Each test
 * builds a room of peers, spawns a lamp, changes it inside Server.Do and lets frames pass before
 * it looks at a copy. Nothing arrives without those frames, so a check placed before them would
 * see the old value. The lamp notes in Told what its hooks reported, which lets a test count hook
 * runs as well as compare values.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Classes;

public sealed class SyncedValuesTest
{
    [Fact]
    public void Hooks_find_all_new_values_and_run_once_for_each_that_differs()
    {
        using var room = new TestPeers(clients: 1);
        var lamp = room.SpawnLamp();
        room.Frames(2);
        var copy = room.Clients[0].Copy(lamp)!;
        var guest = room.Server.Do(() => NetworkServer.Connections[0].Player);
        room.Server.Do(() => lamp.Use(guest));
        room.Frames(2);
        // The hook for lit already names the guest, although the hook for user reports afterwards.
        // So both values were in place before the first hook ran; otherwise the first line could
        // not say "by Guest".
        Assert.Equal(["lit True by Guest", "user nobody>Guest"], copy.Told);

        room.Server.Do(() =>
        {
            // No frame passes between the two uses, so the lamp ends with the values the client
            // already has and no hook may run again.
            lamp.Use(null);
            lamp.Use(guest); // Back again before anybody was told.
        });
        room.Frames(2);
        Assert.Equal(2, copy.Told.Count);
        Assert.Empty(lamp.Told); // A server without a client has nobody to show it to.
    }

    [Fact]
    public void An_array_changes_with_what_is_in_it()
    {
        using var room = new TestPeers(clients: 1);
        var lamp = room.SpawnLamp();
        room.Server.Do(() => lamp.cable = [Vector3.One, Vector3.UnitX]);
        room.Frames(3);
        var copy = room.Clients[0].Copy(lamp)!;
        Assert.Equal([Vector3.One, Vector3.UnitX], copy.cable);
        var arrived = copy.cable;
        // A new array with equal contents. The client must keep the very instance it had, so a
        // comparison by reference on the way would fail the test.
        room.Server.Do(() => lamp.cable = [Vector3.One, Vector3.UnitX]);
        room.Frames(3);
        Assert.Same(arrived, copy.cable);
    }

    [Fact]
    public void A_dictionary_arrives_whole_and_then_by_its_changes()
    {
        using var room = new TestPeers(clients: 1);
        var lamp = room.SpawnLamp();
        var told = new List<string>();
        room.Server.Do(() =>
        {
            lamp.switches.EntrySet += (key, value) => told.Add($"server {key} {value}");
            lamp.switches["left"] = true;
            lamp.switches["right"] = false;
        });
        room.Frames(3);
        var copy = room.Clients[0].Copy(lamp)!;
        // Listens only after the first two entries have arrived, which is why they appear in the
        // list as server lines alone. The removal has no listener on the server and leaves just
        // the client's line.
        copy.switches.EntrySet += (key, value) => told.Add($"client {key} {value}");
        copy.switches.EntryRemoved += key => told.Add($"client removed {key}");
        Assert.Equal(2, copy.switches.Count);

        room.Server.Do(() =>
        {
            lamp.switches["left"] = false;
            lamp.switches.Remove("right");
        });
        room.Frames(3);
        Assert.Equal(["server left True", "server right False", "server left False", "client left False", "client removed right"], told);
        Assert.Equal([new("left", false)], copy.switches);
    }

    [Fact]
    public void A_reference_gives_none_once_its_object_is_gone()
    {
        using var room = new TestPeers(clients: 2);
        var lamp = room.SpawnLamp();
        // The second client's player is the one referred to, so that it can leave while the first
        // client stays and watches.
        room.Server.Do(() => lamp.Use(NetworkServer.Connections[1].Player));
        room.Frames(3);
        var copy = room.Clients[0].Copy(lamp)!;
        Assert.NotNull(room.Clients[0].Do(() => copy.user));
        room.Clients[1].Do(room.Clients[1].Manager.StopClient);
        room.Frames(4);
        Assert.Null(room.Clients[0].Do(() => copy.user));
        Assert.Null(room.Server.Do(() => lamp.user));
    }

    [Theory]
    [InlineData(false, 0.2, 0.35)]
    [InlineData(true, 0.95, 1.05)]
    public void A_streamed_value_reaches_far_clients_less_often_and_everybody_exactly_once_it_rests(bool isBeacon, float least, float most)
    {
        // The near distance is 10 and the second client's player stands 100 away, which makes its
        // client the far one.
        using var room = new TestPeers(clients: 2, prepareManager: static place => place.Find<NetworkManager>()!.NearDistance = 10);
        room.Clients[1].Player!.Transform.Position = new Vector3(100, 0, 0);
        var lamp = room.SpawnLamp();
        lamp.IsBeacon = isBeacon;
        room.Seconds(1);
        var copies = room.Clients.ConvertAll(client => client.Copy(lamp)!);
        var seen = copies.ConvertAll(_ => new HashSet<float>());
        for (var frame = 1; frame <= 100; frame++)
        {
            // The value differs in each frame, so the number of distinct values a client saw tells
            // how often it was updated.
            room.Server.Do(() => lamp.glow = 3.7001f * frame);
            room.Frames();
            for (var i = 0; i < copies.Count; i++) seen[i].Add(copies[i].glow);
            // The near client may lag by about three steps and may not run ahead. In frame 50 the
            // lamp has 185.005, and anything from 173.875 to 185.015 passes.
            Assert.InRange(copies[0].glow, lamp.glow - 3 * 3.71f, lamp.glow + 0.01f);
        }
        // If the near client saw 100 values, the far one must have seen 20 to 35, or 95 to 105
        // when the lamp is a beacon.
        Assert.InRange(seen[1].Count / (double)seen[0].Count, least, most);
        room.Seconds(0.5f);
        // No tolerance here: once the value rests, its exact bits must have arrived at both.
        Assert.All(copies, copy => Assert.Equal(lamp.glow, copy.glow));

        // Joins after the last change, so it can have the value only from the state sent to
        // newcomers.
        var latecomer = room.Join();
        room.Seconds(0.5f);
        Assert.Equal(lamp.glow, latecomer.Copy(lamp)!.glow);
    }
}
