using System.Numerics;

namespace Kovra.Engine;

/// <summary>Something that is drawn in the rectangle of its object. It needs a canvas above it to be seen.</summary>
[Requires(typeof(RectTransform)), KindFamily(KindFamily.Interface)]
public abstract class Graphic : Behaviour
{
    /// <summary>False lets pointers reach what lies behind.</summary>
    public bool TakesPointers { get; set; } = true;

    [NotInScenes] public RectTransform Rect => (RectTransform)Transform;

    /// <summary>The picture that it is drawn into.</summary>
    [NotInScenes] public Canvas? Canvas => Rect.RootCanvas;

    protected internal abstract void Draw(Painter painter);

    /// <summary>How far it draws beyond its rectangle, for shadows and outlines.</summary>
    protected internal virtual float Overflow => 0;

    /// <summary>The size that it needs when it may be as wide as this; null when any will do.</summary>
    protected internal virtual Vector2? NeededSize(float width) => null;

    /// <summary>Whether it lies under a point of its own space. Round shapes can say no in their corners.</summary>
    protected internal virtual bool Contains(Vector2 point) => Rect.Rect.Contains(point);

    /// <summary>Call after a change of look.</summary>
    protected void MarkChanged()
    {
        if (SceneObject is null || !IsActive) return;
        Canvas?.MarkDrawingChanged(this);
    }

    /// <summary>Call after a change that needs more or less room.</summary>
    protected void MarkSizeChanged()
    {
        MarkChanged();
        if (SceneObject is null) return;
        Rect.ForgetNaturalSize();
        LayoutGroup.Above(Transform)?.MarkLayoutChanged();
    }

    /// <summary>Changes a field that is seen, and only then draws again.</summary>
    protected void Show<T>(ref T field, T value)
    {
        if (Exchange(ref field, value)) MarkChanged();
    }

    /// <summary>The same for a field on which the room that it needs depends.</summary>
    protected void ShowAndResize<T>(ref T field, T value)
    {
        if (Exchange(ref field, value)) MarkSizeChanged();
    }

    /// <summary>Answers whether the field held something else.</summary>
    protected static bool Exchange<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return false;
        field = value;
        return true;
    }

    /// <summary>Starts calls of <see cref="AdvanceMotion"/>, one in each frame.</summary>
    protected void BeginMotion()
    {
        if (SceneObject is not null && IsActive) InterfaceLoop.Of(SceneObject.World).Move(this);
    }

    /// <summary>Answers whether it goes on.</summary>
    protected internal virtual bool AdvanceMotion(float seconds) => false;

    protected override void OnCreated() => Rect.ForgetNaturalSize();

    protected override void OnEnabled()
    {
        Canvas?.MarkLayoutChanged();
        LayoutGroup.Above(Transform)?.MarkLayoutChanged();
    }

    protected override void OnDisabled()
    {
        Canvas?.MarkLayoutChanged();
        LayoutGroup.Above(Transform)?.MarkLayoutChanged();
    }

    internal int ListSlot = -1;

    /// <summary>The room for everything on an object; null when any will do.</summary>
    internal static Vector2? NeededOn(SceneObject thing, float width)
    {
        Vector2? largest = null;
        foreach (var component in thing.ComponentList)
            if (component is Graphic { Enabled: true } graphic && graphic.NeededSize(width) is { } size)
                largest = Vector2.Max(largest ?? default, size);
        return largest;
    }
}
