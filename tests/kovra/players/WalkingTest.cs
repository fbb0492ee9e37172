/*
 * Checks how desktop players move: walking, jumping, arriving at a free place, being teleported
 * and riding on platforms. Most tests hold or tap keys, let the room run and compare positions
 * with distances worked out from speed and time. Walking is 7.5 metres a second and running 11.5,
 * and a jump lasts 0.82 seconds and rises 1.67 metres. The tests of platforms, colliders and
 * ground call the player's methods directly instead of building a scene for them.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Players;

public class WalkingTest
{
    private static RoomPlatformGameplaySettings Usual => RoomPlatformGameplaySettings.DefaultNormal;

    /// <summary>
    /// With a start yaw of 90 degrees, forward is along x, so W leads to (7.5, 0, 0) and not along
    /// z.
    /// </summary>
    [Theory]
    [InlineData(Key.W, false, 0, 0, 7.5f)]
    [InlineData(Key.W, true, 0, 0, 11.5f)]
    [InlineData(Key.A, false, 0, -7.5f, 0)]
    [InlineData(Key.W, false, 90, 7.5f, 0)]
    public void A_second_on_a_key_goes_as_far_as_the_speed_says(Key key, bool withShift, float startYaw, float x, float z)
    {
        using var room = new TestRoom(startYaw: startYaw);
        var mina = room.EnterDesktop();
        mina.Hold(1, withShift ? [key, Key.LeftShift] : [key]);
        Near.Equal(new Vector3(x, 0, z), mina.Position);
    }

    /// <summary>
    /// The share is the tolerance relative to the expected value. At 30 frames a second, 5 percent
    /// of 0.82 is 0.041 seconds, a little more than one frame of 0.033.
    /// </summary>
    [Theory]
    [InlineData(60, 0.012f)]
    [InlineData(30, 0.05f)]
    [InlineData(120, 0.05f)]
    public void A_jump_is_as_high_and_as_long_at_any_frame_rate(int framesPerSecond, float share)
    {
        using var room = new TestRoom(framesPerSecond: framesPerSecond);
        var mina = room.EnterDesktop();
        mina.Input.FeedKey(Key.Space, true);
        // Press and release both come before the next frame, and the tap still has to count as a
        // jump.
        mina.Input.FeedKey(Key.Space, false);
        var (peak, frames) = (0f, 0);
        do
        {
            // A step comes before the first look at IsGrounded, because the player is still
            // standing on the floor at that point. The limit of 1000 frames ends the loop if she
            // never lands.
            room.Frames();
            peak = Math.Max(peak, mina.Position.Y);
        }
        while (++frames < 1000 && !mina.Player.characterController!.IsGrounded);

        Assert.Equal(1.67f, peak, 1.67f * share);
        Assert.Equal(0.82f, (float)frames / framesPerSecond, 0.82f * share);
        room.Frames(2);
        Near.Equal(Vector3.Zero, mina.Position, 0.01f);
    }

    /// <summary>
    /// At 3 frames a second a jump lasts less than three frames, so a crude step would miss the
    /// height by far. The key stays down for two seconds, which gives more than one jump to find
    /// the peak in.
    /// </summary>
    [Theory]
    [InlineData(3)]
    [InlineData(5)]
    [InlineData(12)]
    public void A_machine_that_draws_slowly_jumps_no_higher(int framesPerSecond)
    {
        using var room = new TestRoom(framesPerSecond: framesPerSecond);
        var mina = room.EnterDesktop();
        mina.Input.FeedKey(Key.Space, true);
        var peak = 0f;
        for (var frame = 0; frame < 2 * framesPerSecond; frame++)
        {
            room.Frames();
            peak = Math.Max(peak, mina.Position.Y);
        }
        Assert.InRange(peak, 1.5f, 1.7f);
    }

    [Fact]
    public void Nobody_arrives_inside_somebody_else_while_a_place_is_free_and_who_has_to_can_walk_out()
    {
        using var room = new TestRoom();
        room.Server.Do(() => new SceneObject("Side door").Add<StartPosition>().Transform.Position = new(5, 0.05f, 0));
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        // Mina stays at the entrance while Jonas walks away from the side door, which frees it for
        // Sara.
        jonas.Hold(0.5f, Key.W);
        Near.Equal(new(5, 0, 0), room.EnterDesktop("Sara").Position);

        // Both places are taken now, so David arrives in Mina's place. Their bodies overlap, and
        // he must still get the full 7.5 metres away.
        var david = room.EnterDesktop("David");
        Near.Equal(mina.Position, david.Position, metres: 0.1f);
        david.Hold(1, Key.S);
        Near.Equal(new(0, 0, -7.5f), david.Position);
    }

    [Fact]
    public void Who_holds_the_jump_key_jumps_again_at_each_landing()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        mina.Input.FeedKey(Key.Space, true);
        // One whole jump and half of the next, which ends near the second peak of 1.67. Without a
        // second jump she would be standing on the floor.
        room.Seconds(0.82f + 0.41f);
        Assert.True(mina.Position.Y > 1.5f);
    }

    [Fact]
    public void The_room_can_forbid_running_jumping_and_walking()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        mina.Player.ApplyRoomGameplaySettings(Usual with { canSprint = false, canJump = false });
        // Shift and Space have no effect: she covers the 7.5 metres of a walk instead of 11.5, and
        // ends on the floor.
        mina.Hold(1, Key.W, Key.LeftShift, Key.Space);
        Near.Equal(new Vector3(0, 0, 7.5f), mina.Position);

        mina.Player.ApplyRoomGameplaySettings(Usual with { canWalk = false });
        // W no longer moves her, so the position is the same as before.
        mina.Hold(1, Key.W);
        Near.Equal(new Vector3(0, 0, 7.5f), mina.Position);
    }

    [Fact]
    public void Others_see_the_walk_start_and_stop_and_an_even_pace_in_between()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.Hold(1, Key.D);
        var seen = mina.SeenBy(jonas);
        // The same animation is watched in Jonas's copy and in Mina's own, as both have to start
        // and stop.
        AvatarWalkAnimation[] walks = [seen.Avatar!.Find<AvatarWalkAnimation>()!, mina.Player.Avatar!.Find<AvatarWalkAnimation>()!];
        Assert.All(walks, walk => Assert.True(walk.IsIdle));

        mina.Input.FeedKey(Key.W, true);
        room.Seconds(1);
        Assert.All(walks, walk => Assert.True(walk.IsWalking));
        Assert.Equal(7.5f, seen.SyncedLocomotionSpeed, 0.05f);
        for (var i = 0; i < 60; i++)
        {
            var before = seen.Transform.Position;
            room.Frames();
            // One frame's distance times 60 is the speed in metres a second. It may differ by 1,
            // so a copy that stands still for a frame and then leaps fails, even if its average is
            // right.
            Assert.Equal(7.5f, (seen.Transform.Position - before).Z * 60, 1f);
        }

        mina.Hold(0, Key.W);
        Assert.All(walks, walk => Assert.True(walk.IsIdle));
        Near.Equal(mina.Position, seen.Transform.Position);
    }

    [Fact]
    public void A_teleport_moves_and_turns_every_copy_and_stays_so()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.OnServer.ServerTeleportTo(20, 0, -30, applyYaw: true, 135);
        // After a second, poses sent before the teleport have had time to arrive, so a copy that
        // they pulled back would be found out.
        room.Seconds(1);
        foreach (var copy in new[] { mina.Player, mina.OnServer, mina.SeenBy(jonas) })
        {
            Near.Equal(new Vector3(20, 0, -30), copy.Transform.Position);
            Near.Faces(0, 135, copy.Transform);
            Near.Faces(0, 135, copy.playerCamera!.Transform);
        }
    }

    [Fact]
    public void A_teleport_leaves_off_a_collider_that_a_seat_switched_off()
    {
        using var room = new TestRoom();
        var player = room.EnterDesktop().Player;
        // The teleport has to leave the collider as it found it. Switching it on regardless would
        // let it collide while the player sits.
        player.characterController!.Enabled = false;
        player.ApplyWorldTeleport(new Vector3(3, 0, 0));
        Assert.False(player.characterController.Enabled);
    }

    [Fact]
    public void A_platform_is_kept_for_three_steps_without_contact_and_left_at_once_by_a_jump()
    {
        using var room = new TestRoom();
        var player = room.EnterDesktop().Player;
        var (ground, elsewhere) = (Search.ByName("Floor")!.Transform, new SceneObject("Lift").Transform);
        // Runs one step of the platform check and is true only if both flags still say that the
        // player rides.
        bool RidesAfterStep(bool jumps = false)
        {
            player.RefreshMovingPlatformState(player.characterController, jumps);
            return player.IsRidingMovingPlatform && player.IsOnMovingPlatform;
        }

        // The player stands on the floor and never touches the lift, so it lasts for three steps
        // and is gone at the fourth. The floor is under her feet, and six steps do not end that
        // ride.
        player.RegisterMovingPlatform(elsewhere);
        Assert.Equal([true, true, true, false], Enumerable.Range(0, 4).Select(_ => RidesAfterStep()).ToArray());
        player.RegisterMovingPlatform(ground);
        Assert.All(Enumerable.Range(0, 6), _ => Assert.True(RidesAfterStep()));
        Assert.False(RidesAfterStep(jumps: true));
    }

    [Fact]
    public void A_turning_platform_takes_place_and_look_along()
    {
        using var room = new TestRoom();
        var player = room.EnterDesktop().Player;
        // The player is 2 in front of the pivot at (0, 0, -2). A quarter turn makes that offset
        // (2, 0, 0), and with the lift of 1 she ends at (2, 1, -2).
        player.ApplyPlatformMotion(pivot: new Vector3(0, 0, -2), deltaPosition: Vector3.UnitY, Rotation.FromAngles(0, 90, 0));
        Near.Equal(new Vector3(2, 1, -2), player.Transform.Position);
        Near.Faces(0, 90, player.playerCamera!.Transform);
    }

    [Theory]
    [InlineData(0.2f, true)]
    [InlineData(1f, false)]
    public void Ground_just_below_the_soles_is_good_for_a_jump(float height, bool isGood)
    {
        using var room = new TestRoom();
        var body = room.EnterDesktop().Player.characterController!;
        body.Move(Vector3.UnitY * height);
        // The body counts as off the ground in both cases, so the answer has to come from the
        // probe below the soles: 0.2 metres is near enough, 1 metre is not.
        Assert.False(body.IsGrounded);
        Assert.Equal(isGood, NetworkBasePlayer.IsGroundedForJump(body, extraProbe: 0.1f, minNormalY: 0.5f));
    }
}
