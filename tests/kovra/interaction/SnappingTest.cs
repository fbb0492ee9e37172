/*
 * Checks how a piece snaps into a socket, stays there, comes out again and is reset, and when it
 * must not snap. AddBoard builds the scene with two sockets and returns the piece, not the board,
 * so the tests set the piece's options on its result. PutIntoSecond takes the piece, carries it to
 * the second socket, lets go and waits for the peers to agree. The tests then read occupancy and
 * positions on the server and on the clients, since a snap has to look the same on both.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Interaction;

/// <summary>A board of two sockets under one identity. The second is where <see cref="Holder.Carry"/> leads.</summary>
public class SnappingTest
{
    private static readonly Vector3 Second = new(1, 1.7f, 1.9f);

    [Theory, MemberData(nameof(HoldingTest.Kinds), MemberType = typeof(HoldingTest))]
    public void A_piece_snaps_into_the_second_socket_stays_for_a_latecomer_and_can_be_taken_out_again(DeviceKind kind)
    {
        // The piece would go home one second after its release, but PutIntoSecond waits three. It
        // is found in the socket only if the snap holds off that return.
        using var room = new TestRoom(scene: () => AddBoard().Find<SnapToPosition>()!.delayBeforeReturn = 1);
        var mina = Holder.Enter(room, kind);
        var jonas = room.Enter("Jonas");
        var snaps = new List<string?>();
        jonas.Find<XRSnapPlaceable>().OnSnapped.AddListener(zone => snaps.Add(zone?.Name));
        mina.Person.Link.Set(loss: 0.05, delaySeconds: 0.1);
        PutIntoSecond(room, mina);

        RoomPeer[] all = [room.Server, mina.Person, jonas, room.Enter("Late")];
        Assert.All(all, peer => Near.Equal(Second, peer.Box().Position, 0.001f));
        Assert.All(all, peer => Assert.Equal([false, true], Occupied(peer)));
        // An occupied socket is switched off, on the latecomer's side too.
        Assert.All(all, peer => Assert.False(peer.Find<XRSnapZone>("Socket 2").SceneObject.Active));
        Assert.Equal(["Socket 2"], snaps);

        mina.Take();
        room.Seconds(0.5f);
        Assert.All(all, peer => Assert.Equal([false, false], Occupied(peer)));
        mina.Carry();
        mina.LetGo();
        // Let go after another Carry, the piece must fall to the floor and not be drawn back into
        // a socket.
        room.Until(() => mina.Box.Position.Y < 0.3f, mostSeconds: 2);
    }

    [Fact]
    public void A_changed_client_that_asks_again_and_again_snaps_a_piece_only_once()
    {
        using var room = new TestRoom(scene: () => AddBoard());
        var eve = Holder.Enter(room, DeviceKind.Desktop, "Eve");
        var snaps = 0;
        room.Server.Find<XRSnapPlaceable>().OnSnapped.AddListener(_ => snaps++);
        PutIntoSecond(room, eve);
        var board = eve.Person.Find<NetworkObject>("Board").NetworkId;
        // The sockets have no network identity of their own, so a request names the board and a
        // position. The one snap counted below is that made by hand; these ten add none.
        for (var i = 0; i < 10; i++) eve.Box.Find<XRSnapPlaceable>()!.CmdRequestSnap(board, Second, Quaternion.Identity);
        room.Seconds(0.5f);
        Assert.Equal(1, snaps);
    }

    [Fact]
    public void A_piece_that_becomes_a_child_of_its_socket_is_not_hidden_with_it()
    {
        using var room = new TestRoom(scene: () => AddBoard().Find<XRSnapPlaceable>()!.parentToZone = true);
        var mina = Holder.Enter(room, DeviceKind.Desktop);
        PutIntoSecond(room, mina);
        Assert.Equal([false, true], Occupied(mina.Person));
        // The piece hangs below the board and not the socket, because an occupied socket is
        // inactive and would hide its children.
        Assert.Equal(("Board", true), (mina.Box.Parent?.Name, mina.Box.SceneObject.Active));
        Near.Equal(Second, mina.Box.Position);
    }

    [Fact]
    public void A_reset_puts_the_piece_back_also_for_one_who_never_saw_it_there()
    {
        using var room = new TestRoom(scene: () => AddBoard());
        PutIntoSecond(room, Holder.Enter(room, DeviceKind.Desktop));
        var late = room.Enter("Late");
        room.Server.Do(XRSnapPlaceable.ResetAllForRoom);
        room.Seconds(0.5f);
        // The reset runs on each peer by itself. This client knows the piece only from the socket,
        // so it can't go back to a place that it has seen.
        late.Do(XRSnapPlaceable.ResetAllForRoom);

        Near.Equal(Things.Start, late.Box().Position);
        Assert.False(late.Find<XRSnapPlaceable>().IsSnapped || room.Server.Box().Find<RigidBody>()!.IsKinematic);
        Assert.True(late.Find<XRSnapZone>("Socket 2").SceneObject.Active);
    }

    /// <summary>
    /// Each case spoils one condition and leaves the others as they are, so a snap that is refused
    /// can be traced to its reason.
    /// </summary>
    [Theory]
    [InlineData("thrown")]
    [InlineData("taken")]
    [InlineData("of another kind")]
    [InlineData("far away")]
    public void It_does_not_snap_when_it_is_thrown_or_the_socket_is_not_for_it(string why)
    {
        using var room = new TestRoom(scene: () =>
        {
            AddBoard().Find<XRSnapPlaceable>()!.snapId = why == "of another kind" ? "key" : "slot_a";
            // Stands out of the way at X -3 in every case. Only "taken" uses it, to occupy the
            // socket on the server.
            Things.AddBox("SnapPiece", "Other", x: -3);
        });
        var mina = (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset);
        if (why == "taken") room.Server.Find<XRSnapZone>("Socket 2").TryOccupy(room.Server.Find<XRSnapPlaceable>("Other"));
        mina.Take();
        var board = mina.Person.Find<NetworkObject>("Board").NetworkId;
        if (why == "far away") mina.Box.Find<XRSnapPlaceable>()!.CmdRequestSnap(board, Second, Quaternion.Identity);
        else mina.Move(mina.Right, Vector3.UnitX, seconds: why == "thrown" ? 0.15f : 1);
        mina.LetGo();
        room.Seconds(1);
        Assert.False(room.Server.Find<XRSnapPlaceable>("Box").IsSnapped);
    }

    private static SceneObject AddBoard()
    {
        var board = new SceneObject("Board");
        board.Transform.Position = Vector3.UnitY;
        board.Add<NetworkObject>();
        // The sockets are 0.5 apart and 0.25 wide, so they don't overlap and a piece at Second
        // belongs clearly to the second one.
        foreach (var (name, place) in (ReadOnlySpan<(string, Vector3)>)[("Socket 1", Second with { X = 0.5f }), ("Socket 2", Second)])
        {
            var socket = new SceneObject(name, board.Transform);
            socket.Transform.Position = place;
            socket.Add<BoxCollider>(box => (box.Size, box.IsTrigger) = (new Vector3(0.25f), true));
            socket.Add<XRSnapZone>();
        }
        return Things.AddBox("SnapPiece");
    }

    private static void PutIntoSecond(TestRoom room, Holder holder)
    {
        holder.Take();
        holder.Carry();
        holder.LetGo();
        room.Seconds(3);
    }

    private static bool[] Occupied(RoomPeer peer) =>
        [peer.Find<XRSnapZone>("Socket 1").IsOccupied, peer.Find<XRSnapZone>("Socket 2").IsOccupied];
}
