using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Fills its parent with an enlarged layout. In a window that is too narrow or too flat for that, it enlarges less,
/// so that nothing is cut off.
/// </summary>
public sealed class ShrinksToFit : Behaviour
{
    public float usualScale = 1;

    /// <summary>What the layout needs, in its own units.</summary>
    public Vector2 leastSize = Vector2.One;

    protected override void Tick()
    {
        if (Transform is not RectTransform { Parent: RectTransform parent } rect) return;
        var room = parent.Size / leastSize;
        var scale = Math.Min(usualScale, Math.Min(room.X, room.Y));
        if (scale <= 0 || scale == rect.LocalScale.X) return;
        var (middle, reach) = (new Vector2(0.5f), new Vector2(0.5f / scale));
        (rect.AnchorMin, rect.AnchorMax, rect.LocalScale) = (middle - reach, middle + reach, new Vector3(scale));
    }
}
