/*
 * Checks what the server does with too much, too long or absurd input, and that ordinary heavy use
 * gets through. The flood test sends the same kind of message over and over until the server
 * closes the connection, and watches the load on another client all the while. Other tests send
 * one message beyond the limit, or scales and places that must not be passed on. The headset test
 * is the counterpart: a lot of lawful traffic over a link that goes dark twice. The tests that
 * need a special link share _network, which Dispose ends after the room is gone.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Manager;

public sealed class FloodTest : IDisposable
{
    private readonly TestNetwork _network = new();

    public void Dispose() => _network.Dispose();

    [Theory]
    [InlineData("exact poses", 1200)]
    [InlineData("commands", 400_000)]
    [InlineData("commands", 200)]
    [InlineData("unreliable commands", 1000)]
    [InlineData("voice", 35)]
    [InlineData("long messages", 1)]
    public void A_flood_costs_its_sender_the_connection_and_the_others_little(string kind, int inEachFrame)
    {
        using var room = new TestPeers(clients: 1, network: _network);
        var honest = room.Clients[0];
        // Its place between the two clients matters, because it goes by the port that is the last
        // one at this moment.
        _network.NarrowLastPort(1_000_000);
        var flooder = room.Join();
        room.Until(() => honest.Player != null && flooder.Player != null);
        var guest = flooder.Player!.SceneObject.Find<Guest>()!;
        // Read when both players are there, so that the cost of joining is not counted as flood.
        var toHonest = honest.Do(() => NetworkClient.BytesReceived);

        var frames = 0;
        for (; flooder.Do(() => NetworkClient.Connected); frames++)
        {
            Assert.True(frames < 1000, "The flood was borne for 20 seconds.");
            // Lets the flooder's own queue drain before more is added, which bounds the memory
            // that 400,000 calls a frame would take. The check comes before the burst, so one
            // burst can still pass the mark.
            if (flooder.Do(() => NetworkClient.Quality.BytesWaiting) < 1_000_000)
                for (var i = 0; i < inEachFrame; i++) SendOne(kind, guest);
            room.Frames();
            // Checked in each frame, because a queue that swelled and drained again would not show
            // at the end.
            Assert.InRange(room.Server.Do(() => NetworkServer.Connections[0].Quality.BytesWaiting), 0, 100_000);
        }
        // A fixed 100,000 bytes plus 4000 a frame: a flood borne for 50 frames may cost the other
        // client 300,000 bytes.
        Assert.InRange(honest.Do(() => NetworkClient.BytesReceived) - toHonest, 0, 100_000 + frames * 4000);
        Assert.Single(room.Logged, static line => line == "connection 2 sent far more than its budget; connection closed.");
        Assert.DoesNotContain("disconnected", honest.Manager.Notices);
    }

    [Fact]
    public void A_message_that_is_too_long_is_not_sent_by_our_client_and_not_taken_from_another()
    {
        using var room = new TestPeers();
        var transport = room.NewClient();
        var client = room.Join();
        room.Frames(5);
        room.ExpectError("was not sent");
        // The array alone is as long as a message may be, so with the rest of the call it is too
        // long. The client must say so and send nothing.
        client.Do(() => client.Player!.SceneObject.Find<Guest>()!.CmdShow(new byte[MessageLimits.LongestFromClient]));

        // One byte over the limit, framed by hand and sent through a bare transport, so that the
        // check in the client is not in the way.
        var batch = new MessageWriter();
        Outbox.Frame(batch, new byte[MessageLimits.LongestFromClient + 1]);
        transport.Connect("127.0.0.1", 7777);
        transport.Send(batch.Written, Channel.Reliable);
        room.Frames(5);
        // Connection 1 is the proper client, which joined first and survived its own attempt; the
        // bare transport must be gone.
        Assert.Equal(1, Assert.Single(room.Server.Do(() => NetworkServer.Connections)).Id);
    }

    [Fact]
    public void A_headset_that_moves_speaks_scales_and_draws_catches_up_after_a_dark_link()
    {
        using var room = new TestPeers(clients: 2, network: _network, scene: MakeSkeleton);
        room.Until(() => room.Clients.TrueForAll(static client => client.Player != null));
        var headset = room.Clients[0];
        var guest = headset.Player!.SceneObject.Find<Guest>()!;
        // The skeleton belongs to the scene and has no owner until the server hands it to the
        // headset's connection. Without this the headset would move bones it does not own.
        room.Server.Do(() => Search.ByName("Skeleton")!.Find<NetworkObject>()!.GiveTo(room.Server.Copy(guest)!.Owner!));
        room.Seconds(0.2f);
        var bones = headset.Do(() => Search.ByName("Skeleton")!.Transform.Children.ToArray());

        const int frames = 1500;
        for (var frame = 0; frame < frames; frame++)
        {
            // Dark in frames 100 to 289 and 850 to 1039. At 50 frames a second that is 3.8 seconds
            // each time.
            _network.IsCut = frame % 750 is >= 100 and < 290;
            // Needed in each frame again, since Frames runs the other peers and leaves another
            // world entered.
            headset.World.Enter();
            foreach (var bone in bones) bone.LocalPosition = new Vector3(frame * 0.01f);
            bones[0].LocalScale = new Vector3(1 + frame * 0.01f);
            guest.CmdSpeak(frame, new byte[80]);
            guest.CmdSetSpeed(frame);
            if (frame % 100 == 0) guest.CmdShow(new byte[12_000]);
            room.Frames();
        }
        room.Frames(10);
        // Ten frames after the end the newest voice must have come through, so no backlog from the
        // dark is left in front of it.
        Assert.Equal(frames - 1, room.Clients[1].Copy(guest)!.Heard[^1]);
        // 15 drawings in all. Four of them, in frames 100, 200, 900 and 1000, were sent while the
        // link was dark and must arrive all the same.
        Assert.Equal(frames / 100, room.Clients[1].Copy(guest)!.Told.Count(static told => told == "voice 12000"));
    }

    [Theory]
    [InlineData(false, 100, 1)]
    [InlineData(false, 2, 1)]
    [InlineData(false, 0.9999999f, 1)]
    [InlineData(true, 2, 2)]
    [InlineData(true, 0, 1)]
    [InlineData(true, -1, 1)]
    [InlineData(true, 3e38f, 1)]
    public void The_server_takes_a_scale_only_where_it_is_allowed_and_sensible(bool ownerMayScale, float told, float seen)
    {
        using var room = new TestPeers(clients: 2);
        var guest = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        // Set on the server's copy, because the server is the one that decides.
        room.Server.Copy(guest)!.Find<NetworkTransform>()!.OwnerMayScale = ownerMayScale;
        guest.Transform.LocalScale = new Vector3(told);
        // Moves as well, to show that a refused scale does not take the position down with it.
        guest.Transform.Position = Vector3.UnitX;
        room.Seconds(1);
        // A latecomer gets the scale with the spawned object and not as a change, so this way is
        // checked too.
        var late = room.Join();
        room.Seconds(0.2f);
        foreach (var peer in (TestPeers.Peer[])[room.Server, room.Clients[1], late])
        {
            Assert.Equal(Vector3.UnitX, peer.Copy(guest)!.Transform.Position);
            Assert.Equal(new Vector3(seen), peer.Copy(guest)!.Transform.LocalScale);
        }
    }

    [Fact]
    public void A_scale_does_not_creep_up_by_one_rounding_after_another()
    {
        using var room = new TestPeers(clients: 2);
        var guest = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        for (var frame = 0; frame < 100; frame++)
        {
            // After 100 frames the owner has about 1.0009, though each step is only nine
            // millionths. Others must still see exactly 1, so the small steps may not be taken
            // over one by one.
            guest.Transform.LocalScale *= 1.000009f;
            room.Frames();
        }
        room.Seconds(0.5f);
        Assert.Equal(Vector3.One, room.Clients[1].Copy(guest)!.Transform.LocalScale);
    }

    [Theory]
    [InlineData(5000, 5000)]
    [InlineData(3e38f, 0)]
    [InlineData(-1e6f, 0)]
    public void An_absurd_place_is_not_passed_on(float told, float seen)
    {
        using var room = new TestPeers(clients: 2);
        var guest = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        // 3e38 is a finite float, so a check for NaN and infinity alone would let it pass.
        guest.Transform.Position = new Vector3(0, told, 0);
        room.Seconds(1);
        Assert.Equal(seen, room.Server.Copy(guest)!.Transform.Position.Y);
        Assert.Equal(seen, room.Clients[1].Copy(guest)!.Transform.Position.Y);
    }

    /// <summary>
    /// Enters the sender's world first, because the caller is outside Do. A kind that is not listed
    /// sends nothing, and the flood test would then fail at its limit of 1000 frames.
    /// </summary>
    private static void SendOne(string kind, Guest guest)
    {
        guest.SceneObject.World.Enter();
        switch (kind)
        {
            case "commands": guest.CmdSetName(""); break;
            case "unreliable commands": guest.CmdSetSpeed(1); break;
            case "voice": guest.CmdSpeak(0, new byte[1200]); break;
            case "long messages": guest.CmdShow(new byte[60_000]); break;
            case "exact poses": guest.JumpTo(Vector3.One); break;
        }
    }

    // The costliest way: each of 60 bones sends every pose reliably.
    private static void MakeSkeleton()
    {
        var skeleton = new SceneObject("Skeleton");
        for (var i = 0; i < 60; i++)
        {
            new SceneObject($"Bone {i}", skeleton.Transform).Add<NetworkTransform>(static bone =>
            {
                bone.Channel = Channel.Reliable;
                bone.OwnerMayScale = true;
            });
        }
        // Comes last, when the bones and their transforms already hang below the skeleton.
        skeleton.Add<NetworkObject>();
    }
}
