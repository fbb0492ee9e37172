/*
 * Checks what the keys and the mouse of a desktop player do to the tablet, the help, the laser and
 * the hints, and who owns the cursor meanwhile. Each test enters one or two people into a
 * TestRoom, feeds input to one of them and reads that person's own interface, or the copy another
 * one sees. Tools pass through the server and panels fade, so many tests let time go by before
 * they look. Tests of layout compare areas on the screen, where Y grows upwards.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Interaction;
using Kovra.Tests.Network;
using Kovra.UI;

namespace Kovra.Tests.Players;

public class DesktopKeysTest
{
    [Fact]
    public void The_tablet_opens_for_everybody_but_only_its_owner_has_its_screen()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.Turn(20, 70);
        mina.Tap(Key.T);
        Assert.True(mina.SeenBy(jonas).tablet!.Active);
        // The two copies differ on purpose: the others get a mesh without any buttons, even
        // inactive ones, while the owner gets the screen without the mesh.
        Assert.Null(mina.SeenBy(jonas).tablet!.FindInChildren<Button>(alsoInactive: true));
        Assert.NotNull(mina.SeenBy(jonas).tablet!.FindInChildren<MeshRenderer>());
        Assert.Null(mina.Player.tablet!.FindInChildren<MeshRenderer>());
        Assert.True(mina.HasCursor);
        Assert.True(WindowsInputGate.IsWorldInputBlocked(mina.Player));

        mina.Tap(Key.T);
        Assert.False(mina.SeenBy(jonas).tablet!.Active);
        Assert.False(mina.HasCursor);
        // The position stays the same and only the movement of 3 is new. That is enough to bring
        // back the hidden cursor, and it appears in the middle of the window, not where it was
        // left.
        mina.Input.FeedMouse(mina.Input.MousePosition, new Vector2(3, 0));
        room.Frames();
        Assert.Equal((true, mina.Input.WindowSize / 2), (mina.HasCursor, mina.Input.MousePosition));
    }

    [Fact]
    public void A_click_after_looking_around_presses_nothing_that_the_pointer_was_on_before_except_on_the_tablet()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var hints = mina.Own<DesktopHints>();
        var help = mina.Own<Windows_InfoPanelToggle>();
        mina.Click(hints.helpButton!);
        mina.Turn(0, 30);
        room.Frames();
        // The pointer was last on the help button. If that button still took the click, it would
        // close the help again.
        mina.Click(mina.Input.MousePosition);
        Assert.True(help.IsOpen);

        mina.Click(hints.tabletButton!);
        // A place on the window while the tablet is out. Unlike above, looking around must not
        // take the pointer away from it.
        var shutter = new Vector2(500, 300);
        mina.Input.FeedMouse(shutter, default);
        room.Seconds(0.5f);
        mina.Turn(0, 30);
        room.Frames();
        Assert.Equal((true, shutter), (mina.Player.IsTabletVisible, mina.Input.MousePosition));
    }

    [Fact]
    public void A_right_click_leaves_the_pointer_where_it_is_and_brings_one_that_was_away_to_the_dot()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var somewhere = new Vector2(300, 200);
        mina.Input.FeedMouse(somewhere, default);
        room.Frames();
        // So small a turn stands for a plain right click with an unsteady hand.
        mina.Turn(0, 0.4f);
        room.Frames();
        Assert.Equal((true, somewhere), (mina.HasCursor, mina.Input.MousePosition));

        // Opening and closing the tablet leaves the cursor hidden, which is the state the second
        // half starts from.
        mina.Tap(Key.T);
        mina.Tap(Key.T);
        // Presses the right button without any movement; the hidden pointer has to come out at the
        // middle, where the dot is.
        mina.Turn(0, 0);
        room.Frames();
        Assert.Equal((true, mina.Input.WindowSize / 2), (mina.HasCursor, mina.Input.MousePosition));
    }

    /// <summary>
    /// If each press simply asked for the opposite of the current state, the second would undo the
    /// first as soon as both had arrived.
    /// </summary>
    [Theory]
    [InlineData(Key.T)]
    [InlineData(Key.F1)]
    public void Whoever_presses_again_before_a_slow_line_answers_gets_the_tool_and_does_not_lose_it_at_once(Key key)
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop(admin: true);
        mina.Link.Set(delaySeconds: 0.2);
        // A press takes 0.1 seconds down and 0.1 up, so the second begins after 0.2 seconds, when
        // the line with its delay of 0.2 has not yet shown the result of the first.
        for (var press = 0; press < 2; press++)
        {
            mina.Input.FeedKey(key, true);
            room.Seconds(0.1f);
            mina.Input.FeedKey(key, false);
            room.Seconds(0.1f);
        }
        room.Seconds(1);
        Assert.True(key == Key.T ? mina.Player.IsTabletVisible : mina.Player.IsLaserVisible);
        // Once the tool is out, a single press has to put it away again; ignoring the hasty one
        // must not block the key.
        mina.Tap(key);
        Assert.False(mina.Player.IsTabletVisible || mina.Player.IsLaserVisible);
    }

    [Fact]
    public void The_button_on_the_tablet_leaves_the_room_for_the_lobby()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        // Leaving logs this as an error, and an error that was not announced fails the test.
        room.ExpectError("NetworkManager destroyed!");
        // The real lobby would call on services that this room does not have.
        mina.World.Scenes.Source = new TestSession.EmptyScenes();
        mina.Turn(-30, 200);
        mina.Tap(Key.T);
        var button = mina.Own<TabletNavigationManager>().exitButton!;
        Assert.Equal("Button_Leave", button.Name);
        mina.Click(button);
        room.Await(() => mina.World.Scenes.Active.Name == "Lobby_Windows");
        room.Frames(2);
        Assert.True(mina.HasCursor);
        // Search looks through the world entered last, so the server's has to be entered to see
        // that no player stayed behind there.
        room.Server.World.Enter();
        Assert.Empty(Search.All<NetworkBasePlayer>());
    }

    [Fact]
    public void The_hints_can_be_pressed_without_keys_nor_again_by_a_jump_and_the_tablet_comes_in_place_of_the_help()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var hints = mina.Player.SceneObject.FindInChildren<DesktopHints>()!;
        var help = hints.Find<Windows_InfoPanelToggle>()!;
        mina.Click(hints.helpButton!);
        // Space is for jumping, but it could also press the button that was clicked last, which
        // would close the help again.
        mina.Tap(Key.Space);
        Assert.True(help.IsOpen);
        mina.Click(hints.tabletButton!);
        mina.Tap(Key.Space);
        // Gives the help time to fade out: it counts as closed at once, but its panel stays active
        // until the fade is over.
        room.Seconds(0.5f);
        Assert.Equal((false, false, true), (help.IsOpen, help.infoPanel!.Active, mina.Player.IsTabletVisible));
    }

    [Fact]
    public void The_hints_for_a_held_thing_leave_the_names_of_speakers_and_the_words_of_the_host_free()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = room.EnterDesktop();
        mina.Click(mina.Input.WindowSize / 2);
        room.Seconds(0.5f);
        var hints = mina.Own<HoldingHints>().keys!;
        Assert.True(hints.Active);
        var news = mina.Own<SpeakerList>().plate!.Transform.Parent!;
        // Shows all plates at once, so that the area is measured at its largest.
        foreach (var plate in news.Children) plate.SceneObject.ActiveSelf = true;
        var upperEdge = ThumbRule.AreaOnScreen((RectTransform)hints.Transform).YMax;
        // The upper edge of the hints has to lie below the lower edge of the plates.
        Assert.InRange(upperEdge, 0, ThumbRule.AreaOnScreen((RectTransform)news).Y);

        var jonas = room.Enter("Jonas");
        // Puts Jonas close in front of Mina, so that his name is in her view while she holds the
        // box.
        RealmsTest.Go(room, jonas, mina.Position + Vector3.UnitZ * 1.4f);
        var tag = jonas.SeenBy(mina).SceneObject.FindInChildren<CameraFollow>()!.NameText!;
        // Measured inside Mina's world, because the place of the name on the screen depends on her
        // camera and Jonas acted last.
        Assert.InRange(upperEdge, 0, mina.Do(() => ThumbRule.AreaOnScreen(tag.Rect)).Y);
    }

    [Fact]
    public void The_hints_for_a_held_thing_give_way_to_the_tablet_and_come_back()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = room.EnterDesktop();
        mina.Click(mina.Input.WindowSize / 2);
        var keys = (RectTransform)mina.Own<HoldingHints>().keys!.Transform;
        // Each round checks first and then presses T, so the tablet is away, out and away at the
        // three checks, and out when the loop ends.
        foreach (var isOut in (bool[])[false, true, false])
        {
            room.Seconds(0.5f);
            Assert.Equal(!isOut, mina.Do(() => keys.ScreenPoint != null));
            mina.Tap(Key.T);
        }

        // The fourth press puts the tablet away, so that the rotate key reaches the box. The
        // fifth, below, brings it out while the rings are showing.
        mina.Tap(Key.T);
        mina.Tap(Config.rotateKey);
        Assert.True(mina.Own<Windows_InteractionSystem>().IsAnyGizmoActive());
        mina.Tap(Key.T);
        Assert.False(mina.Own<Windows_InteractionSystem>().IsAnyGizmoActive(), "The rings would take the mouse from the tablet.");
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_hints_for_a_held_thing_name_only_what_can_be_done_with_it(bool canScale)
    {
        // Set while the scene is made, so that the box has its value before anybody holds it.
        using var room = new TestRoom(scene: () => Things.AddBox().Find<NetworkGrabbableObject>()!.canScale = canScale);
        var mina = room.EnterDesktop();
        mina.Click(mina.Input.WindowSize / 2);
        room.Seconds(0.5f);
        var hints = mina.Own<HoldingHints>();
        Assert.Equal((true, canScale), (hints.turnKey!.Active, hints.resizeKey!.Active));
    }

    [Fact]
    public void The_tablet_fits_into_half_a_screen_also_when_the_window_changes_meanwhile()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        mina.Tap(Key.T);
        // Upright and wide windows in turn, with the tablet open throughout, so it has to adapt to
        // a change and not only when it opens.
        foreach (var size in (Vector2[])[new(800, 900), new(1280, 720), new(960, 1080), new(500, 1000)])
        {
            mina.Input.FeedWindowSize(size);
            room.Frames(2);
            var tablet = mina.Do(() => ThumbRule.AreaOnScreen((RectTransform)mina.Own<TabletNavigationManager>().Transform));
            // The tablet stays inside the window and fills at least the middle 60 percent of its
            // width: at 800 the left edge lies within 0 to 160 and the right one within 640 to
            // 800.
            Assert.InRange(tablet.X, 0, 0.2f * size.X);
            Assert.InRange(tablet.XMax, 0.8f * size.X, size.X);
        }
    }

    [Fact]
    public void The_Persian_hints_for_a_held_thing_do_not_lie_over_the_open_help()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = room.EnterDesktop(settings: usual => usual with { Language = InterfaceLanguage.Persian });
        mina.Click(mina.Input.WindowSize / 2);
        mina.Tap(Key.C);
        room.Seconds(0.5f);
        var (hints, help) = (mina.Own<HoldingHints>().keys!, mina.Own<Windows_InfoPanelToggle>().infoPanel!);
        Assert.True(hints.Active && help.Active);
        // The right edge of the hints must not pass the left edge of the help. Both have to be
        // active, or the comparison would prove nothing.
        Assert.InRange(AreaOf(hints).XMax, 0, AreaOf(help).X);

        static Rect AreaOf(SceneObject thing) => ThumbRule.AreaOnScreen((RectTransform)thing.Transform);
    }

    [Fact]
    public void Who_is_taken_out_of_the_room_gets_the_cursor_back()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        // Never released: the cursor is away for looking around at the moment the connection ends,
        // and no later input brings it back.
        mina.Input.FeedMouseButton(Person.RightButton, true);
        room.Frames();
        NetworkManager.singleton!.StopClient();
        room.Seconds(1);
        Assert.True(mina.HasCursor);
    }

    [Fact]
    public void While_somebody_writes_the_keys_belong_to_the_text_and_the_mouse_still_looks_around()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var help = mina.Player.SceneObject.FindInChildren<Windows_InfoPanelToggle>()!;
        mina.Tap(Key.T);
        // Nobody clicks into the only field of a page before they write.
        mina.OpenApp("Notes");
        var keyOfTablet = mina.Own<DesktopHints>().keys[1]!;
        // Held for a second, these would walk, jump, put the tablet away, show the laser and open
        // the help if they got past the text field.
        mina.Hold(1, Key.W, Key.A, Key.Space, Key.T, Key.F1, Key.C);
        // The hint changes while a text is being written, since T then types a letter and Esc has
        // to come first.
        Assert.Equal("Esc, T", keyOfTablet.Text);
        Assert.False(!mina.Player.IsTabletVisible || mina.Player.IsLaserVisible || help.IsOpen);
        Near.Equal(Vector3.Zero, mina.Position, 0.1f);

        mina.Turn(0, 30);
        Near.Faces(0, 30, mina.Player.playerCamera!.Transform, degrees: 1);
        // Esc ends the writing but leaves the tablet out. From then on W walks again, 7.5 in the
        // one second, and T puts the tablet away.
        mina.Tap(Key.Escape);
        mina.Hold(1, Key.W);
        Assert.Equal("T", keyOfTablet.Text);
        Assert.Equal(7.5f, mina.Position.Length(), 0.1f);
        mina.Tap(Key.T);
        Assert.False(mina.Player.IsTabletVisible);
    }

    [Fact]
    public void The_help_fades_in_and_out_and_can_be_turned_round_half_way()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        var help = mina.Player.SceneObject.FindInChildren<Windows_InfoPanelToggle>()!;
        var panel = help.infoPanel!.Find<OpacityGroup>()!;
        Assert.False(panel.SceneObject.Active);
        mina.Tap(Key.C);
        Assert.True(panel is { Alpha: 1, Interactable: true, SceneObject.Active: true });

        help.Close();
        // About the middle of the fade. The panel takes no clicks any more although it can still
        // be seen.
        room.Seconds(0.17f);
        Assert.InRange(panel.Alpha, 0.3f, 0.7f);
        Assert.False(panel.Interactable);
        // Opening during the fade has to win: the fade that was under way must not switch the
        // panel off later.
        help.Open();
        room.Seconds(0.5f);
        Assert.True(panel is { Alpha: 1, SceneObject.Active: true });
        mina.Tap(Key.C);
        Assert.False(panel.SceneObject.Active);
    }

    [Fact]
    public void An_arm_that_points_stays_up_when_its_avatar_arrives()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        mina.Tap(Key.F1);
        // Jonas enters after the key was pressed, so he learns of the raised arm from the state he
        // gets on entering.
        var seen = mina.SeenBy(room.EnterDesktop("Jonas"));
        Assert.True(seen.GrabArmPose is { IsGrabbing: true, Hand: not null });
        // Replaces the body and with it the arm, so the pose has to be applied again to the new
        // one.
        Assert.True(seen.TryLoadAvatarFromRegistryFallback(1));
        Assert.True(seen.GrabArmPose.IsGrabbing);
    }

    [Fact]
    public void Beam_and_arm_reach_the_others_even_when_the_first_word_of_the_beam_is_lost()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        var seen = mina.SeenBy(jonas);
        var laser = seen.laserPointer!.Find<LaserPointerController>()!;
        // Only unreliable messages are lost. Laser and arm arrive all the same, while the beam
        // does not show yet.
        mina.Link.DropsUnreliable = true;
        mina.Tap(Key.F1);
        Assert.True(seen.IsLaserVisible && seen.GrabArmPose.IsGrabbing);
        Assert.False(laser.IsBeamVisible);
        mina.Link.DropsUnreliable = false;
        // No key is pressed in this half second, so the beam can only appear because its state is
        // sent again.
        room.Seconds(0.5f);
        Assert.True(laser.IsBeamVisible);

        mina.Tap(Key.F1);
        // Putting the laser away has to clear all of it for Jonas too, the synced flag included,
        // or a beam or a raised arm would stay behind.
        Assert.False(laser.IsBeamVisible || seen.syncLaserBeamActive || seen.IsGrabbing || seen.laserPointer.Active);
    }
}
