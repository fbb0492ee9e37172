/*
 * Flips between on and off by click or key and slides a knob to match. The state changes at once
 * in SetQuietly, while _onShown trails behind it between 0 and 1: BeginMotion starts the movement,
 * AdvanceMotion brings it nearer step by step, and Draw takes the knob's place and the switch's
 * colours from _onShown alone. The IsOn setter adds the telling of listeners, and does nothing
 * when the value stays the same.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>A switch for something that is on or off, with its name beside it.</summary>
[OpenToPacks]
public sealed class Toggle : Control, IClickable
{
    private const float TrackWidth = 44, TrackHeight = 26;

    private bool _isOn;
    private string _text = "";
    private float _onShown, _textSize = Theme.BodyText;

    public SceneEvent<bool> ValueChanged { get; } = new();

    public bool IsOn
    {
        get => _isOn;
        set
        {
            if (_isOn == value) return;
            SetQuietly(value);
            Tell(ValueChanged, value);
        }
    }

    public string Text { get => _text; set => ShowAndResize(ref _text, value ?? ""); }
    public float TextSize { get => _textSize; set => ShowAndResize(ref _textSize, value); }

    /// <summary>Changes the value without telling anybody.</summary>
    public void SetQuietly(bool isOn)
    {
        _isOn = isOn;
        BeginMotion();
    }

    void IClickable.PointerClicked(PointerEvent pointer)
    {
        if (IsInteractable) IsOn = !IsOn;
    }

    protected internal override bool PressKey(Key key, InputState input)
    {
        if (key is not (Key.Return or Key.KeypadEnter or Key.Space)) return false;
        // A held key is used up but flips only as it goes down, or the switch would flutter with
        // the key's repeats.
        if (input.WentDown(key)) IsOn = !IsOn;
        return true;
    }

    protected internal override Vector2? NeededSize(float width) =>
        new Vector2(TrackWidth + (_text.Length == 0 ? 0 : TextWidth() + 1.5f * Theme.Step), Theme.ControlHeight);

    private float TextWidth() => MathF.Ceiling(new ShapedText(_text, new TextStyle { Size = _textSize }).Size.X);

    protected internal override bool AdvanceMotion(float seconds)
    {
        var before = _onShown;
        _onShown = Scalars.Towards(_onShown, _isOn ? 1 : 0, seconds / Theme.MotionSeconds);
        if (before != _onShown) MarkChanged();
        // Stays true until _onShown has reached its end, also when the base class has no motion
        // left.
        return base.AdvanceMotion(seconds) | _onShown != (_isOn ? 1 : 0);
    }

    protected internal override void Draw(Painter painter)
    {
        var area = Rect.Rect;
        var mirrored = Rect.IsMirrored;
        var track = new Rect(mirrored ? area.XMax - TrackWidth : area.X, area.Center.Y - TrackHeight / 2, TrackWidth, TrackHeight);
        var way = Scalars.SmoothStep(_onShown);
        painter.Fill(track, Shaded(Color.Lerp(Theme.Line, Theme.Accent, way)), TrackHeight / 2);
        // The middle of the knob runs from 13 to 31 within the track's 44; mirrored, off lies at
        // 31 and on at 13.
        var knob = track.X + TrackHeight / 2 + (TrackWidth - TrackHeight) * (mirrored ? 1 - way : way);
        painter.Circle(new Vector2(knob, track.Center.Y), TrackHeight / 2 - 4, Faded(Color.Lerp(Theme.Text, Theme.Night, way)));
        DrawFocusRing(painter, track, TrackHeight / 2);

        // NeededSize reserves this same gap, so the two must change together.
        var gap = TrackWidth + 1.5f * Theme.Step;
        DrawLine(painter, _text, area with { X = mirrored ? area.X : area.X + gap, Width = area.Width - gap },
            new TextStyle { Size = _textSize, Color = Faded(Theme.Text) });
    }
}
