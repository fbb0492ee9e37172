/*
 * Turns presses, drags and keys into a value from 0 to 1, and draws a knob as long as the share in
 * view. Pointer positions are measured from the beginning: the top when vertical, the left when
 * horizontal. Press stores in _grip where the knob was taken, and the drags that follow subtract
 * it. Input goes through Value, which tells listeners; SetQuietly only redraws, so an owner can
 * report its own position without being called back.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Shows which part of something long is in view, and moves it.</summary>
[OpenToPacks]
public sealed class ScrollBar : Control, IDraggable
{
    private const float Thickness = 6, ShortestKnob = 28;

    private float _value, _size = 0.2f, _grip;
    private ListDirection _direction;

    public SceneEvent<float> ValueChanged { get; } = new();

    public ListDirection Direction { get => _direction; set => Show(ref _direction, value); }

    /// <summary>0 at the beginning, 1 at the end.</summary>
    public float Value
    {
        get => _value;
        set
        {
            value = Math.Clamp(value, 0, 1);
            if (_value == value) return;
            SetQuietly(value);
            Tell(ValueChanged, value);
        }
    }

    /// <summary>The share that is in view.</summary>
    public float Size { get => _size; set => Show(ref _size, Math.Clamp(value, 0, 1)); }

    /// <summary>Changes the value without telling anybody.</summary>
    public void SetQuietly(float value) => Show(ref _value, Math.Clamp(value, 0, 1));

    void IDraggable.DragBegan(PointerEvent pointer) { }
    void IDraggable.DragEnded(PointerEvent pointer) { }
    void IDraggable.Dragged(PointerEvent pointer)
    {
        // The knob's start covers only Length - KnobLength: with a length of 200 and a size of 0.2
        // the knob takes 40, so a start at 80 gives 80 / 160 = 0.5. The lower bound of 1 prevents
        // a division by zero when the knob fills the bar.
        if (IsInteractable && Along(pointer) is { } along) Value = (along - _grip) / Math.Max(1, Length - KnobLength);
    }

    protected override void Press(PointerEvent pointer)
    {
        if (Along(pointer) is not { } along) return;
        var knob = _value * (Length - KnobLength);
        // Beside the knob it jumps there; on the knob it is dragged from where it was taken.
        var onKnob = along >= knob && along <= knob + KnobLength;
        _grip = onKnob ? along - knob : KnobLength / 2;
        if (!onKnob) Value = (along - _grip) / Math.Max(1, Length - KnobLength);
    }

    protected internal override bool PressKey(Key key, InputState input)
    {
        var way = (_direction, key) switch
        {
            (ListDirection.Vertical, Key.Down) or (ListDirection.Horizontal, Key.Right) => 1,
            (ListDirection.Vertical, Key.Up) or (ListDirection.Horizontal, Key.Left) => -1,
            _ => 0,
        };
        // A size of 0.2 moves it by 0.1. Other keys add 0, which Value drops as no change.
        Value += way * Math.Max(0.05f, _size / 2);
        return way != 0;
    }

    protected internal override Vector2? NeededSize(float width) =>
        _direction == ListDirection.Vertical ? new Vector2(14, 160) : new Vector2(160, 14);

    protected internal override void Draw(Painter painter)
    {
        if (_size >= 1) return;
        var area = Rect.Rect;
        var thickness = Thickness + 2 * HoverShown;
        var start = _value * (Length - KnobLength);
        // Y grows upwards, so a vertical start is taken off the top edge.
        var knob = _direction == ListDirection.Vertical
            ? new Rect(area.Center.X - thickness / 2, area.YMax - start - KnobLength, thickness, KnobLength)
            : new Rect(area.X + start, area.Center.Y - thickness / 2, KnobLength, thickness);
        painter.Fill(knob, Faded(Theme.QuietText.WithAlpha(0.45f + 0.25f * HoverShown + 0.2f * PressShown)), thickness / 2);
        DrawFocusRing(painter, knob, thickness / 2);
    }

    /// <summary>
    /// Matches Draw: with everything in view there is no knob, and pointers pass through.
    /// </summary>
    protected internal override bool Contains(Vector2 point) => _size < 1 && base.Contains(point);

    private float Length => _direction == ListDirection.Vertical ? Rect.Rect.Height : Rect.Rect.Width;
    /// <summary>
    /// At least 28, yet never longer than the bar: a length of 20 gives 20 and leaves no way to
    /// move.
    /// </summary>
    private float KnobLength => Math.Min(Length, Math.Max(ShortestKnob, _size * Length));

    private float? Along(PointerEvent pointer) => pointer.In(Rect) is { } point
        ? _direction == ListDirection.Vertical ? Rect.Rect.YMax - point.Y : point.X - Rect.Rect.X
        : null;
}
