using System.Numerics;

namespace Kovra.Engine;

/// <summary>Usual places for a rectangle within its parent. The "Along" ones take the parent's whole side.</summary>
public enum Place
{
    Free, Fill,
    TopLeft, Top, TopRight,
    Left, Center, Right,
    BottomLeft, Bottom, BottomRight,
    AlongTop, AlongBottom, AlongLeft, AlongRight,
}

/// <summary>
/// The place of an interface object: a rectangle that hangs on its parent's by two anchors. y grows upwards; sizes are
/// in the units of the canvas. Its local space has the pivot as origin.
/// </summary>
[OpenToPacks]
public sealed class RectTransform : Transform, IOnScreen
{
    private static readonly Vector2 Middle = new(0.5f, 0.5f);

    private Vector2 _anchorMin = Middle, _anchorMax = Middle, _pivot = Middle, _anchoredPosition;
    private Vector2? _naturalSize;
    private float _depth;
    private Rect _rect;
    private bool _isMirrored;
    private Canvas? _rootCanvas;
    private bool _knowsRootCanvas;

    /// <summary>The corner points, as fractions of the parent's size, that the rectangle's own corners keep their distance to.</summary>
    public Vector2 AnchorMin
    {
        get => _anchorMin;
        set => Change(ref _anchorMin, value);
    }

    public Vector2 AnchorMax
    {
        get => _anchorMax;
        set => Change(ref _anchorMax, value);
    }

    /// <summary>The point, as a fraction of its own size, that it is placed, turned and scaled by.</summary>
    public Vector2 Pivot
    {
        get => _pivot;
        set => Change(ref _pivot, value);
    }

    /// <summary>From the anchors to the pivot.</summary>
    public Vector2 AnchoredPosition
    {
        get => _anchoredPosition;
        set => Change(ref _anchoredPosition, value);
    }

    /// <summary>
    /// The size itself where the anchors meet; else how much larger it is than the space between them. As long as it is
    /// not set, a widget takes its natural size.
    /// </summary>
    [NotInScenes]
    public Vector2 SizeDelta
    {
        get => _sizeDelta
            ?? new Vector2(_anchorMin.X == _anchorMax.X ? NaturalSize.X : 0, _anchorMin.Y == _anchorMax.Y ? NaturalSize.Y : 0);
        set => _sizeDelta = value;
    }

    /// <summary>What scene documents set and copies keep: a copy of a widget in its natural size still follows its text.</summary>
    [InScenes]
    private Vector2? _sizeDelta
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            MarkMoved();
        }
    }

    /// <summary>Sets anchors and pivot together, and starts without offsets.</summary>
    public Place Place
    {
        get => PlaceRules.Find(_anchorMin, _anchorMax, _pivot);
        set
        {
            if (value == Place.Free || value == Place) return;
            (AnchorMin, AnchorMax, Pivot) = PlaceRules.Of(value);
            AnchoredPosition = default;
            // Along a side the size is the parent's; across it stays.
            if (_sizeDelta is { } size) SizeDelta = size * (Vector2.One - (AnchorMax - AnchorMin));
        }
    }

    /// <summary>From the lower left anchor to the rectangle's lower left corner.</summary>
    [NotInScenes]
    public Vector2 OffsetMin
    {
        get => _anchoredPosition - SizeDelta * _pivot;
        set
        {
            var change = value - OffsetMin;
            SizeDelta -= change;
            AnchoredPosition += change * (Vector2.One - _pivot);
        }
    }

    /// <summary>From the upper right anchor to the rectangle's upper right corner.</summary>
    [NotInScenes]
    public Vector2 OffsetMax
    {
        get => _anchoredPosition + SizeDelta * (Vector2.One - _pivot);
        set
        {
            var change = value - OffsetMax;
            SizeDelta += change;
            AnchoredPosition += change * _pivot;
        }
    }

    /// <summary>False keeps the place when the canvas is laid out from right to left.</summary>
    public bool Mirrors { get; set { field = value; MarkMoved(); } } = true;

    /// <summary>For what runs from left to right in every language, such as the time of a film: nothing below it is turned round.</summary>
    public bool LeftToRight { get; set { field = value; MarkMoved(); } }

    /// <summary>In its own space, so (0, 0) is the pivot.</summary>
    [NotInScenes]
    public Rect Rect
    {
        get { Refresh(); return _rect; }
    }

    [NotInScenes]
    public Vector2 Size
    {
        get => Rect.Size;
        set => SizeDelta += value - Size;
    }

    [NotInScenes]
    public override Vector3 LocalPosition
    {
        get { Refresh(); return base.LocalPosition; }
        set
        {
            _depth = value.Z;
            var moved = new Vector2(value.X, value.Y) - Reference();
            Change(ref _anchoredPosition, IsMirroredByParent ? moved with { X = -moved.X } : moved);
            MarkMoved();
        }
    }

    /// <summary>True below a canvas that is laid out from right to left, unless something between asks for the opposite.</summary>
    [NotInScenes]
    public bool IsMirrored
    {
        get { Refresh(); return _isMirrored; }
    }

    /// <summary>A point of the screen as a point of this rectangle's space; a canvas in the world needs its camera for it.</summary>
    public Vector2 FromScreen(Vector2 screenPoint) =>
        RootCanvas is { } canvas && canvas.Locate(this, screenPoint) is { } point ? point : default;

    /// <summary>Where a pointer has to go to meet its middle; null while it cannot be seen.</summary>
    [NotInScenes]
    public Vector2? ScreenPoint
    {
        get
        {
            if (!SceneObject.Active || IsHidden || RootCanvas is not { } canvas) return null;
            LayOutNow(); // Without a window nothing else may have asked for it.
            return canvas.ToScreen(ToWorldPoint(new Vector3(Rect.Center, 0)));
        }
    }

    /// <summary>Works out waiting lists and grids in and below this rectangle now instead of later in the frame.</summary>
    public void LayOutNow() => InterfaceLoop.Of(SceneObject.World).LayOut();

    internal bool HasOwnSize => _sizeDelta != null;

    /// <summary>
    /// The area that a list or grid gave to this rectangle, in place of its anchors. Counted from the corner of the parent
    /// where reading begins, downwards.
    /// </summary>
    internal Rect? Given
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            MarkMoved();
        }
    }

    /// <summary>
    /// The size that it takes as long as nobody chose one: what its widgets need, or what its list was fitted to. Worked out
    /// when first asked for, so that a server without a screen never measures a text.
    /// </summary>
    internal Vector2 NaturalSize
    {
        get => _naturalSize ??= Graphic.NeededOn(SceneObject, float.PositiveInfinity) ?? new Vector2(100, 100);
        set
        {
            if (_naturalSize == value) return;
            _naturalSize = value;
            MarkMoved();
        }
    }

    internal void ForgetNaturalSize()
    {
        if (_naturalSize == null) return;
        _naturalSize = null;
        if (!HasOwnSize) MarkMoved();
    }

    /// <summary>The topmost canvas above: the one whose picture this is drawn into.</summary>
    internal Canvas? RootCanvas
    {
        get
        {
            if (_knowsRootCanvas) return _rootCanvas;
            _knowsRootCanvas = true;
            return _rootCanvas = (Parent as RectTransform)?.RootCanvas ?? SceneObject.Find<Canvas>();
        }
    }

    internal void ForgetRootCanvas()
    {
        if (!_knowsRootCanvas) return;
        _knowsRootCanvas = false;
        _rootCanvas = null;
        foreach (var child in Children) (child as RectTransform)?.ForgetRootCanvas();
    }

    protected internal override Transform NewChildTransform() => new RectTransform();

    protected override void OnMoved() => RootCanvas?.MarkLayoutChanged();

    protected override void OnParentChanged()
    {
        Given = null;
        RootCanvas?.MarkLayoutChanged();
        ForgetRootCanvas();
        RootCanvas?.MarkLayoutChanged();
    }

    protected override void OnChildrenChanged()
    {
        RootCanvas?.MarkLayoutChanged();
        SceneObject.Find<LayoutGroup>()?.MarkLayoutChanged();
    }

    protected override void BeforeRefresh()
    {
        var parent = Parent as RectTransform;
        var mirrored = IsMirroredByParent;
        _isMirrored = !LeftToRight && (parent != null ? parent.IsMirrored : RootCanvas is { RightToLeft: true });
        var pivot = mirrored ? _pivot with { X = 1 - _pivot.X } : _pivot;
        Vector2 size, place;
        if (Given is { } given && parent != null)
        {
            var room = parent.Rect;
            size = given.Size;
            place = new Vector2(mirrored ? room.XMax - given.XMax : room.X + given.X, room.YMax - given.YMax) + pivot * size;
        }
        else
        {
            size = SizeDelta;
            if (parent != null) size += (_anchorMax - _anchorMin) * parent.Rect.Size;
            place = Reference() + (mirrored ? _anchoredPosition with { X = -_anchoredPosition.X } : _anchoredPosition);
        }
        _rect = new Rect(-pivot.X * size.X, -pivot.Y * size.Y, size.X, size.Y);
        SetLocalQuietly(new Vector3(place, _depth));
    }

    /// <summary>By a canvas above that is switched off.</summary>
    private bool IsHidden => SceneObject.Find<Canvas>() is { Enabled: false } || Parent is RectTransform { IsHidden: true };

    private bool IsMirroredByParent => Mirrors && Parent is RectTransform { IsMirrored: true };

    /// <summary>The point in the parent's space that the anchored position counts from.</summary>
    private Vector2 Reference()
    {
        if (Parent is not RectTransform parent) return default;
        var fraction = _anchorMin + (_anchorMax - _anchorMin) * _pivot;
        if (IsMirroredByParent) fraction.X = 1 - fraction.X;
        return parent.Rect.Position + fraction * parent.Rect.Size;
    }

    private void Change(ref Vector2 field, Vector2 value)
    {
        if (field == value) return;
        field = value;
        MarkMoved();
    }
}

public static class PlaceRules
{
    public static (Vector2 Min, Vector2 Max, Vector2 Pivot) Of(Place place) => place switch
    {
        Place.Fill => (new(0, 0), new(1, 1), new(0.5f, 0.5f)),
        Place.AlongTop => (new(0, 1), new(1, 1), new(0.5f, 1)),
        Place.AlongBottom => (new(0, 0), new(1, 0), new(0.5f, 0)),
        Place.AlongLeft => (new(0, 0), new(0, 1), new(0, 0.5f)),
        Place.AlongRight => (new(1, 0), new(1, 1), new(1, 0.5f)),
        Place.TopLeft => At(0, 1),
        Place.Top => At(0.5f, 1),
        Place.TopRight => At(1, 1),
        Place.Left => At(0, 0.5f),
        Place.Right => At(1, 0.5f),
        Place.BottomLeft => At(0, 0),
        Place.Bottom => At(0.5f, 0),
        Place.BottomRight => At(1, 0),
        _ => At(0.5f, 0.5f),
    };

    public static Place Find(Vector2 min, Vector2 max, Vector2 pivot)
    {
        for (var place = Place.Fill; place <= Place.AlongRight; place++)
            if (Of(place) == (min, max, pivot)) return place;
        return Place.Free;
    }

    private static (Vector2, Vector2, Vector2) At(float x, float y) => (new(x, y), new(x, y), new(x, y));
}
