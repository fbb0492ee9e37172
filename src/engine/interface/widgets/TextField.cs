using System.Numerics;

namespace Kovra.Engine;

/// <summary>A field to write into: selection, clipboard, undo and the system's input method included.</summary>
[OpenToPacks]
public sealed class TextField : Control, IDraggable
{
    private const float Margin = 1.5f * Theme.Step, BlinkSeconds = 0.53f;

    private readonly TextEditing _editing = new();
    private readonly FieldText _shown = new();
    private string _placeholder = "", _composition = "";
    private TextContent _content;
    private bool _multiline, _readOnly, _isEditing, _caretShown;
    private float _textSize = Theme.BodyText, _endMargin, _blink;
    private TextAlign _align;

    /// <summary>After each change of the text, by the user or by code.</summary>
    public SceneEvent<string> ValueChanged { get; } = new();

    /// <summary>The user left the field or pressed Return.</summary>
    public SceneEvent<string> EditEnded { get; } = new();
    public SceneEvent<string> Submitted { get; } = new();
    public SceneEvent<string> Selected { get; } = new();
    public SceneEvent<string> Deselected { get; } = new();

    public string Text
    {
        get => _editing.Text;
        set
        {
            value ??= "";
            if (_editing.Text == value) return;
            SetQuietly(value);
            Tell(ValueChanged, value);
        }
    }

    /// <summary>Shown while the field is empty.</summary>
    public string Placeholder { get => _placeholder; set => Show(ref _placeholder, value ?? ""); }

    /// <summary>What may be typed. A password is shown as dots.</summary>
    public TextContent Content { get => _content; set => Show(ref _content, value); }

    /// <summary>The most characters that can be typed; 0 for any number.</summary>
    public int Limit { get; set; }
    public bool Multiline { get => _multiline; set => ShowAndResize(ref _multiline, value); }
    public bool ReadOnly { get => _readOnly; set => Show(ref _readOnly, value); }
    public float TextSize { get => _textSize; set => Show(ref _textSize, Math.Clamp(value, 6, 200)); }
    public TextAlign Align { get => _align; set => Show(ref _align, value); }

    /// <summary>Room that the text leaves at the end of the field, for a button that lies on it.</summary>
    public float EndMargin { get => _endMargin; set => Show(ref _endMargin, value); }

    /// <summary>False waits for a call of <see cref="Activate"/> after the field was selected.</summary>
    public bool ActivatesWhenSelected { get; set; } = true;
    public bool WantsOnScreenKeyboard { get; set; } = true;

    /// <summary>Asked for every typed or pasted character, one rule after the other.</summary>
    [NotInScenes] public CharacterRule? CharacterRules { get; set; }

    [NotInScenes] public bool IsEditing => _isEditing;
    [NotInScenes] public int Caret => _editing.Caret;
    [NotInScenes] public string SelectedText => _editing.Selected;

    /// <summary>Changes the text without telling anybody.</summary>
    public void SetQuietly(string text)
    {
        _editing.Reset(text ?? "");
        MarkChanged();
    }

    /// <summary>Takes the focus and lets the user type.</summary>
    public void Activate()
    {
        if (!IsActive || !IsInteractable) return;
        EventSystem.Ensure(SceneObject.World).Selected = SceneObject;
        // A listener may have handed the focus on to another field.
        if (_isEditing || !IsSelected) return;
        _isEditing = true;
        // At once: a frame in which no field asks would drop the letters that follow a Tab.
        AskForText();
        ShowCaret();
        BeginMotion();
    }

    public void MoveCaretToEnd()
    {
        _editing.MoveTo(Text.Length, false);
        ShowCaret();
    }

    public void SelectAll()
    {
        _editing.Select(0, Text.Length);
        ShowCaret();
    }

    // ---- keys ----

    public override bool TakesText => true;

    protected internal override void Type(InputState input)
    {
        if (!_isEditing) return;
        AskForText();
        if (_composition != input.Composition)
        {
            _composition = input.Composition;
            ShowCaret();
        }
        // Several letters in one frame come from quick fingers or from a keyboard that fills in a code: as good as pasted.
        if (input.Text.Length > 0) Insert(input.Text, mayExceedLimit: input.Text.Length > 1);
    }

    protected internal override bool PressKey(Key key, InputState input)
    {
        if (!_isEditing)
        {
            if (key is not (Key.Return or Key.KeypadEnter)) return false;
            if (input.WentDown(key)) Activate();
            return true;
        }
        // While the input method composes, the keys are its own.
        if (_composition.Length > 0) return true;
        var select = input.IsHeld(Key.LeftShift) || input.IsHeld(Key.RightShift);
        var command = input.IsHeld(Key.LeftControl) || input.IsHeld(Key.RightControl)
            || input.IsHeld(Key.LeftCommand) || input.IsHeld(Key.RightCommand);
        switch (key)
        {
            case Key.Backspace: Change(() => _editing.Delete(-1, command)); break;
            case Key.Delete: Change(() => _editing.Delete(1, command)); break;
            case Key.Left or Key.Right: Step(key == Key.Right ? 1 : -1, command, select); break;
            case Key.Home: _editing.MoveTo(command ? 0 : LineEnd(-1), select); break;
            case Key.End: _editing.MoveTo(command ? Text.Length : LineEnd(1), select); break;
            case Key.Up or Key.Down when _multiline:
                _editing.MoveTo(Lay().PlaceInNextLine(_editing.Caret, key == Key.Down ? 1 : -1), select);
                break;
            case Key.Up or Key.Down: return false;
            case Key.Return or Key.KeypadEnter when _multiline: Insert("\n", mayExceedLimit: false); break;
            // Held keys repeat; a form is sent once.
            case Key.Return or Key.KeypadEnter: if (input.WentDown(key)) Submit(); break;
            case Key.Escape: EndEditing(); break;
            case Key.A when command: SelectAll(); break;
            case Key.C when command: Copy(input); break;
            case Key.X when command: Copy(input); if (_editing.HasSelection) Change(() => _editing.Insert("")); break;
            case Key.V when command: Insert(input.Clipboard.Text, mayExceedLimit: true); break;
            case Key.Z when command: Change(() => { if (select) _editing.Redo(); else _editing.Undo(); }); break;
            case Key.Y when command: Change(() => _editing.Redo()); break;
            default: break;
        }
        ShowCaret();
        return true;
    }

    protected override void FocusChanged(bool focused)
    {
        if (focused)
        {
            Selected.Invoke(Text);
            if (!ActivatesWhenSelected || !IsSelected) return;
            Activate();
            // By keyboard one comes to write anew; a click chooses its own place.
            if (EventSystem.Current is { ShowsFocus: true }) SelectAll();
            else MoveCaretToEnd();
        }
        else
        {
            EndEditing();
            Deselected.Invoke(Text);
        }
    }

    // ---- pointers ----

    protected override void Press(PointerEvent pointer)
    {
        if (PlaceAt(pointer) is not { } place) return;
        var input = SceneObject.World.Input;
        Activate();
        if (pointer.ClickCount == 1) _editing.MoveTo(place, select: input.IsHeld(Key.LeftShift) || input.IsHeld(Key.RightShift));
        else if (pointer.ClickCount == 2) _editing.SelectWordAt(place);
        else SelectAll();
        ShowCaret();
    }

    void IDraggable.DragBegan(PointerEvent pointer) { }
    void IDraggable.DragEnded(PointerEvent pointer) { }
    void IDraggable.Dragged(PointerEvent pointer)
    {
        // After a double click the small move of the hand must not spoil the chosen word.
        if (!_isEditing || pointer.ClickCount > 1 || PlaceAt(pointer) is not { } place) return;
        _editing.MoveTo(place, select: true);
        ShowCaret();
    }

    // ---- editing ----

    private void Insert(string text, bool mayExceedLimit)
    {
        if (_readOnly) return;
        var allowed = TypingRules.Allowed(text, Text, _editing.SelectionStart, _content, _multiline, CharacterRules);
        if (allowed.Length == 0) return;
        var room = Limit <= 0 ? int.MaxValue : Math.Max(0, Limit - Text.Length + _editing.Selected.Length);
        if (allowed.Length <= room) Change(() => _editing.Insert(allowed));
        else if (!mayExceedLimit)
        {
            if (room > 0) Change(() => _editing.Insert(allowed.CutTo(room)));
        }
        else
        {
            // Listeners see a pasted text whole, so that a row of one-digit fields can spread it; what they leave is cut.
            Change(() => _editing.Insert(allowed));
            if (Text.Length > Limit) Text = Text.CutTo(Limit);
        }
    }

    private void Change(Action edit)
    {
        if (_readOnly) return;
        var before = Text;
        edit();
        ShowCaret();
        if (Text != before) Tell(ValueChanged, Text);
    }

    private void Copy(InputState input)
    {
        if (_editing.HasSelection && _content != TextContent.Password) input.Clipboard.Text = _editing.Selected;
    }

    private void Submit()
    {
        Submitted.Invoke(Text);
        EndEditing();
    }

    private void AskForText() => SceneObject.World.Input.TextEntry = new TextEntry(AreaOnScreen(), _content switch
    {
        TextContent.Password => TextEntryKind.Password,
        TextContent.Text => TextEntryKind.Text,
        _ => TextEntryKind.Number,
    }, WantsOnScreenKeyboard);

    private void EndEditing()
    {
        if (!_isEditing) return;
        _isEditing = false;
        _composition = "";
        SceneObject.World.Input.TextEntry = null;
        _editing.MoveTo(_editing.Caret, false);
        MarkChanged();
        EditEnded.Invoke(Text);
    }

    private void Step(int way, bool word, bool select)
    {
        // The arrows mean directions on the screen, and Persian runs to the left.
        if (Lay().IsRightToLeft) way = -way;
        if (_editing.HasSelection && !select) _editing.MoveTo(way > 0 ? _editing.SelectionEnd : _editing.SelectionStart, false);
        else _editing.MoveTo(_editing.Step(_editing.Caret, way, word), select);
    }

    private int LineEnd(int way)
    {
        if (!_multiline) return way > 0 ? Text.Length : 0;
        if (way > 0) return Text.IndexOf('\n', _editing.Caret) is >= 0 and var end ? end : Text.Length;
        return _editing.Caret == 0 ? 0 : Text.LastIndexOf('\n', _editing.Caret - 1) + 1;
    }

    // ---- look ----

    protected internal override Vector2? NeededSize(float width) =>
        new Vector2(280, _multiline ? 3 * Theme.ControlHeight : Theme.ControlHeight);

    protected override bool ShowsFocus => IsSelected;

    protected internal override bool AdvanceMotion(float seconds)
    {
        var moves = base.AdvanceMotion(seconds);
        if (!_isEditing) return moves;
        _blink += float.IsFinite(seconds) ? seconds : 0;
        if (_blink / BlinkSeconds % 2 < 1 != _caretShown)
        {
            _caretShown = !_caretShown;
            MarkChanged();
        }
        return true;
    }

    protected internal override void Draw(Painter painter)
    {
        var area = Rect.Rect;
        painter.Fill(area, Faded(Color.Lerp(Theme.Night, Theme.Surface, _readOnly ? 1 : 0.4f * HoverShown)), Theme.ControlCorners);
        painter.Outline(area, Faded(Color.Lerp(Theme.Line, Theme.Accent, FocusShown)), 1 + FocusShown, Theme.ControlCorners);

        var frame = Frame;
        painter.BeginClip(frame.Grown(2));
        if (Text.Length + _composition.Length == 0 && _placeholder.Length > 0) DrawPlaceholder(painter, frame);
        var shown = Lay();
        shown.Draw(painter, _isEditing
            ? new TextMarks(_editing.SelectionStart, _editing.SelectionEnd, Theme.Accent.WithAlpha(0.35f))
            : null);
        if (_isEditing && _caretShown && !_readOnly) painter.Fill(shown.CaretAt(_editing.Caret + _composition.Length), Theme.Accent, 1);
        if (_composition.Length > 0) DrawComposition(painter, shown);
        painter.EndClip();
    }

    private void DrawPlaceholder(Painter painter, Rect frame)
    {
        var side = FieldText.Side(_placeholder, _align, Rect.IsMirrored);
        var style = new TextStyle { Size = _textSize, Color = Faded(Theme.QuietText.WithAlpha(0.8f)), Align = side };
        if (!_multiline) DrawLine(painter, _placeholder, frame, style);
        else painter.Draw(new ShapedText(_placeholder, style, frame.Width), new Vector2(frame.X, frame.YMax));
    }

    private void DrawComposition(Painter painter, FieldText shown)
    {
        var (start, end) = (shown.CaretAt(_editing.Caret), shown.CaretAt(_editing.Caret + _composition.Length));
        painter.Fill(new Rect(Math.Min(start.X, end.X), end.Y, Math.Abs(end.X - start.X), 1), Theme.Text);
    }

    /// <summary>The room for the text.</summary>
    private Rect Frame
    {
        get
        {
            var area = Rect.Rect;
            var margin = _multiline ? Theme.Step : 0;
            var left = area.X + Margin + (Rect.IsMirrored ? _endMargin : 0);
            return new Rect(
                left, area.Y + margin, Math.Max(1, area.Width - 2 * Margin - _endMargin), Math.Max(1, area.Height - 2 * margin));
        }
    }

    /// <summary>The text as it is seen: with dots for a password and with what is being composed.</summary>
    private FieldText Lay()
    {
        var text = _content == TextContent.Password ? new string('\u2022', Text.Length) : Text;
        if (_composition.Length > 0) text = text.Insert(_editing.Caret, _composition);
        // What is only there to be read stays easy to read, also while the field takes no clicks.
        var style = new TextStyle
        {
            Size = _textSize,
            Color = _readOnly ? Theme.Text : Faded(Theme.Text),
            Wraps = _multiline,
            Align = _align,
        };
        _shown.Lay(text, style, Frame, _isEditing ? _editing.Caret + _composition.Length : null, Rect.IsMirrored);
        return _shown;
    }

    private int? PlaceAt(PointerEvent pointer) => pointer.In(Rect) is { } point ? Math.Min(Lay().PlaceAt(point), Text.Length) : null;

    private void ShowCaret()
    {
        (_blink, _caretShown) = (0, true);
        MarkChanged();
    }

    private Rect AreaOnScreen()
    {
        if (Canvas is not { Mode: CanvasMode.Overlay }) return default;
        var low = Rect.ToWorldPoint(new Vector3(Rect.Rect.Position, 0));
        var high = Rect.ToWorldPoint(new Vector3(Rect.Rect.XMax, Rect.Rect.YMax, 0));
        return new Rect(low.X, low.Y, high.X - low.X, high.Y - low.Y);
    }
}
