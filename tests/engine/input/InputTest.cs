/*
 * Feeds raw events into Input.State, runs frames with TestWorld and checks what Input then tells
 * the game. Several tests feed more than one event between two frames, to show which are merged
 * and which wait for a later frame, so the order of feeding and stepping matters. xUnit makes a
 * new InputTest for each case, which gives each its own TestWorld.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class InputTest : IDisposable
{
    private readonly TestWorld _test = new();

    public void Dispose() => _test.Dispose();

    [Theory]
    [InlineData(Key.W, "Vertical", 1)]
    [InlineData(Key.Down, "Vertical", -1)]
    [InlineData(Key.A, "Horizontal", -1)]
    [InlineData(Key.Right, "Horizontal", 1)]
    public void A_key_eases_its_axis_in_and_out(Key key, string axis, float full)
    {
        Input.State.FeedKey(key, true);
        _test.Frames();
        Assert.Equal(full, Input.RawAxis(axis));
        // Dividing by full lets one range serve both directions: -0.1 / -1 is 0.1. After one frame
        // the raw axis is full already, the eased one at most half way.
        Assert.InRange(Input.Axis(axis) / full, 0.01f, 0.5f);
        _test.Seconds(0.3f);
        Assert.Equal(full, Input.Axis(axis));

        // No release of the key is fed: losing the focus alone has to let go of it.
        Input.State.FeedFocus(false);
        _test.Seconds(0.3f);
        Assert.Equal(0, Input.Axis(axis));
    }

    [Fact]
    public void The_axes_of_the_mouse_tell_the_movement_of_one_frame()
    {
        Input.State.FeedMouse(default, new Vector2(30, -10));
        Input.State.FeedMouse(default, new Vector2(20, 0));
        Input.State.FeedWheel(new Vector2(0, 10));
        _test.Frames();
        // Movements within a frame are added up and come out at a tenth: 30 + 20 = 50 gives 5, -10
        // gives -1, and 10 of the wheel gives 1.
        Assert.Equal((5, -1, 1), (Input.Axis("Mouse X"), Input.Axis("Mouse Y"), Input.Axis("Mouse ScrollWheel")));
        _test.Frames();
        Assert.Equal(0, Input.Axis("Mouse X"));
    }

    /// <summary>
    /// The four events of one finger come out one per frame and in order, so a game that looks once
    /// a frame misses neither tap. The fifth frame has nothing left.
    /// </summary>
    [Fact]
    public void Taps_between_two_frames_each_begin_in_one_and_end_in_the_next()
    {
        for (var tap = 0; tap < 2; tap++)
        {
            Input.State.FeedTouch(3, new Vector2(10, 10), TouchPhase.Began);
            Input.State.FeedTouch(3, new Vector2(10, 10), TouchPhase.Ended);
        }
        foreach (var phase in new[] { TouchPhase.Began, TouchPhase.Ended, TouchPhase.Began, TouchPhase.Ended })
        {
            _test.Frames();
            Assert.Equal(phase, Assert.Single(Input.Touches).Phase);
        }
        _test.Frames();
        Assert.Empty(Input.Touches);
    }

    [Fact]
    public void Two_clicks_between_two_frames_are_two_clicks()
    {
        for (var i = 0; i < 2; i++)
        {
            Input.State.FeedMouseButton(0, true);
            Input.State.FeedMouseButton(0, false);
        }
        for (var i = 0; i < 2; i++)
        {
            _test.Frames();
            // Unlike a tap, a click has its press and its release in the same frame, and the
            // button still counts as held there. Only the second click waits for the next frame.
            Assert.Equal((true, true, true), (Input.MouseWentDown(0), Input.IsMouseHeld(0), Input.MouseWentUp(0)));
        }
        _test.Frames();
        Assert.Equal((false, false, false), (Input.MouseWentDown(0), Input.IsMouseHeld(0), Input.MouseWentUp(0)));
    }

    [Fact]
    public void A_click_counts_where_it_was_though_the_mouse_moved_on_within_the_frame()
    {
        Input.State.FeedMouse(new Vector2(100, 50), default);
        Input.State.FeedMouseButton(0, true);
        Input.State.FeedMouseButton(0, false);
        // Fed after the click, this movement is held back for a frame; otherwise the click would
        // be reported at 400 instead of 100.
        Input.State.FeedMouse(new Vector2(400, 50), default);
        _test.Frames();
        Assert.Equal((true, new Vector2(100, 50)), (Input.MouseWentDown(0), Input.MousePosition));
        _test.Frames();
        Assert.Equal((false, new Vector2(400, 50)), (Input.MouseWentDown(0), Input.MousePosition));
    }

    [Fact]
    public void A_swipe_within_one_frame_begins_where_the_finger_came_down()
    {
        Input.State.FeedTouch(3, new Vector2(10, 10), TouchPhase.Began);
        Input.State.FeedTouch(3, new Vector2(40, 10), TouchPhase.Moved);
        Input.State.FeedTouch(3, new Vector2(90, 10), TouchPhase.Moved);
        _test.Frames();
        Assert.Equal((TouchPhase.Began, new Vector2(10, 10)), (Input.Touches[0].Phase, Input.Touches[0].Position));
        _test.Frames();
        // Both moves are merged into the second frame: from 10 to 90 makes a Delta of 80.
        Assert.Equal((TouchPhase.Moved, new Vector2(80, 0)), (Input.Touches[0].Phase, Input.Touches[0].Delta));
    }

    [Fact]
    public void On_a_phone_the_mouse_swipes_as_a_finger()
    {
        Input.State.MouseIsFinger = true;
        Input.State.FeedMouseButton(0, true);
        _test.Frames();
        Input.State.FeedMouse(new Vector2(30, 0), new Vector2(30, 0));
        _test.Frames();
        // While the mouse acts as a finger, button 0 does not count as held, so one gesture is not
        // reported twice.
        Assert.Equal((TouchPhase.Moved, 30, false), (Assert.Single(Input.Touches).Phase, Input.Touches[0].Delta.X, Input.IsMouseHeld(0)));
        Input.State.FeedMouseButton(0, false);
        _test.Frames();
        Assert.Equal(TouchPhase.Ended, Assert.Single(Input.Touches).Phase);
    }

    [Fact]
    public void Fingers_keep_the_order_in_which_they_came_and_leave_with_the_focus()
    {
        foreach (var finger in new[] { 7, 2, 5 }) Input.State.FeedTouch(finger, default, TouchPhase.Began);
        _test.Frames();
        Input.State.FeedTouch(2, default, TouchPhase.Ended);
        // One frame shows finger 2 as Ended and the next drops it, without changing the order of
        // the others.
        _test.Frames(2);
        Assert.Equal([7, 5], Input.Touches.Select(touch => touch.FingerId));

        Input.State.FeedFocus(false);
        _test.Frames();
        Assert.Equal([TouchPhase.Canceled, TouchPhase.Canceled], Input.Touches.Select(touch => touch.Phase));
    }
}
