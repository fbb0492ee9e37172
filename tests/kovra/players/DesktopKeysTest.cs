using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Network;

namespace Kovra.Tests.Players;

public class DesktopKeysTest
{
    [Fact]
    public void The_tablet_opens_for_everybody_but_only_its_owner_has_its_screen()
    {
        using var floor = new TestFloor();
        var (mina, jonas) = (floor.Enter(), floor.Enter("Jonas"));
        mina.Turn(20, 70);
        mina.Tap(Key.T);
        Assert.True(mina.SeenBy(jonas).tablet!.Active);
        Assert.Null(mina.SeenBy(jonas).tablet!.FindInChildren<Button>(alsoInactive: true));
        Assert.NotNull(mina.SeenBy(jonas).tablet!.FindInChildren<MeshRenderer>());
        Assert.Null(mina.Player.tablet!.FindInChildren<MeshRenderer>());
        Assert.True(mina.HasCursor);
        Assert.True(WindowsInputGate.IsWorldInputBlocked(mina.Player));

        mina.Tap(Key.T);
        Assert.False(mina.SeenBy(jonas).tablet!.Active);
        Assert.False(mina.HasCursor);
        var hint = mina.Player.SceneObject.FindInChildren<DesktopHints>()!.pointerHint!;
        Assert.True(hint.Active);
        mina.Input.FeedMouseButton(Person.RightButton, true);
        floor.Frames();
        Assert.False(hint.Active);
        mina.Turn(0, 0);
        Assert.True(mina.HasCursor && !hint.Active);
    }

    [Fact]
    public void The_button_on_the_tablet_leaves_the_room_for_the_lobby()
    {
        using var floor = new TestFloor();
        var mina = floor.Enter();
        floor.ExpectError("NetworkManager destroyed!");
        // The real lobby would call on services that this floor does not have.
        mina.World.Scenes.Source = new TestSession.EmptyScenes();
        mina.Turn(-30, 200);
        mina.Tap(Key.T);
        var button = mina.Player.tablet!.FindInChildren<Button>()!;
        Assert.Equal("Button_Leave", button.Name);
        mina.Click(button);
        floor.Until(() => mina.World.Scenes.Active.Name == "Lobby_Windows");
        floor.Frames(2);
        Assert.True(mina.HasCursor);
        floor.Server.Enter();
        Assert.Empty(NetworkServer.Spawned);
    }

    [Fact]
    public void The_hints_can_be_pressed_by_somebody_without_keys_and_a_jump_does_not_press_them_again()
    {
        using var floor = new TestFloor();
        var mina = floor.Enter();
        var hints = mina.Player.SceneObject.FindInChildren<DesktopHints>()!;
        mina.Click(hints.helpButton!);
        mina.Click(hints.tabletButton!);
        mina.Tap(Key.Space);
        Assert.True(hints.Find<Windows_InfoPanelToggle>()!.IsOpen && mina.Player.IsTabletVisible);
    }

    [Fact]
    public void Who_is_taken_out_of_the_room_gets_the_cursor_back()
    {
        using var floor = new TestFloor();
        var mina = floor.Enter();
        mina.Input.FeedMouseButton(Person.RightButton, true);
        floor.Frames();
        NetworkManager.singleton!.StopClient();
        floor.Seconds(1);
        Assert.True(mina.HasCursor);
    }

    [Fact]
    public void Typing_opens_nothing_but_the_feet_go_on()
    {
        using var floor = new TestFloor();
        var mina = floor.Enter();
        var help = mina.Player.SceneObject.FindInChildren<Windows_InfoPanelToggle>()!;
        EventSystem.Current!.Selected = new SceneObject("Note", help.Transform).Add<TextField>().SceneObject;
        mina.Hold(1, Key.W, Key.T, Key.F1, Key.C);
        Assert.False(mina.Player.IsTabletVisible || mina.Player.IsLaserVisible || help.IsOpen);
        Assert.Equal(7.5f, mina.Position.Z, 0.02f);
    }

    [Fact]
    public void The_help_fades_in_and_out_and_can_be_turned_round_half_way()
    {
        using var floor = new TestFloor();
        var mina = floor.Enter();
        var help = mina.Player.SceneObject.FindInChildren<Windows_InfoPanelToggle>()!;
        var panel = help.infoPanel!.Find<OpacityGroup>()!;
        Assert.False(panel.SceneObject.Active);
        mina.Tap(Key.C);
        Assert.True(panel is { Alpha: 1, Interactable: true, SceneObject.Active: true });

        help.Close();
        floor.Seconds(0.17f);
        Assert.InRange(panel.Alpha, 0.3f, 0.7f);
        Assert.False(panel.Interactable);
        help.Open();
        floor.Seconds(0.5f);
        Assert.True(panel is { Alpha: 1, SceneObject.Active: true });
        mina.Tap(Key.C);
        Assert.False(panel.SceneObject.Active);
    }

    [Fact]
    public void An_arm_that_points_stays_up_when_its_avatar_arrives()
    {
        using var floor = new TestFloor();
        var mina = floor.Enter();
        mina.Tap(Key.F1);
        var seen = mina.SeenBy(floor.Enter("Jonas"));
        Assert.True(seen.TryLoadAvatarFromRegistryFallback(1));
        Assert.True(seen.GrabArmPose.IsGrabbing);
    }

    [Fact]
    public void Beam_and_arm_reach_the_others_even_when_the_first_word_of_the_beam_is_lost()
    {
        using var floor = new TestFloor();
        var (mina, jonas) = (floor.Enter(), floor.Enter("Jonas"));
        var seen = mina.SeenBy(jonas);
        var laser = seen.laserPointer!.Find<LaserPointerController>()!;
        floor.LosesPackets = true;
        mina.Tap(Key.F1);
        Assert.True(seen.IsLaserVisible && seen.GrabArmPose.IsGrabbing);
        Assert.False(laser.IsBeamVisible);
        floor.LosesPackets = false;
        floor.Seconds(0.5f);
        Assert.True(laser.IsBeamVisible);

        mina.Tap(Key.F1);
        Assert.False(laser.IsBeamVisible || seen.syncLaserBeamActive || seen.IsGrabbing || seen.laserPointer.Active);
    }
}
