using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

namespace Kovra.Engine;

/// <summary>
/// The pixels of one canvas. They are drawn in the order of colours that the drawing library likes best, which makes
/// see-through things thirty times faster, and only changed areas are copied into the picture.
/// </summary>
internal sealed class CanvasSurface : IDisposable
{
    /// <summary>Pixels at a time, each as often as something lies on it. Pages of the program stay far below.</summary>
    private const long MostPainted = 64 << 20, PixelsPerLetter = 100;

    private readonly SKSurface _surface;
    private readonly Painter _painter;
    private readonly List<PixelArea> _areas = [];
    private bool _isNew = true;

    private CanvasSurface(int width, int height)
    {
        Picture = new Picture(width, height) { Name = "Canvas", IsPremultiplied = true, Wrap = TextureWrap.Clamp };
        _surface = SKSurface.Create(new SKImageInfo(width, height, SKImageInfo.PlatformColorType, SKAlphaType.Premul));
        _painter = new Painter(_surface.Canvas);
    }

    public Picture Picture { get; }
    public PixelArea DrawnArea { get; private set; }

    /// <summary>Not one pixel lets anything shine through.</summary>
    public bool IsOpaque { get; private set; }

    public static CanvasSurface Fitting(CanvasSurface? former, Vector2 size)
    {
        var (width, height) = (Whole(size.X), Whole(size.Y));
        if (former != null && former.Picture.Width == width && former.Picture.Height == height) return former;
        former?.Dispose();
        return new CanvasSurface(width, height);

        static int Whole(float side) => Math.Clamp((int)MathF.Round(side), 1, Picture.LongestSide);
    }

    /// <summary>False when it would have been too much, and the uppermost things are left out.</summary>
    public bool Draw(DisplayList list)
    {
        _areas.Clear();
        list.TakeChanged(_areas);
        var whole = new PixelArea(0, 0, Picture.Width, Picture.Height);
        if (_isNew)
        {
            _isNew = false;
            _areas.Clear();
            _areas.Add(whole);
        }
        if (_areas.Count == 0) return true;

        var left = MostPainted;

        foreach (var changed in _areas)
        {
            var area = changed.Common(whole);
            if (area.IsEmpty) continue;
            _painter.Begin(area);
            foreach (var item in list.Items)
            {
                if (item.Opacity <= 0 || !item.Bounds.Touches(area)) continue;
                var shared = item.Bounds.Common(area);
                left -= (long)shared.Width * shared.Height;
                if (left < 0) break;
                var letters = _painter.LettersDrawn;
                _painter.Draw(item);
                left -= (_painter.LettersDrawn - letters) * PixelsPerLetter;
            }
            _painter.End();
            CopyToPicture(area);
            IsOpaque = IsOpaque && IsOpaqueIn(area);
        }

        var drawn = default(PixelArea);
        foreach (var item in list.Items) drawn = drawn.Including(item.Bounds);
        DrawnArea = drawn.Common(whole);
        IsOpaque = IsOpaque || (DrawnArea == whole && IsOpaqueIn(whole));
        return left >= 0;
    }

    private bool IsOpaqueIn(PixelArea area)
    {
        // Opacity is the highest byte of a pixel.
        const uint leastOpaque = 0xFF000000;
        var pixels = MemoryMarshal.Cast<byte, uint>(Picture.Pixels.AsSpan());
        for (var row = area.Top; row < area.Bottom; row++)
            if (pixels.Slice(row * Picture.Width + area.Left, area.Width).ContainsAnyInRange(0u, leastOpaque - 1)) return false;
        return true;
    }

    private unsafe void CopyToPicture(PixelArea area)
    {
        using var drawn = _surface.PeekPixels();
        var layout = new SKImageInfo(area.Width, area.Height, SKColorType.Rgba8888, SKAlphaType.Premul);
        fixed (byte* pixels = &Picture.Pixels[(area.Top * Picture.Width + area.Left) * 4])
            drawn.ReadPixels(layout, (IntPtr)pixels, Picture.Width * 4, area.Left, area.Top);
        Picture.MarkChanged(area);
    }

    public void Dispose()
    {
        _surface.Dispose();
        _painter.Dispose();
        Picture.Destroy();
    }
}
