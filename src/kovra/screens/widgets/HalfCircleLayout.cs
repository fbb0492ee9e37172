/*
 * Places the items once at start, so whoever changes the list, radius or angles later must call
 * ArrangeItems again.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Spreads things over an arc. Angles are degrees, counted from the right over the top.</summary>
public sealed class HalfCircleLayout : Behaviour
{
    public List<RectTransform> items = [];
    public float radius = 300;
    public float startAngle, endAngle = 180;
    public bool faceCenter = true;

    public void ArrangeItems()
    {
        foreach (var (index, item) in items.Index())
        {
            // Three items from 0 to 180 get 0, 90 and 180; a lone one gets the middle, since 0 /
            // 0f is NaN.
            var angle = float.Lerp(startAngle, endAngle, items.Count == 1 ? 0.5f : index / (items.Count - 1f));
            var (sin, cos) = MathF.SinCos(float.DegreesToRadians(angle));
            item.AnchoredPosition = radius * new Vector2(cos, sin);
            // An item at the top, at 90, is turned by 180.
            if (faceCenter) item.LocalAngles = new Vector3(0, 0, angle + 90);
        }
    }

    protected override void OnStarted() => ArrangeItems();
}
