using Kovra.Engine;
using SkiaSharp;

namespace Kovra.Tests;

/// <summary>Keeps what a test saw beside the tests, in "pictures": a state can be right and the screen wrong.</summary>
internal static class Pictures
{
    public static void Save(Picture picture, string name)
    {
        var folder = Directory.CreateDirectory(Path.Combine(AppContext.BaseDirectory, "pictures"));
        var alpha = picture.IsPremultiplied ? SKAlphaType.Premul : SKAlphaType.Unpremul;
        var layout = new SKImageInfo(picture.Width, picture.Height, SKColorType.Rgba8888, alpha);
        using var image = SKImage.FromPixelCopy(layout, picture.Pixels);
        using var file = File.Create(Path.Combine(folder.FullName, $"{name}.png"));
        image.Encode(SKEncodedImageFormat.Png, 100).SaveTo(file);
    }
}
