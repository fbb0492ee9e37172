/*
 * Checks the wearer's tablet: where it opens, how it is carried, thrown and put away, who may take
 * it, and how its buttons and the help card work with rays and tools. The tests share a room with
 * two wearers, Sara who uses the tablet and David who watches. Own is the tablet in her world and
 * Seen the copy in his, so comparing with Seen also checks the network. Take puts her hand on the
 * tablet and closes it, so the tablet must be open first.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Interaction;

namespace Kovra.Tests.Players;

public sealed class HeadsetTabletTest : IDisposable
{
    /// <summary>
    /// The room is turned by 90 degrees, so ahead is +X and not +Z. Code that mixes up the axes of
    /// the play area with those of the world fails here. xUnit makes a new instance for each test,
    /// so no room is shared between tests.
    /// </summary>
    private readonly TestRoom _room = new(startYaw: 90);
    private readonly Person<Headset_NetworkPlayerRig> _sara, _david;

    public HeadsetTabletTest()
    {
        _sara = _room.EnterHeadset();
        _david = _room.EnterHeadset("David");
        // David is moved three metres aside so that his body does not stand where the tablet
        // opens.
        _david.Player.ApplyTeleport(new Vector3(0, 0, 3), false, 0);
    }

    private Transform Own => _sara.Player.tablet!;
    private Transform Seen => _sara.SeenBy(_david).tablet!;

    public void Dispose() => _room.Dispose();

    [Fact]
    public void The_tablet_comes_before_the_eyes_is_carried_and_thrown_away_twice()
    {
        // The second round shows that a tablet that was thrown away can be brought back and
        // behaves as before.
        for (var time = 0; time < 2; time++)
        {
            _sara.PressButton(HandSide.Left);
            Assert.True(Seen.SceneObject.Active);
            Near.Equal(_sara.Eyes.Position + new Vector3(0.7f, -0.02f, 0), Seen.Position);

            Take();
            var left = Own.Position + Vector3.UnitZ * 0.3f;
            // Moving 0.3 metres in a whole second is slow, so on release the tablet stays where it
            // is let go.
            _sara.MoveHand(left, seconds: 1);
            _sara.Grip(closed: false);
            _room.Seconds(1);
            Near.Equal(left, Seen.Position);
            Assert.Same(_sara.Player.Transform, Own.Parent);

            Take();
            // Half a metre in 0.15 seconds is over 3 metres per second, and the hand lets go while
            // moving, so the tablet flies.
            _sara.MoveHand(Own.Position + Vector3.UnitX * 0.5f, seconds: 0.15f, letsGo: true);
            _room.Seconds(0.3f);
            Assert.True(Own.Position.X > left.X + 1, "It flies the way of the hand, in a play area that is turned.");
            _room.Seconds(1);
            Assert.False(Own.SceneObject.Active || Seen.SceneObject.Active);
        }
    }

    /// <summary>
    /// The first number is the distance from the eyes to the wall's near face, the second that to
    /// the tablet. A wall at 0.5 brings the tablet to 0.4, but one at 0.2 brings it no nearer than
    /// 0.28.
    /// </summary>
    [Theory]
    [InlineData(0.5f, 0.4f)]
    [InlineData(0.2f, 0.28f)]
    public void It_comes_before_a_wall_or_picture_that_would_hide_it(float wall, float tablet)
    {
        // The box is one metre deep, so its centre has to lie half a metre behind the face that is
        // meant.
        _sara.Do(() => new SceneObject("Wall") { Transform = { Position = _sara.Eyes.Position + Vector3.UnitX * (wall + 0.5f) } }
            .Add<BoxCollider>());
        _room.Frames(2);
        _sara.PressButton();
        Assert.Equal(tablet, Seen.Position.X - _sara.Eyes.Position.X, 0.02f);
        // It looks as large as ever, and the keyboard fits below it.
        Assert.Equal(tablet / 0.7f, Own.LocalScale.X, 0.05f);

        Take();
        // Far from the wall the tablet keeps its small size while the hand holds it still. It
        // grows back to 1 only as the hand moves it out to 0.8 metres.
        _sara.Player.ApplyTeleport(new Vector3(-3, 0, 0), false, 0);
        _room.Frames(3);
        Assert.Equal(tablet / 0.7f, Own.LocalScale.X, 0.05f);
        _sara.MoveHand(_sara.Eyes.Position + Vector3.UnitX * 0.8f, seconds: 0.5f);
        Assert.Equal(1, Own.LocalScale.X, 0.01f);
    }

    [Fact]
    public void It_opens_beyond_an_outstretched_hand_whose_ray_presses_its_buttons()
    {
        // The hand is 0.65 metres ahead, almost where the tablet would usually open at 0.7, so a
        // tablet opened there would leave the ray no room.
        _sara.MoveHand(_sara.Eyes.Position + new Vector3(0.65f, -0.1f, 0.05f));
        _sara.PressButton(HandSide.Left);
        _sara.RayClick(_sara.Own<VoiceMuteButton>());
        _room.Until(() => _david.Copy(_sara.Own<NetworkVoiceChat>()).IsMuted);
    }

    [Fact]
    public void A_hand_at_a_pen_that_hangs_in_the_air_presses_its_buttons_and_the_pen_stays_there()
    {
        _sara.TakePen();
        _sara.Grip(closed: false);
        _room.Seconds(0.5f);
        var pen = _sara.Own<Headset_PenHandler>().penObject!.Transform;
        // The place is noted after the pen was let go, so any later change comes from pressing the
        // buttons with the hand beside it.
        var place = pen.Position;
        _sara.PressButton(HandSide.Left);
        _sara.RayClick(_sara.Own<VoiceMuteButton>());
        _room.Until(() => _david.Copy(_sara.Own<NetworkVoiceChat>()).IsMuted);
        Near.Equal(place, pen.Position);
    }

    [Fact]
    public void A_pen_that_is_taken_out_hides_none_of_its_buttons()
    {
        _sara.RayClick(_sara.Find<Button>("Pen_Button"));
        _sara.PressButton(HandSide.Left);
        var eyes = _sara.Eyes.Position;
        foreach (var button in _sara.Do(() => Own.SceneObject.FindAllInChildren<Button>()))
        {
            var sight = new Ray(eyes, button.Transform.Position - eyes);
            // Triggers count too, so a pen that could only be touched and not bumped into would
            // still be found. The first thing on the line to each button has to be the tablet
            // itself.
            Assert.Same(Own, _sara.Do(() => Physics.RayCast(sight, out var first, alsoTriggers: true) ? first.Transform : null));
        }
    }

    [Fact]
    public void The_hand_with_the_pen_presses_its_buttons_and_keys_and_draws_beside_it()
    {
        _sara.TakePen();
        _sara.PressButton(HandSide.Left);
        _sara.PointAt(_sara.Own<VoiceMuteButton>().Transform.Position);
        _room.Frames(2);
        _sara.RayClick(_sara.Own<VoiceMuteButton>());
        _room.Until(() => _david.Copy(_sara.Own<NetworkVoiceChat>()).IsMuted);
        var note = _sara.Do(() => new SceneObject("Note").Add<TextField>());
        _sara.Do(() => EventSystem.Current!.Selected = note.SceneObject);
        _room.Frames(3);
        _sara.PointAt(_sara.Find<Button>("Key q").Transform.Position);
        _room.Frames(2);
        _sara.RayClick(_sara.Find<Button>("Key q"));
        Assert.Equal("q", note.Text);
        _sara.Do(() => EventSystem.Current!.Selected = null);
        Assert.True(_sara.Own<Headset_PenHandler>().IsGrabbed);
        // The pen was in the hand for both presses. David having no lines shows that neither press
        // was taken for a stroke.
        Assert.Empty(_david.All<NeworkDrawLine>());

        // The hand now points aside, away from tablet and keys, where the same trigger has to
        // draw.
        _sara.PointAt(_sara.Hand().Position + Vector3.UnitZ);
        _room.Frames(2);
        _sara.Trigger();
        _sara.MoveHand(_sara.Hand().Position + Vector3.UnitY * 0.3f, seconds: 0.5f);
        _sara.Trigger(false);
        _room.Until(() => _david.All<NeworkDrawLine>().Count == 1);
    }

    [Fact]
    public void The_help_above_the_hand_makes_way_for_the_tablet()
    {
        var card = _sara.Do(() => Search.First<HeadsetHelp>()!.card!);
        // The left hand is held ahead of the eyes, where the tablet is going to open. Later it
        // moves to the side, and the card may show again although the tablet is still out.
        HoldLeftHand(new Vector3(0.5f, -0.2f, 0.1f));
        Assert.True(card.Active);
        _sara.PressButton();
        Assert.False(card.Active);
        HoldLeftHand(new Vector3(0.2f, -0.2f, 0.5f));
        Assert.True(card.Active);

        void HoldLeftHand(Vector3 fromEyes) => _sara.MoveHand(_sara.Eyes.Position + fromEyes, seconds: 0.3f, side: HandSide.Left);
    }

    [Fact]
    public void Help_folds_once_it_was_in_view_for_long_enough_and_its_button_brings_it_back()
    {
        var rows = _sara.Find<FoldingHelp>().parts[0];
        // With the hand behind the eyes, 25 seconds do not count and the help stays. With the hand
        // in view the same time folds it.
        foreach (var (isInView, isShown) in ((bool, bool)[])[(false, true), (true, false)])
        {
            _sara.MoveHand(_sara.Eyes.Position + new Vector3(isInView ? 0.5f : -0.5f, -0.2f, 0.1f), HandSide.Left);
            _room.Seconds(25);
            Assert.Equal(isShown, rows.Active);
        }
        // The first click unfolds the help, and it stays open for 25 seconds although the hand is
        // still in view. The second click folds it.
        foreach (var isShown in (bool[])[true, false])
        {
            _sara.RayClick(_sara.Find<Button>("Button_Help"));
            _room.Seconds(25);
            Assert.Equal(isShown, rows.Active);
        }
    }

    [Fact]
    public void Help_says_how_to_use_a_tool_that_is_out_even_when_it_is_folded()
    {
        var help = _sara.Do(() => Search.First<HeadsetHelp>()!);
        // The help starts unfolded, so this click folds it, and the hint for the tool then has to
        // appear in spite of that.
        _sara.RayClick(_sara.Find<Button>("Button_Help"));
        Assert.False(help.whileToolIsOut!.Active);
        _sara.RayClick(_sara.Find<Button>("Pen_Button"));
        Assert.True(help.whileToolIsOut.Active);
    }

    [Fact]
    public void Help_says_that_the_other_hand_teleports_while_one_carries_something()
    {
        var row = _sara.Do(() => Search.First<HeadsetHelp>()!.whileOneHandIsFull!);
        Assert.False(row.Active);
        _sara.TakePen();
        Assert.True(row.Active);
        // The pen is only let go and not put away, yet the row disappears: it depends on the hand
        // being full and not on the tool being out.
        _sara.Grip(closed: false);
        Assert.False(row.Active);
    }

    [Fact]
    public void A_ray_mutes_and_the_button_puts_the_tablet_away_even_from_the_hand()
    {
        _sara.PressButton();
        _sara.RayClick(_sara.Own<VoiceMuteButton>());
        _room.Until(() => _david.Copy(_sara.Own<NetworkVoiceChat>()).IsMuted);
        Assert.NotEqual(Config.localPlayerLayer, _sara.Own<VoiceIndicator>().SceneObject.Layer);

        Take();
        // The tablet is in the hand at this point, and the button has to take it out of the grip
        // and hide it for both wearers.
        _sara.PressButton();
        Assert.False(Own.SceneObject.Active || Seen.SceneObject.Active);
        _sara.MoveHand(_sara.Eyes.Position + new Vector3(0.3f, -0.4f, -0.2f));
        _sara.PressButton();
        // When it opens again it must hang on the player and not on the hand that held it last, or
        // it would follow that hand.
        Assert.Same(_sara.Player.Transform, Own.Parent);
        Near.Equal(_sara.Player.tabletLocation!.Position, Seen.Position);
    }

    [Fact]
    public void Nobody_else_can_take_it_and_it_goes_with_its_player_even_from_the_hand()
    {
        _sara.PressButton();
        _david.MoveHand(Seen.Position);
        _david.Grip();
        // David's copy is asked, because his own grip would first show there.
        Assert.False(Seen.Find<LocalThrowableObject>()!.IsGrabbed);

        // The tablet is kept in a variable because Own looks it up through the player, which goes
        // away with the connection.
        var own = Own;
        Take();
        _sara.Do(_sara.Manager.StopClient);
        _room.Frames(3);
        Assert.True(own.IsDestroyed);
    }

    private void Take()
    {
        _sara.MoveHand(Own.Position);
        _sara.Grip();
        // Checking the grip here makes a missed grab fail at once and not as a puzzling position
        // later in the test.
        Assert.True(Own.Find<LocalThrowableObject>()!.IsGrabbed);
    }
}
