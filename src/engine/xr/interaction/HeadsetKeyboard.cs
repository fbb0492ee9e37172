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
    private static readonly string[] Persian = ["1234567890", "ضصثقفغعهخحجچ", "شسیبلاتنمکگ", "ظطزژرذدپوآ."];

    private readonly Dictionary<string[], SceneObject> _pages = [];
    private string[] _layout = Small;

    /// <summary>Narrow gaps and small letters, for the foot of a simulated phone.</summary>
    internal bool IsCompact { get; set; }

    private float Gap => IsCompact ? Theme.Step / 2 : Theme.Step;
    private InputState Input => SceneObject.World.Input;

    protected override void LateTick()
    {
        var isWanted = Input.TextEntry != null;
        if (isWanted && !_pages.ContainsKey(_layout)) _pages[_layout] = MakePage(_layout);
        Show(isWanted ? _layout : null);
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
            foreach (var sign in signs.Select(char.ToString)) MakeKey(row, sign, 1, () => Input.FeedText(sign));
        }
        var last = MakeRow(page);
        MakeKey(last, layout == Capital ? "abc" : "ABC", 1, () => Switch(Capital));
        MakeKey(last, layout == Signs ? "abc" : "#+=", 1, () => Switch(Signs));
        MakeKey(last, layout == Persian ? "abc" : "فا", 1, () => Switch(Persian));
        MakeWordKey(last, "Space", IsCompact ? 1.5f : 3, () => Input.FeedText(" "));
        MakeWordKey(last, "Delete", 1.5f, () => Tap(Key.Backspace));
        MakeWordKey(last, "Enter", 1.5f, () => Tap(Key.Return)).Look = ButtonLook.Primary;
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
        var key = new SceneObject($"Key {text}", row.Transform)
            .Add<Button>(button => (button.Text, button.TextSize) = (text, IsCompact ? Theme.SmallText : Theme.LargeText));
        key.SceneObject.Add<LayoutSize>(size => (size.Width, size.Grow) = (0, width));
        key.Clicked.AddListener(press);
        return key;
    }

    private void Switch(string[] layout) => _layout = _layout == layout ? Small : layout;

    private void Tap(Key key)
    {
        Input.FeedKey(key, true);
        Input.FeedKey(key, false);
    }
}
