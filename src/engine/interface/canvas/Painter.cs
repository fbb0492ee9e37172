using System.Numerics;
using SkiaSharp;

namespace Kovra.Engine;

/// <summary>
/// What a graphic draws itself with, in the space of its own rectangle: the pivot is (0, 0) and y grows upwards.
/// </summary>
public sealed class Painter
{
    /// <summary>Pixels. A shadow with larger ones takes seconds, and a downloaded room can enlarge its panels as it likes.</summary>
    private const float LargestSoftCorner = 400;

    private readonly SKCanvas _canvas;
    private readonly SKPaint _paint = new() { IsAntialias = true, StrokeCap = SKStrokeCap.Round, StrokeJoin = SKStrokeJoin.Round };
    private float _opacity = 1;

    internal Painter(SKCanvas canvas) => _canvas = canvas;

    /// <summary>Since it was made: letters cost far more than the pixels that they cover.</summary>
    internal long LettersDrawn { get; private set; }

    public void Fill(Rect area, Color color, float corners = 0)
    {
        if (color.A <= 0) return;
        Prepare(color, 0);
        FillShape(area, corners);
    }

    /// <summary>A line along the inside of the edge.</summary>
    public void Outline(Rect area, Color color, float width = 1, float corners = 0)
    {
        if (color.A <= 0 || width <= 0) return;
        Prepare(color, width);
        var line = Flip(area.Grown(-width / 2));
        var radius = Math.Max(0, Math.Min(corners, Math.Min(area.Width, area.Height) / 2) - width / 2);
        _canvas.DrawRoundRect(line, radius, radius, _paint);
    }

    public void Circle(Vector2 center, float radius, Color color)
    {
        Prepare(color, 0);
        _canvas.DrawCircle(center.X, -center.Y, radius, _paint);
    }

    public void Line(Color color, float width, params ReadOnlySpan<Vector2> points)
    {
        Prepare(color, width);
        using var path = new SKPathBuilder();
        for (var i = 0; i < points.Length; i++)
        {
            if (i == 0) path.MoveTo(points[i].X, -points[i].Y);
            else path.LineTo(points[i].X, -points[i].Y);
        }
        using var line = path.Detach();
        _canvas.DrawPath(line, _paint);
    }

    /// <summary>A soft dark edge below something that lies higher.</summary>
    public void Shadow(Rect area, Color color, float blur, float corners = 0)
    {
        Prepare(color, 0);
        using var soft = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, blur / 2);
        _paint.MaskFilter = soft;
        FillShape(area, Math.Min(corners, LargestSoftCorner / PixelsPerUnit));
        _paint.MaskFilter = null;
    }

    /// <summary>Takes away what was drawn, so that what lies behind the canvas is seen.</summary>
    public void Hole(Rect area, float share = 1, float corners = 0)
    {
        Prepare(Color.Black.WithAlpha(share), 0);
        _paint.BlendMode = SKBlendMode.DstOut;
        FillShape(area, corners);
        _paint.BlendMode = SKBlendMode.SrcOver;
    }

    /// <summary>Stretches a part of a picture, given in pixels from its upper left corner, over an area.</summary>
    public void Draw(Picture picture, Rect area, Color tint, float corners = 0, PixelArea? part = null)
    {
        if (!picture.Exists() || PictureCache.Find(picture) is not { } image) return;
        Prepare(new Color(1, 1, 1, tint.A), 0);
        using var filter = tint with { A = 1 } == Color.White
            ? null
            : SKColorFilter.CreateBlendMode(tint.WithAlpha(1).ToSkia(), SKBlendMode.Modulate);
        _paint.ColorFilter = filter;
        var from = part is { } piece
            ? SKRect.Create(piece.Left, piece.Top, piece.Width, piece.Height)
            : SKRect.Create(0, 0, picture.Width, picture.Height);
        var sampling = picture.Filter == TextureFilter.Sharp
            ? new SKSamplingOptions(SKFilterMode.Nearest)
            : new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Nearest);
        if (corners > 0)
        {
            _canvas.Save();
            ClipTo(area, corners);
            _canvas.DrawImage(image, from, Flip(area), sampling, _paint);
            _canvas.Restore();
        }
        else _canvas.DrawImage(image, from, Flip(area), sampling, _paint);
        _paint.ColorFilter = null;
    }

    /// <summary>Fills an area with as much of the middle of a picture as has its shape.</summary>
    public void DrawCropped(Picture picture, Rect area, Color tint, float corners = 0)
    {
        if (area.Width <= 0 || area.Height <= 0) return;
        var part = new Rect(0, 0, picture.Width, picture.Height).Fitting(area.Size);
        var pixels = new PixelArea((int)part.X, (int)part.Y, Math.Max(1, (int)part.Width), Math.Max(1, (int)part.Height));
        Draw(picture, area, tint, corners, pixels);
    }

    /// <summary>Draws a text with its upper left corner at a point.</summary>
    public void Draw(ShapedText text, Vector2 corner, TextMarks? marks = null)
    {
        LettersDrawn += text.Length;
        if (_opacity < 1)
        {
            _paint.Color = new SKColor(255, 255, 255, (byte)(_opacity * 255));
            // Its own lines only: a layer as large as the canvas, for each text, would take longer than all else.
            var line = text.Size.Y / Math.Max(1, text.LineCount);
            _canvas.SaveLayer(new SKRect(-1e6f, -corner.Y - line, 1e6f, -corner.Y + text.Size.Y + line), _paint);
        }
        text.Paint(_canvas, new SKPoint(corner.X, -corner.Y), marks);
        if (_opacity < 1) _canvas.Restore();
    }

    /// <summary>Keeps what is drawn next inside an area, until <see cref="EndClip"/>.</summary>
    public void BeginClip(Rect area, float corners = 0)
    {
        _canvas.Save();
        ClipTo(area, corners);
    }

    /// <summary>Keeps what is drawn next inside a part of a circle around the middle; degrees run clockwise from the top.</summary>
    public void BeginWedge(Rect area, float degrees)
    {
        _canvas.Save();
        var reach = area.Width + area.Height;
        var (x, y) = (area.Center.X, -area.Center.Y);
        using var path = new SKPathBuilder();
        path.MoveTo(x, y);
        path.ArcTo(new SKRect(x - reach, y - reach, x + reach, y + reach), -90, Math.Min(degrees, 359.9f), false);
        path.Close();
        using var wedge = path.Detach();
        _canvas.ClipPath(wedge, SKClipOperation.Intersect, true);
    }

    /// <summary>Swaps left and right of an area in what is drawn next, until <see cref="EndFlip"/>.</summary>
    public void BeginFlip(Rect area)
    {
        _canvas.Save();
        _canvas.Scale(-1, 1, area.Center.X, 0);
    }

    public void EndFlip() => _canvas.Restore();

    public void EndClip() => _canvas.Restore();

    internal void Dispose() => _paint.Dispose();

    internal void Begin(PixelArea area)
    {
        _canvas.Save();
        _canvas.ClipRect(SKRect.Create(area.Left, area.Top, area.Width, area.Height));
        _canvas.Clear(SKColors.Transparent);
    }

    internal void End() => _canvas.Restore();

    internal void Draw(in DisplayItem item)
    {
        _canvas.Save();
        Clip(item.Clip);
        _canvas.SetMatrix(Flipped(item.ToPixels));
        _opacity = item.Opacity;
        try { item.Graphic.Draw(this); }
        catch (Exception failure) { Log.Error($"{item.Graphic} could not be drawn. {failure}"); }
        _canvas.RestoreToCount(2);
    }

    private float PixelsPerUnit => _canvas.TotalMatrix is var m ? MathF.Sqrt(MathF.Abs(m.ScaleX * m.ScaleY - m.SkewX * m.SkewY)) : 1;

    private void Clip(Clip? clip)
    {
        if (clip == null) return;
        Clip(clip.Outer);
        _canvas.SetMatrix(Flipped(clip.ToPixels));
        ClipTo(clip.Rect, clip.Corners);
    }

    private void ClipTo(Rect area, float corners)
    {
        if (corners <= 0) _canvas.ClipRect(Flip(area), SKClipOperation.Intersect, true);
        else
        {
            using var shape = new SKRoundRect(Flip(area), Math.Min(corners, Math.Min(area.Width, area.Height) / 2));
            _canvas.ClipRoundRect(shape, SKClipOperation.Intersect, true);
        }
    }

    private void FillShape(Rect area, float corners)
    {
        var radius = Math.Min(corners, Math.Min(area.Width, area.Height) / 2);
        if (radius > 0) _canvas.DrawRoundRect(Flip(area), radius, radius, _paint);
        else _canvas.DrawRect(Flip(area), _paint);
    }

    private void Prepare(Color color, float lineWidth)
    {
        _paint.Color = color.WithAlpha(color.A * _opacity).ToSkia();
        _paint.IsStroke = lineWidth > 0;
        _paint.StrokeWidth = lineWidth;
    }

    // The drawing library counts y downwards; negating it keeps text upright.
    private static SKRect Flip(Rect area) => new(area.X, -area.YMax, area.XMax, -area.Y);

    private static SKMatrix Flipped(Matrix3x2 m) => new(m.M11, -m.M21, m.M31, m.M12, -m.M22, m.M32, 0, 0, 1);
}
