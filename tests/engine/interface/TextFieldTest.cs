/*
 * Checks editing in a TextField: keys, clipboard, limits, passwords, input methods, key repeat,
 * submitting, the mouse and the drawn caret. A test clicks the field to start editing, feeds text
 * or keys through TestScreen, and compares the text, the selection or what the listeners were
 * told. Text is counted in UTF-16 units, so an emoji such as 🙂 takes two, and several tests make
 * sure that it is not split.
 */
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class TextFieldTest
{
    [Theory]
    [InlineData("one two", "Backspace", "one tw")]
    [InlineData("one two", "LeftControl+Backspace", "one ")]
    [InlineData("one two", "Home Delete", "ne two")]
    [InlineData("one two", "LeftShift+Home Delete", "")]
    [InlineData("one two", "LeftControl+Left LeftShift+Right Delete", "one wo")]
    [InlineData("one two", "LeftControl+A LeftControl+X LeftControl+V LeftControl+V", "one twoone two")]
    [InlineData("one two", "Backspace LeftControl+Z", "one two")]
    [InlineData("one two", "Backspace LeftControl+Z LeftControl+Y", "one tw")]
    [InlineData("خانه", "Left Backspace", "خان")] // Persian runs to the left, and the caret is at the end already.
    [InlineData("خانه", "Right Backspace", "خاه")]
    [InlineData("می\u200c", "Backspace", "می")] // The half space alone, not the letter before it as well.
    [InlineData("👩‍💻", "Backspace", "")]
    public void Keys_edit_the_text(string text, string keys, string expected)
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("field");
        screen.Click(field);
        screen.Type(text);
        // Spaces part the strokes, and a plus joins keys held together. In the fifth case the
        // caret jumps from the end to before "two", Shift+Right selects the "t", and Delete leaves
        // "one wo".
        foreach (var stroke in keys.Split(' ')) screen.Keys(stroke.Split('+').Select(Enum.Parse<Key>).ToArray());
        Assert.Equal(expected, field.Text);
    }

    [Fact]
    public void An_emoji_that_somebody_else_put_before_the_caret_stays_whole()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("note");
        screen.Click(field);
        screen.Type("ab");
        // The caret stood at 2, which in the new text is between the two halves of the emoji. It
        // has to move back to 1, so that the "c" lands before it.
        field.Text = "a🙂b";
        screen.Type("c");
        Assert.Equal("ac🙂b", field.Text);
    }

    [Fact]
    public void Changes_are_told_once_and_only_when_something_changed()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("field");
        var told = new List<string>();
        field.ValueChanged.AddListener(told.Add);
        field.Text = "a";
        // Setting the same text again is no change, and SetQuietly below changes the text without
        // telling anyone.
        field.Text = "a";
        field.SetQuietly("b");
        screen.Click(field);
        screen.Type("c");
        screen.Keys(Key.Left);
        screen.Keys(Key.Home);
        // The caret is at the start, so there is nothing to delete and nothing to tell.
        screen.Keys(Key.Backspace);
        Assert.Equal(["a", "bc"], told);
    }

    [Fact]
    public void A_pasted_code_reaches_the_listener_whole_although_the_field_takes_one_digit()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("digit", prepare: field => (field.Limit, field.Content) = (1, TextContent.Integer));
        // Returning '\0' drops a character. IsDigit also accepts digits of other scripts, so the
        // Persian three stays.
        field.CharacterRules += (_, _, added) => char.IsDigit(added) ? added : '\0';
        var told = new List<string>();
        field.ValueChanged.AddListener(told.Add);
        screen.Click(field);
        screen.Input.Clipboard.Text = "1-2 ۳45\n";
        screen.Keys(Key.LeftControl, Key.V);
        // The listener first hears the filtered paste in full, so that it can spread the digits
        // over several fields, and then the text cut to the limit of 1.
        Assert.Equal(["12۳45", "1"], told);

        screen.Type("7");
        Assert.Equal("1", field.Text);
        // The field is full, so a digit fits only by replacing the selected one.
        screen.Keys(Key.LeftControl, Key.A);
        screen.Type("7");
        Assert.Equal("7", field.Text);
    }

    [Fact]
    public void An_emoji_for_which_there_is_no_room_is_left_out_whole()
    {
        using var screen = new TestScreen();
        // After "ab" one unit is free and the emoji needs two. Cutting at the limit would leave
        // half a character.
        var field = screen.Add<TextField>("name", prepare: field => field.Limit = 3);
        screen.Click(field);
        screen.Type("ab");
        screen.Type("🙂");
        Assert.Equal("ab", field.Text);
    }

    [Fact]
    public void A_password_is_never_copied()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("password", prepare: field => field.Content = TextContent.Password);
        screen.Click(field);
        screen.Type("secret");
        // A known content shows that the copy did nothing, rather than that it put something else
        // there.
        screen.Input.Clipboard.Text = "before";
        screen.Keys(Key.LeftControl, Key.A);
        screen.Keys(Key.LeftControl, Key.C);
        Assert.Equal("before", screen.Input.Clipboard.Text);
        Assert.Equal(TextEntryKind.Password, screen.Input.TextEntry!.Kind);
    }

    [Fact]
    public void What_the_input_method_composes_is_no_text_yet()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("field");
        screen.Click(field);
        screen.Type("a");
        screen.Input.FeedComposition("に");
        // While a composition is open, Backspace belongs to the input method and must not delete
        // the "a" in front of it.
        screen.Keys(Key.Backspace);
        Assert.Equal("a", field.Text);
        // An empty composition ends it, and the finished text then arrives like typed letters.
        screen.Input.FeedComposition("");
        screen.Type("日");
        Assert.Equal("a日", field.Text);
    }

    [Fact]
    public void A_held_key_repeats()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("field");
        screen.Click(field);
        screen.Type("0123456789");
        // The key is not let go. The press deletes one character, the repeat has not begun after
        // 20 frames, and after 40 at least five are gone.
        screen.Input.FeedKey(Key.Backspace, true);
        screen.Frames(20);
        Assert.Equal(9, field.Text.Length);
        screen.Frames(20);
        Assert.InRange(field.Text.Length, 0, 5);
    }

    [Fact]
    public void Return_submits_once_however_long_it_is_held()
    {
        using var screen = new TestScreen();
        var (code, name) = (screen.Add<TextField>("code"), screen.Add<TextField>("name", y: 100));
        var submitted = new List<string>();
        code.Submitted.AddListener(text =>
        {
            submitted.Add(text);
            // The next field gets the focus while Return is still down, so neither the same press
            // nor its repeats may submit that one too.
            name.Activate();
        });
        name.Submitted.AddListener(submitted.Add);
        screen.Click(code);
        screen.Type("a1");
        screen.Input.FeedKey(Key.Return, true);
        screen.Frames(50);
        Assert.Equal(["a1"], submitted);
        Assert.True(name.IsEditing);
    }

    [Fact]
    public void The_mouse_places_the_caret_and_selects()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("field", prepare: field => field.Text = "first second third");
        var middle = TestScreen.Middle(field);
        screen.MoveTo(middle with { X = middle.X - 135 });
        screen.Press();
        Assert.Equal(0, field.Caret);
        screen.MoveTo(middle with { X = middle.X + 135 });
        screen.Release();
        Assert.Equal("first second third", field.SelectedText);

        // Keeps the press of the drag from being counted as part of the double click that follows.
        screen.Frames(50);
        screen.MoveTo(middle with { X = middle.X - 60 });
        for (var i = 0; i < 2; i++)
        {
            screen.Press();
            screen.Release();
        }
        // A double click takes the word under the pointer without the spaces around it.
        Assert.Equal("second", field.SelectedText);
    }

    [Theory]
    [InlineData("", false), InlineData("12", false)]
    [InlineData("", true), InlineData("12", true)]
    public void Lines_without_letters_begin_where_the_reader_begins(string text, bool fromTheRight)
    {
        using var screen = new TestScreen();
        // Neither an empty text nor digits settle a direction, so the canvas has to decide on
        // which side the line begins.
        screen.Canvas.RightToLeft = fromTheRight;
        var field = screen.Add<TextField>("field", prepare: field => (field.Multiline, field.Text) = (true, text));
        screen.Click(field);
        var picture = screen.Canvas.Draw();
        var middle = TestScreen.Middle(field);
        // Looks for columns with the caret's colour within 130 pixels of the middle. Rows of the
        // picture count from the top and screen points from the bottom, hence the subtraction from
        // Height in IsCaret.
        var caret = Enumerable.Range((int)middle.X - 130, 260).Where(IsCaret).ToArray();
        // Min throws on an empty array, so the test also fails if no caret was drawn.
        Assert.Equal(fromTheRight, caret.Min() > middle.X);

        // The outline of the field has the colour of the caret too, so the search keeps away from it.
        bool IsCaret(int x) => Enumerable.Range((int)(picture.Height - middle.Y) - 40, 60).Any(y => picture.ColorAt(x, y) == Theme.Accent);
    }
}
