/*
 * Plays takes, throws and releases in rooms of several peers and checks that the server and the
 * clients agree on what became of the thing. Each test builds its own TestRoom, mostly with a box
 * in its scene, lets somebody take it and let it go, steps the room, and then reads the peers' own
 * copies through Box(). Link delay, frame rate, device and removal mode vary from test to test.
 * AddBall and AddManager build the scenes that need a certain removal mode or an admin's controls.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using static NetworkThrowableObject;

namespace Kovra.Tests.Interaction;

public class ThrowingTest
{
    /// <summary>
    /// Its length is about 6.3, well over the limit of 2.0 named in the log. A quarter of it is
    /// about 1.6 and stays below, so Fast / 4 serves as the release that is no throw.
    /// </summary>
    private static readonly Vector3 Fast = new(0, 2, 6);

    [Fact]
    public void A_throw_flies_the_same_way_for_everybody_and_again_after_it_came_back()
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"));
        var mina = Thrower(room);
        var jonas = room.Enter("Jonas", DeviceKind.Phone);
        jonas.Link.Set(loss: 0.05, delaySeconds: 0.1);
        // The second round starts from a box that has already flown and returned, so state left
        // over from the first flight would show here.
        for (var round = 0; round < 2; round++)
        {
            mina.Take();
            mina.Throw(Fast);
            RoomPeer[] peers = [room.Server, mina.Person, jonas];
            var paths = peers.Select(_ => new List<Vector3>()).ToArray();
            for (var frame = 0; frame < 270; frame++)
            {
                room.Frames();
                for (var i = 0; i < peers.Length; i++) paths[i].Add(peers[i].Box().Position);
            }

            // The others see it a moment later, so ways are compared and not moments. The server's has a point every 18 cm.
            Assert.All(paths, path => Assert.InRange(path.Max(place => place.Y), 2.4f, 2.7f));
            // Near the hand the ways may differ, so only points beyond 3.7 m count. Each needs
            // some point of the server's way, paths[0], within 20 cm, whenever it was passed.
            foreach (var place in paths.SelectMany(path => path).Where(place => place.Z > 3.7f))
                Assert.InRange(paths[0].Min(onServer => Vector3.Distance(onServer, place)), 0, 0.2f);
            Assert.InRange(room.Server.Box().Position.Z, 10, 30);
            Things.AssertSameForAll(room.Server, mina.Person, jonas);

            // Only after this wait is the box expected back at its start, where the next round
            // takes it.
            room.Seconds(1.5f);
            Near.Equal(Things.Start, room.Server.Box().Position);
            Things.AssertSameForAll(room.Server, mina.Person, jonas);
        }
    }

    [Fact]
    public void On_a_slow_link_it_does_not_leap_back_before_the_eyes_of_its_thrower()
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"));
        var mina = Thrower(room);
        mina.Person.Link.Set(delaySeconds: 0.1);
        mina.Take();
        mina.Throw(Fast);
        // The greatest Z seen so far is raised before the check, so the difference is never
        // negative. A box seen at 7.4 and then at 7.0 gives 0.4 and fails. The loop ends when the
        // box has once been seen at 10 m.
        for (var farthest = 0f; farthest < 10; room.Frames())
        {
            farthest = MathF.Max(farthest, mina.Box.Position.Z);
            Assert.InRange(farthest - mina.Box.Position.Z, 0, 0.3f);
        }
    }

    [Fact]
    public void It_also_flies_when_it_is_thrown_before_the_server_has_answered_the_hand()
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"));
        var mina = Thrower(room);
        var jonas = room.Enter("Jonas");
        // The delay is set only now, so entering is not slowed. The check of Owns below proves
        // that the throw really came before the server's answer.
        mina.Person.Link.Set(delaySeconds: 0.3);
        mina.Aim();
        mina.Ask();
        mina.Throw(Fast);
        Assert.False(mina.Owns);
        room.Until(() => mina.Box.Position.Z > 8 && jonas.Box().Position.Z > 8, mostSeconds: 3);
    }

    [Fact]
    public void It_stays_in_the_air_when_it_is_taken_and_let_go_before_the_server_has_answered_the_hand()
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"));
        var mina = Thrower(room);
        mina.Take();
        mina.Throw(Fast / 4);
        room.Seconds(1);
        // The slow release above has left the box in the air. This place on the server is what the
        // second, unanswered take must not change.
        var place = room.Server.Box().Position;
        mina.Person.Link.Set(delaySeconds: 0.3);
        mina.Aim();
        mina.Ask();
        mina.LetGo();
        Assert.False(mina.Owns);
        // Long enough for the delayed messages about taking and letting go to arrive, so a late
        // answer that moved the box would be noticed.
        room.Seconds(2);
        Near.Equal(place, room.Server.Box().Position, 0.01f);
        Things.AssertSameForAll(room.Server, mina.Person, room.Enter("Late"));
    }

    /// <summary>
    /// At six frames a second MoveHand rounds 0.2 s (1.2 frames) to one step and 0.4 s (2.4 frames)
    /// to two. The grip opens in the last of them, so the speed must be found from very few hand
    /// positions.
    /// </summary>
    [Theory]
    [InlineData(0.2f)]
    [InlineData(0.4f)]
    public void At_six_frames_a_second_a_throw_is_one_too(float secondsOfSwing)
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"), framesPerSecond: 6);
        var sara = room.EnterHeadset();
        sara.MoveHand(sara.Box().Position);
        sara.Grip();
        room.Seconds(1);
        sara.MoveHand(sara.Hand().Position + new Vector3(0, 0.2f, 0.9f), seconds: secondsOfSwing, letsGo: true);
        room.Seconds(1);
        Assert.InRange(room.Server.Box().Position.Z, 5, 20);
    }

    /// <summary>With the keys that play a headset.</summary>
    [Theory]
    [InlineData(60), InlineData(10), InlineData(5)]
    public void Somebody_at_a_desk_can_throw_too(int framesPerSecond)
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"), framesPerSecond: framesPerSecond);
        var sara = room.EnterHeadset();
        sara.Input.FeedMouse(sara.Do(() => Camera.Main!.ToScreen(sara.Box().Position).AsVector2()), Vector2.One);
        room.Frames(3);
        sara.Tap(Key.G);
        // R goes down between the two taps of G and is not released, so it is still held when the
        // second tap lets the box go.
        sara.Input.FeedKey(Key.R, true);
        sara.Tap(Key.G);
        room.Seconds(1);
        Assert.InRange(room.Server.Box().Position.Z, 4, 10);
    }

    /// <summary>
    /// Three releases that must leave the box hanging: one too slow, one whose only fast movement
    /// is a jump within a single frame, and one at full speed but with both hands on it. The logged
    /// reason tells them apart, so a case cannot pass for the wrong cause.
    /// </summary>
    [Theory]
    [InlineData("slow", "(below 2.0)")]
    [InlineData("one jump", "(below 2.0)")]
    [InlineData("two hands", "(two-hand grab — no throw)")]
    public void What_is_no_throw_stays_in_the_air_for_everybody(string how, string reason)
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"));
        var mina = Thrower(room);
        mina.Take();
        if (how == "two hands") mina.Enlarge();
        if (how == "one jump") mina.Move(mina.Right, Vector3.UnitZ, seconds: 1 / 60f);
        mina.Throw(how == "two hands" ? Fast : how == "slow" ? Fast / 4 : default);
        // Read from the thrower's copy right after the release, so the server must settle where
        // she saw it let go and not where an earlier message had it.
        var place = mina.Box.Position;
        room.Seconds(2);

        Assert.True(room.Logged($"PLACED kinematic {reason}"));
        Near.Equal(place, room.Server.Box().Position, 0.01f);
        Things.AssertSameForAll(room.Server, mina.Person, room.Enter("Late"));
    }

    /// <summary>
    /// A turn of 45 degrees in 0.3 s moves something four metres out at roughly 10 m/s, far over
    /// the throwing limit, though the hand itself stays in place. The note must still exist and
    /// hang to the right, where the ray now points: at four metres that is an X of about 2.8.
    /// </summary>
    [Fact]
    public void What_hangs_on_a_ray_is_not_thrown_away_by_a_turn_of_the_wrist()
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        sara.Find<NetworkNoteSpawner>().CmdSpawnNote("Hang me", Color.White, new Vector3(0, 1.6f, 4), Quaternion.Identity);
        // The note is spawned through the server, and Find throws while this peer has no copy yet.
        room.Seconds(0.3f);
        var note = sara.Find<NetworkNote>();
        sara.PointAt(note.Transform.Position);
        sara.Grip();
        sara.Headset.Right.FedStick = Vector2.UnitY;
        room.Seconds(1);
        sara.Headset.Right.FedStick = default;
        room.Seconds(0.3f);
        sara.MoveHand(sara.Hand().Position, seconds: 0.3f, rotation: Rotation.FromAngles(0, 45, 0), letsGo: true);
        room.Seconds(2);
        Assert.True(note.Exists() && note.Transform.Position.X > 2);
    }

    [Theory]
    [InlineData(RemovalMode.Nothing, true)]
    [InlineData(RemovalMode.Destroy, false)]
    [InlineData(RemovalMode.Deactivate, false)]
    public void After_its_flight_it_is_frozen_and_stays_or_goes_also_for_a_latecomer(RemovalMode mode, bool stays)
    {
        using var room = new TestRoom(scene: () => AddBall(mode));
        var mina = Thrower(room);
        var jonas = room.Enter("Jonas");
        mina.Take();
        mina.Throw(Fast);
        room.Seconds(2);

        // Box() also finds inactive objects and throws when there is none, so even with Destroy
        // each peer, the latecomer included, must still have a copy, only switched off.
        Assert.All((Person[])[mina.Person, jonas, room.Enter("Late")], person => Assert.Equal(stays, person.Box().SceneObject.Active));
        Assert.Equal(!stays, jonas.Do(() => Search.ByName("DestroyEffect")) != null);
        if (stays) Assert.InRange(jonas.Box().Position.Y, 2, 3);
    }

    [Fact]
    public void Whoever_catches_it_on_any_device_saves_it_from_its_removal()
    {
        using var room = new TestRoom(scene: () => AddBall(RemovalMode.Destroy));
        var mina = Thrower(room);
        var jonas = room.Enter("Jonas", DeviceKind.Phone);
        mina.Take();
        mina.Throw(Fast);
        room.Seconds(0.2f);
        // Find enters this peer's world before the argument is evaluated, so Camera.Main is the
        // phone's own camera.
        jonas.Find<Android_GrabbableObject>().Grab(Camera.Main);
        room.Seconds(2);
        Assert.True(jonas.Find<SharedBody>().IsOwned);
    }

    [Fact]
    public void An_admin_changes_the_mode_and_brings_back_what_was_hidden()
    {
        using var room = new TestRoom(scene: () => AddManager(AddBall(RemovalMode.Nothing)));
        var mina = Thrower(room);
        var ada = room.Enter("Ada", admin: true);
        // Both components come from the admin's world. The mode is changed before the throw, so
        // the flight ends under the new one.
        ada.Find<NetworkThrowableManager>().MarkAsDeactivate(ada.Find<NetworkThrowableObject>());
        mina.Take();
        mina.Throw(Fast);
        room.Seconds(1);
        Assert.False(mina.Box.SceneObject.Active);
        var hidden = room.Server.Box().Position;
        // The ray starts a metre before the hidden box and runs two metres through its place. It
        // must hit nothing, so hiding has to take away the collider as well as the picture.
        Assert.False(room.Server.Do(() => Physics.RayCast(new Ray(hidden - Vector3.UnitZ, Vector3.UnitZ), out _, length: 2)));

        ada.Find<NetworkThrowableManager>().CmdReactivateAll();
        room.Seconds(1);
        Near.Equal(Things.Start, mina.Box.Position);
        mina.Take();
        Assert.True(mina.IsHolding);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void What_somebody_holds_is_taken_back_to_its_start_as_well(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => AddManager(AddBall(RemovalMode.ReturnToStart)));
        var mina = Holder.Enter(room, device);
        var ada = room.Enter("Ada", admin: true);
        mina.Take();
        mina.Carry();
        ada.Find<NetworkThrowableManager>().CmdReactivateAll();
        room.Seconds(1);
        Assert.False(mina.IsHolding);
        // The holder goes on moving as if still holding. A grab that had only been hidden on this
        // side would pull the box away from its start again.
        mina.Carry();
        room.Seconds(0.5f);
        Near.Equal(Things.Start, mina.Box.Position);
        Things.AssertSameForAll(room.Server, mina.Person, ada);
    }

    /// <summary>
    /// The commands are called directly, with a huge speed in one case and a huge spin in the
    /// other, and a negative scale is set before the release. Had the throw counted, Destroy would
    /// have ended it with a removal.
    /// </summary>
    [Theory]
    [InlineData(1e30f, 0)]
    [InlineData(1, 1e9f)]
    public void A_throw_with_absurd_numbers_changes_nothing(float speed, float spin)
    {
        using var room = new TestRoom(scene: () => AddBall(RemovalMode.Destroy));
        var eve = Thrower(room);
        eve.Take();
        eve.Person.Find<NetworkThrowableObject>().CmdThrown(new Vector3(speed), new Vector3(spin));
        eve.Box.LocalScale = new Vector3(-5000);
        eve.Person.Find<NetworkGrabbableObject>().CmdRelease();
        room.Seconds(2);
        Near.Equal(Things.Start, room.Server.Box().Position);
        Assert.Equal(Vector3.One, room.Server.Box().LocalScale);
    }

    [Fact]
    public void Who_tells_of_throws_a_thousand_times_a_second_costs_the_others_little()
    {
        using var room = new TestRoom(scene: () => AddBall(RemovalMode.Nothing));
        var eve = Thrower(room);
        var jonas = room.Enter("Jonas");
        eve.Take();
        // Read after the take, so that only the traffic of the loop is counted: 120 frames with
        // ten pairs of messages each. The limit of 40,000 bytes leaves about 333 per frame, or 33
        // per pair.
        var before = jonas.Link.FromServer.Bytes;
        for (var frame = 0; frame < 120; frame++)
        {
            // Looked up anew in each frame because stepping the room runs the other peers too, and
            // Find enters this person's world again before the commands are called.
            var ball = eve.Person.Find<NetworkThrowableObject>();
            for (var i = 0; i < 10; i++)
            {
                ball.CmdThrown(Fast, default);
                ball.CmdDropped();
            }
            room.Frames();
        }
        Assert.InRange(jonas.Link.FromServer.Bytes - before, 0, 40_000);
    }

    /// <summary>
    /// Puts the throwing component on the plain grabbable box, so that the test chooses the removal
    /// mode itself. Call it while the scene is being built.
    /// </summary>
    internal static NetworkThrowableObject AddBall(RemovalMode mode)
    {
        var ball = Things.AddBox().Add<NetworkThrowableObject>();
        ball.removalMode = mode;
        return ball;
    }

    /// <summary>
    /// The listed ball must belong to the same scene, since the manager refers to it directly.
    /// </summary>
    internal static void AddManager(NetworkThrowableObject listed)
    {
        var manager = new SceneObject("Throwables");
        manager.Add<NetworkObject>();
        manager.Add<NetworkThrowableManager>().returnList = [listed];
    }

    private static HeadsetHolder Thrower(TestRoom room) => (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset);
}
