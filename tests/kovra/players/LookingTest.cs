/*
 * Checks how a desktop player's look moves camera, head, neck and body, on the owner's side and in
 * the copies that others see. Most tests open a room, turn the view with the mouse, let some
 * frames or seconds pass and compare world rotations. Others call the player's methods directly,
 * to feed in poses or numbers that a mouse would not produce. The synced pitch and yaw link both
 * sides, so several tests read them on the server or on a second client.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Players;

public class LookingTest
{
    [Fact]
    public void The_view_turns_only_while_the_right_button_holds_the_cursor_and_stops_at_45_degrees()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var eyes = mina.Player.playerCamera!.Transform;
        mina.Input.FeedMouse(default, new Vector2(100, 100));
        room.Frames();
        Near.Faces(0, 0, eyes);
        Assert.True(mina.HasCursor);

        mina.Input.FeedMouseButton(Person.RightButton, true);
        room.Frames();
        Assert.False(mina.HasCursor);
        // The pitch of 80 stops at 45, and a yaw of 400 is one whole turn and 40 degrees more.
        mina.Turn(pitch: 80, yaw: 400);
        Near.Faces(45, 40, eyes);
        Near.Equal(new Vector3(0, 1.6f, 0), eyes.Position);
        Assert.True(mina.HasCursor);
    }

    /// <summary>
    /// A look of 25 degrees leaves the body where it is. One of 60 brings it to between 50 and 60,
    /// while head and camera face the full 60 in both cases.
    /// </summary>
    [Theory]
    [InlineData(25, 0, 0.1f)]
    [InlineData(60, 55, 5)]
    public void A_standing_body_follows_only_a_look_that_strays_far(float look, float body, float tolerance)
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        mina.Turn(0, look);
        room.Seconds(2);
        Near.Faces(0, body, mina.Player.Transform, tolerance);
        Near.Faces(0, look, mina.Player.headTransform!);
        Near.Faces(0, look, mina.Player.playerCamera!.Transform);
    }

    [Fact]
    public void Others_see_body_neck_and_head_turn_to_the_look_without_a_jerk()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        var seen = mina.SeenBy(jonas);
        mina.Turn(pitch: 40, yaw: -100);
        for (var i = 0; i < 90; i++)
        {
            var before = seen.Transform.WorldRotation;
            room.Frames();
            Assert.True(Rotation.Angle(before, seen.Transform.WorldRotation) < 30);
        }
        Assert.Equal(40, seen.syncLookPitch, 0.01f);
        Assert.Equal(-100, seen.syncLookYaw, 0.01f);
        Near.Faces(0, -100, seen.Transform);
        // The neck takes 26 of the 40 degrees of pitch, a share of 0.65, and the head arrives at
        // the whole of it.
        Near.Faces(26, -100, seen.neckTransform!);
        Near.Faces(40, -100, seen.headTransform!);
        Assert.True(seen.TryGetLaserAimRay(out var aim));
        Near.Equal(mina.Player.playerCamera!.Transform.Forward, aim.Direction);
    }

    [Fact]
    public void The_head_arrives_although_a_clip_writes_it_in_every_frame_and_nods_22_degrees_at_most()
    {
        using var room = new TestRoom();
        var player = room.EnterDesktop().Player;
        player.headPitchShare = 1;
        for (var i = 0; i < 60; i++)
        {
            // Both parts are set back before each call, as a playing clip would do. Easing that
            // started from the current rotation would begin anew each time and never get further
            // than its first step.
            player.neckTransform!.LocalRotation = player.headTransform!.LocalRotation = Quaternion.Identity;
            player.ApplyHeadTrackingFromLook(45, 20);
        }
        Near.Faces(22, 20, player.headTransform!);
    }

    [Fact]
    public void A_look_that_got_lost_is_sent_again_and_a_whole_turn_is_no_news()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        mina.Turn(0, 360);
        room.Seconds(1);
        Assert.Equal(0, mina.OnServer.syncLookYaw);

        // The turn to 10 degrees is lost on its way. No mouse movement follows once the link works
        // again, so the server can learn of it only if the client repeats its look unasked.
        mina.Link.DropsUnreliable = true;
        mina.Turn(10, 0);
        room.Seconds(0.2f);
        Assert.Equal(0, mina.OnServer.syncLookPitch);
        mina.Link.DropsUnreliable = false;
        room.Seconds(1);
        Assert.Equal(10, mina.OnServer.syncLookPitch, 0.01f);
    }

    [Theory]
    [InlineData(float.NaN)]
    [InlineData(float.PositiveInfinity)]
    [InlineData(float.MaxValue)]
    public void Senseless_numbers_from_one_client_spoil_no_pose_on_another(float number)
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        var seen = mina.SeenBy(jonas);
        // Both signs are tried, since a limit on one side alone would let the other through. The
        // largest float is finite, so a test for NaN and infinity would not stop it.
        foreach (var claim in new[] { number, -number })
        {
            mina.Player.CmdUpdateLookDirection(claim, claim);
            mina.Player.CmdSetLocomotionSpeed(claim);
            room.Frames(10);
        }
        room.Seconds(2);
        Near.Faces(0, 0, seen.headTransform!);
        Assert.Equal(0, seen.SyncedLocomotionSpeed);
    }

    [Fact]
    public void A_seat_turns_body_and_look_its_way()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        mina.Turn(30, 10);
        // The body is turned first because the seat's direction is read from it: the old look of
        // (30, 10) gives way to (0, 200).
        mina.Player.Transform.Angles = new Vector3(0, 200, 0);
        mina.Player.SyncRotationToSit();
        room.Seconds(0.5f);
        Near.Faces(0, 200, mina.Player.Transform);
        Near.Faces(0, 200, mina.Player.playerCamera!.Transform);
    }
}
