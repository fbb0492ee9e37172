using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Follows one pointer from frame to frame and tells the components under it. Every kind of pointer takes this way, so
/// what is covered or disabled reacts to none of them.
/// </summary>
internal sealed class Pointer(int id)
{
    private const float MultiClickSeconds = 0.4f;

    /// <summary>Pixels that a press may wander and still be a click.</summary>
    private const float DragDistance = 8;

    /// <summary>The same for a ray: no hand holds still while it pulls a trigger.</summary>
    private const float DragDegrees = 1;

    private readonly List<SceneObject> _hovered = [];
    private readonly List<SceneObject> _nowHovered = [];
    private SceneObject? _target, _pressed, _clickable, _draggable;
    private SceneObject? _clickedLast;
    private bool _isDown, _isDragging;
    private PointerState _state, _stateAtPress;
    private double _pressedWhen = double.NegativeInfinity;
    private int _clickCount;

    public bool IsOverInterface => _target.Exists();

    private bool IsNearPress => _state.Ray is { } ray && _stateAtPress.Ray is { } atPress
        ? Vectors.Angle(ray.Direction, atPress.Direction) < DragDegrees
        : Vector2.Distance(_state.ScreenPosition, _stateAtPress.ScreenPosition) < DragDistance;

    public void Follow(in PointerState state, Graphic? under, EventSystem events)
    {
        var moved = state.ScreenPosition != _state.ScreenPosition
            || state.Ray?.Direction != _state.Ray?.Direction || state.Ray?.Origin != _state.Ray?.Origin;
        _state = state;
        _target = under?.SceneObject;
        Hover(_target);
        if (state.Scroll != default)
            Tell<IScrollable>(Nearest<IScrollable>(_target), static (listener, pointer) => listener.Scrolled(pointer));
        // A finger that leaves and comes down anew within one frame tells only of the second.
        if (state.WentDown && _isDown) Release(isCancelled: false);
        if (state.WentDown) Press(events);
        else if (_isDown && moved) Drag();
        if (state.WentUp && _isDown) Release(state.IsCancelled);
        if (!state.IsGone) return;
        _target = null;
        Hover(null);
    }

    private void Press(EventSystem events)
    {
        var now = events.SceneObject.World.Clock.UnscaledNow;
        var again = now - _pressedWhen < MultiClickSeconds && IsNearPress;
        // The first half of a double click has taken its button away. The second is not meant for what stands there now.
        if (again && _clickedLast is { } clicked && !(clicked.Exists() && clicked.Active)) return;
        _clickCount = again ? _clickCount + 1 : 1;
        (_stateAtPress, _pressedWhen) = (_state, now);
        (_isDown, _isDragging) = (true, false);
        _pressed = Nearest<IPressable>(_target);
        _clickedLast = _clickable = Nearest<IClickable>(_target);
        _draggable = Nearest<IDraggable>(_target);
        if (Nearest<ILeavesFocus>(_target) == null) events.Selected = Nearest<ISelectable>(_target);
        Tell<IPressable>(_pressed, static (listener, pointer) => listener.PointerPressed(pointer));
    }

    private void Drag()
    {
        if (!_draggable.Exists()) return;
        if (!_isDragging)
        {
            // What was pressed follows at once; a list behind it waits whether this becomes a click.
            if (_draggable != _pressed && IsNearPress) return;
            _isDragging = true;
            if (_draggable != _clickable)
            {
                _clickable = null;
                if (_draggable != _pressed) LetGo();
            }
            // It began where the press was, so that nothing of the way is lost.
            var now = _state;
            _state = _stateAtPress;
            Tell<IDraggable>(_draggable, static (listener, pointer) => listener.DragBegan(pointer));
            _state = now;
        }
        Tell<IDraggable>(_draggable, static (listener, pointer) => listener.Dragged(pointer));
    }

    private void Release(bool isCancelled)
    {
        _isDown = false;
        LetGo();
        if (_isDragging) Tell<IDraggable>(_draggable, static (listener, pointer) => listener.DragEnded(pointer));
        if (!isCancelled && _clickable != null && Nearest<IClickable>(_target) == _clickable)
            Tell<IClickable>(_clickable, static (listener, pointer) => listener.PointerClicked(pointer));
        _clickable = null;
        _draggable = null;
        _isDragging = false;
    }

    private void LetGo()
    {
        Tell<IPressable>(_pressed, static (listener, pointer) => listener.PointerReleased(pointer));
        _pressed = null;
    }

    /// <summary>Whoever holds the pointed one counts as pointed at as well.</summary>
    private void Hover(SceneObject? target)
    {
        _nowHovered.Clear();
        for (var place = target?.Transform; place != null; place = place.Parent)
            if (Has<IHoverable>(place.SceneObject)) _nowHovered.Add(place.SceneObject);

        for (var i = _hovered.Count - 1; i >= 0; i--)
        {
            if (_nowHovered.Contains(_hovered[i])) continue;
            var left = _hovered[i];
            _hovered.RemoveAt(i);
            Tell<IHoverable>(left, static (listener, pointer) => listener.PointerLeft(pointer));
        }
        foreach (var entered in _nowHovered)
        {
            if (_hovered.Contains(entered)) continue;
            _hovered.Add(entered);
            Tell<IHoverable>(entered, static (listener, pointer) => listener.PointerEntered(pointer));
        }
    }

    /// <summary>All components of the object that listen; one that fails does not stop the next.</summary>
    private void Tell<T>(SceneObject? thing, Action<T, PointerEvent> call) where T : class
    {
        if (!thing.Exists()) return;
        var pointer = new PointerEvent
        {
            PointerId = id,
            ScreenPosition = _state.ScreenPosition,
            Ray = _state.Ray,
            Scroll = _state.Scroll,
            ClickCount = _clickCount,
            Target = _target,
        };
        foreach (var component in thing.Components.ToArray())
        {
            if (component is not T listener || !component.IsActive) continue;
            try { call(listener, pointer); }
            catch (Exception failure) { Log.Error($"{component} failed to answer a pointer. {failure}"); }
        }
    }

    /// <summary>The object itself or the next one above it that listens.</summary>
    private static SceneObject? Nearest<T>(SceneObject? target) where T : class
    {
        for (var place = target?.Transform; place != null; place = place.Parent)
            if (Has<T>(place.SceneObject)) return place.SceneObject;
        return null;
    }

    private static bool Has<T>(SceneObject thing) where T : class
    {
        foreach (var component in thing.ComponentList)
            if (component is T && component.IsActive) return true;
        return false;
    }
}
