using System.Numerics;

namespace Kovra.Engine;

/// <summary>Keeps what is below a mask inside its rectangle.</summary>
internal sealed record Clip(Clip? Outer, Matrix3x2 ToPixels, Rect Rect, float Corners)
{
    public PixelArea Bounds { get; } = Pixels.Around(Rect, ToPixels).Common(Outer?.Bounds);

    public bool Contains(Vector2 pixel)
    {
        for (var clip = this; clip != null; clip = clip.Outer)
            if (!Matrix3x2.Invert(clip.ToPixels, out var back) || !clip.Rect.Contains(Vector2.Transform(pixel, back))) return false;
        return true;
    }
}

/// <summary>One graphic and where it was put.</summary>
internal readonly record struct DisplayItem(
    Graphic Graphic, Matrix3x2 ToPixels, Rect Rect, float Opacity, Clip? Clip, int Layer, bool TakesPointers)
{
    /// <summary>A widget that stays in its place still looks different when reading runs the other way.</summary>
    public bool IsMirrored { get; } = Graphic.Rect.IsMirrored;

    public PixelArea Bounds { get; } = Pixels.Around(Rect.Grown(Graphic.Overflow), ToPixels).Common(Clip?.Bounds);

    /// <summary>Whether a pointer at this pixel would reach it, were nothing above.</summary>
    public bool Takes(Vector2 pixel) =>
        TakesPointers && Graphic.TakesPointers && Clip?.Contains(pixel) != false
        && Matrix3x2.Invert(ToPixels, out var back) && Graphic.Contains(Vector2.Transform(pixel, back));
}

/// <summary>
/// Everything on a canvas, flat and in drawing order, with the areas that have to be drawn again. After a change of
/// layout it compares old and new, so that a moved widget costs its two places and not the whole picture.
/// </summary>
internal sealed class DisplayList
{
    private const int MostAreas = 8, MostOnStack = 1024;

    private readonly List<PixelArea> _changed = [];
    private List<DisplayItem> _items = [];
    private List<DisplayItem> _before = [];
    private bool _hasLayers;

    public IReadOnlyList<DisplayItem> Items => _items;

    public void Rebuild(Canvas canvas, float pixelScale)
    {
        (_items, _before) = (_before, _items);
        _items.Clear();
        _hasLayers = false;
        if (canvas.IsActive && Matrix4x4.Invert(canvas.Transform.ToWorld, out _))
        {
            var sheet = canvas.Rect.Rect;
            var toPixels = new Matrix3x2(pixelScale, 0, 0, -pixelScale, -sheet.X * pixelScale, sheet.YMax * pixelScale);
            Visit(canvas.Rect, Matrix4x4.Identity, new Surroundings(toPixels, 1, null, 0, true));
            if (_hasLayers) _items = [.. _items.OrderBy(item => item.Layer)];
        }
        Compare();
    }

    public void MarkDrawingChanged(Graphic graphic)
    {
        var slot = graphic.ListSlot;
        if (slot < 0 || slot >= _items.Count || _items[slot].Graphic != graphic) return;
        var former = _items[slot];
        AddChanged(former.Bounds);
        // A longer text or a wider shadow can reach further out than before.
        _items[slot] = new DisplayItem(
            graphic, former.ToPixels, former.Rect, former.Opacity, former.Clip, former.Layer, former.TakesPointers);
        AddChanged(_items[slot].Bounds);
    }

    public Graphic? GraphicAt(Vector2 pixel)
    {
        for (var i = _items.Count - 1; i >= 0; i--)
            if (_items[i].Takes(pixel)) return _items[i].Graphic;
        return null;
    }

    public bool IsCovered(Graphic graphic)
    {
        var slot = graphic.ListSlot;
        if (slot < 0 || slot >= _items.Count || _items[slot].Graphic != graphic) return true;
        var own = _items[slot];
        var middle = Vector2.Transform(own.Rect.Center, own.ToPixels);
        // Scrolled out of sight is no obstacle for the keyboard; the focus brings it back.
        if (own.Clip is { } clip && !clip.Contains(middle)) return false;
        for (var i = slot + 1; i < _items.Count; i++)
            if (_items[i].Takes(middle) && !_items[i].Graphic.Transform.IsBelow(graphic.Transform)) return true;
        return false;
    }

    /// <summary>Hands over the areas that are out of date, and forgets them.</summary>
    public void TakeChanged(List<PixelArea> areas)
    {
        areas.AddRange(_changed);
        _changed.Clear();
    }

    private readonly record struct Surroundings(Matrix3x2 ToPixels, float Opacity, Clip? Clip, int Layer, bool TakesPointers);

    // Never by way of the world: its rounding would make all that is on a carried canvas look moved, and be drawn again.
    private static Matrix4x4 ToParent(RectTransform rect)
    {
        _ = rect.ToWorld; // Works out its place, and lets it tell of its next move.
        var turned = Matrix4x4.CreateScale(rect.LocalScale) * Matrix4x4.CreateFromQuaternion(rect.LocalRotation);
        return turned with { Translation = rect.LocalPosition };
    }

    private void Visit(RectTransform rect, Matrix4x4 placed, Surroundings around)
    {
        var components = rect.SceneObject.ComponentList;
        foreach (var component in components)
        {
            if (component is Canvas nested && nested != rect.RootCanvas)
            {
                if (!nested.Enabled) return;
                if (nested.Order != 0)
                {
                    _hasLayers = true;
                    around = around with { Layer = around.Layer + nested.Order };
                }
                if (!nested.TakesPointers) around = around with { TakesPointers = false };
            }
            else if (component is OpacityGroup { Enabled: true } group)
                around = around with
                {
                    Opacity = around.Opacity * group.Alpha,
                    TakesPointers = around.TakesPointers && group.BlocksPointers,
                };
        }

        var toPixels = new Matrix3x2(placed.M11, placed.M12, placed.M21, placed.M22, placed.M41, placed.M42) * around.ToPixels;
        var inside = around.Clip;
        foreach (var component in components)
            if (component is DropShadow { IsActive: true } shadow)
                _items.Add(new DisplayItem(shadow, toPixels, rect.Rect, around.Opacity, around.Clip, around.Layer, false));
        foreach (var component in components)
        {
            if (component is Graphic { IsActive: true } graphic and not DropShadow)
                _items.Add(new DisplayItem(graphic, toPixels, rect.Rect, around.Opacity, around.Clip, around.Layer, around.TakesPointers));
            if (component is IMask { IsActive: true } mask) inside = new Clip(inside, toPixels, rect.Rect, mask.Corners);
        }
        around = around with { Clip = inside };
        for (var i = 0; i < rect.Children.Count; i++)
            if (rect.Children[i] is RectTransform { SceneObject.ActiveSelf: true } below) Visit(below, ToParent(below) * placed, around);
    }

    private void Compare()
    {
        // Slots still tell places in the former list here.
        var furthest = -1;
        var kept = _before.Count <= MostOnStack ? stackalloc bool[_before.Count] : new bool[_before.Count];
        for (var i = 0; i < _items.Count; i++)
        {
            var item = _items[i];
            var former = item.Graphic.ListSlot;
            if (former >= 0 && former < _before.Count && _before[former].Graphic == item.Graphic)
            {
                kept[former] = true;
                if (_before[former] == item && former > furthest) furthest = former;
                else
                {
                    AddChanged(_before[former].Bounds);
                    AddChanged(item.Bounds);
                }
            }
            else AddChanged(item.Bounds);
            item.Graphic.ListSlot = i;
        }
        for (var i = 0; i < kept.Length; i++)
            if (!kept[i]) AddChanged(_before[i].Bounds);
    }

    private void AddChanged(PixelArea area)
    {
        if (area.IsEmpty) return;
        for (var i = _changed.Count - 1; i >= 0; i--)
        {
            if (!_changed[i].Touches(area)) continue;
            area = area.Including(_changed[i]);
            _changed.RemoveAt(i);
            i = _changed.Count;
        }
        if (_changed.Count >= MostAreas)
        {
            foreach (var other in _changed) area = area.Including(other);
            _changed.Clear();
        }
        _changed.Add(area);
    }
}

internal static class Pixels
{
    /// <summary>The whole pixels that a rectangle touches, and one more at each side for its smooth edge.</summary>
    public static PixelArea Around(Rect rect, Matrix3x2 toPixels)
    {
        var (min, max) = (new Vector2(float.MaxValue), new Vector2(float.MinValue));
        ReadOnlySpan<Vector2> corners = [rect.Position, new(rect.XMax, rect.Y), new(rect.X, rect.YMax), new(rect.XMax, rect.YMax)];
        foreach (var corner in corners)
        {
            var pixel = Vector2.Transform(corner, toPixels);
            (min, max) = (Vector2.Min(min, pixel), Vector2.Max(max, pixel));
        }
        // Far enough out for any picture, near enough to be whole numbers.
        min = Vector2.Clamp(min, new Vector2(-1e6f), new Vector2(1e6f));
        max = Vector2.Clamp(max, new Vector2(-1e6f), new Vector2(1e6f));
        var (left, top) = ((int)MathF.Floor(min.X) - 1, (int)MathF.Floor(min.Y) - 1);
        return new PixelArea(left, top, (int)MathF.Ceiling(max.X) + 1 - left, (int)MathF.Ceiling(max.Y) + 1 - top);
    }

    public static PixelArea Common(this PixelArea area, PixelArea? limit)
    {
        if (limit is not { } other) return area;
        var (left, top) = (Math.Max(area.Left, other.Left), Math.Max(area.Top, other.Top));
        var width = Math.Max(0, Math.Min(area.Right, other.Right) - left);
        var height = Math.Max(0, Math.Min(area.Bottom, other.Bottom) - top);
        return new PixelArea(left, top, width, height);
    }

    public static bool Touches(this PixelArea area, PixelArea other) =>
        area.Left < other.Right && other.Left < area.Right && area.Top < other.Bottom && other.Top < area.Bottom;

    public static Rect Grown(this Rect rect, float byOnEachSide) =>
        new(rect.X - byOnEachSide, rect.Y - byOnEachSide, rect.Width + 2 * byOnEachSide, rect.Height + 2 * byOnEachSide);

    /// <summary>The largest area of these proportions that fits in the middle.</summary>
    public static Rect Fitting(this Rect room, Vector2 proportions)
    {
        var size = proportions * Math.Min(room.Width / proportions.X, room.Height / proportions.Y);
        return new Rect(room.Center.X - size.X / 2, room.Center.Y - size.Y / 2, size.X, size.Y);
    }
}
