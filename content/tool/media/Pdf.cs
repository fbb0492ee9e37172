using Kovra.Engine;
using SkiaSharp;

namespace Kovra.ContentTool.Media;

/// <summary>A PDF file that is being written. Sizes are in points, from the upper left corner of a page.</summary>
internal sealed class Pdf(string file, string title, float width, float height) : IDisposable
{
    /// <summary>The library cannot bear a file on a full disk, and would end the program.</summary>
    private readonly MemoryStream _bytes = new();
    private SKDocument? _document;
    private SKCanvas? _page;

    public Brush BeginPage(string color)
    {
        _document ??= SKDocument.CreatePdf(_bytes, SKDocumentPdfMetadata.Default with { Title = title, Creator = "Kovra" });
        var brush = new Brush(_page = _document.BeginPage(width, height));
        brush.Box(0, 0, width, height, Brush.Plain(color));
        return brush;
    }

    /// <summary>The first line stands on y. Letters go in as outlines: a whole font would be most of the file.</summary>
    public void Write(string text, float x, float y, float size, string color, bool bold = false)
    {
        using var font = new SKFont(FindTypeface(bold), size) { LinearMetrics = true, Subpixel = true, Hinting = SKFontHinting.None };
        using var paint = new SKPaint { Color = SKColor.Parse(color) };
        foreach (var line in text.Split('\n'))
        {
            using var letters = font.GetTextPath(line, new SKPoint(x, y));
            _page!.DrawPath(letters, paint);
            y += size * 1.4f;
        }
    }

    public void Dispose()
    {
        _document?.Close();
        _document?.Dispose();
        File.WriteAllBytes(file, _bytes.ToArray());
    }

    private static SKTypeface FindTypeface(bool bold)
    {
        var style = bold ? SKFontStyle.Bold : SKFontStyle.Normal;
        return Theme.Fonts.Select(family => SKFontManager.Default.MatchFamily(family, style)).FirstOrDefault(HasLetters)
            ?? SKFontManager.Default.MatchCharacter("", style, [], 'a');
    }

    private static bool HasLetters(SKTypeface? typeface)
    {
        using var font = new SKFont(typeface);
        return typeface != null && font.ContainsGlyph('a');
    }
}
