using Kovra.Engine;

/// <summary>
/// The button of either controller brings the tablet and puts it away. On a seat the right one is for standing up, and in a room
/// with a task list it brings the list.
/// </summary>
[Requires(typeof(Headset_PlayerRig))]
public sealed class HeadsetTabletButton : Behaviour
{
    protected override void Tick()
    {
        if (Find<Headset_PlayerRig>() is not { headset_NetworkPlayerRig: { IsLocalPlayer: true } player } rig) return;
        var headset = Headset.Current;
        if (!headset.Left.Primary.WentDown && !(headset.Right.Primary.WentDown && IsRightFree(player))) return;
        if (player.IsTabletVisible) player.CmdSetTabletVisible(false);
        else rig.SetActiveTablet();
    }

    private static bool IsRightFree(Headset_NetworkPlayerRig player) =>
        player.networkSit == null && player.Find<Headset_GeneratorTaskListHandler>() is not { IsTaskListReady: true };
}
