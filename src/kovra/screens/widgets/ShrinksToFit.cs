using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Fills its parent with an enlarged layout. In a window that is too narrow or too flat for that, it enlarges less,
/// so that nothing is cut off. In an upright window it changes to the layout that the <see cref="WhenNarrow"/> below it give.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class ShrinksToFit : Behaviour
{
    public float usualScale = 1;

    /// <summary>What the layout needs, in its own units.</summary>
    public Vector2 leastSize = Vector2.One;

    /// <summary>The same for the narrow layout.</summary>
    public Vector2 leastNarrowSize = Vector2.One;

    private bool _isNarrow;

    protected override void Tick()
    {
        if (Transform is not RectTransform { Parent: RectTransform parent } rect) return;
        if (parent.Size.X < parent.Size.Y != _isNarrow) ChangeLayout();
        var room = parent.Size / (_isNarrow ? leastNarrowSize : leastSize);
        var scale = Math.Min(_isNarrow ? float.MaxValue : usualScale, Math.Min(room.X, room.Y));
        if (scale <= 0 || scale == rect.LocalScale.X) return;
        var (middle, reach) = (new Vector2(0.5f), new Vector2(0.5f / scale));
        (rect.AnchorMin, rect.AnchorMax, rect.LocalScale) = (middle - reach, middle + reach, new Vector3(scale));
    }

    private void ChangeLayout()
    {
        _isNarrow = !_isNarrow;
        foreach (var part in SceneObject.FindAllInChildren<WhenNarrow>(alsoInactive: true)) part.Apply(_isNarrow);
    }
}
