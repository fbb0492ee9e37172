/*
 * Drives the touch controls of a phone user in a simulated room and checks what is shown, what is
 * hidden and what the server learns. A test builds a TestRoom, enters with EnterPhone and gets two
 * handles: the person, whose scene is read, and the thumbs, which tap, swipe and push the stick.
 * Effects that cross the network need simulated time, hence the calls to Seconds and Until between
 * a touch and its check. Reads through OnServer or Copy look at the same object in another peer's
 * scene.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Interaction;
using Kovra.Tests.Network;

namespace Kovra.Tests.Players;

public class PhoneControlsTest
{
    [Fact]
    public void A_free_seat_in_view_is_offered_and_left_again_twice_and_a_taken_one_is_not()
    {
        using var room = new TestRoom(room: "Atrium");
        var (mina, thumbs) = room.EnterPhone();
        var jonas = room.Enter("Jonas");
        var seat = mina.Find<NetworkSitsManager>().sits[4];
        Assert.False(thumbs.Sees("Sit_Button"));
        // The second round shows that standing up restores everything that sitting changed, so the
        // same seat can be taken again.
        for (var time = 0; time < 2; time++)
        {
            LookAtSeat();
            Assert.Equal("Sit", thumbs.LabelOf("Sit_Button"));
            // The stick is still pushed a hair forward when the button is tapped, so the exact
            // position below also shows that a resting thumb does not carry the sitter off the
            // seat.
            thumbs.PushStick(0, 0.01f);
            thumbs.Tap("Sit_Button");
            thumbs.ReleaseStick();
            // The owner is read from the other client's copy of the seat, so this holds only if
            // the server has accepted the wish and passed it on.
            Assert.Equal((seat.sitPoint!.Position, true), (mina.Position, jonas.Copy(seat).HasOwner));
            Assert.False(thumbs.Sees("Jump_Button") || mina.Find<Joystick>().IsActive);
            Assert.Equal("Stand Up", thumbs.LabelOf("Sit_Button"));
            mina.AssertNoAllocations();

            thumbs.Tap("Sit_Button");
            Assert.True(!seat.HasOwner && thumbs.Sees("Jump_Button") && mina.Find<Joystick>().IsActive);
        }

        LookAtSeat();
        Assert.True(thumbs.Sees("Sit_Button"));
        // Here the seat is taken through the other client, and the phone user's copy learns of it
        // over the network. The look has not moved since the button was seen, so only the new
        // owner can explain why it goes.
        jonas.Copy(seat).Sit();
        room.Until(() => seat.HasOwner);
        Assert.False(thumbs.Sees("Sit_Button"));

        void LookAtSeat()
        {
            // In the seat's own coordinates this is 1.2 behind it and a little above its origin.
            // With the seat's yaw applied the user faces the seat's back, and the pitch then
            // lowers the look onto it.
            mina.Player.ApplyTeleport(seat.Transform.ToWorldPoint(new Vector3(0, 0.05f, -1.2f)), applyYaw: true, seat.Transform.Angles.Y);
            thumbs.Turn(pitch: 45, yaw: 0);
        }
    }

    [Fact]
    public void Who_taps_a_thing_that_the_dot_is_not_on_reads_how_to_aim()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var (mina, thumbs) = room.EnterPhone();
        Assert.True(thumbs.Sees("Grab_Button"));
        TapBox();
        Assert.Null(AdministrationTest.Told(mina));
        // Turning by 25 degrees takes the dot off the box but leaves the box on the screen, where
        // a finger can still reach it.
        thumbs.Turn(0, 25);
        Assert.False(thumbs.Sees("Grab_Button"));
        TapBox();
        Assert.Equal("Swipe until the dot is on it", AdministrationTest.Told(mina));

        void TapBox()
        {
            // A swipe of zero length is a tap. Its place is projected from the box through the
            // current camera, so the finger lands on the box whether or not the dot does.
            thumbs.Swipe(mina.Player.playerCamera!.ToScreen(mina.Box().Position).AsVector2(), default);
            room.Frames();
        }
    }

    [Theory, InlineData(InterfaceLanguage.English), InlineData(InterfaceLanguage.Persian)]
    public void Words_about_the_microphone_and_news_do_not_lie_on_the_buttons_beside_them(InterfaceLanguage language)
    {
        using var room = new TestRoom();
        var (mina, thumbs) = room.EnterPhone(settings: usual => usual with { Language = language });
        var voice = mina.Find<VoiceIndicator>();
        // The missing microphone is reported only to someone who is not muted, so a muted start
        // has to be ended first or the wait below would not finish.
        if (voice.State == OwnVoiceState.Muted) mina.Click(voice.button!);
        room.Until(() => voice.State == OwnVoiceState.NoMicrophone);
        room.Seconds(0.1f);
        Assert.True(thumbs.Sees("Confetti_Button"));
        // From left to right the order must be confetti, voice, tablet. The comparisons are
        // strict, so areas that merely touch fail as well.
        Assert.True(Area(mina.Find<Button>("Confetti_Button")).XMax < Area(voice.button!).X);
        Assert.True(Area(voice.button!).XMax < Area(mina.Find<Button>("Tablet_Button")).X);
        Assert.True(mina.Do(() => ThumbRule.AreaOnScreen(voice.news!)).YMax < Area(mina.Find<Button>("Tablet_Button")).Y);

        Rect Area(Button button) => mina.Do(() => ThumbRule.AreaOnScreen(button.Rect));
    }

    [Fact]
    public void The_tablet_hides_what_lies_over_the_room_and_blocks_changes_until_it_is_put_away()
    {
        using var room = new TestRoom();
        var (mina, thumbs) = room.EnterPhone();
        var button = mina.Find<Android_TabletUI>();
        // The round ends with the tablet open on purpose: the destruction below must happen while
        // changes are blocked, or it would prove nothing.
        foreach (var isOpen in (bool[])[true, false, true])
        {
            thumbs.Tap("Tablet_Button");
            room.Seconds(0.5f);
            Assert.Equal((isOpen, !isOpen), (mina.OnServer.IsTabletVisible, thumbs.Sees("Jump_Button")));
            Assert.Equal((!isOpen, !isOpen), (thumbs.Sees("Laser_Button"), thumbs.Sees(mina.Own<VoiceIndicator>().button!.Name)));
            Assert.Equal(isOpen, mina.Do(() => Android_TabletModifyGate.IsBlocking));
            Assert.Equal(isOpen ? button.activeColor : button.inactiveColor, button.buttonBackground!.Color);
        }

        // The gate is static and outlives the scene objects. If it stayed set when the open tablet
        // is destroyed with its screen, changes would remain blocked afterwards.
        mina.Do(() => button.SceneObject.FindInParents<ScreenOrientation>()!.SceneObject.DestroyNow());
        Assert.False(Android_TabletModifyGate.IsBlocking);
    }

    [Theory]
    [InlineData("finger lifted")]
    [InlineData("focus lost")]
    [InlineData("button hidden")]
    [InlineData("button disabled")]
    public void The_microphone_is_open_only_while_the_button_is_held(string end)
    {
        using var room = new TestRoom();
        var (mina, thumbs) = room.EnterPhone();
        var talk = mina.Find<Kovra.UI.VoiceChatButtonManager>();
        var onServer = room.Server.Copy(mina.Own<NetworkVoiceChat>());
        Assert.True(onServer.IsMuted);

        // The delay opens a gap between the press and the server's knowledge of it. Right after
        // the press the button must still wear the muted colour, and it changes once the open
        // microphone has had time to get through.
        mina.Link.Set(delaySeconds: 0.1);
        thumbs.Press("Talk_Button");
        Assert.Equal(talk.mutedColor, talk.buttonImage!.Color);
        room.Seconds(0.5f);
        Assert.Equal((false, talk.unmutedColor), (onServer.IsMuted, talk.buttonImage.Color));

        // Apart from the lifted finger, these cases end the hold while the finger is still down. A
        // microphone that waited for the lift would stay open in them.
        switch (end)
        {
            case "finger lifted": thumbs.Lift(); break;
            case "focus lost": mina.Input.FeedFocus(false); break;
            case "button hidden": mina.Do(() => talk.SceneObject.ActiveSelf = false); break;
            default: mina.Do(() => talk.muteButton!.Interactable = false); break;
        }
        room.Seconds(0.5f);
        Assert.True(onServer.IsMuted);
    }

    [Fact]
    public void Hints_go_once_there_was_time_to_read_them_and_help_brings_them_back()
    {
        using var room = new TestRoom();
        var (mina, thumbs) = room.EnterPhone();
        var help = mina.Find<FoldingHelp>();
        // Half a minute with the tablet open must not count as reading time: the two hints are
        // still there after it, and go after 25 seconds in plain view.
        thumbs.Tap("Tablet_Button");
        room.Seconds(30);
        thumbs.Tap("Tablet_Button");
        AssertShown(true, laser: false);
        room.Seconds(25);
        AssertShown(false);

        // Help works as a switch. Hints that were asked for outlast the 25 seconds which removed
        // the first ones, and the next tap hides them.
        foreach (var isAskedFor in (bool[])[true, false, true])
        {
            thumbs.Tap("Help_Button");
            room.Seconds(25);
            AssertShown(isAskedFor);
        }
        // The hints were on show by request when the room ended, yet the next room starts without
        // them, because what is remembered is that they have been read.
        BeginNextRoom(mina);
        room.Frames(2);
        AssertShown(false);

        void AssertShown(bool hints, bool? laser = null) =>
            Assert.Equal((hints, hints, laser ?? hints), (help.parts[0].Active, help.parts[1].Active, help.more!.Active));
    }

    [Fact]
    public void Who_has_only_sat_reads_how_to_walk_once_they_stand()
    {
        using var room = new TestRoom(room: "Atrium");
        var (mina, thumbs) = room.EnterPhone();
        mina.Do(() => mina.Find<NetworkSitsManager>().sits[4].Sit());
        room.Until(() => mina.Player.networkSit != null);
        // The hint on walking is held back while seated. Its time to be read has therefore not
        // begun, and it appears on standing up, while the hint on looking is used up by then.
        var (onWalking, onLooking) = (mina.Find<FoldingHelp>().parts[0], mina.Find<FoldingHelp>().parts[1]);
        Assert.Equal((false, true), (onWalking.Active, onLooking.Active));
        room.Seconds(25);
        Assert.Equal((false, false), (onWalking.Active, onLooking.Active));
        thumbs.Tap("Sit_Button");
        Assert.Equal((true, false), (onWalking.Active, onLooking.Active));
    }

    [Fact]
    public void No_control_in_a_room_is_smaller_than_a_thumb_and_none_covers_the_way_out()
    {
        using var room = new TestRoom();
        var (mina, thumbs) = room.EnterPhone();
        Assert.Empty(mina.Do(ThumbRule.Offenders));
        thumbs.Tap("Tablet_Button");
        Assert.Empty(mina.Do(ThumbRule.Offenders));
        var leave = mina.Find<Button>("Button_Leave");
        // Asks what a touch in the middle of the leave button would hit. A control lying over it
        // from outside the player's own hierarchy would be found in its place.
        Assert.True(EventSystem.Current!.ObjectAt(leave.Rect.ScreenPoint!.Value)!.Transform.IsBelow(mina.Player.Transform));
    }

    [Theory]
    [InlineData(640, 360)]
    [InlineData(1024, 768)]
    public void No_button_of_the_phone_covers_the_tablet_on_a_less_wide_screen(int width, int height)
    {
        using var room = new TestRoom();
        var (mina, thumbs) = room.EnterPhone();
        thumbs.Tap("Tablet_Button");
        mina.Input.FeedWindowSize(new Vector2(width, height));
        thumbs.Swipe(new Vector2(width / 2f, 1), default);   // Nothing is drawn here: a touch makes the controls fit the screen.
        var (leave, talk) = (mina.Find<Button>("Button_Leave"), mina.Find<Button>("Talk_Button"));
        // The tablet's area is that of the button's grandparent, so moving the leave button to
        // another depth in the hierarchy changes what is measured here.
        var tablet = mina.Do(() => ThumbRule.AreaOnScreen((RectTransform)leave.Transform.Parent!.Parent!));
        // The right edge must lie between the middle of the screen, 320 for a width of 640, and
        // the left edge of the talk button. The lower bound rejects a tablet that is shrunk or
        // pushed aside to make room.
        Assert.InRange(tablet.XMax, width / 2f, mina.Do(() => ThumbRule.AreaOnScreen(talk.Rect)).X);
    }

    /// <summary>With new help, which knows only what is kept among the preferences.</summary>
    private static void BeginNextRoom(Person mina) => mina.Do(() =>
    {
        var help = mina.Find<FoldingHelp>();
        // The new help takes over the same hint objects, so they have to be handed on before the
        // old one is destroyed.
        help.SceneObject.Add<FoldingHelp>(next => (next.parts, next.more) = (help.parts, help.more));
        help.Destroy();
    });
}
