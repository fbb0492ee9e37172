using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// How the text of a field lies in its frame: on which side it begins, how far it is moved so that the caret stays in
/// view, and where its places are. Points are in the space of the field, where y grows upwards.
/// </summary>
internal sealed class FieldText
{
    private ShapedText _shaped = null!;
    private (string Text, TextStyle Style, float Width) _shapedFor;
    private Vector2 _moved, _corner;
    private bool _isEmpty;

    public bool IsRightToLeft => _shaped.IsRightToLeft;

    /// <param name="style">Wrapping makes it a field of several lines.</param>
    /// <param name="caret">The place to keep in view; null shows the beginning.</param>
    /// <param name="isMirrored">Where a text without letters begins: a number, or the dots of a password.</param>
    public void Lay(string text, TextStyle style, Rect frame, int? caret, bool isMirrored)
    {
        _isEmpty = text.Length == 0;
        // Lines with letters find their side by themselves.
        if (style.Wraps && ReadingDirection.Of(text) == Reading.Open) style = style with { Align = Side(text, style.Align, isMirrored) };
        // An empty text keeps the height of a line, for its caret.
        var wanted = (_isEmpty ? "\u200b" : text, style, style.Wraps ? frame.Width : float.PositiveInfinity);
        if (_shaped == null || _shapedFor != wanted) (_shaped, _shapedFor) = (new ShapedText(wanted.Item1, style, wanted.Item3), wanted);
        if (style.Wraps) LayLines(frame, caret);
        else LayLine(frame, style.Size, Side(text, style.Align, isMirrored), caret);
    }

    /// <summary>The side that a line leans on.</summary>
    public static TextAlign Side(string text, TextAlign align, bool isMirrored)
    {
        if (align is TextAlign.Center or TextAlign.Left or TextAlign.Right) return align;
        var beginsRight = ReadingDirection.Of(text) switch { Reading.Open => isMirrored, var reading => reading == Reading.RightToLeft };
        return beginsRight == (align == TextAlign.Start) ? TextAlign.Right : TextAlign.Left;
    }

    public void Draw(Painter painter, TextMarks? marks) => painter.Draw(_shaped, _corner, marks);

    /// <summary>The upright line before a character.</summary>
    public Rect CaretAt(int place)
    {
        var size = _shapedFor.Style.Size;
        var caret = _shaped.CaretAt(_isEmpty ? 0 : place);
        var middle = _isEmpty ? _shaped.FirstBaseline - size * 0.35f : (caret.Top + caret.Bottom) / 2;
        return new Rect(_corner.X + caret.X - 1, _corner.Y - middle - size * 0.65f, 2, size * 1.3f);
    }

    public int PlaceAt(Vector2 point) => _isEmpty ? 0 : _shaped.PlaceAt(point.X - _corner.X, _corner.Y - point.Y);

    /// <summary>The place above or below another one.</summary>
    public int PlaceInNextLine(int place, int way)
    {
        var (x, top, bottom) = _shaped.CaretAt(place);
        var y = way > 0 ? bottom + 1 : top - 1;
        return y < 0 ? 0 : y > _shaped.Size.Y ? int.MaxValue : _shaped.PlaceAt(x, y);
    }

    private void LayLine(Rect frame, float size, TextAlign side, int? caret)
    {
        var free = frame.Width - _shaped.Size.X;
        if (free >= 0) _moved.X = side switch { TextAlign.Left => 0, TextAlign.Center => free / 2, _ => free };
        else if (caret is not { } place) _moved.X = _shaped.IsRightToLeft ? free : 0;
        else if (_shaped.CaretAt(place).X is var x) _moved.X = Math.Clamp(Math.Clamp(_moved.X, -x, frame.Width - x), free, 0);
        _corner = new Vector2(frame.X + _moved.X, frame.Center.Y - size * 0.35f + _shaped.FirstBaseline);
    }

    private void LayLines(Rect frame, int? caret)
    {
        var hidden = Math.Max(0, _shaped.Size.Y - frame.Height);
        if (caret is { } place)
        {
            var (_, top, bottom) = _shaped.CaretAt(place);
            _moved.Y = Math.Clamp(_moved.Y, Math.Min(bottom - frame.Height, top), top);
        }
        _moved.Y = Math.Clamp(_moved.Y, 0, hidden);
        _corner = new Vector2(frame.X, frame.YMax + _moved.Y);
    }
}
