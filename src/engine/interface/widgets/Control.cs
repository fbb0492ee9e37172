using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// A widget that people work. It knows whether it is pointed at, pressed, focused or disabled, and shows each of these
/// with a short motion.
/// </summary>
public abstract class Control : Graphic, IHoverable, IPressable, ISelectable
{
    private readonly HashSet<int> _pointersOver = [];
    private int _presses;
    private bool _interactable = true;

    public bool Interactable
    {
        get => _interactable;
        set
        {
            if (_interactable == value) return;
            _interactable = value;
            RefreshState();
        }
    }

    /// <summary>Its own switch and those of all opacity groups above it.</summary>
    [NotInScenes]
    public bool IsInteractable
    {
        get
        {
            if (!_interactable) return false;
            for (var place = Transform; place != null; place = place.Parent)
                if (place.SceneObject.Find<OpacityGroup>() is { Interactable: false, Enabled: true }) return false;
            return true;
        }
    }

    [NotInScenes] public bool IsHovered => _pointersOver.Count > 0;
    [NotInScenes] public bool IsPressed => _presses > 0;
    [NotInScenes] public bool IsSelected => SceneObject is not null && EventSystem.Current is { } events && events.Selected == SceneObject;

    /// <summary>Its text, or the placeholder of a field, had no room when it was last drawn.</summary>
    [NotInScenes] public bool IsTextCut => _line is { IsCut: true };

    /// <summary>Tab and arrow keys stop here.</summary>
    public bool TakesFocus { get; set; } = true;

    void IHoverable.PointerEntered(PointerEvent pointer)
    {
        _pointersOver.Add(pointer.PointerId);
        RefreshState();
    }

    void IHoverable.PointerLeft(PointerEvent pointer)
    {
        _pointersOver.Remove(pointer.PointerId);
        RefreshState();
    }

    void IPressable.PointerPressed(PointerEvent pointer)
    {
        if (!IsInteractable) return;
        _presses++;
        RefreshState();
        Press(pointer);
    }

    void IPressable.PointerReleased(PointerEvent pointer)
    {
        if (_presses == 0) return;
        _presses--;
        RefreshState();
        Release(pointer);
    }

    void ISelectable.OnSelected()
    {
        RefreshState();
        FocusChanged(true);
    }

    void ISelectable.OnDeselected()
    {
        RefreshState();
        FocusChanged(false);
    }

    /// <summary>Tells a new value, except while the scene is loading: what it was given to begin with is no change.</summary>
    protected void Tell<T>(SceneEvent<T> change, T value)
    {
        if (SceneObject is null || !SceneObject.World.Lifecycle.IsMaking) change.Invoke(value);
    }

    protected virtual void Press(PointerEvent pointer) { }
    protected virtual void Release(PointerEvent pointer) { }
    protected virtual void FocusChanged(bool focused) { }

    /// <summary>A key while it has the focus; answers whether it was of use, else the focus may move.</summary>
    protected internal virtual bool PressKey(Key key, InputState input) => false;

    /// <summary>Keys are meant for it also when it was chosen with a pointer.</summary>
    [NotInScenes] public virtual bool WantsKeys => TakesText;

    /// <summary>It wants typed text through <see cref="Type"/>.</summary>
    [NotInScenes] public virtual bool TakesText => false;
    protected internal virtual void Type(InputState input) { }

    protected internal override float Overflow => 5;

    // ---- how the state is shown ----

    /// <summary>0 to 1, on their way to what holds now.</summary>
    protected float HoverShown { get; private set; }
    protected float PressShown { get; private set; }
    protected float FocusShown { get; private set; }
    protected float OpacityShown { get; private set; } = 1;

    internal void RefreshState()
    {
        if (!IsActive) return;
        if (!IsInteractable) _presses = 0;
        BeginMotion();
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        // It appears as it is; only later changes are shown as motions.
        AdvanceMotion(float.PositiveInfinity);
    }

    protected override void OnDisabled()
    {
        EventSystem.Current?.Leave(SceneObject);
        _pointersOver.Clear();
        _presses = 0;
        base.OnDisabled();
    }

    protected internal override bool AdvanceMotion(float seconds)
    {
        var works = IsInteractable;
        var step = seconds / Theme.MotionSeconds;
        var goals = (
            Hover: works && IsHovered ? 1f : 0,
            Press: works && IsPressed ? 1f : 0,
            Focus: works && ShowsFocus ? 1f : 0,
            Opacity: works ? 1 : Theme.DisabledOpacity);
        var before = (HoverShown, PressShown, FocusShown, OpacityShown);
        HoverShown = Scalars.Towards(HoverShown, goals.Hover, step);
        // Pressed is shown at once, or a quick click would not be seen; it fades when let go.
        PressShown = goals.Press > 0 ? 1 : Scalars.Towards(PressShown, 0, step);
        FocusShown = Scalars.Towards(FocusShown, goals.Focus, step);
        OpacityShown = Scalars.Towards(OpacityShown, goals.Opacity, step);
        if (before != (HoverShown, PressShown, FocusShown, OpacityShown)) MarkChanged();
        return (HoverShown, PressShown, FocusShown, OpacityShown) != goals;
    }

    /// <summary>Whether the focus is worth a ring: after keys, not after each click.</summary>
    protected virtual bool ShowsFocus => IsSelected && EventSystem.Current is { ShowsFocus: true };

    protected Color Shaded(Color color)
    {
        color = Color.Lerp(color, Color.White.WithAlpha(color.A), 0.1f * HoverShown);
        color = Color.Lerp(color, Color.Black.WithAlpha(color.A), 0.18f * PressShown);
        return Faded(color);
    }

    protected Color Faded(Color color) => color.WithAlpha(color.A * OpacityShown);

    protected void DrawFocusRing(Painter painter, Rect around, float corners)
    {
        if (FocusShown > 0) painter.Outline(around.Grown(4), Theme.Accent.WithAlpha(FocusShown), 2, corners + 4);
    }

    /// <summary>One line whose letters stand in the middle of an area, whatever other scripts are in it.</summary>
    protected void DrawLine(Painter painter, string text, Rect area, TextStyle style)
    {
        if (text.Length == 0 || area.Width <= 0) return;
        var align = style.Align switch
        {
            TextAlign.Start => Rect.IsMirrored ? TextAlign.Right : TextAlign.Left,
            TextAlign.End => Rect.IsMirrored ? TextAlign.Left : TextAlign.Right,
            var side => side,
        };
        var wanted = (text, style with { Align = align, Wraps = false, Ellipsis = true }, area.Width);
        if (_line == null || _lineFor != wanted) (_line, _lineFor) = (new ShapedText(text, wanted.Item2, area.Width), wanted);
        painter.Draw(_line, new Vector2(area.X, Baseline(area, style.Size) + _line.FirstBaseline));
    }

    private ShapedText? _line;
    private (string Text, TextStyle Style, float Width) _lineFor;

    /// <summary>The height at which letters of this size stand in the middle of an area.</summary>
    protected static float Baseline(Rect area, float size) => area.Center.Y - size * 0.35f;
}
