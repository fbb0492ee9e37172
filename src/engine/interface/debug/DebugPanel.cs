using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Widgets without objects to look after: each call shows one and tells at once what the user did with it. Places are in
/// pixels from the upper left corner of the window. Without a place of its own, a widget follows the one before it in the
/// open area or row.
/// </summary>
/// <remarks>
/// Behind each call stands an ordinary widget, found again by its kind and its turn, so fields keep their caret and texts
/// may change from call to call.
/// </remarks>
public sealed class DebugPanel
{
    private const float TextSize = Theme.SmallText;

    private readonly RectTransform _root;
    private readonly Dictionary<Type, Pool> _pools = [];
    private readonly Stack<Flow> _flows = new();
    private Rect? _place;

    internal DebugPanel(string name, Canvas canvas)
    {
        _root = (RectTransform)new SceneObject(name, canvas.Transform).Transform;
        _root.Place = Place.Fill;
    }

    public Vector2 ScreenSize => _root.Size;

    /// <summary>False disables the widgets that follow, until it is true again.</summary>
    public bool Enabled { get; set; } = true;

    /// <summary>True packs the rows that follow as tightly as their texts allow, until it is false again.</summary>
    public bool IsDense { get; set; }

    private float RowHeight => IsDense ? 18 : 28;
    private float LineHeight => IsDense ? 18 : 20;
    private float Gap => IsDense ? 2 : 4;

    /// <summary>Gives the next widget a place of its own.</summary>
    public DebugPanel At(float left, float top, float width, float height)
    {
        _place = new Rect(left, top, width, height);
        return this;
    }

    /// <summary>A ground for what follows.</summary>
    public void Box(float left, float top, float width, float height, string title = "")
    {
        Take<Image>(At(left, top, width, height).Next(0, 0), static image =>
        {
            image.Color = Theme.Surface.WithAlpha(0.94f);
            image.Corners = Theme.ControlCorners;
            image.LineWidth = 1;
        });
        if (title.Length > 0) At(left + Theme.Step, top + Gap, width - 2 * Theme.Step, 20).Text(title, Theme.Accent, TextAlign.Center);
    }

    /// <summary>What follows until its end stands one below the other in here.</summary>
    public IDisposable Area(float left, float top, float width, float height) =>
        Open(new Flow(this, new Rect(left, top, width, height), IsRow: false));

    /// <summary>What follows until its end stands side by side.</summary>
    public IDisposable Row(float height = 0) => Open(new Flow(this, Next(0, height > 0 ? height : RowHeight), IsRow: true));

    public void Label(string text, float width = 0) => Text(text, Enabled ? Theme.Text : Theme.QuietText, TextAlign.Start, width);

    /// <summary>True in the one call after a click.</summary>
    public bool Button(string text, float width = 0, float height = 0) => Press(text, width, height).TakeClick();

    /// <summary>True as long as it is held down.</summary>
    public bool HoldButton(string text, float width = 0, float height = 0) =>
        Press(text, width, height).Widget is Button { IsPressed: true };

    public bool Toggle(bool isOn, string text, float width = 0)
    {
        var entry = Take<Toggle>(Next(width > 0 ? width : Measure(text) + 64, RowHeight), toggle =>
        {
            toggle.TextSize = TextSize;
            toggle.ValueChanged.AddListener(_ => EntryOf(toggle).Changed = true);
        });
        var toggle = (Toggle)entry.Widget;
        toggle.Text = text;
        if (entry.TakeChange()) return toggle.IsOn;
        if (toggle.IsOn != isOn) toggle.SetQuietly(isOn);
        return isOn;
    }

    public float Slider(float value, float min, float max, float width = 200)
    {
        var entry = Take<Slider>(Next(width, RowHeight), slider => slider.ValueChanged.AddListener(_ => EntryOf(slider).Changed = true));
        var slider = (Slider)entry.Widget;
        if (entry.TakeChange()) return slider.Value;
        if (slider.Min != min || slider.Max != max) (slider.Min, slider.Max) = (min, max);
        if (slider.Value != value) slider.SetQuietly(value);
        // A new range may have pushed the knob, which is not the user's doing.
        entry.Changed = false;
        return value;
    }

    public string TextField(string text, float width = 0) => Field(text, width, TextContent.Text);

    public string PasswordField(string text, float width = 0) => Field(text, width, TextContent.Password);

    /// <summary>Buttons of which one is chosen; the answer is the place of that one.</summary>
    public int Grid(int chosen, IReadOnlyList<string> texts, int columns)
    {
        columns = Math.Max(1, columns);
        var rows = (texts.Count + columns - 1) / columns;
        var area = Next(0, rows * (RowHeight + Gap) - Gap);
        var width = (area.Width - (columns - 1) * Gap) / columns;
        for (var i = 0; i < texts.Count; i++)
        {
            var place = At(area.X + i % columns * (width + Gap), area.Y + i / columns * (RowHeight + Gap), width, RowHeight);
            var entry = place.Press(texts[i], 0, RowHeight);
            if (entry.TakeClick()) chosen = i;
            var button = (Button)entry.Widget;
            (button.Look, button.IsBold) = i == chosen ? (ButtonLook.Primary, true) : (ButtonLook.Normal, false);
        }
        return chosen;
    }

    internal void Begin()
    {
        (Enabled, IsDense, _place) = (true, false, null);
        _flows.Clear();
        foreach (var pool in _pools.Values) pool.Next = 0;
    }

    /// <summary>Hides what was not asked for this time.</summary>
    internal void End()
    {
        foreach (var pool in _pools.Values)
            for (var i = pool.Next; i < pool.Entries.Count; i++) pool.Entries[i].Widget.SceneObject.ActiveSelf = false;
    }

    internal void Close()
    {
        if (_root.Exists()) _root.SceneObject.Destroy();
    }

    // ---- the widgets behind ----

    private sealed class Pool
    {
        public readonly List<Entry> Entries = [];
        public int Next;
    }

    private sealed class Entry(Graphic widget)
    {
        public Graphic Widget { get; } = widget;
        public bool Changed { get; set; }
        public bool TakeClick() => TakeChange();

        public bool TakeChange()
        {
            var changed = Changed;
            Changed = false;
            return changed;
        }
    }

    private Entry EntryOf(Graphic widget) => _pools[widget.GetType()].Entries.Find(entry => entry.Widget == widget)!;

    private Entry Take<T>(Rect place, Action<T> prepare) where T : Graphic, new()
    {
        if (!_pools.TryGetValue(typeof(T), out var pool)) _pools[typeof(T)] = pool = new Pool();
        if (pool.Next == pool.Entries.Count)
        {
            var made = new SceneObject(typeof(T).Name, _root).Add<T>();
            // Boxes lie below everything else.
            if (made is Image) made.Transform.SiblingIndex = pool.Next;
            pool.Entries.Add(new Entry(made));
            prepare(made);
        }
        var entry = pool.Entries[pool.Next++];
        var widget = entry.Widget;
        widget.SceneObject.ActiveSelf = true;
        widget.Rect.Place = Place.TopLeft;
        (widget.Rect.SizeDelta, widget.Rect.AnchoredPosition) = (place.Size, new Vector2(place.X, -place.Y));
        if (widget is Control control) control.Interactable = Enabled;
        return entry;
    }

    private void Text(string text, Color color, TextAlign align, float width = 0)
    {
        var room = width > 0 || _place != null ? width : _flows.TryPeek(out var flow) && !flow.IsRow ? flow.Area.Width : Measure(text);
        var hasSeveralLines = text.Contains('\n') || Measure(text) > room && room > 0;
        var height = hasSeveralLines ? new ShapedText(text, new TextStyle { Size = TextSize }, room).Size.Y : LineHeight;
        var label = (Label)Take<Label>(Next(room, height), static label => label.Size = TextSize).Widget;
        (label.Text, label.Color, label.Align) = (text, color, align);
        label.Wraps = height > LineHeight;
    }

    private Entry Press(string text, float width, float height)
    {
        var place = Next(width > 0 ? width : Measure(text) + 3 * Theme.Step, height > 0 ? height : RowHeight);
        var entry = Take<Button>(place, button =>
        {
            (button.TextSize, button.Corners) = (TextSize, 6);
            button.Clicked.AddListener(() => EntryOf(button).Changed = true);
        });
        var button = (Button)entry.Widget;
        (button.Text, button.Look, button.IsBold) = (text, ButtonLook.Normal, false);
        return entry;
    }

    private string Field(string text, float width, TextContent content)
    {
        var entry = Take<TextField>(Next(width, RowHeight), field =>
        {
            field.TextSize = TextSize;
            field.ValueChanged.AddListener(_ => EntryOf(field).Changed = true);
        });
        var field = (TextField)entry.Widget;
        field.Content = content;
        if (entry.TakeChange()) return field.Text;
        if (field.Text != text) field.SetQuietly(text);
        return text;
    }

    private readonly Dictionary<string, float> _widths = [];

    /// <summary>Texts that change with every frame must not fill the memory with their widths.</summary>
    private float Measure(string text)
    {
        if (_widths.TryGetValue(text, out var width)) return width;
        if (_widths.Count > 500) _widths.Clear();
        return _widths[text] = MathF.Ceiling(new ShapedText(text, new TextStyle { Size = TextSize, Wraps = false }).Size.X) + 1;
    }

    // ---- places ----

    private sealed record Flow(DebugPanel Panel, Rect Area, bool IsRow) : IDisposable
    {
        public float Used { get; set; }
        public void Dispose() => Panel._flows.Pop();
    }

    private Flow Open(Flow flow)
    {
        _flows.Push(flow);
        return flow;
    }

    /// <summary>The place that was given, or the next one in the open flow; a width of 0 takes the whole rest.</summary>
    private Rect Next(float width, float height)
    {
        if (_place is { } given)
        {
            _place = null;
            return given;
        }
        if (!_flows.TryPeek(out var flow))
            throw new InvalidOperationException("This widget has no place. Open an Area for it, or say where with At.");
        var (area, used) = (flow.Area, flow.Used);
        if (flow.IsRow)
        {
            var wide = width > 0 ? width : Math.Max(0, area.Width - used);
            flow.Used += wide + Gap;
            return new Rect(area.X + used, area.Y + (area.Height - height) / 2, wide, height);
        }
        flow.Used += height + Gap;
        return new Rect(area.X, area.Y + used, width > 0 ? Math.Min(width, area.Width) : area.Width, height);
    }
}
