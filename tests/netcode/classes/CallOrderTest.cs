/*
 * Checks the order and timeliness of calls when values or bandwidth hold them up. One test sets
 * values and makes a call in the same step; the other crowds a link and measures what one listener
 * still gets. Both step a TestPeers room by hand and read the results from the clients' own
 * copies.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Classes;

public sealed class CallOrderTest
{
    [Fact]
    public void A_call_finds_the_value_that_was_set_just_before_it()
    {
        // At one send a second the values would normally leave long after the call, so the
        // expected order holds only if they are sent ahead of it.
        using var room = new TestPeers(clients: 1, prepareManager: static place => place.Find<TestManager>()!.SendRate = 1);
        var lamp = room.SpawnLamp();
        room.Frames(2);
        room.Server.Do(() =>
        {
            lamp.Use(NetworkServer.Connections[0].Player);
            lamp.TargetThank(NetworkServer.Connections[0], "a lot");
        });
        room.Seconds(2);
        Assert.Equal(["lit True by Guest", "user nobody>Guest", "thanks a lot"], room.Clients[0].Copy(lamp)!.Told);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(20)]
    [InlineData(50)]
    public void A_listener_on_a_narrow_link_misses_words_but_stays_in_the_present(int delay)
    {
        using var network = new TestNetwork { Conditions = new(0, TimeSpan.FromMilliseconds(delay)) };
        using var room = new TestPeers(clients: 21, network: network);
        // The narrow client has to join last, because NarrowLastPort works on the port opened most
        // recently.
        var (wide, narrow) = (room.Clients[20], room.Join());
        // That is 62,500, while the speech alone takes 20 × 80 × 50 = 80,000 bytes a second, so
        // some of it must be skipped.
        network.NarrowLastPort(500_000 / 8);
        room.Until(() => room.Clients.TrueForAll(static client => client.Player != null));
        room.Seconds(3);
        var walkers = room.Clients[..20].ConvertAll(static client => client.Player!.SceneObject.Find<Guest>()!);
        var speakers = walkers.ConvertAll(walker => room.Server.Copy(walker)!);

        const int frames = 1000;
        var heard = narrow.Copy(speakers[0])!.Heard;
        var mostFramesLate = 0;
        var farthestBehind = 0f;
        for (var frame = 0; frame < frames; frame++)
        {
            foreach (var walker in walkers) walker.Transform.Position += Vector3.UnitX * 0.02f;
            room.Server.Do(() => speakers.ForEach(speaker => speaker.RpcSpeak(frame, new byte[80])));
            if (frame % 50 == 0) room.Server.Do(() => speakers[0].RpcWave(frame));
            var heardBefore = heard.Count;
            room.Frames();
            // The first frame that came in this step is compared, as the oldest of them when they
            // arrive in order.
            if (heard.Count > heardBefore) mostFramesLate = Math.Max(mostFramesLate, frame - heard[heardBefore]);
            farthestBehind = Math.Max(farthestBehind, walkers[19].Transform.Position.X - narrow.Copy(walkers[19])!.Transform.Position.X);
        }
        room.Seconds(1);

        Assert.All(speakers, speaker => Assert.Equal(frames, wide.Copy(speaker)!.Heard.Count));
        // At least one frame in ten must arrive, and at least one must be missing, or the link was
        // not narrow enough to test anything.
        Assert.All(speakers, speaker => Assert.InRange(narrow.Copy(speaker)!.Heard.Count, frames / 10, frames - 1));
        Assert.InRange(mostFramesLate * 0.02, 0, 1);
        Assert.InRange(farthestBehind, 0, 1); // They walk a metre a second.
        // Waves may not be skipped, so all 20 arrive even here.
        Assert.Equal(frames / 50, narrow.Copy(speakers[0])!.Told.Count(static told => told.StartsWith("wave", StringComparison.Ordinal)));
    }
}
