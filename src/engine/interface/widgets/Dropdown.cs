/*
 * Lets people pick one text out of several. Dropdown keeps the options and the chosen place and
 * draws the closed field, while Open hands over to an OptionList, which covers the canvas and
 * builds one button for each option. Clicking a row closes the list and then sets Value on the
 * owner, which tells its listeners if the place has changed. Escape, a press on the cover, new
 * options or disabling the dropdown close the list without a choice.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>One choice out of a list that opens on a click.</summary>
[OpenToPacks]
public sealed class Dropdown : Control, IClickable
{
    private string[] _options = [];
    private int _value;
    private OptionList? _list;

    public SceneEvent<int> ValueChanged { get; } = new();

    /// <summary>When the chosen place is gone, the first one takes over without notice.</summary>
    public string[] Options
    {
        get => _options;
        set
        {
            _options = value ?? [];
            // Before creation the place is kept even if it lies past the end, as the fitting
            // options may still follow.
            if (_value >= _options.Length && IsCreated) _value = 0;
            // The open rows carry the old texts and places, so they must not outlive them.
            _list?.Close();
            MarkChanged();
        }
    }

    /// <summary>The place of the chosen option.</summary>
    public int Value
    {
        get => _value;
        set
        {
            var before = _value;
            SetQuietly(value);
            // Compares after clamping: with three options and place 2 chosen, setting 9 gives 2
            // again and tells nothing.
            if (_value != before) Tell(ValueChanged, _value);
        }
    }

    [NotInScenes] public string ChosenText => _value < _options.Length ? _options[_value] : "";
    /// <summary>
    /// The field still holds a list that has closed, so being set does not mean being open.
    /// </summary>
    [NotInScenes] public bool IsOpen => _list.Exists();

    /// <summary>Changes the choice without telling anybody.</summary>
    public void SetQuietly(int value)
    {
        // A scene document may name the choice before the options.
        _value = IsCreated ? Math.Clamp(value, 0, Math.Max(0, _options.Length - 1)) : Math.Max(0, value);
        MarkChanged();
    }

    public void Open()
    {
        // Without options there would be no row for Build to scroll to and focus.
        if (IsOpen || _options.Length == 0 || !IsActive || !IsInteractable || Canvas is not { } canvas) return;
        _list = OptionList.Open(this, canvas);
    }

    public void Close() => _list?.Close();

    void IClickable.PointerClicked(PointerEvent pointer) => Open();

    protected internal override bool PressKey(Key key, InputState input)
    {
        if (key is not (Key.Return or Key.KeypadEnter or Key.Space)) return false;
        if (input.WentDown(key)) Open();
        return true;
    }

    protected override void OnDisabled()
    {
        // The list hangs on the canvas, not below this object, and would otherwise stay open.
        _list?.Close();
        base.OnDisabled();
    }

    protected internal override Vector2? NeededSize(float width) => new Vector2(280, Theme.ControlHeight);

    protected internal override void Draw(Painter painter)
    {
        var area = Rect.Rect;
        painter.Fill(area, Shaded(Theme.Raised), Theme.ControlCorners);
        painter.Outline(area, Faded(Theme.Line), 1, Theme.ControlCorners);
        DrawFocusRing(painter, area, Theme.ControlCorners);

        var mirrored = Rect.IsMirrored;
        const float margin = 1.5f * Theme.Step, arrow = 24;
        var text = new Rect(area.X + (mirrored ? arrow + margin : margin), area.Y, area.Width - 2 * margin - arrow, area.Height);
        DrawLine(painter, ChosenText, text, new TextStyle { Color = Faded(Theme.Text) });
        // The tip lies 2.5 under the middle and the arms rise 5 from it, which centres the arrow
        // on the line.
        var tip = new Vector2(mirrored ? area.X + margin + 6 : area.XMax - margin - 6, area.Center.Y - 2.5f);
        painter.Line(Faded(Theme.QuietText), 2, tip + new Vector2(-5, 5), tip, tip + new Vector2(5, 5));
    }
}

/// <summary>The open list of a dropdown. It covers the whole canvas, so that a click beside it closes it.</summary>
internal sealed class OptionList : Control
{
    private const float RowHeight = 40, Tallest = 8 * RowHeight, Gap = 4;
    private const int AboveAll = 10_000;

    private Dropdown _owner = null!;

    public static OptionList Open(Dropdown owner, Canvas canvas)
    {
        var cover = new SceneObject("Options", canvas.Transform);
        var rect = (RectTransform)cover.Transform;
        rect.Place = Place.Fill;
        cover.Add<LayoutSize>().Ignored = true;
        cover.Add<Canvas>().Order = AboveAll;
        // The owner has to be set before Build, which reads its options, place and area.
        var list = cover.Add<OptionList>(list => (list._owner, list.TakesFocus) = (owner, false));
        list.Build(rect);
        return list;
    }

    public void Close()
    {
        // The dropdown may call this again on a list that is long gone.
        if (IsDestroyed) return;
        // Asked before the rows are destroyed, since afterwards it could not be told whether the
        // focus was among them.
        var hadFocus = EventSystem.Current?.Selected is { } selected && selected.Transform.IsBelow(Transform);
        SceneObject.DestroyNow();
        if (hadFocus && _owner.IsActive) EventSystem.Current!.Selected = _owner.SceneObject;
    }

    public override bool WantsKeys => true;

    /// <summary>
    /// Unlike Close, this does not hand the focus back to the dropdown.
    /// </summary>
    protected override void Press(PointerEvent pointer) => SceneObject.Destroy();

    protected internal override bool PressKey(Key key, InputState input)
    {
        if (key != Key.Escape) return false;
        Close();
        return true;
    }

    protected internal override void Draw(Painter painter) { }

    private void Build(RectTransform cover)
    {
        var sheet = cover.Rect;
        var (low, high) = (Corner(_owner.Rect.Rect.Position), Corner(new Vector2(_owner.Rect.Rect.XMax, _owner.Rect.Rect.YMax)));
        // Three options give 120 plus the padding; from eight on it stays at 320 plus the padding
        // and the rest is scrolled.
        var height = Math.Min(_owner.Options.Length * RowHeight, Tallest) + 2 * Theme.Step;
        // The list hangs on the canvas itself, and has to be as large as a dropdown in a scaled panel.
        var scale = _owner.Transform.WorldScale.X / cover.WorldScale.X;
        var (below, above) = (low.Y - (height + Gap) * scale, high.Y + Gap * scale);
        // Opens upwards only if the list does not fit below and there is no more room there than
        // above. On a sheet from 0 to 1000, a field from 200 to 240 with a list 300 high would
        // reach down to -104; 200 below is less than 760 above, so it opens at 244.
        var opensDown = below >= sheet.Y || low.Y - sheet.Y > sheet.YMax - high.Y;

        var panel = (RectTransform)new SceneObject("Panel", cover).Transform;
        panel.Mirrors = false;
        (panel.AnchorMin, panel.AnchorMax, panel.Pivot) = (default, default, default);
        panel.LocalScale = new Vector3(scale);
        panel.SizeDelta = new Vector2(_owner.Rect.Rect.Width, height);
        // The panel is anchored to the lower left corner of the cover, so that corner is taken off
        // the place.
        panel.AnchoredPosition = new Vector2(low.X, opensDown ? below : above) - sheet.Position;
        panel.SceneObject.Add<DropShadow>().Corners = Theme.ControlCorners;
        panel.SceneObject.Add<Image>(image => (image.Color, image.Corners, image.LineWidth) = (Theme.Raised, Theme.ControlCorners, 1));

        var view = (RectTransform)new SceneObject("Scroll View", panel).Transform;
        view.Place = Place.Fill;
        // Leaves 1 at each side for the outline, and above and below the padding that was added to
        // the height.
        view.SizeDelta = new Vector2(-2, -2 * Theme.Step);
        var content = (RectTransform)new SceneObject("Content", view).Transform;
        content.Place = Place.AlongTop;
        content.SceneObject.Add<ListLayout>(list =>
        {
            list.Spacing = 0;
            list.FitsHeight = true;
            list.Padding = new Vector4(Theme.Step, 0, Theme.Step, 0);
        });
        for (var i = 0; i < _owner.Options.Length; i++) AddRow(content, i);
        view.SceneObject.Add<ScrollView>();

        // Rows get their places only here, and ScrollTo needs them.
        cover.LayOutNow();
        // Rows were added in the order of the options, so a child's index is its option's place.
        view.SceneObject.Find<ScrollView>()!.ScrollTo((RectTransform)content.Children[_owner.Value]);
        // The arrow keys go on from the present choice.
        if (EventSystem.Current is { } events) events.Selected = content.Children[_owner.Value].SceneObject;

        Vector2 Corner(Vector2 own)
        {
            var point = cover.ToLocalPoint(_owner.Rect.ToWorldPoint(new Vector3(own, 0)));
            return new Vector2(point.X, point.Y);
        }
    }

    private void AddRow(RectTransform content, int place)
    {
        var row = new SceneObject(_owner.Options[place], content);
        row.Add<LayoutSize>().Height = RowHeight;
        var button = row.Add<Button>(button =>
        {
            (button.Text, button.Look, button.Align) = (_owner.Options[place], ButtonLook.Quiet, TextAlign.Start);
            button.IsBold = false;
            if (place == _owner.Value) button.TextColor = Theme.Accent;
        });
        button.Clicked.AddListener(() =>
        {
            var owner = _owner;
            // Closing comes first, so that listeners of the new value find the list gone.
            Close();
            owner.Value = place;
        });
    }
}
