using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Places the children of its object by a rule. Their own anchors and sizes are kept and count again elsewhere.
/// </summary>
[OnlyOne, Requires(typeof(RectTransform))]
public abstract class LayoutGroup : Behaviour
{
    private Vector2 _arrangedFor;
    private bool _changed = true;

    /// <summary>Left, bottom, right and top.</summary>
    public Vector4 Padding { get; set { field = value; MarkLayoutChanged(); } }
    public float Spacing { get; set { field = value; MarkLayoutChanged(); } } = Theme.Step;

    /// <summary>Makes its own rectangle as large as the children need.</summary>
    public bool FitsWidth { get; set { field = value; MarkLayoutChanged(); } }
    public bool FitsHeight { get; set { field = value; MarkLayoutChanged(); } }

    public void MarkLayoutChanged()
    {
        if (SceneObject is null) return;
        for (var group = this; group != null; group = Above(group.Transform)) group._changed = true;
        InterfaceLoop.Of(SceneObject.World).IsStale = true;
    }

    /// <summary>The group that places this object, if any.</summary>
    internal static LayoutGroup? Above(Transform transform) =>
        transform?.Parent?.SceneObject.Find<LayoutGroup>() is { Enabled: true } group ? group : null;

    internal bool WaitsForLayout => _changed || Rect.Rect.Size != _arrangedFor;

    protected RectTransform Rect => (RectTransform)Transform;

    protected Vector2 PaddingSize => new(Padding.X + Padding.Z, Padding.Y + Padding.W);

    /// <summary>What the children and the space around them take when they may be this wide.</summary>
    protected internal abstract Vector2 NeededSize(float width);

    /// <summary>Gives each child its area with <see cref="RectTransform.Given"/>, counted from the upper start corner.</summary>
    protected abstract void Arrange(Vector2 room);

    /// <summary>A group's size can depend on those inside it, so the outermost begins and takes care of all below.</summary>
    internal LayoutGroup Outermost()
    {
        var group = this;
        while (Above(group.Transform) is { } above) group = above;
        return group;
    }

    internal void ArrangeTree()
    {
        FitOwnSize();
        _arrangedFor = Rect.Rect.Size;
        _changed = false;
        Arrange(_arrangedFor);
        foreach (var child in Transform.Children)
            if (child.SceneObject.Active && child.SceneObject.Find<LayoutGroup>() is { IsActive: true } inner) inner.ArrangeTree();
    }

    protected override void OnEnabled()
    {
        InterfaceLoop.Of(SceneObject.World).Groups.Add(this);
        MarkLayoutChanged();
    }

    protected override void OnDisabled()
    {
        InterfaceLoop.Of(SceneObject.World).Groups.Remove(this);
        foreach (var child in Transform.Children)
            if (child is RectTransform rect) rect.Given = null;
        Above(Transform)?.MarkLayoutChanged();
    }

    /// <summary>The children that take part, in their order.</summary>
    protected IEnumerable<RectTransform> Members()
    {
        foreach (var child in Transform.Children)
            if (child is RectTransform { SceneObject.ActiveSelf: true } rect
                && rect.SceneObject.Find<LayoutSize>() is not { Ignored: true })
                yield return rect;
    }

    /// <summary>What one child needs when it may be this wide.</summary>
    protected static Vector2 Measure(RectTransform child, float width)
    {
        var wish = child.SceneObject.Find<LayoutSize>();
        if (wish != null) width = Math.Min(width, wish.Width >= 0 ? wish.Width : wish.MostWidth);
        var size = child.HasOwnSize ? child.SizeDelta : Natural(child, width);
        if (wish != null) size.X = Math.Min(size.X, wish.MostWidth);
        return new Vector2(wish is { Width: >= 0 } ? wish.Width : size.X, wish is { Height: >= 0 } ? wish.Height : size.Y);
    }

    /// <summary>How high one child is when it is given this width, whatever it wished for.</summary>
    protected static float HeightAt(RectTransform child, float width) =>
        child.SceneObject.Find<LayoutSize>() is { Height: >= 0 } wish
            ? wish.Height
            : (child.HasOwnSize ? child.SizeDelta : Natural(child, width)).Y;

    private static Vector2 Natural(RectTransform child, float width)
    {
        if (child.SceneObject.Find<LayoutGroup>() is { Enabled: true } group) return group.NeededSize(width);
        return Graphic.NeededOn(child.SceneObject, width) ?? child.SizeDelta;
    }

    private void FitOwnSize()
    {
        if (!FitsWidth && !FitsHeight || Rect.Given != null) return;
        var size = Rect.Rect.Size;
        var needed = NeededSize(FitsWidth ? float.PositiveInfinity : size.X);
        var fitting = new Vector2(FitsWidth ? needed.X : size.X, FitsHeight ? needed.Y : size.Y);
        if (Rect.HasOwnSize) Rect.Size = fitting;
        else Rect.NaturalSize = fitting;
    }
}

/// <summary>What an object asks of the list or grid that it stands in.</summary>
[OnlyOne, Requires(typeof(RectTransform)), OpenToPacks]
public sealed class LayoutSize : Behaviour
{
    /// <summary>Below 0 leaves it to the widget.</summary>
    public float Width { get; set { field = value; Tell(); } } = -1;
    public float Height { get; set { field = value; Tell(); } } = -1;

    /// <summary>A widget that would need more gets no more than this.</summary>
    public float MostWidth { get; set { field = value; Tell(); } } = float.MaxValue;

    /// <summary>Its share of the room that a list has left, or lacks.</summary>
    public float Grow { get; set { field = Math.Max(0, value); Tell(); } }

    /// <summary>Keeps its own place.</summary>
    public bool Ignored { get; set { field = value; Tell(); } }

    protected override void OnCreated() => Tell();

    private void Tell()
    {
        if (SceneObject is null) return;
        if (Ignored && Transform is RectTransform rect) rect.Given = null;
        LayoutGroup.Above(Transform)?.MarkLayoutChanged();
    }
}
