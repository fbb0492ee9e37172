/*
 * Picks the control that Tab or an arrow key moves the focus to, while EventSystem does the
 * moving. Next and Towards both draw their candidates from Reachable, which gathers them anew at
 * each call, so no list can go stale between key presses. A null answer leaves the focus where it
 * is.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Finds the control that the keyboard focus moves to.</summary>
internal static class Navigation
{
    public static Vector2? Direction(Key key) => key switch
    {
        Key.Left => new(-1, 0),
        Key.Right => new(1, 0),
        Key.Up => new(0, 1),
        Key.Down => new(0, -1),
        _ => null,
    };

    /// <summary>In the order of the scene, around in a circle, on the canvas that has the focus or the uppermost one.</summary>
    public static Control? Next(SceneObject? from, bool backwards)
    {
        var controls = Reachable(from);
        if (controls.Count == 0) return null;
        var place = controls.FindIndex(control => control.SceneObject == from);
        if (place < 0) return backwards ? controls[^1] : controls[0];
        // Adding Count - 1 steps back without a negative remainder: of 4 controls, place 0 gives 3
        // % 4 = 3, the last.
        return controls[(place + (backwards ? controls.Count - 1 : 1)) % controls.Count];
    }

    /// <summary>The nearest one in a direction; what lies straight ahead counts as nearer than what lies aside.</summary>
    public static Control? Towards(Control from, Vector2 way)
    {
        var start = Center(from);
        Control? best = null;
        var least = float.PositiveInfinity;
        foreach (var control in Reachable(from.SceneObject))
        {
            var path = Center(control) - start;
            var ahead = Vector2.Dot(path, way);
            // The way has length 1, so this is a distance; whatever lies behind or level drops
            // out.
            if (control == from || ahead < 1) continue;
            var aside = (path - way * ahead).Length();
            // 100 ahead and 20 aside costs 160 and loses to 150 straight ahead. On a tie the
            // earlier one stays.
            if (ahead + aside * 3 is var cost && cost < least) (best, least) = (control, cost);
        }
        return best;
    }

    private static List<Control> Reachable(SceneObject? from)
    {
        var canvas = (from?.Transform as RectTransform)?.RootCanvas;
        if (canvas is not { IsShown: true })
        {
            var overlays = new List<Canvas>();
            Canvas.AddOverlays(World.Current, overlays);
            // Searched from the end, as for pointers, passing over canvases where no control could
            // take the focus.
            canvas = overlays.FindLast(overlay => overlay.SceneObject.FindAllInChildren<Control>().Exists(Takes));
        }
        return canvas?.SceneObject.FindAllInChildren<Control>().FindAll(Takes) ?? [];
    }

    private static bool Takes(Control control) =>
        control.IsActive && control.IsInteractable && control.TakesFocus
        && control.Canvas is { } canvas && !canvas.IsCovered(control);

    private static Vector2 Center(Control control)
    {
        var place = control.Rect.ToWorldPoint(new Vector3(control.Rect.Rect.Center, 0));
        // A canvas in the world may be turned, so its own axes decide what is up or left.
        return control.Canvas is { Mode: CanvasMode.World } canvas ? Flat(canvas.Transform.ToLocalPoint(place)) : Flat(place);
    }

    private static Vector2 Flat(Vector3 point) => new(point.X, point.Y);
}
