using System.Numerics;

namespace Kovra.Engine;

public enum ButtonLook
{
    Normal,
    /// <summary>The one thing to do next on this screen.</summary>
    Primary,
    /// <summary>Without a ground until it is pointed at.</summary>
    Quiet,
    /// <summary>Deletes something.</summary>
    Danger,
    /// <summary>Draws nothing but its states; what is on and below its object is the button.</summary>
    Bare,
}

/// <summary>Something to click on, with a text, a picture or whatever else stands below its object.</summary>
[OpenToPacks]
public sealed class Button : Control, IClickable
{
    private string _text = "";
    private Picture? _icon;
    private ButtonLook _look;
    private TextAlign _align = TextAlign.Center;
    private bool _isBold = true, _flipsIcon;
    private float _size = Theme.BodyText, _corners = Theme.ControlCorners;
    private Color _normalColor = Color.Clear, _textColor = Color.Clear;

    public ClickEvent Clicked { get; } = new();

    public string Text { get => _text; set => ShowAndResize(ref _text, value ?? ""); }
    public Picture? Icon { get => _icon.OrNone(); set => Show(ref _icon, value); }

    /// <summary>Turns the icon round on a canvas that reads from right to left, as an arrow needs it.</summary>
    public bool FlipsIcon { get => _flipsIcon; set => Show(ref _flipsIcon, value); }
    public ButtonLook Look { get => _look; set => Show(ref _look, value); }
    public float TextSize { get => _size; set => ShowAndResize(ref _size, value); }
    public bool IsBold { get => _isBold; set => ShowAndResize(ref _isBold, value); }

    /// <summary>Where the text stands.</summary>
    public TextAlign Align { get => _align; set => Show(ref _align, value); }
    public float Corners { get => _corners; set => Show(ref _corners, value); }

    /// <summary>The ground while nothing happens; clear takes the colour of the look.</summary>
    public Color NormalColor { get => _normalColor; set => Show(ref _normalColor, value); }
    public Color TextColor { get => _textColor; set => Show(ref _textColor, value); }

    /// <summary>Clicks it as a pointer would. A disabled button stays silent.</summary>
    public void Click()
    {
        if (IsActive && IsInteractable) Clicked.Invoke();
    }

    void IClickable.PointerClicked(PointerEvent pointer) => Click();

    protected internal override bool PressKey(Key key, InputState input)
    {
        if (key is not (Key.Return or Key.KeypadEnter or Key.Space)) return false;
        // Held keys repeat; a button is pressed once.
        if (input.WentDown(key)) Click();
        return true;
    }

    protected internal override Vector2? NeededSize(float width)
    {
        if (_look == ButtonLook.Bare && _text.Length == 0) return null;
        var text = _text.Length == 0 ? 0 : new ShapedText(_text, TextStyle).Size.X;
        var icon = Icon != null ? _size * 1.25f + (text > 0 ? Theme.Step : 0) : 0;
        return new Vector2(Math.Max(Theme.ControlHeight, MathF.Ceiling(text + icon) + 5 * Theme.Step), Theme.ControlHeight);
    }

    protected internal override void Draw(Painter painter)
    {
        var area = Rect.Rect;
        var ground = _normalColor.A > 0 ? _normalColor : _look switch
        {
            ButtonLook.Normal => Theme.Raised,
            ButtonLook.Primary => Theme.Accent,
            ButtonLook.Danger => Theme.Danger,
            _ => Color.Clear,
        };
        if (ground.A > 0) painter.Fill(area, Shaded(ground), _corners);
        else painter.Fill(area, Faded(Color.White.WithAlpha(0.08f * HoverShown + 0.06f * PressShown)), _corners);
        if (_look == ButtonLook.Normal && _normalColor.A == 0) painter.Outline(area, Faded(Theme.Line), 1, _corners);
        if (_look != ButtonLook.Quiet) DrawFocusRing(painter, area, _corners);
        else if (FocusShown > 0)
        {
            // Quiet buttons often stand close together, so the ring stays inside.
            painter.Fill(area, Theme.Accent.WithAlpha(0.14f * FocusShown), _corners);
            painter.Outline(area, Theme.Accent.WithAlpha(FocusShown), 1.5f, _corners);
        }
        DrawContent(painter, area.Grown(-Theme.Step));
    }

    private void DrawContent(Painter painter, Rect area)
    {
        // Dark letters on a ground that is faded already could not be read if they faded, too.
        var color = _textColor.A > 0 ? Faded(_textColor)
            : _look is ButtonLook.Primary or ButtonLook.Danger ? Theme.Night
            : Faded(Theme.Text);
        if (Icon is not { } icon)
        {
            DrawLine(painter, _text, area, TextStyle with { Color = color, Align = _align });
            return;
        }
        var side = _text.Length == 0 ? Math.Min(area.Width, area.Height) : _size * 1.25f;
        var gap = _text.Length == 0 ? 0 : Theme.Step;
        var text = _text.Length == 0 ? 0 : Math.Min(new ShapedText(_text, TextStyle).Size.X + 1, area.Width - side - gap);
        var iconFirst = !Rect.IsMirrored;
        var start = _align != TextAlign.Start ? area.Center.X - (side + gap + text) / 2
            : iconFirst ? area.X + Theme.Step
            : area.XMax - Theme.Step - (side + gap + text);
        var iconArea = new Rect(iconFirst ? start : start + text + gap, area.Center.Y - side / 2, side, side);
        var flipped = _flipsIcon && Rect.IsMirrored;
        if (flipped) painter.BeginFlip(iconArea);
        painter.Draw(icon, iconArea, color);
        if (flipped) painter.EndFlip();
        var textArea = area with { X = iconFirst ? start + side + gap : start, Width = text };
        DrawLine(painter, _text, textArea, TextStyle with { Color = color, Align = TextAlign.Left });
    }

    private TextStyle TextStyle => new() { Size = _size, Bold = _isBold, Wraps = false };
}
