using SkiaSharp;

namespace Kovra.ContentTool;

/// <summary>The few strokes that flat pictures are made of. Colours are written "#RRGGBB" or "#RRGGBBAA".</summary>
internal sealed class Brush(SKCanvas canvas)
{
    /// <summary>Paints a picture file of the kind that its ending names.</summary>
    public static void Save(string file, int width, int height, Action<Brush> paint, int quality = 90)
    {
        using var bitmap = new SKBitmap(width, height);
        using var canvas = new SKCanvas(bitmap);
        canvas.Clear();
        paint(new Brush(canvas));
        var format = Path.GetExtension(file) switch
        {
            ".jpg" => SKEncodedImageFormat.Jpeg,
            ".webp" => SKEncodedImageFormat.Webp,
            _ => SKEncodedImageFormat.Png,
        };
        // The library cannot bear a file on a full disk, and would end the program.
        using var data = bitmap.Encode(format, quality);
        File.WriteAllBytes(file, data.Span);
    }

    public static SKShader Plain(string color) => SKShader.CreateColor(Parse(color));

    /// <summary>Colours in even steps from one height to another.</summary>
    public static SKShader Downwards(float from, float to, params string[] colors) =>
        SKShader.CreateLinearGradient(new SKPoint(0, from), new SKPoint(0, to), Array.ConvertAll(colors, Parse), SKShaderTileMode.Clamp);

    /// <summary>Draws with another origin and scale.</summary>
    public void At(float x, float y, float scale, Action draw, bool upsideDown = false)
    {
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(scale, upsideDown ? -scale : scale);
        draw();
        canvas.Restore();
    }

    /// <summary>Draws turned clockwise about a point, which becomes the origin.</summary>
    public void Turned(float x, float y, float degrees, Action draw) => At(x, y, 1, () =>
    {
        canvas.RotateDegrees(degrees);
        draw();
    });

    public void Blurred(float sideways, float upwards, Action draw)
    {
        using var blur = new SKPaint { ImageFilter = SKImageFilter.CreateBlur(sideways, upwards, SKShaderTileMode.Clamp) };
        canvas.SaveLayer(blur);
        draw();
        canvas.Restore();
    }

    public void Shape(FormattableString outline, SKShader ink)
    {
        using var path = SKPath.ParseSvgPathData(FormattableString.Invariant(outline));
        With(ink, paint => canvas.DrawPath(path, paint));
    }

    public void Line(string line, float width, string color) => With(Plain(color), paint =>
    {
        using var path = SKPath.ParseSvgPathData(line);
        paint.IsStroke = true;
        paint.StrokeWidth = width;
        paint.StrokeCap = SKStrokeCap.Round;
        paint.StrokeJoin = SKStrokeJoin.Round;
        canvas.DrawPath(path, paint);
    });

    public void Box(float x, float y, float width, float height, SKShader ink, float corners = 0) =>
        With(ink, paint => canvas.DrawRoundRect(x, y, width, height, corners, corners, paint));

    public void Oval(float x, float y, float radiusX, float radiusY, string color) =>
        With(Plain(color), paint => canvas.DrawOval(x, y, radiusX, radiusY, paint));

    public void Disc(float x, float y, float radius, string color) => Oval(x, y, radius, radius, color);

    /// <summary>A doorway with a round top, standing on a point.</summary>
    public void Arch(float x, float ground, float width, float height, SKShader ink) =>
        Shape($"M{x - width / 2} {ground} v{width / 2 - height} a{width / 2} {width / 2} 0 0 1 {width} 0 V{ground} Z", ink);

    /// <summary>Light that fades softly from a point.</summary>
    public void Glow(float x, float y, float radiusX, float radiusY, string color)
    {
        var middle = Parse(color);
        var rings = Enumerable.Range(0, 17).Select(ring => middle.WithAlpha((byte)(middle.Alpha * MathF.Pow(1 - ring / 16f, 2.2f))));
        var place = SKMatrix.CreateScaleTranslation(radiusX, radiusY, x, y);
        var ink = SKShader.CreateRadialGradient(default, 1, [.. rings], null, SKShaderTileMode.Clamp, place);
        Box(x - radiusX, y - radiusY, 2 * radiusX, 2 * radiusY, ink);
    }

    private static void With(SKShader ink, Action<SKPaint> draw)
    {
        using var paint = new SKPaint { Shader = ink, IsAntialias = true, IsDither = true };
        draw(paint);
        ink.Dispose();
    }

    private static SKColor Parse(string color) =>
        SKColor.Parse(color[..7]).WithAlpha(color.Length > 7 ? Convert.ToByte(color[7..], 16) : byte.MaxValue);
}
