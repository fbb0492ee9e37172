/*
 * Checks where rectangles end up: anchors and offsets, canvas scaling, rows and lists that share
 * their room, mirroring for readers from the right, and changes of parent. Tests set the layout
 * properties on a TestScreen, call LayOutNow where sizes depend on children or on the window, and
 * compare sizes or screen points. Near does the comparing for vectors, with a small tolerance for
 * rounding.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class LayoutTest
{
    // On a parent of 400 x 200; expected is the lower left corner, from the parent's, and the size.
    [Theory]
    [InlineData(0.5f, 0.5f, 0.5f, 0.5f, 0, 0, 100, 50, 150, 75, 100, 50)]
    [InlineData(0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 400, 200)]
    [InlineData(0, 0, 1, 1, 0, 0, -20, -40, 10, 20, 380, 160)]
    [InlineData(1, 1, 1, 1, -60, -35, 100, 50, 290, 140, 100, 50)]
    [InlineData(0.25f, 0, 0.5f, 1, 0, 0, 0, 0, 100, 0, 100, 200)]
    public void Anchors_place_a_rectangle(
        float minX, float minY, float maxX, float maxY, float x, float y, float width, float height,
        float left, float bottom, float wide, float high)
    {
        using var screen = new TestScreen();
        // The odd pivot puts the parent's local origin at neither a corner nor the middle, so a
        // mix-up of pivot and corner would show.
        var parent = screen.Add<Image>("parent", 30, 70).Rect;
        (parent.SizeDelta, parent.Pivot) = (new Vector2(400, 200), new Vector2(0.2f, 0.9f));
        var child = (RectTransform)new SceneObject("child", parent).Transform;
        (child.AnchorMin, child.AnchorMax) = (new Vector2(minX, minY), new Vector2(maxX, maxY));
        (child.AnchoredPosition, child.SizeDelta) = (new Vector2(x, y), new Vector2(width, height));

        var corner = parent.ToLocalPoint(child.ToWorldPoint(new Vector3(child.Rect.Position, 0)));
        // Local points count from the pivot, so the parent's own corner, (-80, -180) here, is
        // taken off. In the third case the child is 400 - 20 by 200 - 40, which centred leaves a
        // corner at (10, 20).
        Near(new Vector2(left, bottom), new Vector2(corner.X, corner.Y) - parent.Rect.Position);
        Near(new Vector2(wide, high), child.Size);

        (child.OffsetMin, child.OffsetMax) = (child.OffsetMin, child.OffsetMax);
        // Both offsets are read before either is written, so writing them back must leave the size
        // as it was.
        Near(new Vector2(wide, high), child.Size);
    }

    [Fact]
    public void A_scaled_canvas_keeps_its_reference_size_in_a_window_of_the_same_shape()
    {
        using var screen = new TestScreen();
        var scaler = screen.Canvas.SceneObject.Add<CanvasScaler>();
        Near(new Vector2(1920, 1080), ((RectTransform)screen.Canvas.Transform).Size);
        // The window is now 0.667 of the reference width and 0.948 of its height. The factor is
        // the geometric mean of the two, about 0.795.
        screen.Input.FeedWindowSize(new Vector2(1280, 1024));
        screen.Canvas.LayOutNow();
        Assert.Equal(MathF.Sqrt(1280f / 1920 * (1024f / 1080)), screen.Canvas.ScaleFactor, 0.0001f);
        scaler.Enabled = false;
        Assert.Equal(1, screen.Canvas.ScaleFactor);
    }

    [Fact]
    public void A_text_that_grows_in_a_row_is_as_high_as_it_is_at_the_width_that_it_gets()
    {
        using var screen = new TestScreen();
        var row = screen.Add<ListLayout>("row", prepare: row => (row.Direction, row.FitsHeight) = (ListDirection.Horizontal, true));
        var rect = (RectTransform)row.Transform;
        rect.SizeDelta = new Vector2(300, 10);
        var text = screen.Add<Label>("text", parent: rect, prepare: label => label.Text = "a few short words");
        // With no width of its own the label lives on its share of the row. Measured at width 0 it
        // would break after every word, so its height has to be taken after the widths are shared
        // out.
        text.SceneObject.Add<LayoutSize>(size => (size.Width, size.Grow) = (0, 1));
        rect.LayOutNow();
        Assert.InRange(rect.Size.Y, Theme.BodyText, 2 * Theme.BodyText);
    }

    [Fact]
    public void A_list_shares_its_room_and_grows_with_its_texts()
    {
        using var screen = new TestScreen();
        var list = screen.Add<ListLayout>("list", prepare: list => list.FitsHeight = true);
        var rect = (RectTransform)list.Transform;
        rect.SizeDelta = new Vector2(300, 10);
        var text = screen.Add<Label>("text", parent: rect, prepare: label => label.Text = "short");
        var row = screen.Add<ListLayout>("row", parent: rect, prepare: row => row.Direction = ListDirection.Horizontal);
        var field = screen.Add<TextField>("field", parent: row.Transform);
        field.SceneObject.Add<LayoutSize>(size => (size.Width, size.Grow) = (0, 1));
        var button = screen.Add<Button>("button", parent: row.Transform, prepare: button => button.Text = "Go");
        rect.LayOutNow();
        // The growing field gets what the button and the gap of 8 between them leave of the 300.
        Assert.Equal(300 - 8 - button.Rect.Size.X, field.Rect.Size.X, 0.01f);
        var before = rect.Size.Y;

        // Forty words need several lines at a width of 300. How many depends on the font, hence
        // the loose factor of 1.5 below.
        text.Text = string.Join(' ', Enumerable.Repeat("long", 40));
        rect.LayOutNow();
        Assert.True(rect.Size.Y > before * 1.5f, $"{rect.Size.Y} after {before}");

        text.SceneObject.ActiveSelf = false;
        rect.LayOutNow();
        // A hidden child takes its gap with it: what remains is the row's 44, not 44 + 8.
        Assert.Equal(44, rect.Size.Y, 0.01f);
    }

    [Fact]
    public void A_canvas_for_Persian_readers_begins_on_the_right()
    {
        using var screen = new TestScreen();
        var corner = screen.Add<Button>("corner");
        corner.Rect.Place = Place.TopLeft;
        corner.Rect.AnchoredPosition = new Vector2(10, 0);
        var kept = screen.Add<Button>("kept", 300);
        kept.Rect.Mirrors = false;
        var film = screen.Add<Image>("film");
        // The film lies in the middle, so mirroring would not move it, but its slider sits 40 to
        // the right and would change sides if it did not inherit this setting.
        film.Rect.LeftToRight = true;
        var time = screen.Add<Slider>("time", 40, 0, film.Transform);
        // The places are read before the switch, as Middle reports where a widget is at the moment
        // of the call.
        var (left, place, start) = (TestScreen.Middle(corner), TestScreen.Middle(kept), TestScreen.Middle(time));
        screen.Canvas.RightToLeft = true;
        Near(left with { X = 1280 - left.X }, TestScreen.Middle(corner));
        Near(place, TestScreen.Middle(kept));
        Near(start, TestScreen.Middle(time));
        Assert.False(time.Rect.IsMirrored);
        // Mirroring acts on the way to the screen and leaves the stored position alone, so code
        // that reads it back gets what it set.
        Assert.Equal(new Vector2(10, 0), corner.Rect.AnchoredPosition);
    }

    [Fact]
    public void An_object_keeps_its_place_on_the_screen_when_it_changes_its_parent()
    {
        using var screen = new TestScreen();
        var (from, to) = (screen.Add<Image>("from", -200, 50), screen.Add<Image>("to", 130, -40));
        // With its pivot in the corner the new parent has its origin at (130, -40). The child
        // stands at (-180, 80) from the middle of the canvas, so its offset must become (-310,
        // 120) for it to stay put.
        to.Rect.Pivot = Vector2.Zero;
        var moved = screen.Add<Image>("moved", 20, 30, from.Transform);
        var place = TestScreen.Middle(moved);
        moved.Transform.SetParent(to.Transform);
        Near(place, TestScreen.Middle(moved));
    }

    private static void Near(Vector2 expected, Vector2 actual) =>
        Assert.True(Vector2.Distance(expected, actual) < 0.01f, $"{actual} instead of {expected}");
}
