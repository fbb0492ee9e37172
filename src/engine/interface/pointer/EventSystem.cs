using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Brings pointers and keys to the widgets. It works before all other components tick, so that they see what the user did
/// in the same frame. One is made by itself where a canvas stands and none exists.
/// </summary>
[Order(-1000)]
public sealed class EventSystem : Behaviour
{
    private readonly Dictionary<int, Pointer> _pointers = [];
    private readonly KeyRepeat _repeat = new();
    private readonly List<Canvas> _canvases = [];
    private SceneObject? _selected;
    private SceneObject? _selectedBefore;

    /// <summary>The one that is at work; null when there is none.</summary>
    public static EventSystem? Current => Search.First<EventSystem>();

    // One that was made for a scene without any outlives it, and meets the next scene's own. Both would pass on every click.
    private bool IsAtWork => Current == this;

    /// <summary>The object that gets the keys. Null takes the focus from everybody.</summary>
    [NotInScenes]
    public SceneObject? Selected
    {
        get => _selected is { Active: true } selected && selected.Exists() ? selected : null;
        set
        {
            if (_selected == value) return;
            var former = _selected;
            _selected = value;
            Tell(former, static listener => listener.OnDeselected());
            if (_selected == value) Tell(value, static listener => listener.OnSelected());
        }
    }

    /// <summary>The last move of the focus came from the keyboard, so controls show clearly where it is.</summary>
    [NotInScenes] public bool ShowsFocus { get; internal set; }

    public static EventSystem Ensure(World world) =>
        Search.First<EventSystem>() ?? new SceneObject("EventSystem", world.Scenes.Persistent).Add<EventSystem>();

    /// <summary>From now on this kind of pointer alone works the interface.</summary>
    public void PointWith<T>() where T : PointerModule, new()
    {
        foreach (var component in SceneObject.Components.ToArray())
            if (component is PointerModule and not T) component.DestroyNow();
        SceneObject.FindOrAdd<T>();
    }

    /// <summary>Whether the mouse, or one finger, is over a widget.</summary>
    public bool IsPointerOver(int pointerId = PointerEvent.Mouse) =>
        _pointers.TryGetValue(pointerId, out var pointer) && pointer.IsOverInterface;

    /// <summary>The uppermost widget at a point of the screen that a press there would reach.</summary>
    public SceneObject? ObjectAt(Vector2 screenPoint) =>
        Find(new PointerState(PointerEvent.Mouse) { ScreenPosition = screenPoint })?.SceneObject;

    /// <summary>For pointer modules: where one pointer is in this frame and what it did.</summary>
    public void Point(in PointerState state)
    {
        if (!_pointers.TryGetValue(state.Id, out var pointer)) _pointers[state.Id] = pointer = new Pointer(state.Id);
        if (state.WentDown) ShowsFocus = false;
        pointer.Follow(state, Find(state), this);
        if (state.IsGone) _pointers.Remove(state.Id);
    }

    /// <summary>Takes the focus from what is about to be gone.</summary>
    internal void Leave(SceneObject thing)
    {
        if (_selected == thing) Selected = null;
    }

    protected override void OnStarted()
    {
        if (SceneObject.Find<PointerModule>() == null) SceneObject.Add<ScreenPointers>();
    }

    protected override void Tick()
    {
        if (!IsAtWork) return;
        _selectedBefore = Selected;
        foreach (var component in SceneObject.ComponentList)
            if (component is PointerModule { IsActive: true } module) module.Feed(this);
        FeedKeys();
    }

    protected override void LateTick()
    {
        if (!IsAtWork) return;
        // Tab comes last: a screen with an order of its own has moved the focus by now.
        var input = SceneObject.World.Input;
        if (input.WentDown(Key.Tab) && Selected == _selectedBefore)
            MoveFocus(Navigation.Next(Selected, backwards: input.IsHeld(Key.LeftShift) || input.IsHeld(Key.RightShift)));
    }

    protected override void OnDisabled() => Selected = null;

    private void FeedKeys()
    {
        var input = SceneObject.World.Input;
        var keys = _repeat.Next(input, SceneObject.World.Clock.UnscaledDelta);
        if (Selected?.Find<Control>() is not { IsActive: true } control) return;
        if (!control.IsInteractable)
        {
            Selected = null;
            return;
        }
        if (control.TakesText) control.Type(input);
        foreach (var key in keys) FeedKey(key, input);
    }

    private void FeedKey(Key key, InputState input)
    {
        if (Selected?.Find<Control>() is not { } control) return;
        // What a control has no use for may mean something to those around it, such as Escape to an open list.
        var listens = ShowsFocus;
        for (var place = control.Transform; place != null; place = place.Parent)
        {
            if (place.SceneObject.Find<Control>() is not { IsActive: true } around) continue;
            // Whoever clicked a button and now walks on with the arrows and Space does not mean the button.
            listens |= around.WantsKeys;
            if (listens && around.PressKey(key, input)) return;
        }
        if (listens && Navigation.Direction(key) is { } way) MoveFocus(Navigation.Towards(control, way));
    }

    private void MoveFocus(Control? next)
    {
        if (next == null) return;
        ShowsFocus = true;
        Selected = next.SceneObject;
        next.RefreshState();
        for (var place = next.Transform.Parent; place != null; place = place.Parent)
            place.SceneObject.Find<ScrollView>()?.ScrollTo(next.Rect);
    }

    private Graphic? Find(in PointerState state)
    {
        if (state.Ray == null)
        {
            Overlays();
            for (var i = _canvases.Count - 1; i >= 0; i--)
                if (_canvases[i].GraphicUnder(state.ScreenPosition) is { } found) return found;
        }
        return Canvas.NearestInWorld(SceneObject.World, state.ScreenPosition, state.Ray, state.Reach ?? float.PositiveInfinity, out _);
    }

    private void Overlays()
    {
        _canvases.Clear();
        Canvas.AddOverlays(SceneObject.World, _canvases);
    }

    private static void Tell(SceneObject? thing, Action<ISelectable> call)
    {
        if (!thing.Exists()) return;
        foreach (var component in thing.Components.ToArray())
            if (component is ISelectable listener) call(listener);
    }
}
