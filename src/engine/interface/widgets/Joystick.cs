using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// A stick for a thumb. It follows the first finger that comes down in its rectangle, wherever that goes. While no finger
/// does, the walking keys tilt it, so that somebody with only a mouse can walk and look at once.
/// </summary>
public sealed class Joystick : Graphic, IPressable, IDraggable, ILeavesFocus
{
    /// <summary>How far keys tilt it without Shift.</summary>
    private const float KeyTilt = 0.75f;

    private int? _finger;
    private Vector2 _tilt;

    /// <summary>The way of the knob from the middle to full tilt.</summary>
    public float Range { get; set => Show(ref field, Math.Max(1, value)); } = 56;
    public float KnobRadius { get; set => Show(ref field, value); } = 28;

    /// <summary>A tilt below this counts as none, since no thumb lands on the very middle.</summary>
    public float DeadZone { get; set; } = 0.12f;

    /// <summary>To the right and forward; never longer than 1.</summary>
    [NotInScenes] public Vector2 Axis => _tilt.Length() < DeadZone ? default : _tilt;

    void IPressable.PointerPressed(PointerEvent pointer)
    {
        _finger ??= pointer.PointerId;
        Follow(pointer);
    }

    void IPressable.PointerReleased(PointerEvent pointer)
    {
        if (pointer.PointerId == _finger) LetGo();
    }

    void IDraggable.DragBegan(PointerEvent pointer) { }
    void IDraggable.Dragged(PointerEvent pointer) => Follow(pointer);
    void IDraggable.DragEnded(PointerEvent pointer) { }

    protected override void Tick()
    {
        if (_finger != null) return;
        var input = SceneObject.World.Input;
        var keys = new Vector2(input.Named.Axis(NamedInput.Horizontal), input.Named.Axis(NamedInput.Vertical));
        Show(ref _tilt, Limited(keys) * (input.IsHeld(Key.LeftShift) ? 1 : KeyTilt));
    }

    protected override void OnDisabled()
    {
        LetGo();
        base.OnDisabled();
    }

    protected internal override void Draw(Painter painter)
    {
        var middle = Rect.Rect.Center;
        var radius = Range + Theme.Step;
        painter.Circle(middle, radius, Theme.Night.WithAlpha(0.45f));
        painter.Outline(new Rect(middle.X - radius, middle.Y - radius, 2 * radius, 2 * radius), Theme.Text.WithAlpha(0.5f), 1.5f, radius);
        painter.Circle(middle + _tilt * Range, KnobRadius, _tilt == default ? Theme.Text.WithAlpha(0.85f) : Theme.Accent);
    }

    private static Vector2 Limited(Vector2 tilt) => tilt / Math.Max(1, tilt.Length());

    private void Follow(PointerEvent pointer)
    {
        if (pointer.PointerId == _finger && pointer.In(Rect) is { } point) Show(ref _tilt, Limited((point - Rect.Rect.Center) / Range));
    }

    private void LetGo()
    {
        _finger = null;
        Show(ref _tilt, default);
    }
}
