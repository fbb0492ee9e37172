using Kovra.Engine;

namespace Kovra.Tests;

public sealed class AvatarOnPlayerTest
{
    [Fact]
    public void A_player_who_reaches_out_leaves_the_bones_to_the_arm_and_walks_on_afterwards()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var walk = mina.Player.AvatarRoot!.Find<AvatarWalkAnimation>()!;
        foreach (var reaches in (bool[])[false, true, false])
        {
            mina.World.Enter();
            mina.Player.SetGrabPose(reaches);
            mina.Input.FeedKey(Key.W, true);
            room.Seconds(0.2f);

            Assert.Equal((!reaches, false, reaches), (walk.IsWalking, walk.IsIdle, mina.Player.GrabArmPose.Enabled));
        }
    }
}
