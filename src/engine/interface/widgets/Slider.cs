/*
 * Turns presses, drags and arrow keys into a number between two bounds and draws it as a knob on a
 * line. User input and range changes go through the Value setter, where Take rounds and clamps,
 * and listeners are told only if the kept number differs. SetQuietly uses Take alone. Draw and
 * Follow share Track, so the knob is drawn where the pointer is read.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Chooses a number from a range.</summary>
[OpenToPacks]
public sealed class Slider : Control, IDraggable
{
    private const float KnobRadius = 10, TrackHeight = 6;

    private float _value, _wanted, _min, _max = 1;
    private bool _wholeNumbers;

    public SceneEvent<float> ValueChanged { get; } = new();

    public float Min { get => _min; set { _min = value; KeepInRange(); } }
    public float Max { get => _max; set { _max = value; KeepInRange(); } }
    public bool WholeNumbers { get => _wholeNumbers; set { _wholeNumbers = value; KeepInRange(); } }

    /// <summary>Always within the range.</summary>
    public float Value
    {
        get => _value;
        set
        {
            if (!Take(value)) return;
            Tell(ValueChanged, _value);
        }
    }

    /// <summary>Changes the value without telling anybody.</summary>
    public void SetQuietly(float value) => Take(value);

    void IDraggable.DragBegan(PointerEvent pointer) { }
    void IDraggable.Dragged(PointerEvent pointer) => Follow(pointer);
    void IDraggable.DragEnded(PointerEvent pointer) { }

    protected override void Press(PointerEvent pointer) => Follow(pointer);

    protected internal override bool PressKey(Key key, InputState input)
    {
        var way = key switch { Key.Right => 1, Key.Left => -1, _ => 0 };
        if (way == 0) return false;
        if (Rect.IsMirrored) way = -way;
        // Without whole numbers a step is a twentieth of the range, 0.05 for 0 to 1. At an end the
        // key is still used up, though the value stays.
        Value += way * (_wholeNumbers ? 1 : (_max - _min) / 20);
        return true;
    }

    protected internal override Vector2? NeededSize(float width) => new Vector2(200, Theme.ControlHeight);

    protected internal override void Draw(Painter painter)
    {
        var (track, line) = (Track, Track with { X = Rect.Rect.X, Width = Rect.Rect.Width });
        var mirrored = Rect.IsMirrored;
        var share = Scalars.Fraction(_min, _max, _value);
        // On a rectangle from 0 to 200 the track runs from 10 to 190, so a share of 0.25 puts the
        // knob at 55, or at 145 when mirrored.
        var knob = new Vector2(mirrored ? track.XMax - share * track.Width : track.X + share * track.Width, track.Center.Y);
        painter.Fill(line, Faded(Theme.Line), TrackHeight / 2);
        var filled = mirrored ? line with { X = knob.X, Width = line.XMax - knob.X } : line with { Width = knob.X - line.X };
        painter.Fill(filled, Faded(Theme.Accent), TrackHeight / 2);
        painter.Circle(knob, KnobRadius + 6 * HoverShown, Faded(Theme.Accent.WithAlpha(0.2f * HoverShown)));
        painter.Circle(knob, KnobRadius, Faded(Theme.Text));
        DrawFocusRing(painter, new Rect(knob.X - KnobRadius, knob.Y - KnobRadius, 2 * KnobRadius, 2 * KnobRadius), KnobRadius);
    }

    /// <summary>Where the middle of the knob runs, so that it stays inside at both ends.</summary>
    private Rect Track
    {
        get
        {
            var area = Rect.Rect;
            return new Rect(area.X + KnobRadius, area.Center.Y - TrackHeight / 2, Math.Max(1, area.Width - 2 * KnobRadius), TrackHeight);
        }
    }

    /// <summary>
    /// Before creation the last number asked for is tried again: 50 set in the range 0 to 1 is kept
    /// as 1, and Max = 100 then brings back 50. MarkChanged is needed even if the value stays,
    /// because the knob's place depends on the range.
    /// </summary>
    private void KeepInRange()
    {
        // A scene document may name the value before the range that it lies in.
        Value = IsCreated ? _value : _wanted;
        MarkChanged();
    }

    private bool Take(float value)
    {
        _wanted = value;
        if (_wholeNumbers) value = MathF.Round(value);
        // Min wins while the bounds are crossed, where Math.Clamp would throw. NaN equals nothing,
        // itself included, so it would count as a change each time.
        value = float.IsNaN(value) ? _min : Math.Max(_min, Math.Min(_max, value));
        if (_value == value) return false;
        _value = value;
        MarkChanged();
        return true;
    }

    private void Follow(PointerEvent pointer)
    {
        if (!IsInteractable || pointer.In(Rect) is not { } point) return;
        var share = Scalars.Fraction(Track.X, Track.XMax, point.X);
        Value = _min + (_max - _min) * (Rect.IsMirrored ? 1 - share : share);
    }
}
