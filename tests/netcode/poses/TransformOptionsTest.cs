/*
 * Checks the settings of NetworkTransform on a crane whose hook, a child object, is the
 * synchronized target. RoomWithCrane builds that scene for a server and one client and applies a
 * test's settings while building it. SyncOf then fetches the component from either peer, so that a
 * test can move the original and read the copy. The settings are channel, space, fixed steps,
 * being enabled and who may move the target.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Poses;

public sealed class TransformOptionsTest
{
    /// <summary>A crane whose hook is moved, not the crane itself.</summary>
    private static TestPeers RoomWithCrane(Action<NetworkTransform>? prepare = null) => new(clients: 1, scene: () =>
    {
        var crane = new SceneObject("Crane");
        crane.Add<NetworkObject>();
        var sync = crane.Add<NetworkTransform>();
        // The target is a child, so moving the crane also moves the hook in the world. That makes
        // local and world space tell apart.
        sync.Target = new SceneObject("Hook", crane.Transform).Transform;
        prepare?.Invoke(sync);
    });

    private static NetworkTransform SyncOf(TestPeers.Peer peer) => peer.Do(() => Search.ByName("Crane")!.Find<NetworkTransform>()!);

    [Theory]
    [InlineData(Channel.Unreliable, PoseSpace.Local, false)]
    [InlineData(Channel.Reliable, PoseSpace.World, false)]
    [InlineData(Channel.Unreliable, PoseSpace.World, true)]
    public void Another_target_follows_on_either_channel_in_either_space_and_in_fixed_steps(
        Channel channel, PoseSpace space, bool inFixedSteps)
    {
        using var room = RoomWithCrane(sync => (sync.Channel, sync.Space, sync.InFixedSteps) = (channel, space, inFixedSteps));
        var (original, copy) = (SyncOf(room.Server), SyncOf(room.Clients[0]));
        // Moves just the client's crane, to give the two spaces different results. A local (0, 1,
        // 0) lands at (0, 1, 5) under the moved crane, while a world pose puts the hook at (0, 1,
        // 0).
        copy.Transform.Position = new Vector3(0, 0, 5);
        original.Target!.LocalPosition = Vector3.UnitY;
        room.Seconds(1);
        Assert.Equal(new Vector3(0, 1, space == PoseSpace.Local ? 5 : 0), copy.Target!.Position);
        // The crane keeps the place the client gave it, because the component writes to its target
        // and not to its own transform.
        Assert.Equal(new Vector3(0, 0, 5), copy.Transform.Position);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Switched_off_nothing_moves_and_switched_on_it_catches_up(bool atTheSource)
    {
        using var room = RoomWithCrane();
        var (original, copy) = (SyncOf(room.Server), SyncOf(room.Clients[0]));
        (atTheSource ? original : copy).Enabled = false;
        original.Target!.Position = Vector3.One;
        room.Seconds(1);
        // Disabling either end is enough to hold the copy still.
        Assert.Equal(Vector3.Zero, copy.Target!.Position);
        (atTheSource ? original : copy).Enabled = true;
        // The hook has not moved since, so the pose it reached while one end was off has to be
        // delivered now.
        room.Seconds(1);
        Assert.Equal(Vector3.One, copy.Target.Position);
    }

    [Fact]
    public void What_the_server_alone_moves_is_not_moved_by_its_owner()
    {
        using var room = RoomWithCrane(static sync => sync.Source = MovedBy.Server);
        var (original, copy) = (SyncOf(room.Server), SyncOf(room.Clients[0]));
        // The client becomes the owner, which with another source might entitle it to move the
        // hook.
        room.Server.Do(() => original.NetworkObject!.GiveTo(NetworkServer.Connections[0]));
        room.Frames(2);
        copy.Target!.Position = Vector3.UnitX;
        room.Seconds(1);
        Assert.Equal(Vector3.Zero, original.Target!.Position);
        original.Target.Position = Vector3.UnitY;
        room.Seconds(1);
        // The owner's own change to UnitX does not last either: the server's next pose replaces
        // it.
        Assert.Equal(Vector3.UnitY, copy.Target.Position);
    }
}
