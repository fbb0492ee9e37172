/*
 * Find gives Painter an SKImage for a picture and converts the pixels again only when there is no
 * image yet or the picture's Version differs. The weak keys of the table do not keep pictures
 * alive. An image from an earlier call must not be used after a later Find, which disposes it when
 * the version has changed.
 */
using System.Runtime.CompilerServices;
using SkiaSharp;

namespace Kovra.Engine;

/// <summary>Pictures in the form that the drawing library takes, made again when their pixels changed.</summary>
internal static class PictureCache
{
    private static readonly ConditionalWeakTable<Picture, Entry> Entries = [];

    public static SKImage? Find(Picture picture)
    {
        if (picture.Pixels.Length == 0) return null;
        var entry = Entries.GetValue(picture, static _ => new Entry());
        if (entry.Image == null || entry.Version != picture.Version)
        {
            entry.Image?.Dispose();
            entry.Image = Convert(picture);
            entry.Version = picture.Version;
        }
        return entry.Image;
    }

    /// <summary>Once, into the form that it draws many times faster.</summary>
    private static unsafe SKImage Convert(Picture picture)
    {
        var alpha = picture.IsPremultiplied ? SKAlphaType.Premul : SKAlphaType.Unpremul;
        var given = new SKImageInfo(picture.Width, picture.Height, SKColorType.Rgba8888, alpha);
        using var converted = new SKBitmap(
            new SKImageInfo(picture.Width, picture.Height, SKImageInfo.PlatformColorType, SKAlphaType.Premul));
        fixed (byte* pixels = picture.Pixels)
        {
            // Four bytes per pixel and no gap between rows, so a width of 100 gives rows of 400
            // bytes.
            using var source = new SKPixmap(given, (IntPtr)pixels, picture.Width * 4);
            source.ReadPixels(converted.Info, converted.GetPixels(), converted.RowBytes);
        }
        // FromBitmap shares the pixels of an immutable bitmap instead of copying them.
        converted.SetImmutable();
        return SKImage.FromBitmap(converted);
    }

    private sealed class Entry
    {
        public SKImage? Image;
        public int Version;
    }
}
