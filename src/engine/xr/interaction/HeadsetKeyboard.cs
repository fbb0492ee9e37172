namespace Kovra.Engine;

/// <summary>
/// Keys to point at, for whoever cannot see a real keyboard. It fills the rectangle of its object while a text is edited,
/// and types through the world's input as a real one does.
/// </summary>
[Requires(typeof(RectTransform))]
public sealed class HeadsetKeyboard : Behaviour, ILeavesFocus
{
    private static readonly string[] Small = ["1234567890", "qwertyuiop", "asdfghjkl@", "zxcvbnm-_."];
    private static readonly string[] Capital = ["1234567890", "QWERTYUIOP", "ASDFGHJKL@", "ZXCVBNM-_."];
    private static readonly string[] Signs = ["1234567890", "!#$%^&*()~", "+=/\\|<>[]`", ",;:'\"?{}-."];
    private static readonly string[] Persian = ["۱۲۳۴۵۶۷۸۹۰،؟", "ضصثقفغعهخحجچ", "شسیبلاتنمکگئ", "ظطزژرذدپوآ:."];

    private readonly Dictionary<string[], SceneObject> _pages = [];

    /// <summary>Chosen for each kind of text: after a Persian name, a password still begins with Latin letters.</summary>
    private readonly Dictionary<TextEntryKind, string[]> _layouts = [];

    /// <summary>Narrow gaps and small letters, for the foot of a simulated phone.</summary>
    internal bool IsCompact { get; set; }

    private float Gap => IsCompact ? Theme.Step / 2 : Theme.Step;
    private InputState Input => SceneObject.World.Input;

    // The word on the space bar tells in which letters the user reads, and so most likely writes.
    private static bool IsReaderPersian => ReadingDirection.Of(EngineTexts.Current.Of("Space")) == Reading.RightToLeft;

    /// <summary>
    /// Metres to the keys that a hand points at, whatever stands between: whoever types at a table has their hands below it, and a
    /// press on the table would end the typing.
    /// </summary>
    public static float? DistanceAlong(Ray ray)
    {
        var sheet = ((RectTransform?)Search.First<HeadsetKeyboard>()?.Transform)?.RootCanvas;
        return sheet is { Mode: CanvasMode.World } && sheet.GraphicUnder(default, ray, out var distance) != null ? distance : null;
    }

    protected override void LateTick()
    {
        var layout = Input.TextEntry is { Kind: var kind } ? LayoutFor(kind) : null;
        if (layout != null && !_pages.ContainsKey(layout)) _pages[layout] = MakePage(layout);
        Show(layout);
    }

    protected override void OnEnabled() => EngineTexts.Current.Changed.AddListener(RemovePages);

    protected override void OnDisabled()
    {
        EngineTexts.Current.Changed.RemoveListener(RemovePages);
        RemovePages();
    }

    /// <summary>They are made anew, in the user's language, when a text is edited.</summary>
    private void RemovePages()
    {
        foreach (var page in _pages.Values) page.Destroy();
        _pages.Clear();
    }

    private string[] LayoutFor(TextEntryKind kind)
    {
        if (!_layouts.ContainsKey(kind)) _layouts[kind] = kind == TextEntryKind.Text && IsReaderPersian ? Persian : Small;
        return _layouts[kind];
    }

    private void Show(string[]? shown)
    {
        foreach (var (layout, page) in _pages) page.ActiveSelf = layout == shown;
    }

    private SceneObject MakePage(string[] layout)
    {
        var page = new SceneObject("Keys", Transform);
        var panel = page.Add<Image>();
        panel.Color = Theme.Surface;
        panel.Corners = IsCompact ? 0 : Theme.PanelCorners;
        panel.LineWidth = 1;
        panel.LineColor = Theme.Line;
        panel.Rect.Place = Place.Fill;
        page.Add<ListLayout>(list => (list.Padding, list.Spacing) = (new(2 * Gap), Gap));
        foreach (var signs in layout)
        {
            var row = MakeRow(page);
            foreach (var sign in signs) MakeKey(row, $"{sign}", 1, () => Input.FeedText($"{sign}"));
        }
        var last = MakeRow(page);
        if (layout == Persian) MakeKey(last, "نیم\u200cفاصله", IsCompact ? 2 : 1.5f, () => Input.FeedText("\u200c"));
        else MakeKey(last, layout == Capital ? "abc" : "ABC", 1, () => Switch(Capital));
        MakeKey(last, layout == Signs ? "abc" : "#+=", 1, () => Switch(Signs));
        MakeKey(last, layout == Persian ? "abc" : "فا", 1, () => Switch(Persian));
        MakeWordKey(last, "Space", IsCompact ? 1.5f : 3, () => Input.FeedText(" "));
        MakeWordKey(last, "Delete", 1.5f, () => Tap(Key.Backspace));
        MakeWordKey(last, "Return", 1.5f, () => Tap(Key.Return)).Look = ButtonLook.Primary;
        return page;
    }

    private SceneObject MakeRow(SceneObject page)
    {
        var row = new SceneObject("Row", page.Transform);
        row.Add<ListLayout>(list => (list.Direction, list.Spacing) = (ListDirection.Horizontal, Gap));
        row.Add<LayoutSize>(size => (size.Height, size.Grow) = (0, 1));
        return row;
    }

    private Button MakeWordKey(SceneObject row, string english, float width, Action press)
    {
        var key = MakeKey(row, english, width, press);
        key.Text = EngineTexts.Current.Of(english);
        return key;
    }

    private Button MakeKey(SceneObject row, string text, float width, Action press)
    {
        // Digits are named alike on all pages, so that whoever steers the program can type a number on each.
        var name = text is [var sign] && char.IsDigit(sign) ? $"{char.GetNumericValue(sign)}" : text;
        var key = new SceneObject($"Key {name}", row.Transform)
            .Add<Button>(button => (button.Text, button.TextSize) = (text, IsCompact ? Theme.SmallText : Theme.LargeText));
        key.SceneObject.Add<LayoutSize>(size => (size.Width, size.Grow) = (0, width));
        key.Clicked.AddListener(press);
        return key;
    }

    private void Switch(string[] layout)
    {
        if (Input.TextEntry is { Kind: var kind }) _layouts[kind] = LayoutFor(kind) == layout ? Small : layout;
    }

    private void Tap(Key key)
    {
        Input.FeedKey(key, true);
        Input.FeedKey(key, false);
    }
}
