/*
 * Builds a whole interface tree in its constructor, a head row above three columns of widgets, and
 * keeps the canvas and the two widgets that a test operates. The constructor lays out the frame,
 * Column makes an empty panel, and Form, Controls and Texts fill one panel each. Underneath, Child
 * makes a scene object below a parent, and Text, Button and Field add one component to it and
 * return that, so that callers can go on setting it up. Say picks the language from _persian,
 * which therefore has to be set before anything else is built.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>One screen with every widget on it, in English or in Persian: to look at, and to test with.</summary>
internal sealed class WidgetPage
{
    private readonly bool _persian;

    public WidgetPage(bool persian)
    {
        _persian = persian;
        var root = new SceneObject("Canvas");
        // One flag sets both the direction of the canvas and, through Say, the language, so the
        // two cannot disagree.
        Canvas = root.Add<Canvas>(canvas => canvas.RightToLeft = persian);
        root.Add<CanvasScaler>(scaler => scaler.ReferenceSize = new Vector2(1280, 720));
        root.Add<Image>().Color = Theme.Night;

        var page = Child("Page", root.Transform);
        page.Place = Place.Fill;
        // On a filling rectangle a negative delta works as a margin: a canvas of 1280 by 720
        // leaves the page 1200 by 656.
        page.SizeDelta = new Vector2(-80, -64);
        page.SceneObject.Add<ListLayout>(list => list.Spacing = 24);

        var head = Child("Head", page);
        head.SceneObject.Add<ListLayout>(list => (list.Direction, list.Across) = (ListDirection.Horizontal, CrossAlign.Center));
        // The title takes the free width of the row, which pushes the two buttons to its end.
        Text(head, "Title", Say("Your spaces", "فضاهای شما"), Theme.Title, Theme.Text, bold: true).SceneObject.Add<LayoutSize>().Grow = 1;
        Button(head, Say("Settings", "تنظیمات"), ButtonLook.Quiet);
        Button(head, Say("New space", "فضای تازه"), ButtonLook.Primary);

        var columns = Child("Columns", page);
        columns.SceneObject.Add<ListLayout>(list => (list.Direction, list.Spacing) = (ListDirection.Horizontal, 24));
        columns.SceneObject.Add<LayoutSize>().Grow = 1;
        Form(Column(columns, "Form"));
        Controls(Column(columns, "Controls"));
        Texts(Column(columns, "Texts"));
    }

    public Canvas Canvas { get; }
    /// <summary>
    /// Null only until Form has run inside the constructor, as is Server, so users of a finished
    /// page need no check.
    /// </summary>
    public TextField Name { get; private set; } = null!;
    public Dropdown Server { get; private set; } = null!;

    private void Form(RectTransform column)
    {
        Text(column, "Heading", Say("Join a meeting", "پیوستن به جلسه"), Theme.LargeText, Theme.Text, bold: true);
        Text(column, "Hint", Say("Your name", "نام شما"), Theme.SmallText, Theme.QuietText);
        Name = Field(column, "Name", Say("Mina Rad", "مینا راد"), "");
        Text(column, "Hint", Say("Password", "گذرواژه"), Theme.SmallText, Theme.QuietText);
        Field(column, "Password", "secret word", "").Content = TextContent.Password;
        Field(column, "Search", "", Say("Search by name", "جست‌وجو با نام"));
        Field(column, "Locked", Say("Cannot be changed", "تغییر نمی‌کند"), "").Interactable = false;
        Server = Child("Server", column).SceneObject.Add<Dropdown>();
        Server.Options = [Say("Berlin", "برلین"), Say("Tehran", "تهران"), Say("Toronto", "تورنتو")];
        var row = Child("Row", column);
        row.SceneObject.Add<ListLayout>(list => list.Direction = ListDirection.Horizontal);
        Button(row, Say("Join", "ورود"), ButtonLook.Primary).SceneObject.Add<LayoutSize>().Grow = 1;
        Button(row, Say("Delete", "حذف"), ButtonLook.Danger);
    }

    private void Controls(RectTransform column)
    {
        Text(column, "Heading", Say("Sound", "صدا"), Theme.LargeText, Theme.Text, bold: true);
        Child("Toggle", column).SceneObject.Add<Toggle>(toggle => (toggle.Text, toggle.IsOn) = (Say("Microphone", "میکروفون"), true));
        Child("Toggle", column).SceneObject.Add<Toggle>(toggle => toggle.Text = Say("Reduce noise", "کاهش نویز"));
        Child("Toggle", column).SceneObject.Add<Toggle>(toggle =>
        {
            toggle.Text = Say("Not available here", "اینجا در دسترس نیست");
            toggle.Interactable = false;
        });
        Child("Slider", column).SceneObject.Add<Slider>(slider => slider.Value = 0.65f);
        Text(column, "Hint", Say("Downloading, 72 %", "در حال دریافت، ۷۲٪"), Theme.SmallText, Theme.QuietText);
        // The bar is two images on top of each other, and FillAmount shows 72 % of the upper one.
        // Nothing ties that number to the hint above, so change both of its texts and 0.72
        // together.
        var bar = Child("Progress", column);
        bar.SceneObject.Add<LayoutSize>().Height = 8;
        bar.SceneObject.Add<Image>(image => (image.Color, image.Corners) = (Theme.Line, 4));
        var fill = Child("Fill", bar);
        fill.Place = Place.Fill;
        fill.SceneObject.Add<Image>(image => (image.Color, image.Corners, image.FillAmount) = (Theme.Accent, 4, 0.72f));

        var list = Child("List", column);
        // With no height of its own the list gets just what the widgets above leave over.
        // Otherwise its twelve rows could stretch the column.
        list.SceneObject.Add<LayoutSize>(size => (size.Height, size.Grow) = (0, 1));
        list.SceneObject.Add<Image>(image => (image.Color, image.Corners) = (Theme.Night, Theme.ControlCorners));
        var content = Child("Content", list);
        // FitsHeight makes the content as high as its rows, so it can outgrow the list and give
        // the scroll view something to scroll.
        content.SceneObject.Add<ListLayout>(rows => (rows.FitsHeight, rows.Spacing, rows.Padding) = (true, 0, new Vector4(8, 8, 8, 8)));
        // The lambda reads i, which the whole loop shares, so Add has to run it before returning.
        // Run after the loop, it would write 13 on every row.
        for (var i = 1; i <= 12; i++)
            Child($"Row {i}", content).SceneObject.Add<Button>(button =>
            {
                button.Text = Say($"Meeting room {i}", $"اتاق جلسه {i}");
                button.Look = ButtonLook.Quiet;
                button.Align = TextAlign.Start;
                button.IsBold = false;
            });
        list.SceneObject.Add<ScrollView>().Corners = Theme.ControlCorners;
    }

    private void Texts(RectTransform column)
    {
        Text(column, "Heading", Say("Reading", "خواندن"), Theme.LargeText, Theme.Text, bold: true);
        // Shows markup and mixed directions at once: either language has a bold part, a coloured
        // part and a word in the other script.
        Text(column, "Body", Say(
            "A text that <b>wraps</b> over several lines, with <color=#FFB35C>warm</color> words, and سلام in the middle.",
            "متنی که در چند خط <b>شکسته</b> می‌شود، با واژه‌های <color=#FFB35C>گرم</color> و Kovra در میان آن."),
            Theme.BodyText, Theme.Text);
        var one = Text(column, "One line", Say("One line that is much too long for its column ends in dots",
            "یک خط که برای ستون خود بسیار بلند است با سه نقطه پایان می‌یابد"),
            Theme.BodyText, Theme.QuietText);
        one.Wraps = false;
        Text(column, "Signs", "⊞ ◫ ◆ ₿ Ξ 🔔 👤 ⚙ ▾", Theme.LargeText, Theme.Accent);
        var grid = Child("Grid", column);
        grid.SceneObject.Add<GridLayout>(cells => (cells.CellSize, cells.Columns, cells.FillsRows) = (new Vector2(80, 64), 3, true));
        foreach (var color in (Color[])[Theme.Accent, Theme.WarmAccent, Theme.Danger, Theme.Raised, Theme.Line, Theme.QuietText])
            Child("Cell", grid).SceneObject.Add<Image>(image => (image.Color, image.Corners) = (color, Theme.ControlCorners));
        Button(column, Say("Normal", "معمولی"), ButtonLook.Normal);
        Button(column, Say("Disabled", "غیرفعال"), ButtonLook.Normal).Interactable = false;
    }

    private string Say(string english, string persian) => _persian ? persian : english;

    private static RectTransform Column(RectTransform parent, string name)
    {
        var column = Child(name, parent);
        // Zero width plus an equal share of the rest makes the columns equally wide whatever they
        // hold. On a page 1200 wide, two gaps of 24 leave 1152, so 384 for each and 336 inside its
        // padding.
        column.SceneObject.Add<LayoutSize>(size => (size.Width, size.Grow) = (0, 1));
        column.SceneObject.Add<DropShadow>();
        column.SceneObject.Add<Image>(image => (image.Color, image.Corners) = (Theme.Surface, Theme.PanelCorners));
        column.SceneObject.Add<ListLayout>(list => (list.Spacing, list.Padding) = (12, new Vector4(24, 24, 24, 24)));
        return column;
    }

    /// <summary>
    /// The cast throws if the new object gets a plain Transform, so call this only for parents
    /// inside a canvas.
    /// </summary>
    private static RectTransform Child(string name, Transform parent) => (RectTransform)new SceneObject(name, parent).Transform;

    private static Label Text(RectTransform parent, string name, string text, float size, Color color, bool bold = false) =>
        Child(name, parent).SceneObject.Add<Label>(label =>
        {
            label.Text = text;
            label.Size = size;
            label.Color = color;
            label.Bold = bold;
        });

    /// <summary>
    /// The text is also the name of the object, so a search by name depends on the language.
    /// </summary>
    private static Button Button(RectTransform parent, string text, ButtonLook look) =>
        Child(text, parent).SceneObject.Add<Button>(button => (button.Text, button.Look) = (text, look));

    private static TextField Field(RectTransform parent, string name, string text, string placeholder) =>
        Child(name, parent).SceneObject.Add<TextField>(field => (field.Text, field.Placeholder) = (text, placeholder));
}
