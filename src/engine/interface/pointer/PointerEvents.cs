namespace Kovra.Engine;

/// <summary>
/// Hands on what pointers do to its object, for scenes and scripts that want to know more than a click. On a disabled
/// control it stays silent.
/// </summary>
[OpenToPacks]
public sealed class PointerEvents : Behaviour, IHoverable, IPressable, IClickable
{
    public SceneEvent<PointerEvent> Entered { get; } = new();
    public SceneEvent<PointerEvent> Left { get; } = new();
    public SceneEvent<PointerEvent> Pressed { get; } = new();
    public SceneEvent<PointerEvent> Released { get; } = new();
    public SceneEvent<PointerEvent> Clicked { get; } = new();

    void IHoverable.PointerEntered(PointerEvent pointer) => Entered.Invoke(pointer);
    void IHoverable.PointerLeft(PointerEvent pointer) => Left.Invoke(pointer);

    void IPressable.PointerPressed(PointerEvent pointer)
    {
        if (IsLocked) return;
        _isPressed = true;
        Pressed.Invoke(pointer);
    }

    void IPressable.PointerReleased(PointerEvent pointer)
    {
        // A control that was disabled meanwhile still owes the release.
        if (!_isPressed) return;
        _isPressed = false;
        Released.Invoke(pointer);
    }

    void IClickable.PointerClicked(PointerEvent pointer)
    {
        if (!IsLocked) Clicked.Invoke(pointer);
    }

    private bool _isPressed;

    private bool IsLocked => SceneObject.Find<Control>() is { IsInteractable: false };
}
