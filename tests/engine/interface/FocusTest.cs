/*
 * Checks which control holds the keyboard focus and what Tab, the arrows, Return and Space do with
 * it. A test builds its own TestScreen, adds widgets at offsets from the middle of the canvas,
 * feeds keys or clicks, and then reads the selection or the widgets. Keys runs one frame with the
 * keys down and another with them up, so a test about a single frame has to feed the key itself.
 */
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class FocusTest
{
    [Fact]
    public void Tab_goes_round_the_controls_that_can_be_worked()
    {
        using var screen = new TestScreen();
        var name = screen.Add<TextField>("name", 0, 100);
        screen.Add<Button>("locked", 0, 50).Interactable = false;
        // The image added next lies at the same place and, as the later sibling, on top of this
        // button, so Tab has to pass it by.
        screen.Add<Button>("covered", 300);
        screen.Add<Image>("cover", 300);
        var send = screen.Add<Button>("send", 0, -100);
        var visited = new List<string>();
        // Two controls are left to visit, so the third Tab shows the wrap from "send" back to
        // "name".
        for (var i = 0; i < 3; i++)
        {
            screen.Keys(Key.Tab);
            visited.Add(screen.Events.Selected!.Name);
        }
        Assert.Equal(["name", "send", "name"], visited);
        // Going backwards from the first control has to wrap to the last one, and leaving the
        // field has to end its editing.
        screen.Keys(Key.LeftShift, Key.Tab);
        Assert.True(send.IsSelected && !name.IsEditing);
    }

    [Fact]
    public void A_second_event_system_doubles_no_click_letter_or_tab()
    {
        using var screen = new TestScreen();
        new SceneObject("Second").Add<EventSystem>();
        // If both systems acted on the same input, the toggle would flip on and off again, the
        // text would be "aa", and Tab would take two steps and be back at this field.
        var name = screen.Add<TextField>("name", 0, 100);
        var sound = screen.Add<Toggle>("sound");
        screen.Frames(2);

        screen.Click(sound);
        screen.Click(name);
        screen.Input.FeedText("a");
        screen.Frames();
        screen.Keys(Key.Tab);
        Assert.Equal((true, "a", true, false), (sound.IsOn, name.Text, sound.IsSelected, name.IsEditing));
    }

    [Fact]
    public void Arrows_go_to_the_nearest_control_and_return_clicks_it()
    {
        using var screen = new TestScreen();
        var clicked = "";
        // "right" lies 10 units off the line through "middle" but at half the distance of "far
        // right", so the nearer one has to win over the straighter one.
        foreach (var (name, x, y) in new[] { ("middle", 0f, 0f), ("right", 200, 10), ("far right", 400, 0), ("below", 0, -100) })
            screen.Add<Button>(name, x, y).Clicked.AddListener(() => clicked = name);
        // The first Tab has to land on "middle", since the Right that follows would lead from
        // "right" to "far right".
        screen.Keys(Key.Tab);
        screen.Keys(Key.Right);
        screen.Keys(Key.Return);
        Assert.Equal("right", clicked);
        screen.Keys(Key.Left);
        screen.Keys(Key.Down);
        screen.Keys(Key.Space);
        Assert.Equal("below", clicked);
    }

    [Fact]
    public void A_screen_with_an_order_of_its_own_decides_where_tab_goes()
    {
        using var screen = new TestScreen();
        screen.Add<TextField>("first", 0, 100);
        screen.Add<TextField>("second");
        var own = screen.Add<TextField>("third", 0, -100);
        // Goal can be set after Add because no Tick runs before Keys advances the frames.
        screen.Add<JumpsOnTab>("screen").Goal = own;
        screen.Keys(Key.Tab);
        Assert.True(own.IsSelected);
    }

    [Fact]
    public void Space_after_a_click_jumps_and_does_not_click_again()
    {
        using var screen = new TestScreen();
        var (button, clicks) = (screen.Add<Button>("button"), 0);
        button.Clicked.AddListener(() => clicks++);
        screen.Click(button);
        // A selection made by the mouse leaves Space to the game. Only after Tab does Space click,
        // which makes the second count.
        screen.Keys(Key.Space);
        Assert.Equal(1, clicks);
        screen.Keys(Key.Tab);
        screen.Keys(Key.Space);
        Assert.Equal(2, clicks);
    }

    [Fact]
    public void The_focus_leaves_what_is_hidden()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("field");
        var ends = new List<string>();
        field.EditEnded.AddListener(ends.Add);
        screen.Click(field);
        screen.Type("Mina");
        // No frame runs after this line, so the setter itself must clear the selection, report the
        // end of the edit and close the text entry.
        field.SceneObject.ActiveSelf = false;
        Assert.Null(screen.Events.Selected);
        Assert.Equal(["Mina"], ends);
        Assert.Null(screen.Input.TextEntry);
    }

    [Fact]
    public void From_field_to_field_there_is_no_frame_in_which_the_window_would_drop_letters()
    {
        using var screen = new TestScreen();
        var first = screen.Add<TextField>("name", 0, 100);
        screen.Add<TextField>("password", prepare: field => field.Content = TextContent.Password);
        screen.Click(first);
        // Keys would run two frames. Here the new field must have its text entry open after one,
        // and the Password kind tells it from the entry of the first field.
        screen.Input.FeedKey(Key.Tab, true);
        screen.Frames();
        Assert.Equal(TextEntryKind.Password, screen.Input.TextEntry?.Kind);
    }

    [Fact]
    public void An_open_list_takes_the_keys_until_something_is_chosen()
    {
        using var screen = new TestScreen();
        var colours = screen.Add<Dropdown>("colours", prepare: list => (list.Options, list.Value) = (["red", "green", "blue"], 1));
        screen.Add<Button>("other", 0, -60);
        var changes = new List<int>();
        colours.ValueChanged.AddListener(changes.Add);

        screen.Keys(Key.Tab);
        screen.Keys(Key.Return);
        // "other" lies 60 below and would get the focus if the open list did not keep the arrow.
        // Instead the mark moves from "green" (1) to "blue" (2).
        screen.Keys(Key.Down);
        screen.Keys(Key.Return);
        Assert.Equal("blue", colours.ChosenText);
        Assert.True(colours.IsSelected && !colours.IsOpen);

        screen.Keys(Key.Return);
        screen.Keys(Key.Escape);
        Assert.False(colours.IsOpen);

        screen.Click(colours);
        // The open list hangs under the canvas, not under the dropdown, and its rows are named
        // after the options. Escape changed nothing, so only 2 and 0 are recorded.
        screen.Click(screen.Canvas.Transform.FindChild("Options/Panel/Scroll View/Content/red")!);
        Assert.Equal([2, 0], changes);
    }

    [Fact]
    public void The_open_list_of_an_enlarged_dropdown_is_enlarged_too_and_hangs_below_it()
    {
        using var screen = new TestScreen();
        var colours = screen.Add<Dropdown>("colours", prepare: list => list.Options = ["red", "green"]);
        colours.Transform.LocalScale = new(2);
        screen.Click(colours);

        var list = (RectTransform)screen.Canvas.Transform.FindChild("Options/Panel")!;
        Assert.Equal((colours.Transform.WorldScale, colours.Rect.Rect.Width), (list.WorldScale, list.Rect.Width));
        // Measured from the lower left corner of the dropdown to the upper left corner of the
        // list: the left edges are flush, and the list begins 8 world units lower.
        var gap = colours.Rect.ToWorldPoint(new(colours.Rect.Rect.Position, 0)) - list.ToWorldPoint(new(list.Rect.X, list.Rect.YMax, 0));
        Assert.Equal(new(0, 8, 0), gap);
    }

    private sealed class JumpsOnTab : Behaviour
    {
        public TextField Goal = null!;
        protected override void Tick()
        {
            if (SceneObject.World.Input.WentDown(Key.Tab)) Goal.Activate();
        }
    }
}
