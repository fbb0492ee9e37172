using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// A window on something larger: its child "Content" (or "Viewport/Content"), which the wheel, a finger or the bar moves.
/// </summary>
[OpenToPacks]
public sealed class ScrollView : Graphic, IMask, IDraggable, IScrollable
{
    private const float NotchDistance = 90, SlowDown = 0.2f;

    private RectTransform? _content;
    private ScrollBar? _bar;
    private Vector2 _toGo, _dragged, _speed, _grip;
    private bool _isDragged;

    /// <summary>What is moved. Found by its name when it is not set.</summary>
    public RectTransform? Content { get => _content.OrNone() ?? FindContent(); set => _content = value; }

    public bool Horizontal { get; set; }
    public bool Vertical { get; set; } = true;

    /// <summary>Makes a slim bar at its side when the content is longer.</summary>
    public bool ShowsBar { get; set; } = true;
    public float Corners { get; set { field = value; Canvas?.MarkLayoutChanged(); } }

    public SceneEvent<Vector2> Scrolled { get; } = new();

    /// <summary>0 at the beginning, 1 at the end; x for sideways and y for downwards.</summary>
    [NotInScenes]
    public Vector2 Position
    {
        get
        {
            if (Content is not { } content) return default;
            var (room, moved) = (Room(content), Moved(content));
            return new Vector2(Share(moved.X, room.X), Share(moved.Y, room.Y));
        }
        set
        {
            if (Content is not { } content) return;
            Stop();
            MoveBy(content, value * Room(content) - Moved(content));
        }
    }

    /// <summary>Moves as little as needed to bring all of something inside into view.</summary>
    public void ScrollTo(RectTransform inside)
    {
        if (Content is not { } content || !inside.IsBelow(content)) return;
        Stop();
        var view = View(content);
        var low = view.ToLocalPoint(inside.ToWorldPoint(new Vector3(inside.Rect.Position, 0)));
        var high = view.ToLocalPoint(inside.ToWorldPoint(new Vector3(inside.Rect.XMax, inside.Rect.YMax, 0)));
        var window = view.Rect.Grown(-Theme.Step);
        MoveBy(content, new Vector2(Needed(low.X, high.X, window.X, window.XMax), -Needed(low.Y, high.Y, window.Y, window.YMax)));

        static float Needed(float low, float high, float from, float to) => high > to ? high - to : low < from ? low - from : 0;
    }

    void IScrollable.Scrolled(PointerEvent pointer)
    {
        var notches = pointer.Scroll;
        // A plain wheel also moves what can only go sideways.
        if (!Vertical && notches.X == 0) notches = new Vector2(-notches.Y, 0);
        _speed = default;
        _toGo += new Vector2(notches.X, -notches.Y) * NotchDistance;
        BeginMotion();
    }

    void IDraggable.DragBegan(PointerEvent pointer)
    {
        Stop();
        _isDragged = true;
        _grip = pointer.In(Rect) ?? default;
        BeginMotion();
    }

    void IDraggable.Dragged(PointerEvent pointer)
    {
        if (Content is not { } content || pointer.In(Rect) is not { } point) return;
        var way = new Vector2(_grip.X - point.X, point.Y - _grip.Y);
        _grip = point;
        _dragged += way;
        MoveBy(content, way);
    }

    void IDraggable.DragEnded(PointerEvent pointer) => _isDragged = false;

    protected override void OnStarted()
    {
        FindContent();
        if (!ShowsBar || !Vertical) return;
        _bar = Transform.FindChild("ScrollBar")?.Find<ScrollBar>() ?? MakeBar(); // A copied view brings its bar along.
        _bar.ValueChanged.AddListener(value => Position = Position with { Y = value });
    }

    private ScrollBar MakeBar()
    {
        var holder = new SceneObject("ScrollBar", Transform);
        var side = (RectTransform)holder.Transform;
        side.Place = Place.AlongRight;
        (side.SizeDelta, side.AnchoredPosition) = (new Vector2(14, -2 * Theme.Step), new Vector2(-1, 0));
        holder.Add<LayoutSize>().Ignored = true;
        return holder.Add<ScrollBar>(bar => bar.TakesFocus = false);
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        InterfaceLoop.Of(SceneObject.World).Views.Add(this);
    }

    protected override void OnDisabled()
    {
        InterfaceLoop.Of(SceneObject.World).Views.Remove(this);
        // What is hidden in the middle of a drag never hears of its end, and the wheel would wait for it.
        _isDragged = false;
        Stop();
        base.OnDisabled();
    }

    /// <summary>After each layout: the content may have shrunk below the window.</summary>
    internal void Settle()
    {
        if (Content is not { } content) return;
        MoveBy(content, default);
        if (!_bar.Exists()) return;
        _bar.Size = content.Rect.Height <= 0 ? 1 : View(content).Rect.Height / content.Rect.Height;
        _bar.SetQuietly(Position.Y);
    }

    protected internal override bool AdvanceMotion(float seconds)
    {
        if (Content is not { } content || seconds <= 0) return false;
        if (_isDragged)
        {
            // What the finger did in this frame is the speed that it leaves behind.
            _speed = Vector2.Lerp(_speed, _dragged / seconds, 0.4f);
            _dragged = default;
            return true;
        }
        var step = _toGo * Scalars.SmoothingShare(seconds, 0.06f);
        _toGo -= step;
        _speed *= MathF.Exp(-seconds / SlowDown);
        MoveBy(content, step + _speed * seconds);
        return _toGo.Length() > 0.5f || _speed.Length() > 10;
    }

    protected internal override void Draw(Painter painter) { }

    private void Stop() => (_toGo, _speed) = (default, default);

    private RectTransform? FindContent()
    {
        if (SceneObject is null) return null;
        _content = (Transform.FindChild("Viewport/Content") ?? Transform.FindChild("Content")) as RectTransform;
        if (_content is { Place: Place.Center, HasOwnSize: false }) _content.Place = Place.AlongTop;
        return _content;
    }

    private static RectTransform View(RectTransform content) => (RectTransform)content.Parent!;

    /// <summary>How much longer the content is than its window.</summary>
    private static Vector2 Room(RectTransform content) => Vector2.Max(default, content.Rect.Size - View(content).Rect.Size);

    /// <summary>How far it was moved from the beginning, sideways and downwards.</summary>
    private static Vector2 Moved(RectTransform content)
    {
        var view = View(content).Rect;
        var own = content.Rect;
        var place = content.LocalPosition;
        var sideways = content.IsMirrored ? place.X + own.XMax - view.XMax : view.X - place.X - own.X;
        return new Vector2(sideways, place.Y + own.YMax - view.YMax);
    }

    private void MoveBy(RectTransform content, Vector2 way)
    {
        if (!Horizontal) way.X = 0;
        if (!Vertical) way.Y = 0;
        var (room, moved) = (Room(content), Moved(content));
        var goal = Vector2.Clamp(moved + way, default, room);
        var step = goal - moved;
        if (!Horizontal) step.X = 0;
        if (!Vertical) step.Y = 0;
        if (MathF.Abs(step.X) < 0.01f && MathF.Abs(step.Y) < 0.01f) return;
        content.LocalPosition += new Vector3(content.IsMirrored ? step.X : -step.X, step.Y, 0);
        Scrolled.Invoke(Position);
    }

    private static float Share(float part, float whole) => whole <= 0 ? 0 : Math.Clamp(part / whole, 0, 1);
}
