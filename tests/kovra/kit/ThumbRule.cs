/*
 * Finds controls that a thumb would miss, by turning each one's rectangle into screen pixels.
 * Offenders looks only at the current world, so enter the phone's world first; an empty list means
 * that all controls pass.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public static class ThumbRule
{
    /// <summary>The shown controls of the current world that are smaller than a thumb on a phone's screen, or stick out sideways.</summary>
    public static List<string> Offenders()
    {
        var offenders = new List<string>();
        foreach (var control in Search.All<Control>().Where(control => control is not ScrollBar))
        {
            if (control.SceneObject.FindInParents<HeadsetKeyboard>() != null) continue;
            var area = AreaOnScreen(control.Rect);
            // The shorter side counts, with half a pixel of tolerance. Height on the screen is not
            // checked, so a control above or below it is no offender for that.
            if (Math.Min(area.Width, area.Height) < Theme.ControlHeight - 0.5f || area.X < 0 || area.XMax > Screen.Current.Width)
                offenders.Add($"{control}: {area}");
        }
        return offenders;
    }

    public static Rect AreaOnScreen(RectTransform rect)
    {
        var canvas = rect.SceneObject.FindInParents<Canvas>()!.Root;
        // Without this, the corners could come from a layout that is out of date.
        canvas.LayOutNow();
        var low = ToScreen(rect.Rect.Position);
        var high = ToScreen(rect.Rect.Position + rect.Rect.Size);
        return new Rect(low.X, low.Y, high.X - low.X, high.Y - low.Y);

        Vector3 ToScreen(Vector2 corner)
        {
            var point = rect.ToWorldPoint(new Vector3(corner, 0));
            return canvas.Mode == CanvasMode.World ? Camera.Main!.ToScreen(point) : point;
        }
    }
}
