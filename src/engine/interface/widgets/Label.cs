using System.Numerics;

namespace Kovra.Engine;

public enum VerticalAlign { Middle, Top, Bottom }

/// <summary>
/// A text. It reads in the direction of its first letter; <see cref="Text"/> always holds what was written, whatever the
/// order on the screen.
/// </summary>
[OpenToPacks]
public sealed class Label : Graphic
{
    private string _text = "";
    private TextStyle _style = new() { Tags = true, Ellipsis = true };
    private VerticalAlign _verticalAlign;
    private bool _fitsSize;
    private float _smallest = 10;
    private ShapedText? _shaped;
    private (Vector2 Room, bool IsMirrored) _shapedFor;

    public Label() => TakesPointers = false;

    public string Text { get => _text; set { if (Exchange(ref _text, value ?? "")) Reshape(); } }

    public float Size { get => _style.Size; set => Restyle(_style with { Size = Math.Clamp(value, 1, 500) }); }
    public Color Color { get => _style.Color; set => Restyle(_style with { Color = value }); }
    public bool Bold { get => _style.Bold; set => Restyle(_style with { Bold = value }); }
    public bool Italic { get => _style.Italic; set => Restyle(_style with { Italic = value }); }
    public TextAlign Align { get => _style.Align; set => Restyle(_style with { Align = value }); }
    public VerticalAlign VerticalAlign { get => _verticalAlign; set => Show(ref _verticalAlign, value); }
    public bool Wraps { get => _style.Wraps; set => Restyle(_style with { Wraps = value }); }

    /// <summary>Ends with three dots what has no room; else it runs over the edge.</summary>
    public bool Ellipsis { get => _style.Ellipsis; set => Restyle(_style with { Ellipsis = value }); }

    /// <summary>Reads tags such as &lt;b&gt; and &lt;color=#FFB35C&gt;. Switch it off for what users wrote.</summary>
    public bool Tags { get => _style.Tags; set => Restyle(_style with { Tags = value }); }
    public float LineHeight { get => _style.LineHeight; set => Restyle(_style with { LineHeight = value }); }

    /// <summary>Takes smaller letters, down to <see cref="SmallestSize"/>, until the text fits.</summary>
    public bool FitsSize { get => _fitsSize; set { _fitsSize = value; Reshape(); } }
    public float SmallestSize { get => _smallest; set { _smallest = Math.Max(1, value); Reshape(); } }

    /// <summary>The text as it is drawn: broken into lines and in reading order.</summary>
    [NotInScenes] public ShapedText Shaped => Shape(Rect.Rect.Size);

    // Marks above and below Persian letters reach out of their line.
    protected internal override float Overflow => _style.Size * 0.5f + TextBeyondRect();

    private float TextBeyondRect()
    {
        if (_style.Ellipsis || _text.Length == 0) return 0;
        var beyond = Shaped.Size - Rect.Rect.Size;
        return Math.Max(0, Math.Max(beyond.X, beyond.Y));
    }

    protected internal override Vector2? NeededSize(float width)
    {
        var size = new ShapedText(_text, _style with { Ellipsis = false, Align = TextAlign.Left }, width).Size;
        // Rounded up, or the last word would jump to a line of its own.
        return new Vector2(MathF.Ceiling(size.X) + 1, MathF.Ceiling(size.Y));
    }

    protected internal override void Draw(Painter painter)
    {
        if (_text.Length == 0) return;
        var area = Rect.Rect;
        var shaped = Shape(area.Size);
        var free = area.Height - shaped.Size.Y;
        var top = _verticalAlign switch
        {
            VerticalAlign.Top => area.YMax,
            VerticalAlign.Bottom => area.Y + shaped.Size.Y,
            _ => area.YMax - free / 2,
        };
        var left = area.X;
        if (!_style.Wraps && !_style.Ellipsis) left += (area.Width - shaped.Size.X) * Lean(shaped);
        painter.Draw(shaped, new Vector2(left, top));
    }

    private ShapedText Shape(Vector2 room)
    {
        if (_shaped != null && _shapedFor == (room, Rect.IsMirrored)) return _shaped;
        _shapedFor = (room, Rect.IsMirrored);
        // In an interface for Persian readers Latin names lean to the right as well.
        var style = _style.Align is TextAlign.Start or TextAlign.End && Rect.IsMirrored
            ? _style with { Align = _style.Align == TextAlign.Start ? TextAlign.Right : TextAlign.Left }
            : _style;
        _shaped = new ShapedText(_text, style, room.X, room.Y);
        if (!_fitsSize) return _shaped;
        var (most, least) = (_style.Size, Math.Min(_smallest, _style.Size));
        if (Fits(most)) return _shaped;
        while (most - least > 0.5f)
        {
            var middle = (most + least) / 2;
            if (Fits(middle)) least = middle;
            else most = middle;
        }
        return _shaped = new ShapedText(_text, style with { Size = least }, room.X, room.Y);

        bool Fits(float size)
        {
            var needed = new ShapedText(_text, _style with { Size = size, Ellipsis = false }, room.X).Size;
            return needed.X <= room.X && needed.Y <= room.Y;
        }
    }

    private float Lean(ShapedText shaped) => _style.Align switch
    {
        TextAlign.Center => 0.5f,
        TextAlign.Left => 0,
        TextAlign.Right => 1,
        TextAlign.Start => shaped.IsRightToLeft ? 1 : 0,
        _ => shaped.IsRightToLeft ? 0 : 1,
    };

    private void Restyle(TextStyle style)
    {
        if (Exchange(ref _style, style)) Reshape();
    }

    private void Reshape()
    {
        _shaped = null;
        MarkSizeChanged();
    }
}
