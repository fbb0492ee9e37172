using System.Numerics;
using SkiaSharp;
using Topten.RichTextKit;

namespace Kovra.Engine;

/// <summary>The marks that a text field draws into its text. Places count characters of the string.</summary>
public readonly record struct TextMarks(int SelectionStart, int SelectionEnd, Color SelectionColor);

/// <summary>
/// Text broken into lines and glyphs, ready to be drawn any number of times. Persian letters are joined, and mixed
/// directions are put in reading order; the string itself stays as it was written.
/// </summary>
public sealed class ShapedText
{
    /// <summary>Characters. The time for mixed directions grows with their square, and a text may come from anybody.</summary>
    private const int LongestText = 5000;

    private static readonly TextPaintOptions Options = new()
    {
        Edging = SKFontEdging.Antialias,
        SubpixelPositioning = true,
        Hinting = SKFontHinting.None,
    };

    private readonly TextBlock _block = new() { FontMapper = Fonts.Shared };
    private readonly string _text;
    private readonly float _lineHeight;

    public ShapedText(string text, TextStyle style, float maxWidth = float.PositiveInfinity, float maxHeight = float.PositiveInfinity)
    {
        if (text.Length > LongestText) text = text.CutTo(LongestText) + "…";
        var pieces = style.Tags && text.Contains('<') ? Markup.Split(text, style) : null;
        _text = pieces == null ? text : string.Concat(pieces.Select(piece => piece.Text));
        IsRightToLeft = ReadingDirection.Of(_text) == Reading.RightToLeft;
        _lineHeight = style.LineHeight;

        var bounded = float.IsFinite(maxWidth);
        _block.MaxWidth = bounded && (style.Wraps || style.Ellipsis) ? Math.Max(0, maxWidth) : null;
        _block.MaxHeight = style.Ellipsis && float.IsFinite(maxHeight) ? Math.Max(0, maxHeight) : null;
        if (!style.Wraps) _block.MaxLines = 1;
        _block.EllipsisEnabled = style.Ellipsis;
        _block.BaseDirection = IsRightToLeft ? TextDirection.RTL : TextDirection.LTR;
        // Without a width there is no side to lean on; the caller places the whole text.
        _block.Alignment = _block.MaxWidth == null ? TextAlignment.Left : Alignment(style.Align);

        if (pieces == null)
            Add(style.Wraps ? _text : Flat(_text), new TextPiece("", style.Bold, style.Italic, false, false, style.Color, style.Size));
        else
            foreach (var piece in pieces) Add(style.Wraps ? piece.Text : Flat(piece.Text), piece);
        // A rectangle that is a hair too low still shows its first line.
        if (_block.MaxHeight != null && _block.LineCount == 0) (_block.MaxHeight, _block.MaxLines) = (null, 1);
        // Asking for the lines also lays them out, which the caret needs.
        foreach (var line in _block.Lines)
            if (!IsRightToLeft) RunOrder.Mend(line);
    }

    public bool IsRightToLeft { get; }
    public int Length => _text.Length;
    public Vector2 Size => new(_block.MeasuredWidth, _block.MeasuredHeight);
    public int LineCount => _block.LineCount;

    /// <summary>Something had no room, and three dots stand for it.</summary>
    // The library's own flag is set for every text that uses its last allowed line, also when all of it fits.
    public bool IsCut => _block.Lines is [.., var last] && last.Runs.Any(run => run.RunKind == FontRunKind.Ellipsis);

    /// <summary>From the top to the feet of the first line's letters.</summary>
    public float FirstBaseline => _block.Lines.Count > 0 ? _block.Lines[0].YCoord + _block.Lines[0].BaseLine : 0;

    /// <summary>The caret before a character of the string, from the upper left corner; y grows downwards.</summary>
    public (float X, float Top, float Bottom) CaretAt(int place)
    {
        if (_block.Length == 0) return (0, 0, _block.MeasuredHeight);
        var caret = _block.GetCaretInfo(new CaretPosition(ToCodePoint(place)));
        return (caret.CaretXCoord, caret.CaretRectangle.Top, caret.CaretRectangle.Bottom);
    }

    /// <summary>The place between characters that is nearest to a point, from the upper left corner; y grows downwards.</summary>
    public int PlaceAt(float x, float y) => _block.Length == 0 ? 0 : ToPlace(_block.HitTest(x, y).ClosestCodePointIndex);

    internal void Paint(SKCanvas canvas, SKPoint corner, TextMarks? marks)
    {
        Options.Selection = marks is { } mark && mark.SelectionStart != mark.SelectionEnd
            ? new TextRange(
                ToCodePoint(Math.Min(mark.SelectionStart, mark.SelectionEnd)),
                ToCodePoint(Math.Max(mark.SelectionStart, mark.SelectionEnd)))
            : null;
        if (marks is { } colored) Options.SelectionColor = colored.SelectionColor.ToSkia();
        _block.Paint(canvas, corner, Options);
    }

    /// <summary>Persian and Latin stretches go in apart, because their fonts ask for different heights.</summary>
    private void Add(string text, in TextPiece look)
    {
        var start = 0;
        var persian = false;
        for (var i = 0; i < text.Length; i++)
        {
            if (!char.IsLetter(text[i]) || ReadingDirection.IsRightToLeft(text[i]) == persian) continue;
            if (i > start) AddStretch(text[start..i], look, persian);
            (start, persian) = (i, !persian);
        }
        if (start < text.Length) AddStretch(text[start..], look, persian);
    }

    private void AddStretch(string text, in TextPiece look, bool persian) => _block.AddText(text, new Style
    {
        FontFamily = Theme.Fonts[0],
        FontSize = look.Size,
        FontWeight = look.Bold ? 700 : 400,
        FontItalic = look.Italic,
        Underline = look.Underlined ? UnderlineStyle.Solid : UnderlineStyle.None,
        StrikeThrough = look.Struck ? StrikeThroughStyle.Solid : StrikeThroughStyle.None,
        TextColor = look.Color.ToSkia(),
        LineHeight = _lineHeight * (persian ? Fonts.Shared.PersianLineHeight : 1),
    });

    private TextAlignment Alignment(TextAlign align) => align switch
    {
        TextAlign.Center => TextAlignment.Center,
        TextAlign.Left => TextAlignment.Left,
        TextAlign.Right => TextAlignment.Right,
        TextAlign.Start => IsRightToLeft ? TextAlignment.Right : TextAlignment.Left,
        _ => IsRightToLeft ? TextAlignment.Left : TextAlignment.Right,
    };

    private static string Flat(string text) => text.Contains('\n') ? text.ReplaceLineEndings(" ") : text;

    // The text library counts code points, strings count UTF-16 units.
    private int ToCodePoint(int place)
    {
        var count = 0;
        for (var i = 0; i < Math.Min(place, _text.Length); i++)
            if (!char.IsLowSurrogate(_text[i])) count++;
        return count;
    }

    private int ToPlace(int codePoint)
    {
        var place = 0;
        for (; codePoint > 0 && place < _text.Length; codePoint--) place += char.IsHighSurrogate(_text[place]) ? 2 : 1;
        return Math.Min(place, _text.Length);
    }
}
