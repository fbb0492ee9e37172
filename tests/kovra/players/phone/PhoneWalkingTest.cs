/*
 * Checks how a phone user walks, looks and jumps, by feeding touches, keys or direct jump requests
 * and then reading speed, position and angles. Walking speed is 7.5 and sprinting speed 11.5, and
 * several expected values follow from these. Rooms with special rules or scenery are built by
 * AddRules and AddHugeSign, which run as the scene of the TestRoom. Time passes only in
 * simulation, so the moments of the jump tests are exact to a frame.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Players;

public class PhoneWalkingTest
{
    /// <summary>
    /// A tilt of 0.05 is in the dead zone and gives 0. Half a tilt walks at 0.5 * 7.5 = 3.75, while
    /// 0.95 scales the sprinting speed to 10.925. A tilt of 3 counts as 1, and without sprinting a
    /// full tilt stops at 7.5.
    /// </summary>
    [Theory]
    [InlineData(0.05f, true, 0)]
    [InlineData(0.5f, true, 0.5f * 7.5f)]
    [InlineData(0.95f, true, 0.95f * 11.5f)]
    [InlineData(3, true, 11.5f)]
    [InlineData(1, false, 7.5f)]
    public void The_tilt_of_the_stick_sets_the_speed(float tilt, bool canSprint, float speed)
    {
        using var room = new TestRoom(scene: () => AddRules(usual => usual with { canSprint = canSprint }));
        var (mina, thumbs) = room.EnterPhone();
        thumbs.PushStick(0, tilt);
        room.Frames(5);
        Assert.Equal(speed, mina.Player.GetHorizontalMoveSpeed(), 0.05f);

        thumbs.ReleaseStick();
        Assert.Equal(0, mina.Player.GetHorizontalMoveSpeed(), 0.01f);
    }

    [Fact]
    public void Two_thumbs_walk_and_look_at_once_and_a_latecomer_sees_both()
    {
        using var room = new TestRoom();
        var (mina, thumbs) = room.EnterPhone();
        thumbs.PushStick(0, 0.5f);
        thumbs.Turn(pitch: 70, yaw: 90);
        // Taken after the turn: the way before it must run along Z, the way after it along X,
        // since a yaw of 90 degrees turns the walk too.
        var turnedAt = mina.Position;
        room.Seconds(1);
        mina.AssertNoAllocations();
        thumbs.ReleaseStick();

        Assert.True(turnedAt.Z > 0.5f && Vector3.Normalize(mina.Position - turnedAt).X > 0.99f);
        var seen = mina.SeenBy(room.Enter("Jonas"));
        Assert.True(Vector3.Distance(seen.Transform.Position, mina.Position) < 0.05f);
        // A pitch of 70 was asked for, and the look stops at 45.
        Assert.Equal(45, seen.playerCamera!.Transform.Angles.X, 0.5f);
        Assert.Equal(90, seen.Transform.Angles.Y, 0.5f);
    }

    [Theory]
    [InlineData(500, 250, true)]
    [InlineData(300, 250, false)]
    [InlineData(780, 40, false)]
    public void Only_a_finger_on_the_free_right_half_turns_the_look(float x, float y, bool turns)
    {
        // The sign fills the view behind the controls. It is part of the world, so it must not
        // catch the finger that turns the look.
        using var room = new TestRoom(scene: AddHugeSign);
        var (mina, thumbs) = room.EnterPhone();
        thumbs.Swipe(new Vector2(x, y), new Vector2(20, 0));
        // A swipe of 20 gives 4 degrees, thus 0.2 degrees for each unit of the screen.
        Assert.Equal(turns ? 4 : 0, mina.Player.playerCamera!.Transform.Angles.Y, 0.01f);
    }

    [Theory]
    [InlineData(30)]
    [InlineData(120)]
    public void A_swipe_turns_the_look_as_far_at_any_frame_rate(int framesPerSecond)
    {
        using var room = new TestRoom(framesPerSecond: framesPerSecond);
        var (mina, thumbs) = room.EnterPhone();
        thumbs.Swipe(new Vector2(500, 250), new Vector2(100, 0));
        // At 0.2 degrees a unit, 100 units make 20 degrees. A turn scaled by frame time would
        // differ between the two rates.
        Assert.Equal(20, mina.Player.playerCamera!.Transform.Angles.Y, 0.01f);
    }

    [Theory]
    [InlineData(true, true)]
    [InlineData(true, false)]
    [InlineData(false, true)]
    public void The_room_says_whether_one_walks_and_jumps(bool canWalk, bool canJump)
    {
        using var room = new TestRoom(scene: () => AddRules(usual => usual with { canWalk = canWalk, canJump = canJump }));
        var (mina, thumbs) = room.EnterPhone();
        Assert.Equal(canWalk && canJump, thumbs.Sees("Jump_Button"));
        thumbs.PushStick(0, 0.5f);
        // The key asks for a jump past the button, so a forbidden jump must be refused and not
        // just hidden. Where walking is forbidden, jumping is too.
        mina.Tap(Key.Space);

        Assert.Equal(canWalk, mina.OnServer.Transform.Position.Z > 0.1f);
        Assert.Equal(canWalk && canJump, mina.OnServer.Transform.Position.Y > 0.5f);
    }

    // A fall from 4 m is within reach of the ground after 0.62 s.
    [Theory]
    [InlineData(0.35f, false)]
    [InlineData(0.5f, true)]
    public void A_jump_shortly_before_landing_is_kept_for_the_ground(float askedAfter, bool jumps)
    {
        using var room = new TestRoom();
        var (mina, _) = room.EnterPhone();
        mina.Player.ApplyWorldTeleport(new Vector3(0, 4, 0));
        room.Seconds(askedAfter);
        mina.Player.RequestJump();
        // Fills up to one second in both cases. Asked at 0.35, the jump comes 0.27 too early and
        // is forgotten; asked at 0.5, it is 0.12 early and is carried out on landing.
        room.Seconds(1 - askedAfter);
        Assert.Equal(jumps, mina.Position.Y > 1);
    }

    [Theory]
    [InlineData(0.05f, true)]
    [InlineData(0.15f, false)]
    public void A_jump_shortly_after_losing_the_ground_still_counts(float askedAfter, bool jumps)
    {
        using var room = new TestRoom();
        var (mina, _) = room.EnterPhone();
        // So far out there is no floor, and the user begins to fall. After 0.05 seconds a jump is
        // still granted, after 0.15 it is not.
        mina.Player.ApplyWorldTeleport(new Vector3(300, 0, 0));
        room.Seconds(askedAfter);
        mina.Player.RequestJump();
        room.Seconds(0.3f);
        Assert.Equal(jumps, mina.Position.Y > 0.5f);
    }

    [Fact]
    public void At_a_desk_the_keys_tilt_the_stick()
    {
        using var room = new TestRoom();
        var (mina, _) = room.EnterPhone();
        mina.Hold(1, Key.D);
        // One second at walking speed would give 7.5. The range ends below that, so a held key
        // must not count as a sprinting tilt.
        Assert.InRange(mina.Position.X, 4, 7);
    }

    private static void AddHugeSign()
    {
        var sign = new SceneObject("Sign");
        sign.Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        sign.Add<Image>().Rect.SizeDelta = new Vector2(50);
        sign.Transform.Position = new Vector3(0, 0, 5);
    }

    /// <summary>
    /// Starts from the default rules for phones and lets the caller alter single values, so a test
    /// names just what it depends on.
    /// </summary>
    private static void AddRules(Func<RoomPlatformGameplaySettings, RoomPlatformGameplaySettings> change) =>
        new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.android = change(rules.android));
}
