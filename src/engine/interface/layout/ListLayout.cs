using System.Numerics;

namespace Kovra.Engine;

public enum ListDirection { Vertical, Horizontal }
public enum CrossAlign { Stretch, Start, Center, End }

/// <summary>One child after the other, downwards or along the reading direction.</summary>
public sealed class ListLayout : LayoutGroup
{
    public ListDirection Direction { get; set { field = value; MarkLayoutChanged(); } }

    /// <summary>Where children stand across the list.</summary>
    public CrossAlign Across { get; set { field = value; MarkLayoutChanged(); } }

    /// <summary>Where they gather when there is room left that none of them takes: 0 at the beginning, 1 at the end.</summary>
    public float Gather { get; set { field = Math.Clamp(value, 0, 1); MarkLayoutChanged(); } }

    private bool IsVertical => Direction == ListDirection.Vertical;

    protected internal override Vector2 NeededSize(float width)
    {
        var (along, across, count) = (0f, 0f, 0);
        foreach (var child in Members())
        {
            var size = Measure(child, width - PaddingSize.X);
            along += IsVertical ? size.Y : size.X;
            across = Math.Max(across, IsVertical ? size.X : size.Y);
            count++;
        }
        along += Math.Max(0, count - 1) * Spacing;
        return (IsVertical ? new Vector2(across, along) : new Vector2(along, across)) + PaddingSize;
    }

    protected override void Arrange(Vector2 room)
    {
        var inner = Vector2.Max(default, room - PaddingSize);
        var children = Members().ToList();
        var sizes = children.ConvertAll(child => Measure(child, inner.X));
        var length = IsVertical ? inner.Y : inner.X;
        var free = length - Math.Max(0, children.Count - 1) * Spacing - sizes.Sum(size => IsVertical ? size.Y : size.X);
        var shares = children.ConvertAll(child => child.SceneObject.Find<LayoutSize>()?.Grow ?? 0);
        var allShares = shares.Sum();

        var place = IsVertical ? Padding.W : Padding.X;
        if (allShares == 0) place += Math.Max(0, free) * Gather;
        for (var i = 0; i < children.Count; i++)
        {
            var along = Math.Max(0, (IsVertical ? sizes[i].Y : sizes[i].X) + (allShares > 0 ? free * shares[i] / allShares : 0));
            var (start, across) = Cross(IsVertical ? sizes[i].X : sizes[i].Y, IsVertical ? inner.X : inner.Y);
            children[i].Given = IsVertical
                ? new Rect(Padding.X + start, place, across, along)
                : new Rect(place, Padding.W + start, along, across);
            place += along + Spacing;
        }
    }

    private (float Start, float Size) Cross(float wanted, float room) => Across switch
    {
        CrossAlign.Stretch => (0, room),
        CrossAlign.Start => (0, Math.Min(wanted, room)),
        CrossAlign.Center => ((room - Math.Min(wanted, room)) / 2, Math.Min(wanted, room)),
        _ => (room - Math.Min(wanted, room), Math.Min(wanted, room)),
    };
}
