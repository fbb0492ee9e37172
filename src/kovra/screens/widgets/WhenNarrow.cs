using System.Numerics;
using Kovra.Engine;

/// <summary>
/// How its object is laid out on an upright screen, such as a phone's. What is left out stays as it is. The
/// <see cref="ShrinksToFit"/> above it decides when.
/// </summary>
public sealed class WhenNarrow : Behaviour
{
    /// <summary>Is left out of the screen. Only for what no code shows and hides.</summary>
    public bool hidden;

    /// <summary>Of the <see cref="RectTransform"/>.</summary>
    public Place? place;
    public Vector2? anchorMin, anchorMax, pivot, sizeDelta, anchoredPosition;

    /// <summary>Of the list or grid.</summary>
    public Vector4? padding;
    public float? spacing;
    public ListDirection? direction;
    public CrossAlign? across;
    public int? columns;

    /// <summary>Of the <see cref="LayoutSize"/>.</summary>
    public float? width, height, grow;
    public bool? ignored;

    /// <summary>Of the <see cref="Label"/>.</summary>
    public float? textSize;
    public bool? wraps;

    private Action? _undo;

    public void Apply(bool isNarrow)
    {
        _undo?.Invoke();
        _undo = null;
        if (!isNarrow) return;
        if (hidden) Change(false, SceneObject.ActiveSelf, value => SceneObject.ActiveSelf = value);
        if (Transform is RectTransform rect) ChangeRect(rect);
        if (Find<LayoutGroup>() is { } group) ChangeGroup(group);
        if (Find<LayoutSize>() is { } size)
        {
            Change(width, size.Width, value => size.Width = value);
            Change(height, size.Height, value => size.Height = value);
            Change(grow, size.Grow, value => size.Grow = value);
            Change(ignored, size.Ignored, value => size.Ignored = value);
        }
        if (Find<Label>() is { } label)
        {
            Change(textSize, label.Size, value => label.Size = value);
            Change(wraps, label.Wraps, value => label.Wraps = value);
        }
    }

    private void ChangeRect(RectTransform rect)
    {
        var rule = place is { } named ? PlaceRules.Of(named) : default((Vector2 Min, Vector2 Max, Vector2 Pivot)?);
        Change(sizeDelta, rect.SizeDelta, value => rect.SizeDelta = value);
        Change(anchoredPosition, rect.AnchoredPosition, value => rect.AnchoredPosition = value);
        Change(anchorMin ?? rule?.Min, rect.AnchorMin, value => rect.AnchorMin = value);
        Change(anchorMax ?? rule?.Max, rect.AnchorMax, value => rect.AnchorMax = value);
        Change(pivot ?? rule?.Pivot, rect.Pivot, value => rect.Pivot = value);
    }

    private void ChangeGroup(LayoutGroup group)
    {
        Change(padding, group.Padding, value => group.Padding = value);
        Change(spacing, group.Spacing, value => group.Spacing = value);
        if (group is GridLayout grid) Change(columns, grid.Columns, value => grid.Columns = value);
        if (group is not ListLayout list) return;
        Change(direction, list.Direction, value => list.Direction = value);
        Change(across, list.Across, value => list.Across = value);
    }

    private void Change<T>(T? narrow, T usual, Action<T> set) where T : struct
    {
        if (narrow is not { } value) return;
        set(value);
        _undo += () => set(usual);
    }
}
