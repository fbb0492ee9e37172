using System.Numerics;

namespace Kovra.Engine;

public enum ListDirection { Vertical, Horizontal }
public enum CrossAlign { Stretch, Start, Center, End }

/// <summary>One child after the other, downwards or along the reading direction.</summary>
[OpenToPacks]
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
        var children = Members().ToList();
        var sizes = children.ConvertAll(child => Measure(child, width - PaddingSize.X));
        var along = Length(sizes);
        if (!IsVertical) Share(children, sizes, width - PaddingSize.X);
        var across = sizes.Count == 0 ? 0 : sizes.Max(size => IsVertical ? size.X : size.Y);
        return (IsVertical ? new Vector2(across, along) : new Vector2(along, across)) + PaddingSize;
    }

    protected override void Arrange(Vector2 room)
    {
        var inner = Vector2.Max(default, room - PaddingSize);
        var children = Members().ToList();
        var sizes = children.ConvertAll(child => Measure(child, inner.X));
        var free = Share(children, sizes, IsVertical ? inner.Y : inner.X);

        var place = (IsVertical ? Padding.W : Padding.X) + Math.Max(0, free) * Gather;
        for (var i = 0; i < children.Count; i++)
        {
            var along = IsVertical ? sizes[i].Y : sizes[i].X;
            var (start, across) = Cross(IsVertical ? sizes[i].X : sizes[i].Y, IsVertical ? inner.X : inner.Y);
            children[i].Given = IsVertical
                ? new Rect(Padding.X + start, place, across, along)
                : new Rect(place, Padding.W + start, along, across);
            place += along + Spacing;
        }
    }

    private float Length(List<Vector2> sizes) => sizes.Sum(size => IsVertical ? size.Y : size.X) + Math.Max(0, sizes.Count - 1) * Spacing;

    /// <summary>Gives the room that is left, or lacks, to the children that grow. Answers with what nobody took.</summary>
    private float Share(List<RectTransform> children, List<Vector2> sizes, float length)
    {
        var free = length - Length(sizes);
        var shares = children.ConvertAll(child => child.SceneObject.Find<LayoutSize>()?.Grow ?? 0);
        var allShares = shares.Sum();
        if (allShares == 0) return free;
        for (var i = 0; i < children.Count; i++)
        {
            if (shares[i] == 0) continue;
            var along = Math.Max(0, (IsVertical ? sizes[i].Y : sizes[i].X) + free * shares[i] / allShares);
            // A text breaks into lines at the width that it gets, not at the one that it asked for.
            sizes[i] = IsVertical ? sizes[i] with { Y = along } : new Vector2(along, HeightAt(children[i], along));
        }
        return 0;
    }

    private (float Start, float Size) Cross(float wanted, float room) => Across switch
    {
        CrossAlign.Stretch => (0, room),
        CrossAlign.Start => (0, Math.Min(wanted, room)),
        CrossAlign.Center => ((room - Math.Min(wanted, room)) / 2, Math.Min(wanted, room)),
        _ => (room - Math.Min(wanted, room), Math.Min(wanted, room)),
    };
}
