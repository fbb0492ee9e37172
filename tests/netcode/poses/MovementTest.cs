/*
 * Checks how poses travel between an owning client, the server and the other clients. Most tests
 * take three views of one object, the owner's, the server's and a bystander's, move one of them,
 * let frames pass and compare the rest. They cover smooth following, jumps, a change of owner, the
 * lower rate for distant observers and silence at rest. The last test needs no room: it packs a
 * pose to bytes and back.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Poses;

public sealed class MovementTest
{
    [Fact]
    public void A_client_moves_its_player_smoothly_and_to_the_very_same_place_everywhere()
    {
        using var room = new TestPeers(clients: 2);
        var mine = room.Clients[0].Player!.Transform;
        var servers = room.Server.Copy(mine.Find<Guest>()!)!.Transform;
        var theirs = room.Clients[1].Copy(mine.Find<Guest>()!)!.Transform;

        var steps = new List<float>();
        for (var frame = 0; frame < 100; frame++)
        {
            // The step is measured on the other client's copy, across one frame in which the owner
            // moved by 0.04.
            var before = theirs.Position.X;
            mine.Position += new Vector3(0.04f, 0, 0); // Two metres a second.
            room.Frames();
            steps.Add(theirs.Position.X - before);
        }
        // After a moment to fall into step, each frame moves the copy about as far as the original.
        Assert.All(steps.Skip(40), static step => Assert.InRange(step, 0.03f, 0.05f));
        // The copy may lag but not lead. At two metres a second, 0.5 metres is a quarter of a
        // second.
        Assert.InRange(mine.Position.X - theirs.Position.X, 0, 0.5f);

        mine.LocalRotation = Rotation.FromAngles(0, 33.3f, 0);
        // The fifth decimal is finer than the millimetre that the packed pose is tested for, yet
        // the comparisons below are exact. So a pose at rest has to arrive more precisely than one
        // within a packed millimetre.
        mine.Position = new Vector3(4.00012f, 1, 2);
        room.Seconds(1);
        Assert.Equal(mine.Position, servers.Position);
        Assert.Equal(mine.Position, theirs.Position);
        Assert.Equal(mine.LocalRotation, theirs.LocalRotation);
    }

    [Fact]
    public void What_the_server_puts_elsewhere_is_there_at_once_and_stays()
    {
        using var room = new TestPeers(clients: 2);
        var mine = room.Clients[0].Player!.Transform;
        var servers = room.Server.Copy(mine.Find<Guest>()!)!.Transform;
        var theirs = room.Clients[1].Copy(mine.Find<Guest>()!)!.Transform;
        mine.Position = new Vector3(1, 0, 0);
        // Lets the first metre reach everybody, so that the jump starts from a settled place near
        // 1.
        room.Seconds(0.5f);

        room.Server.Do(() =>
        {
            servers.Position = new Vector3(50, 0, 0);
            // Jump comes after the new position is set and marks the change as one that copies
            // must not glide through.
            servers.Find<NetworkTransform>()!.Jump();
        });
        for (var frame = 0; frame < 30; frame++)
        {
            mine.Position += new Vector3(0.01f, 0, 0); // Walking on all the time.
            room.Frames();
            // The owner walks 0.3 metres at most in this loop, so a copy is either still near 1 or
            // already at 50 and beyond. A value such as 20 would mean that it was interpolated
            // across the gap.
            Assert.True(theirs.Position.X is < 2 or >= 50, $"It glides through {theirs.Position.X}.");
            // The first six frames, 0 to 5, are left out, because the owner may still be sending
            // from its old place. After that its steps must build on 50, and old poses must not
            // pull the server back.
            if (frame > 5) Assert.InRange(servers.Position.X, 50, 51);
        }
        Assert.InRange(mine.Position.X, 50, 51);
    }

    [Fact]
    public void A_thing_stays_where_the_hand_let_it_go_and_the_server_goes_on()
    {
        using var room = new TestPeers(clients: 2);
        var lamp = room.Server.Do(() =>
        {
            var thing = Templates.Lamp.Instantiate();
            // Set before the spawn on the server's object. It lets the scale that the owner sets
            // below count for the others too.
            thing.Find<NetworkTransform>()!.OwnerMayScale = true;
            NetworkServer.Spawn(thing, NetworkServer.Connections[0]);
            return thing.Find<Lamp>()!;
        });
        room.Frames(2);
        var held = room.Clients[0].Copy(lamp)!;
        held.Transform.Position = new Vector3(1, 2, 3);
        held.Transform.LocalScale = new Vector3(2);
        // The release follows the move within the same frame. The last pose must therefore reach
        // the server although ownership ends right behind it.
        room.Clients[0].Do(held.CmdRelease);
        room.Frames(2);
        Assert.False(held.IsOwned);
        Assert.Equal(new Vector3(1, 2, 3), lamp.Transform.Position);

        room.Server.Do(() => lamp.Transform.Position = new Vector3(1, 0, 3)); // It falls.
        room.Seconds(1);
        // The former owner's copy now has to follow the server instead of holding on to the pose
        // it set itself.
        Assert.Equal(new Vector3(1, 0, 3), held.Transform.Position);
        // The scale came from the former owner and has to outlast the change of hands, also at a
        // client that never held the lamp.
        Assert.Equal(new Vector3(2), room.Clients[1].Copy(lamp)!.Transform.LocalScale);
    }

    [Fact]
    public void Far_people_move_less_often_and_end_at_the_same_place()
    {
        // With a near distance of 10, the walker and the near client stay within it, while the far
        // one stands 100 metres away.
        using var room = new TestPeers(clients: 3, prepareManager: static place => place.Find<NetworkManager>()!.NearDistance = 10);
        var (walker, near, far) = (room.Clients[0], room.Clients[1], room.Clients[2]);
        far.Player!.Transform.Position = new Vector3(100, 0, 0);
        // The far player's own move has to be over before the counting starts, or its traffic
        // would distort the ratio.
        room.Seconds(1);
        long Received(TestPeers.Peer peer) => peer.Do(() => NetworkClient.BytesReceived);
        var before = (Near: Received(near), Far: Received(far));
        for (var frame = 0; frame < 100; frame++)
        {
            walker.Player!.Transform.Position += new Vector3(0.02f, 0, 0);
            room.Frames();
        }
        // The far client may get between a fifth and a half of the near client's bytes over the
        // same hundred frames.
        Assert.InRange((Received(far) - before.Far) / (double)(Received(near) - before.Near), 0.2, 0.5);
        room.Seconds(1);
        Assert.Equal(walker.Player!.Transform.Position, far.Copy(walker.Player.SceneObject.Find<Guest>()!)!.Transform.Position);
    }

    [Fact]
    public void What_stands_still_sends_nothing()
    {
        using var room = new TestPeers(clients: 2);
        room.Seconds(1);
        Assert.Equal(0, room.Server.Do(() => ServerSession.Of(World.Current).Poses.Busy));
        Assert.Equal(0, room.Clients[0].Do(() => ClientSession.Of(World.Current).Poses.Busy));
    }

    [Theory]
    [InlineData(0, 0, 0, 0, 0, 0)]
    [InlineData(1.5, -2.25, 1047, 10, 200, 300)]
    [InlineData(-1047, 0.001, 0.0005, 359, 90, 0)]
    public void A_packed_pose_keeps_millimetres_and_a_fifth_of_a_degree(float x, float y, float z, float pitch, float yaw, float roll)
    {
        var pose = new Pose(new Vector3(x, y, z), Rotation.FromAngles(pitch, yaw, roll), Vector3.One);
        Assert.True(PackedPose.TryPack(pose, out var packed));
        Span<byte> bytes = stackalloc byte[PackedPose.Size];
        packed.Write(bytes);
        // The scale is not among the packed bytes; whoever unpacks has to supply it.
        var read = PackedPose.Read(bytes).Unpack(Vector3.One);
        Assert.InRange(Vector3.Distance(pose.Position, read.Position), 0, 0.001f);
        Assert.InRange(Rotation.Angle(pose.Rotation, read.Rotation), 0, 0.2f);
        // Packing refuses what it cannot represent, a NaN or a coordinate as large as 1e9, by
        // returning false.
        Assert.False(PackedPose.TryPack(pose with { Position = new Vector3(x, float.NaN, z) }, out _));
        Assert.False(PackedPose.TryPack(pose with { Position = new Vector3(x, y, 1e9f) }, out _));
    }
}
