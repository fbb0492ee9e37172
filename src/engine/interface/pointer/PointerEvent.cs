using System.Numerics;

namespace Kovra.Engine;

/// <summary>What one pointer did: the mouse, a finger or the ray of a hand.</summary>
public sealed class PointerEvent
{
    /// <summary>The number of the mouse. Fingers count from 0, rays from <see cref="FirstRay"/>.</summary>
    public const int Mouse = -1;
    public const int FirstRay = 100;

    public int PointerId { get; internal init; }

    /// <summary>Pixels from the lower left corner of the window. Zero for a ray.</summary>
    public Vector2 ScreenPosition { get; internal init; }

    /// <summary>How a hand points into the world; null for mouse and fingers.</summary>
    public Ray? Ray { get; internal init; }

    /// <summary>Notches of the wheel; y is positive away from the user.</summary>
    public Vector2 Scroll { get; internal init; }

    /// <summary>1 for a single click, 2 for a double one.</summary>
    public int ClickCount { get; internal init; }

    /// <summary>The uppermost object under the pointer.</summary>
    public SceneObject? Target { get; internal init; }

    /// <summary>Where it points, in the space of a rectangle; null when the ray misses its plane.</summary>
    public Vector2? In(RectTransform rect) => Ray is { } ray ? Canvas.Locate(rect, ray) : rect.RootCanvas?.Locate(rect, ScreenPosition);
}

/// <summary>A component that wants to know when pointers come over its object or what is below it.</summary>
public interface IHoverable
{
    void PointerEntered(PointerEvent pointer);
    void PointerLeft(PointerEvent pointer);
}

/// <summary>The release comes to whoever took the press, wherever the pointer is by then.</summary>
public interface IPressable
{
    void PointerPressed(PointerEvent pointer);
    void PointerReleased(PointerEvent pointer);
}

/// <summary>Pressed and released on the same object.</summary>
public interface IClickable
{
    void PointerClicked(PointerEvent pointer);
}

public interface IDraggable
{
    /// <summary>The event tells where the press was; the way since then follows at once.</summary>
    void DragBegan(PointerEvent pointer);
    void Dragged(PointerEvent pointer);
    void DragEnded(PointerEvent pointer);
}

public interface IScrollable
{
    void Scrolled(PointerEvent pointer);
}

/// <summary>Told when its object becomes the selected one, which gets the keys, and when no longer.</summary>
public interface ISelectable
{
    void OnSelected();
    void OnDeselected();
}

/// <summary>A press on its object or below leaves the keys with whoever has them, as an on-screen keyboard must.</summary>
public interface ILeavesFocus;
