/*
 * Tests how a hand's ray works buttons, lists and text fields on a board in the world, and how
 * mouse and keys steer a simulated hand. The constructor hangs up the board with one button and
 * counts its clicks in a field that the tests compare. Some tests pose the hand through
 * Wearer.Hand, where each call runs frames; the others feed mouse and keys into Input.State, which
 * takes effect only once they run frames themselves. ReachOut and PutMouseOn bundle the usual
 * steps of that second way.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Xr;

public sealed class RayPointersTest : IDisposable
{
    private readonly Wearer _user = new();
    private readonly Canvas _board;
    private readonly Button _button;
    private int _clicks;

    public RayPointersTest()
    {
        new SceneObject("Events").Add<RayPointers>();
        // Sizes on the board are in canvas units: at a scale of 0.002 its 800 by 600 units are 1.6
        // by 1.2 m, and the button is 16 cm wide.
        _board = new SceneObject("Board").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        (_board.Transform.Position, _board.Transform.LocalScale) = (new Vector3(0, 1.6f, 2), new Vector3(0.002f));
        ((RectTransform)_board.Transform).SizeDelta = new Vector2(800, 600);
        _button = new SceneObject("Button", _board.Transform).Add<Button>();
        (_button.Rect.SizeDelta, _button.Rect.AnchoredPosition) = (new Vector2(80, 44), new Vector2(-200, 100));
        _button.Clicked.AddListener(() => _clicks++);
        _user.Test.Frames(2);
    }

    public void Dispose() => _user.Dispose();

    [Theory]
    [InlineData("free", 1), InlineData("behind a wall", 0), InlineData("disabled", 0), InlineData("hand lost", 0)]
    public void The_trigger_clicks_what_the_ray_reaches(string state, int clicks)
    {
        if (state == "behind a wall") Box(new Vector3(0, 1, 1), new Vector3(4, 4, 0.1f));
        _button.Interactable = state != "disabled";
        _user.Left.MoveTo(0, 1.3f, 0).PointAt(_button.Transform.Position).Trigger();
        // Set between press and release and without frames of its own, so the loss shows in the
        // same step as the release: a press alone must not click.
        _user.Left.Device.FedIsTracked = state != "hand lost";
        _user.Left.Trigger(false);
        Assert.Equal(clicks, _clicks);
    }

    [Fact]
    public void What_hangs_in_the_air_can_be_taken_and_hides_no_button_behind_it()
    {
        // Unlike the wall of the test before, this slab is a trigger. It covers the button, yet
        // the click must pass through it while the ray still names it as the target.
        var thing = Box(new Vector3(0, 1.5f, 1), new Vector3(3, 2, 0.1f), trigger: true).SceneObject.Add<GrabInteractable>();
        _user.Left.MoveTo(0, 1.3f, 0).PointAt(_button.Transform.Position).Trigger().Trigger(false);
        Assert.Equal((1, thing), (_clicks, _user.Left.Ray.Target));
    }

    [Fact]
    public void Whoever_stands_in_the_midst_of_a_drawing_still_reaches_buttons_and_can_take_it()
    {
        // The box reaches 1 m from its centre to each side, so the hand at (0, 1.3, 0) and its ray
        // start inside it.
        var drawing = Box(new Vector3(0, 1.5f, 0), new Vector3(2), trigger: true).SceneObject.Add<GrabInteractable>();
        _user.Left.MoveTo(0, 1.3f, 0).PointAt(_button.Transform.Position).Trigger().Trigger(false);
        Assert.Equal(1, _clicks);
        Assert.Same(drawing, _user.Left.Grip().Direct.Selected);
    }

    [Fact]
    public void A_hand_that_trembles_still_clicks_in_a_list_and_its_stick_does_not_teleport_there()
    {
        var list = new SceneObject("List", _board.Transform).Add<ScrollView>();
        list.Rect.Place = Place.Fill;
        _button.Transform.SetParent(list.Transform);
        // Taken after the button has moved into the list, so that the hand aims at where it is
        // now.
        var middle = _button.Transform.Position;
        // The aim rises by 1 cm between press and release, which is 5 canvas units on this board.
        // That must still count as a click and not as a drag of the list.
        _user.Right.MoveTo(0, 1.3f, 0).PointAt(middle).Trigger().PointAt(middle + new Vector3(0, 0.01f, 0)).Trigger(false);
        Assert.Equal(1, _clicks);
        // The ray is still on the list, so the stick belongs to the list and no arc may start. The
        // next test has no list, and there the same push does aim.
        Assert.False(_user.Right.Stick(0, 1).Arc.IsAiming);
    }

    [Fact]
    public void The_stick_teleports_also_with_the_ray_on_words_that_it_cannot_scroll()
    {
        Assert.True(_user.Right.MoveTo(0, 1.3f, 0).PointAt(_button.Transform.Position).Ray.IsOverInterface);
        Assert.True(_user.Right.Stick(0, 1).Arc.IsAiming);
    }

    [Theory]
    [InlineData(2), InlineData(0.6f)]
    public void The_mouse_aims_the_simulated_hand_at_what_lies_under_it_however_far_it_reaches(float boardAhead)
    {
        _board.Transform.Position = new Vector3(0, 1.6f, boardAhead);
        // The scale grows with the distance, so the button looks equally large from the front: 80
        // units are 16 cm at 2 m and 4.8 cm at 0.6 m.
        _board.Transform.LocalScale = new Vector3(0.001f * boardAhead);
        Input.State.FeedKey(Key.R, true);
        _user.Test.Seconds(2);
        Input.State.FeedMouse(_button.Rect.ScreenPoint!.Value, Vector2.One);
        // Press and release are both fed before any frame runs, so the click must survive even
        // when they arrive together.
        Input.State.FeedMouseButton(0, true);
        Input.State.FeedMouseButton(0, false);
        _user.Test.Frames(3);
        Assert.Equal(1, _clicks);
        Assert.True(_user.Right.Ray.IsOverInterface);
    }

    [Theory]
    [InlineData(0), InlineData(2)]
    public void The_mouse_and_the_grip_key_take_a_tool_that_hangs_in_the_air_however_far_the_hand_reached_before(float secondsOfReaching)
    {
        // With 0 seconds the key goes down and up again with no time between, so the hand has
        // hardly reached out; with 2 it has moved well away from its start.
        ReachOut(secondsOfReaching);
        var tool = Box(new Vector3(0.1f, 1.5f, 0.6f), new Vector3(0.07f), trigger: true).SceneObject.Add<GrabInteractable>();
        PutMouseOn(tool.Transform);
        Input.State.FeedKey(Key.G, true);
        Input.State.FeedKey(Key.G, false);
        _user.Test.Frames(3);
        Assert.True(tool.IsSelected);
    }

    [Theory]
    [InlineData(0), InlineData(2)]
    public void A_board_stays_as_it_hangs_when_the_mouse_and_the_grip_key_take_it(float secondsOfReaching)
    {
        ReachOut(secondsOfReaching);
        var place = new Vector3(0, 1.6f, 0.7f);
        (_board.Transform.Position, _board.Transform.LocalScale) = (place, new Vector3(0.0005f));
        // The collider is sized in canvas units too: 800 by 600 by 10 becomes 40 by 30 cm and 5 mm
        // thick.
        _board.SceneObject.Add<BoxCollider>(box => (box.Size, box.IsTrigger) = (new Vector3(800, 600, 10), true));
        var thing = _board.SceneObject.Add<GrabInteractable>();
        PutMouseOn(_board.Transform);
        Input.State.FeedKey(Key.G, true);
        _user.Test.Seconds(1);
        Assert.True(thing.IsSelected);
        // The key stays down for the whole second, so a board that was pulled to the hand or
        // turned with it would have left these 3 cm.
        Near(place, thing.Transform.Position, within: 0.03f);
        Near(Vector3.UnitZ, thing.Transform.Forward, within: 0.03f);
    }

    [Fact]
    public void A_tool_in_the_hand_points_at_what_the_mouse_is_on()
    {
        var tool = Box(new Vector3(0.1f, 1.5f, 0.6f), new Vector3(0.07f), trigger: true).SceneObject.Add<GrabInteractable>();
        // With its own transform as the attach point, the tool's forward direction is what follows
        // the hand's aim.
        tool.AttachPoint = tool.Transform;
        PutMouseOn(tool.Transform);
        Input.State.FeedKey(Key.G, true);
        _user.Test.Frames(3);
        // Hand and eye are in different places, so a ray that merely ran parallel to the view
        // would miss. Two depths show that the aim meets the thing itself and not a point at some
        // fixed distance.
        foreach (var ahead in (float[])[4, 1.5f])
        {
            var wanted = Box(new Vector3(0.4f, 1.3f, ahead), new Vector3(0.05f));
            PutMouseOn(wanted.Transform);
            Assert.True(Physics.Meets(new Ray(tool.Transform.Position, tool.Transform.Forward), wanted, out _));
        }
    }

    [Fact]
    public void The_mouse_aims_the_hand_also_at_what_cannot_be_taken_now()
    {
        // A backdrop for a wrong aim: were the locked thing overlooked, the hand would aim at this
        // wall 6 m behind it, and its ray would pass the small box by.
        Box(new Vector3(0, 1.5f, 8), new Vector3(20, 20, 0.1f));
        var locked = Box(new Vector3(0, 1.5f, 2), new Vector3(0.2f));
        // Both the interactable and its collider are off, so the aim cannot depend on either being
        // enabled.
        locked.SceneObject.Add<GrabInteractable>().Enabled = locked.Enabled = false;
        PutMouseOn(locked.Transform);
        Assert.True(Physics.Meets(_user.Right.Ray.Ray, locked, out _));
    }

    [Theory]
    [InlineData(0), InlineData(0.4f)]
    public void The_mouse_and_the_grip_key_take_what_is_seen_past_a_thing_that_hangs_in_or_before_the_hand(float metresBefore)
    {
        var wanted = Box(new Vector3(0, 1.5f, 2), new Vector3(0.2f)).SceneObject.Add<GrabInteractable>();
        PutMouseOn(wanted.Transform);
        // The ray is read once the aim has settled, so the obstacle lands exactly on it: at the
        // hand itself for 0, or 40 cm before it.
        var hand = _user.Right.Ray.Ray;
        Box(hand.At(metresBefore), new Vector3(0.1f)).SceneObject.Add<GrabInteractable>();
        _user.Test.Frames(3);
        Input.State.FeedKey(Key.G, true);
        _user.Test.Frames(3);
        Assert.True(wanted.IsSelected);
    }

    [Theory]
    [InlineData(false), InlineData(true)]
    public void The_grip_key_keeps_a_thing_in_the_hand_but_not_a_seat_which_would_leave_the_ray_at_rest(bool canBeCarried)
    {
        var place = Box(new Vector3(0, 0.5f, 1), new Vector3(0.5f)).SceneObject;
        var thing = canBeCarried ? place.Add<GrabInteractable>() : place.Add<Interactable>();
        var taken = 0;
        thing.SelectEntered.AddListener(_ => taken++);
        _user.Right.MoveTo(0, 1.3f, 0).PointAt(place.Transform.Position);
        Input.State.FeedKey(Key.G, true);
        Input.State.FeedKey(Key.G, false);
        _user.Test.Frames(5);
        // Both are taken exactly once from a single tap of the key. Only what can be carried keeps
        // the grip closed afterwards.
        Assert.Equal((1, canBeCarried), (taken, _user.Right.Device.Grip.IsHeld));
    }

    [Fact]
    public void A_hand_that_was_left_behind_with_a_thing_opens_when_that_is_gone()
    {
        var thing = Box(new Vector3(0, 0.5f, 1), new Vector3(0.5f)).SceneObject.Add<GrabInteractable>();
        _user.Right.MoveTo(0, 1.3f, 0).PointAt(thing.Transform.Position);
        // The keys are tapped one after the other with frames between, since the hand must hold
        // the thing before X leaves it behind.
        foreach (var key in (Key[])[Key.G, Key.X])
        {
            Input.State.FeedKey(key, true);
            Input.State.FeedKey(key, false);
            _user.Test.Frames(5);
        }
        Assert.True(thing.IsSelected);
        thing.SceneObject.Destroy();
        _user.Test.Frames(5);
        Assert.False(_user.Right.Device.Grip.IsHeld);
    }

    [Fact]
    public void Keys_that_are_typed_into_a_field_do_not_work_the_hand()
    {
        var field = new SceneObject("Field", _board.Transform).Add<TextField>();
        // The click puts the field in focus; without it the G key would close the grip.
        _user.Right.MoveTo(0, 1.3f, 0).PointAt(field.Transform.Position).Trigger().Trigger(false);
        Input.State.FeedKey(Key.G, true);
        Input.State.FeedText("g");
        _user.Test.Frames(2);
        Assert.Equal(("g", false), (field.Text, _user.Right.Device.Grip.IsHeld));
    }

    private void ReachOut(float seconds)
    {
        Input.State.FeedKey(Key.R, true);
        _user.Test.Seconds(seconds);
        Input.State.FeedKey(Key.R, false);
    }

    /// <summary>
    /// Projects through the main camera as it stands now, so the thing and the head must be in
    /// place before the call. The frames let the simulated hand follow the mouse.
    /// </summary>
    private void PutMouseOn(Transform thing)
    {
        Input.State.FeedMouse(Camera.Main!.ToScreen(thing.Position).AsVector2(), Vector2.One);
        _user.Test.Frames(3);
    }
}
