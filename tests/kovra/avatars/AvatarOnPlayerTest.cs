/*
 * Checks that arm pose and walk animation share one avatar without spoiling each other, on players
 * in a `TestRoom` who are steered by fed keys. The first test looks at the player's own avatar,
 * the second at the copy that another player sees.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

public sealed class AvatarOnPlayerTest
{
    [Fact]
    public void A_player_who_reaches_out_leaves_the_bones_to_the_arm_and_walks_on_afterwards()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var walk = mina.Player.AvatarRoot!.Find<AvatarWalkAnimation>()!;
        // The key stays down in all three rounds, so only the reaching can stop the walk, and the
        // last round shows that it resumes.
        foreach (var reaches in (bool[])[false, true, false])
        {
            mina.World.Enter();
            mina.Player.SetGrabPose(reaches);
            mina.Input.FeedKey(Key.W, true);
            room.Seconds(0.2f);

            Assert.Equal((!reaches, false, reaches), (walk.IsWalking, walk.IsIdle, mina.Player.GrabArmPose.Enabled));
        }
    }

    /// <summary>The clips stop then, and whoever turns round to a speaker would find them crouching or in the middle of a stride.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Who_begins_to_point_stands_upright_whatever_the_legs_have_done_before_unseen(bool sits)
    {
        using var room = new TestRoom(() =>
        {
            var seat = new SceneObject("Seat");
            seat.Add<NetworkObject>();
            seat.Add<NetworkSit>();
            _ = new SceneObject("SitPoint", seat.Transform);
        });
        var mina = room.EnterDesktop();
        var seen = mina.SeenBy(room.EnterDesktop("Jonas"));
        var legs = PersonRig.Find(seen.Avatar!.Transform)!.Legs;
        var clips = seen.Avatar.Find<ClipPlayer>()!;
        // Forces the clips to move the bones although nobody looks, so the legs really crouch or
        // stride.
        clips.WhenOffScreen = OffScreen.Animate;
        if (sits) mina.Find<NetworkSit>().Sit();
        else mina.Input.FeedKey(Key.W, true);
        room.Seconds(1);
        // From here only time runs on and the bones keep that pose, which is what pointing has to
        // correct.
        clips.WhenOffScreen = OffScreen.OnlyTime;
        Assert.False(IsUpright());

        if (sits) mina.Tap(Key.Space);
        mina.Input.FeedKey(Key.W, false);
        room.Seconds(1);
        mina.Tap(Key.F1);
        Assert.True(seen.GrabArmPose.IsGrabbing && IsUpright());

        // Each thigh must be over 0.75 metres above its foot, which a bent or striding leg does
        // not reach.
        bool IsUpright() => Array.TrueForAll(legs, leg => leg.Thigh.Position.Y - leg.Foot.Position.Y > 0.75f);
    }
}
