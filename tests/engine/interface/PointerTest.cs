/*
 * Checks which widget a mouse, a finger or a ray reaches, and what pressing, dragging and letting
 * go do to it. Mouse and touch input is fed to the InputState and takes effect when a frame runs,
 * while rays are handed to EventSystem.Point and act at once. Middle turns a widget into the pixel
 * to aim at and needs it to be visible on the screen. Count pairs a button with the number of its
 * clicks.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class PointerTest
{
    [Fact]
    public void A_click_reaches_the_button_under_the_mouse_and_no_other()
    {
        using var screen = new TestScreen();
        var (left, right) = (Counted(screen, "left", -200), Counted(screen, "right", 200));
        screen.Click(left.Button);
        Assert.Equal((1, 0), (left.Clicks, right.Clicks));
    }

    [Fact]
    public void The_second_half_of_a_double_click_does_not_reach_what_has_taken_the_place_of_the_first_button()
    {
        using var screen = new TestScreen();
        // Both lie at the same place with "above" on top, so clicking at the middle of "below"
        // hits "above" for as long as that is active.
        var (below, above) = (Counted(screen, "below", 0), Counted(screen, "above", 0));
        // This listener runs after the one in Count, so Clicks already includes the present click:
        // the button stays after the first and hides itself on the second.
        above.Button.Clicked.AddListener(() => above.Button.SceneObject.ActiveSelf = above.Clicks < 2);
        for (var i = 0; i < 3; i++) screen.Click(below.Button);
        Assert.Equal((2, 0), (above.Clicks, below.Clicks));

        // The third click came too soon after the second and was swallowed. After this pause a
        // click at the same place counts as a new one and reaches "below".
        screen.Frames(25);
        screen.Click(below.Button);
        Assert.Equal(1, below.Clicks);
    }

    [Theory]
    [InlineData("disabled")]
    [InlineData("covered")]
    [InlineData("in a locked group")]
    [InlineData("in a group that lets pointers pass")]
    [InlineData("cut off by a mask")]
    [InlineData("hidden")]
    public void A_button_stays_silent_when_it_is(string state)
    {
        using var screen = new TestScreen();
        var holder = screen.Add<Image>("holder");
        var (button, clicks) = (screen.Add<Button>("button", parent: holder.Transform), 0);
        button.Clicked.AddListener(() => clicks++);
        // Taken before the state changes, because a hidden button has no screen point to aim at.
        var place = TestScreen.Middle(button);
        switch (state)
        {
            case "disabled": button.Interactable = false; break;
            case "covered": screen.Add<Image>("cover"); break;
            case "in a locked group": holder.SceneObject.Add<OpacityGroup>().Interactable = false; break;
            // The pointer goes through the whole group, so the button inside it is not hit either.
            case "in a group that lets pointers pass": holder.SceneObject.Add<OpacityGroup>().BlocksPointers = false; break;
            case "cut off by a mask":
                holder.SceneObject.Add<Mask>();
                button.Rect.AnchoredPosition = new Vector2(300, 0);
                // The button has moved out of the holder's area, so the aim has to follow it.
                // Otherwise the click would miss it even without a mask.
                place = TestScreen.Middle(button);
                break;
            case "hidden": holder.SceneObject.ActiveSelf = false; break;
        }
        screen.Click(place);
        Assert.Equal(0, clicks);
    }

    [Fact]
    public void A_press_that_ends_elsewhere_is_no_click()
    {
        using var screen = new TestScreen();
        var counted = Counted(screen, "button", 0);
        screen.MoveTo(TestScreen.Middle(counted.Button));
        screen.Press();
        Assert.True(counted.Button.IsPressed);
        // The release happens far from the button. It must still end the pressed state, but
        // without a click.
        screen.MoveTo(new Vector2(5, 5));
        screen.Release();
        Assert.False(counted.Button.IsPressed);
        Assert.Equal(0, counted.Clicks);
    }

    [Fact]
    public void Dragging_a_list_by_one_of_its_buttons_scrolls_and_does_not_click()
    {
        using var screen = new TestScreen();
        var view = screen.Add<ScrollView>("list");
        view.Rect.SizeDelta = new Vector2(200, 200);
        var content = new SceneObject("Content", view.Transform);
        content.Add<ListLayout>().FitsHeight = true;
        var clicks = 0;
        for (var i = 0; i < 10; i++) screen.Add<Button>($"row {i}", parent: content.Transform).Clicked.AddListener(() => clicks++);
        // The content gets its height from the rows, so it has to be laid out before a drag can be
        // measured against it.
        screen.Frames(2);

        screen.MoveTo(TestScreen.Middle(view));
        screen.Press();
        screen.MoveTo(TestScreen.Middle(view) + new Vector2(0, 50));
        // Position runs from 0 to 1 over the part that does not fit: ten rows of 44 and nine gaps
        // of 8 make 512, less the 200 of the view is 312, and 50 / 312 is about 0.16.
        Assert.Equal(50f / (10 * 44 + 9 * 8 - 200), view.Position.Y, 0.01f);
        screen.Release();
        Assert.Equal(0, clicks);

        // Far more than the list has left, with frames enough for the movement to run out, so the
        // position must stop at exactly 1.
        screen.Input.FeedWheel(new Vector2(0, -20));
        screen.Frames(50);
        Assert.Equal(1, view.Position.Y);
    }

    [Fact]
    public void A_list_that_was_hidden_while_it_was_dragged_scrolls_again_when_it_comes_back()
    {
        using var screen = new TestScreen();
        var view = screen.Add<ScrollView>("view");
        view.Rect.SizeDelta = new Vector2(200, 100);
        ((RectTransform)new SceneObject("Content", view.Transform).Transform).SizeDelta = new Vector2(200, 1000);
        screen.Frames();
        screen.MoveTo(TestScreen.Middle(view));
        screen.Press();
        screen.MoveTo(TestScreen.Middle(view) + new Vector2(0, 30));
        // The button is released while the view is hidden. A drag that survived this would keep
        // the wheel from working after the view comes back.
        view.SceneObject.ActiveSelf = false;
        screen.Release();
        view.SceneObject.ActiveSelf = true;

        var before = view.Position.Y;
        screen.Input.FeedWheel(new Vector2(0, -2));
        screen.Frames(20);
        // The content overhangs the view by 900, so 0.1 stands for 90 units of scrolling.
        Assert.True(view.Position.Y > before + 0.1f);
    }

    [Fact]
    public void A_stick_is_let_go_by_a_finger_that_comes_down_elsewhere_within_the_same_frame()
    {
        using var screen = new TestScreen();
        var stick = screen.Add<Joystick>("stick");
        var tilted = TestScreen.Middle(stick) + new Vector2(30, 0);
        screen.Input.FeedTouch(0, tilted, TouchPhase.Began);
        screen.Frames();
        Assert.NotEqual(default, stick.Axis);
        screen.Input.FeedTouch(0, tilted, TouchPhase.Ended);
        // Both events of finger 0 arrive before the next frame. If only the latest counted, the
        // finger would seem to have been down throughout and the stick would stay tilted.
        screen.Input.FeedTouch(0, new Vector2(5, 5), TouchPhase.Began);
        screen.Frames();
        Assert.Equal(default, stick.Axis);
    }

    [Fact]
    public void Each_finger_knows_whether_it_is_over_the_interface()
    {
        using var screen = new TestScreen();
        var button = screen.Add<Button>("button");
        screen.Input.FeedTouch(0, TestScreen.Middle(button), TouchPhase.Began);
        screen.Input.FeedTouch(1, new Vector2(5, 5), TouchPhase.Began);
        screen.Frames();
        // A finger is asked about by the same number under which it was fed.
        Assert.Equal((true, false), (screen.Events.IsPointerOver(0), screen.Events.IsPointerOver(1)));
        Assert.True(button.IsPressed);
        screen.Input.FeedTouch(0, TestScreen.Middle(button), TouchPhase.Ended);
        screen.Frames();
        Assert.False(screen.Events.IsPointerOver(0) || button.IsPressed || button.IsHovered);
    }

    [Fact]
    public void A_ray_works_a_canvas_that_stands_in_the_world()
    {
        using var screen = new TestScreen();
        var board = new SceneObject("Board");
        var canvas = board.Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        board.Transform.Position = new Vector3(1, 1.5f, 3);
        // At this scale the 200 x 100 units of the board are 2 m by 1 m.
        board.Transform.LocalScale = new Vector3(0.01f);
        ((RectTransform)board.Transform).SizeDelta = new Vector2(200, 100);
        var slider = screen.Add<Slider>("slider", parent: canvas.Transform);
        screen.Frames();

        // 0.45 m to the right of the board's middle, and the slider's knob runs over 1.8 m.
        var ray = new Ray(new Vector3(1.45f, 1.5f, 0), Vector3.UnitZ);
        screen.Events.Point(new PointerState(PointerEvent.FirstRay) { Ray = ray, WentDown = true });
        // The middle of the slider is 0.5, and 0.45 / 1.8 adds 0.25.
        Assert.Equal(0.75f, slider.Value, 0.001f);
        // The ray now climbs as fast as it goes forward and passes the board's plane at a height
        // of 4.5 m, well over its upper edge at 2 m. The release has to take effect although it
        // hits nothing.
        screen.Events.Point(new PointerState(PointerEvent.FirstRay) { Ray = new Ray(ray.Origin, new Vector3(0, 1, 1)), WentUp = true });
        Assert.False(screen.Events.IsPointerOver(PointerEvent.FirstRay));
    }

    [Fact]
    public void The_mouse_works_a_canvas_in_the_world_as_the_camera_sees_it()
    {
        using var screen = new TestScreen();
        var eye = new SceneObject("Eye").Add<Camera>();
        eye.Transform.SetPose(new Vector3(0, 1.6f, 0), Rotation.FromAngles(10, 30, 0));
        var board = new SceneObject("Board").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        // The board stands 2 m ahead but is turned 20 degrees further than the camera, so its two
        // sides are seen at different distances.
        board.Transform.SetPose(eye.Transform.Position + eye.Transform.Forward * 2, Rotation.FromAngles(0, 50, 0));
        board.Transform.LocalScale = new Vector3(0.005f);
        var left = screen.Add<Toggle>("left", -150, parent: board.Transform);
        var right = screen.Add<Toggle>("right", 150, parent: board.Transform);
        ((RectTransform)board.Transform).SizeDelta = new Vector2(600, 300);
        // The aim comes from projecting the toggle to a pixel, and the hit from sending that pixel
        // back into the world. The right toggle switches only if both agree.
        screen.Click(right);
        Assert.Equal((false, true), (left.IsOn, right.IsOn));

        // The board is now behind the camera, where a plain projection would still yield a point,
        // so the answer has to be null.
        eye.Transform.TurnInWorld(Vector3.UnitY, 180);
        Assert.Null(left.Rect.ScreenPoint);
    }

    [Fact]
    public void What_lies_on_a_canvas_that_is_switched_off_within_another_is_nowhere_on_the_screen()
    {
        using var screen = new TestScreen();
        var button = screen.Add<Button>("button", 0);
        // This canvas sits on the button's own object, so switching it off takes the button from
        // the screen though the outer canvas is still on.
        var sheet = button.SceneObject.Add<Canvas>();
        Assert.NotNull(button.Rect.ScreenPoint);
        sheet.Enabled = false;
        Assert.Null(button.Rect.ScreenPoint);
    }

    private static Count Counted(TestScreen screen, string name, float x) => new(screen.Add<Button>(name, x));

    private sealed class Count
    {
        /// <summary>
        /// Button is assigned first and the listener is then added to the same instance, so Clicks
        /// counts from the moment of construction.
        /// </summary>
        public Count(Button button) => (Button = button).Clicked.AddListener(() => Clicks++);
        public Button Button { get; }
        public int Clicks { get; private set; }
    }
}
