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
            var alpha = picture.IsPremultiplied ? SKAlphaType.Premul : SKAlphaType.Unpremul;
            entry.Image = SKImage.FromPixelCopy(new SKImageInfo(picture.Width, picture.Height, SKColorType.Rgba8888, alpha), picture.Pixels);
            entry.Version = picture.Version;
        }
        return entry.Image;
    }

    private sealed class Entry
    {
        public SKImage? Image;
        public int Version;
    }
}
